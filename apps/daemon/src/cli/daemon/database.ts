/*
 * Shows, checks and compacts the daemon's database through HTTP routes, without opening the file
 * itself. Each subcommand fetches a JSON report through `reportOf`, then prints it unchanged with
 * `--json` or as text without. Only the check also judges the report, and ends with code 4 unless
 * it says that all is well.
 */
import { recordsOf } from '@vantrel/platform/records';
import { createDaemonClient, type DaemonClient, type Reply, readReply } from '../daemon-client.ts';
import { cliDaemonBaseUrl } from '../daemon-url.ts';
import { CommandEnd, exitWithMessage } from '../exit.ts';
import { answerHelp } from '../family.ts';
import { type Flags, isSet, parseFlags } from '../flags.ts';
import { formatBytes, printJson } from '../formats.ts';

const DATABASE_USAGE = `Usage:
  vx daemon db status [--json] [--daemon-url <url>]
  vx daemon db verify [--quick] [--json] [--daemon-url <url>]
  vx daemon db vacuum [--json] [--daemon-url <url>]

status   Shows the database file in the data folder, its size on disk with its log files,
         its schema version and the rows of each table.
verify   Runs SQLite's integrity check (--quick: the quick check), then the foreign-key check.
         Exits 0 when all is well and 4 when it found an issue.
vacuum   Compacts the database, for instance after large deletions, and tells the sizes before
         and after and the time taken.`;

const VERIFY_FLAGS = {
  string: new Set(['daemon-url']),
  boolean: new Set(['help', 'h', 'json', 'quick']),
};

/** `words` follow `db`. */
export async function runDaemonDb(words: string[], flags: Flags): Promise<void> {
  answerHelp(words, DATABASE_USAGE);
  const [subcommand = '', ...rest] = words;
  const daemon = createDaemonClient(await cliDaemonBaseUrl(flags));
  if (subcommand === 'status') return status(daemon, flags);
  // The flags passed in were parsed from words that still began with `verify`. Here only what
  // follows it is parsed, against the narrower list, while the address above comes from the first
  // parse.
  if (subcommand === 'verify') return verify(daemon, parseFlags(rest, VERIFY_FLAGS));
  if (subcommand === 'vacuum') return vacuum(daemon, flags);
  exitWithMessage(2, `unknown subcommand: vx daemon db ${subcommand}`);
}

async function status(daemon: DaemonClient, flags: Flags): Promise<void> {
  const report = await reportOf(daemon, 'GET', '/api/daemon/db');
  if (isSet(flags, 'json')) return printJson(report);
  console.log(databaseBlock(report));
}

function databaseBlock(report: Reply): string {
  const tables = recordsOf(report['tables']).map(({ name, rowCount }) => [`${name}`, rowCount]);
  // The longest name sets the column: with `runs` and `messages` it is 8, so `runs` gets four more
  // spaces. Without tables this is -Infinity, but then no row is padded.
  const width = Math.max(...tables.map(([name]) => String(name).length));
  return [
    '# Daemon DB',
    `  kind:           ${report['kind'] ?? 'unknown'}`,
    `  location:       ${report['location'] ?? '?'}`,
    `  size on disk:   ${formatBytes(Number(report['sizeBytes'] ?? 0))}`,
    `  schema version: ${report['schemaVersion'] ?? '(none)'}`,
    '  tables:',
    ...tables.map(([name, rowCount]) => `    ${String(name).padEnd(width)}  ${rowCount}`),
    ...(tables.length === 0 ? ['    (none)'] : []),
  ].join('\n');
}

async function verify(daemon: DaemonClient, flags: Flags): Promise<void> {
  const query = isSet(flags, 'quick') ? '?quick=1' : '';
  const report = await reportOf(daemon, 'POST', `/api/daemon/db/verify${query}`);
  if (isSet(flags, 'json')) {
    printJson(report);
  } else {
    const issues = recordsOf(report['issues']);
    const { mode, ok, elapsedMs } = report;
    console.log(`[db verify] mode=${mode}  ok=${ok}  issues=${issues.length}  ${elapsedMs}ms`);
    // Issues go to stderr, apart from the summary, so the two can be redirected separately.
    for (const { kind, message } of issues) console.error(`  [${kind}] ${message}`);
  }
  // Comes after the output, so both forms print their report before the command ends. A report
  // that lacks `ok` counts as a failure too.
  if (report['ok'] !== true) throw new CommandEnd(4);
}

async function vacuum(daemon: DaemonClient, flags: Flags): Promise<void> {
  const report = await reportOf(daemon, 'POST', '/api/daemon/db/vacuum');
  if (isSet(flags, 'json')) return printJson(report);
  const { reclaimedBytes, beforeBytes, afterBytes, elapsedMs } = report;
  // A size that is missing or null is shown as 0 bytes.
  const size = (bytes: unknown) => formatBytes(Number(bytes ?? 0));
  console.log(
    `[db vacuum] reclaimed ${size(reclaimedBytes)} (${size(beforeBytes)} → ${size(afterBytes)}, ${elapsedMs ?? 0}ms)`,
  );
}

/**
 * An HTTP failure ends the command with code 1 and the raw reply text, not with a structured error
 * as in `status` and `stop` of the daemon itself. A failed connection is not caught here and goes
 * on to the caller as `DaemonUnreachable`.
 */
async function reportOf(daemon: DaemonClient, method: string, path: string): Promise<Reply> {
  const response = await daemon.request(method, path);
  if (response.ok) return readReply(response);
  return exitWithMessage(
    1,
    `${method} ${path} failed: ${response.status} ${await response.text()}`,
  );
}
