#!/usr/bin/env node
// Fails with FAKE_AGENT_STDERR on standard error and the exit code FAKE_AGENT_EXIT_CODE.
import { answerProbes, takePrompt } from './given.mjs';

answerProbes();
await takePrompt();
console.error(process.env.FAKE_AGENT_STDERR ?? 'the agent failed');
process.exitCode = Number(process.env.FAKE_AGENT_EXIT_CODE ?? 1);
