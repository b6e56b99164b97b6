#!/usr/bin/env node
// An agent that prints its answer as plain text.
import { answerProbes, given, takePrompt } from './given.mjs';

answerProbes();
await takePrompt();
console.log(given.answer);
