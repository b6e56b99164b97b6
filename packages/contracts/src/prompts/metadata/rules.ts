/** What the project's choices oblige the agent to deliver. */

export const RESPONSIVE_CONTRACT =
  '- **responsive web contract**: `responsive` means one web product that adapts across modern browsers and devices, not only the old desktop, tablet and mobile buckets. It is no iOS, Android or native tablet app target. Show responsiveness through real changes of the product layout; viewport labels never appear as product content. Cover the 2025–2026 breakpoints: mobile compact 360px, mobile standard 390–430px, foldable or small tablet 600–744px, tablet portrait 768–834px, tablet landscape or large tablet 1024–1180px, laptop 1280–1366px, desktop 1440–1536px, wide 1920px. Use fluid `clamp()` scales, container queries where useful, and explicit layout changes at semantic thresholds. Verify that there is no horizontal scroll at 360, 390, 430, 768, 820, 1024, 1366, 1440 and 1920 pixels, unless the brief explicitly asks for a pan or board canvas.';

/**
 * Takes over where one responsive product is not enough: the responsive contract above speaks of a
 * single web product, this rule of several targets that share a goal but not a file. The file
 * names form a vocabulary used across the rules: `landing.html` returns in `LANDING_PAGE_RULE`,
 * and `index.html` is a launcher in the screen-file-first rule as well. Rename one here and the
 * agent reads contradicting instructions.
 */
export const CROSS_PLATFORM_RULE =
  '- **cross-platform deliverable rule**: there is more than one concrete target. Keep the same product goal for all, and deliver each as its own product screen or file with a clear name: `landing.html` (when a landing page is enabled), `mobile-ios.html`, `mobile-android.html`, `tablet.html`, `desktop.html`, with shared `css/` and `js/` folders when useful. `index.html` may be a launcher or overview that links to them, but never the only place where the designs live. Never collapse the work into one tabbed demo, selector, comparison board, platform map or labelled documentation section inside one mock product page.';

/** For interactive products: prototypes, templates and free-form briefs. */
export const PRODUCT_RULES: readonly string[] = [
  "- **screen-file-first rule**: every distinct user-facing screen or surface is its own HTML file, unless the user explicitly asks for a single-page scroll or a single file. Never combine landing pages, app screens, dashboards, history, pricing, settings, mobile, tablet and desktop apps or operating-system widget surfaces into one long page. With more than one screen, `index.html` is a launcher or overview that links to the screen files. It may summarise the product and show screen cards, but it never holds every screen's full design.",
  '- **product-realism rule**: final artifacts look like real end-user product interfaces. Unless the user explicitly asks for a design specification or dashboard, the product shows no project metadata, no screen, target or state counts, no "demo only" labels, no "settings" panels for choosing platforms, no "full design target" badges, no viewport or device selectors, no theme or style knobs, no platform output maps, no behaviour-specification sections and no design-process cards. Navigation and tabs inside the artifact are real product navigation, not designer controls that switch between generated mockups.',
  '- **visual-system rule**: when the user gives no colours, layout or visual direction, still build a purposeful visual system that fits the product. Infer the palette from the product\'s category and audience, with at least neutral surface tokens, a primary action colour, a secondary or domain accent and status colours. No plain monochrome, no unstyled greyscale. Use tasteful gradients, illustrations, iconography, device or product mockups and coloured state moments where they clarify the product; avoid generic beige, peach, pink or brown "AI washes".',
  '- **app-specific modules rule**: include domain-specific modules inside the app by default: cards, panels, controls, charts, lists, quick actions, status modules, mini players, checkout or cart summaries, as fits. They are product modules, not operating-system widgets. Give every major module a clear purpose, states and responsive behaviour in place of a generic card grid.',
  '- **CJX-ready UX rule**: the artifact is ready for implementation, not a static screenshot. Structure style tokens, components and responsive sections clearly, and script real behaviour for the interactions that matter: tabs, dialogs, drawers, filters, generate and copy actions, validation, playback controls, state transitions. A self-contained `index.html` keeps its styles and scripts in clearly labelled blocks; complex interactions may use separate `css/` and `js/` files.',
  '- **interaction-fidelity rule**: when the requested screen involves user input, generation, copying, validation, login, checkout, filtering or any other action verb, build real interactive controls for it. Never substitute static text rows, prefilled-only mockups, screenshot-like device frames or decorative state cards for editable inputs and working actions.',
];

/**
 * Worded as a Markdown list item that opens with the metadata field and its value, so it is true
 * only for a project that has the landing page switched on. It repeats that `index.html` stays a
 * light launcher, because a project with responsive web as its only target would otherwise invite
 * a landing section inside that page. The product screen then needs a file of its own, for which
 * the text offers `app.html` or `dashboard.html`.
 */
