/** `daemon`: what a chat run composes; `shared`: the smaller prompt for programs outside the daemon. */
export type PromptVariant = 'daemon' | 'shared';
