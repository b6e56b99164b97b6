/** Every address outside the user's machine that the system may talk to. */
export const ENDPOINTS = {} as const satisfies Record<string, string>;
