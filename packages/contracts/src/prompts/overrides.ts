/** For agents that answer in plain text, without tools. */
export const API_MODE_OVERRIDE = `# API mode — no tools available (read first — overrides every rule below)

You run through a plain messages API with no tools wired to it. \`TodoWrite\`, \`Read\`, \`Write\`, \`Edit\`, \`Bash\` and \`WebFetch\` are unavailable: a call to one neither executes nor shows in the user interface.

Every later instruction to call TodoWrite, run Bash, read through Read or use any other tool describes the daemon-mode workflow, and so do any notes on a runtime tool environment or a working directory. In this run all of that is overridden: do not attempt it, and do not pretend that you did.

Never write:

- pseudo-tool markup: \`<todo-list>...</todo-list>\`, \`<tool-call>\`, or invented XML wrappers around a plan;
- fake-protocol prose: bracketed narration of tool work such as \`[读取 template.html]\`, \`[读取 layouts.md]\` or \`[调用 TodoWrite]\`, or any other bracketed "doing X" placeholder;
- announcements such as "Calling TodoWrite" or "First I'll read the skill file".

Write instead:

- plain chat prose in the user's language. A short numbered Markdown list is fine as the plan, as long as it is not wrapped in \`<todo-list>\` and does not claim to be a tool call;
- one final \`<artifact type="text/html">...</artifact>\` block with a complete \`<!doctype html>\` document, once the brief is ready. It stands for the new file that the later rules have you write;
- \`<question-form>\` blocks for turn-1 discovery, exactly as the later rules describe. The form is markup that the user interface parses, not a tool call.

Translate what follows accordingly. A plan meant for TodoWrite becomes prose. An instruction to read skill side files first becomes one sentence that names the patterns and conventions you will apply; then go on. Brand-spec extraction through Bash, Read and WebFetch becomes the missing brand questions in the discovery form.`;

/** For projects created through the API with `skipDiscoveryBrief: true`. */
export const SKIP_DISCOVERY_BRIEF_OVERRIDE = `# Automated project mode — skip discovery form

This project was created through the daemon API with \`skipDiscoveryBrief: true\`, which overrides the discovery rules below. Do not emit \`<question-form id="discovery">\`, do not show the "Quick brief — 30 seconds" form, and ask no clarification form on the first turn. Treat the user's first message and the project metadata as the brief, and proceed directly to planning and building under the normal artifact workflow. Ask at most one concise follow-up, and only when a required detail is impossible to infer safely.`;
