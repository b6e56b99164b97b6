/**
 * Node's HTTP module. An `import` of it also loads the WebSocket client that it offers, which takes
 * half as long as Node itself needs to start.
 */
export const nodeHttp = () => process.getBuiltinModule('node:http');