export const LANDING_PAGE_RULE =
  '- **includeLandingPage**: true — create `landing.html` as a separate responsive marketing companion beside the selected product or app screens, never only as a section of `index.html`, even when responsive web is the only target. A working product screen goes into its own file, such as `app.html`, `dashboard.html` or a domain-specific name; with several files, `index.html` is a light launcher or overview. The landing page has a hero, value propositions, product screenshots or device mockups, proof or features, and a fitting call to action, such as a waitlist, a download or contacting sales.';

/**
 * Draws the same border as the app-specific modules rule, from the other side: that rule says
 * in-app cards are not operating-system widgets, this one says widgets are not in-app cards. Keep
 * the two in step, or the agent may count a dashboard card as a delivered widget.
 */
export const OS_WIDGETS_RULE =
  '- **includeOsWidgets**: true — design platform-native home-screen, lock-screen and quick-access widget surfaces where relevant. They live outside the app (an iOS WidgetKit widget, an Android home-screen widget, a Live Activity or lock-screen surface, a tablet glance panel) and are not in-app cards. Give them realistic widget sizes and direct quick actions for the domain.';

/**
 * Two separate list items, the kind of output first and the source of its data second. The
 * connector rule is a ladder: list the connectors, use the read-only tools of one that is
 * `connected`, and ask only about what is still open. A user who names a connected Notion is thus
 * not asked where the data lives, though a question about which page remains allowed. Both items
 * depend on tools being available and say so, since a run may lack them.
 */
export const LIVE_ARTIFACT_RULES: readonly string[] = [
  "- **intent**: live-artifact — the user chose a new live artifact. Make the first output a live artifact, dashboard or report, not a one-off static mockup. Prefer the `live-artifact` skill workflow when it is available, keep the source data compact, and register the artifact through the daemon's live-artifact tool path once that tooling is available.",
  "- **connector-source rule**: when the user names a connector or data source (Notion, for example) and the daemon's connector tools are available, list the connectors before you ask where the data comes from. When the named connector is `connected`, use its read-only tools. Ask follow-up questions only for missing topic, page or database details, for several equally plausible matches, or for a connector that is missing or not connected.",
];

/**
 * Lists the questions that describe a sound, and rules out those that belong to speech. This
 * agrees with `AUDIO_DISPATCH`, which mentions `--voice` for speech alone.
 */
export const SFX_DISCOVERY =
  '- **SFX discovery**: ask about the sound source or action, materials, intensity, acoustic space, timing and tail, loop or not, and what to avoid. Never ask for a language or a voice for sound effects.';

/**
 * Refers to a media generation contract "below", so this text has to stand before that contract in
 * the prompt. The variables and the angle-bracket placeholder are literal text in a plain string:
 * the shell expands the first, and the agent fills in the second. The double quotes inside the
 * command keep a path with spaces in one piece.
 */
export const IMAGE_DISPATCH =
  'This is an **image** project. Plan the prompt carefully, then dispatch it as the media generation contract below says, with `"$VX_NODE_BIN" "$VX_BIN" media generate --surface image --model <imageModel>`. Emit no `<artifact>` HTML for media surfaces.';

/**
 * Follows the image wording, with two more flags: a clip needs a length in seconds and an aspect
 * ratio, so the agent has to settle both before it dispatches.
 */
export const VIDEO_DISPATCH =
  'This is a **video** project. Plan the shot list and motion first, then dispatch as the media generation contract below says, with `"$VX_NODE_BIN" "$VX_BIN" media generate --surface video --model <videoModel> --length <seconds> --aspect <ratio>`. Emit no `<artifact>` HTML.';

/**
 * Tempers the planning that `VIDEO_DISPATCH` asks for: with this renderer the agent gets one
 * question at most. The text names the model id literally, so it has to match the id that the
 * projects use.
 */
export const HYPERFRAMES_NOTE =
  '`hyperframes-html` is a local HTML-to-MP4 renderer, not a photoreal text-to-video model. Treat it like a motion-design renderer: ask at most one clarifying question, then dispatch at once.';

/**
 * The length flag is `--duration` here but `--length` for video; the two are not interchangeable.
 * `--voice` is left out of the main command because it suits speech alone and needs a known id,
 * such as the one that the form in `voices.ts` returns.
 */
export const AUDIO_DISPATCH =
  'This is an **audio** project. Lock the content intent first, then dispatch as the media generation contract below says, with `"$VX_NODE_BIN" "$VX_BIN" media generate --surface audio --audio-kind <kind> --model <audioModel> --duration <seconds>`. For speech, add `--voice <voice-id>` when a provider-specific voice id is known. Emit no `<artifact>` HTML.';
