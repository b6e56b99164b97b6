#!/usr/bin/env node
// Takes its prompt and never answers. With FAKE_AGENT_IGNORE_SIGTERM=1 only SIGKILL ends it.
import { answerProbes, takePrompt } from './given.mjs';

answerProbes();
if (process.env.FAKE_AGENT_IGNORE_SIGTERM === '1') process.on('SIGTERM', () => {});
// An upper limit, so that a test that fails leaves nothing running for long.
setTimeout(() => {}, 60_000);
await takePrompt();
