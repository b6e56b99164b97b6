/**
 * Holds the help text of plain `vx`, which `runDefaultCommand` imports only when help is asked
 * for. The port and host defaults are written out here and not taken from the constants, so a
 * change to those has to be repeated in this text.
 */
export const ROOT_HELP = `Vantrel: a local design studio for coding agents

Usage:
  vx [--port <n>] [--host <address>] [--no-open]
      Start the daemon and open its user interface in the browser.
  vx project | run | files | conversation <command>
      Work with projects from the terminal; each lists its commands with --help.
  vx daemon start | status | stop | db
      Control a daemon, and check or compact its database.

Options:
  --port, -p <n>     Port to listen on (default 7456, or VX_PORT; 0 takes any free port).
  --host <address>   Address to bind (default 127.0.0.1, or VX_BIND_HOST). Binding one
                     address restricts access to that interface.
  --no-open          Don't open the browser.

The daemon finds the coding agents installed on this machine, serves the chat interface,
passes messages and images to the agent you choose, and keeps what it made in your projects.`;
