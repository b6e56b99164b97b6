#!/usr/bin/env node
// Plays Claude Code: prints BENCH_EVENTS pieces of text, BENCH_PAUSE_MS apart or, without that, as
// fast as it can. The first says when this process began, each later one when it was written.
import { writeSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { answerProbes, takePrompt } from '../apps/daemon/src/testing/agents/given.mjs';

answerProbes({ '-p --help': 'Options:\n  --include-partial-messages' });
await takePrompt();

const now = () => Number(process.hrtime.bigint()) / 1e6;
const events = Number(process.env.BENCH_EVENTS);
const pauseMs = Number(process.env.BENCH_PAUSE_MS);

const say = (moment) => {
  const delta = { type: 'text_delta', text: `${moment} ` };
  const event = { type: 'content_block_delta', index: 0, delta };
  // Standard output would keep back what a busy loop prints; a hurried agent writes at once.
  writeSync(1, `${JSON.stringify({ type: 'stream_event', event })}\n`);
};

say(now() - performance.now());
for (let count = 1; count < events; count += 1) {
  if (pauseMs) await delay(pauseMs);
  say(now());
}
