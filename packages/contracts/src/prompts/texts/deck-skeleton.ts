/** The document that every deck is built from. Viewers and exporters know its ids, classes and labels. */
export const DECK_SKELETON_HTML = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title><!-- SLOT: deck title --></title>

<style>
  /*
    Deck framework. Do not edit this style element, except for the theme tokens in :root.
    Your own styles go into the second style element, your content into the slides.

    What it keeps for you:
    - a 1920×1080 canvas, scaled to fit the window
    - only the active slide is visible
    - previous, next and counter stay outside the scaled stage
    - → PageDown Space: next, ← PageUp: previous, Home: first, End: last
    - printing gives a PDF with one slide per page
  */
  :root {
    /* SLOT: theme tokens (set the values; add tokens if you need more) */
    --bg: #ffffff;
    --fg: #1c1b1a;
    --muted: #6b6964;
    --accent: #c96442;
    --surface: #ffffff;
    --shell: #08090d;
  }

  *, *::before, *::after { box-sizing: border-box; margin: 0; padding: 0; }
  html, body {
    width: 100%;
    height: 100%;
    overflow: hidden;
    background: var(--shell);
    color: var(--fg);
    font: 18px/1.5 -apple-system, BlinkMacSystemFont, 'Segoe UI', system-ui, sans-serif;
  }

  .deck-shell { position: fixed; inset: 0; display: grid; place-items: center; overflow: hidden; }
  .deck-stage {
    position: relative;
    width: 1920px;
    height: 1080px;
    background: var(--bg);
    transform-origin: top left;
    box-shadow: 0 24px 80px rgb(0 0 0 / 0.35);
  }

  .slide { position: absolute; inset: 0; overflow: hidden; }
  /* No specificity: a variant class on the same section may set grid or block. */
  :where(.slide) { display: flex; flex-direction: column; }
  @media screen {
    /* Important rules in a layer outrank those outside it, so no variant class can show an inactive slide. */
    @layer deck-framework {
      .slide:not(.active) { display: none !important; }
    }
  }

  .deck-counter {
    position: fixed;
    z-index: 10;
    bottom: 20px;
    left: 50%;
    display: flex;
    align-items: center;
    gap: 12px;
    padding: 6px 10px;
    border-radius: 999px;
    background: rgb(20 20 24 / 0.72);
    color: white;
    font-size: 13px;
    font-variant-numeric: tabular-nums;
    transform: translateX(-50%);
    backdrop-filter: blur(8px);
  }
  .deck-counter button {
    width: 28px;
    height: 28px;
    border: 0;
    border-radius: 50%;
    background: transparent;
    color: inherit;
    font: inherit;
    font-size: 18px;
    line-height: 1;
    cursor: pointer;
  }
  .deck-counter button:hover:enabled { background: rgb(255 255 255 / 0.16); }
  .deck-counter button:disabled { opacity: 0.3; cursor: default; }
  .deck-counter .total { opacity: 0.6; }
  .deck-hint {
    position: fixed;
    z-index: 10;
    right: 20px;
    bottom: 28px;
    color: rgb(255 255 255 / 0.6);
    font-size: 12px;
    mix-blend-mode: difference;
    pointer-events: none;
  }

  @media print {
    @page { size: 1920px 1080px; margin: 0; }
    html, body {
      width: 1920px;
      height: auto;
      overflow: visible;
      background: white;
      print-color-adjust: exact;
    }
    .deck-shell, .deck-stage {
      position: static;
      display: block;
      width: auto;
      height: auto;
      overflow: visible;
      transform: none !important;
      box-shadow: none;
    }
    .slide { position: relative; width: 1920px; height: 1080px; break-after: page; }
    .slide:last-of-type { break-after: auto; }
    .deck-counter, .deck-hint { display: none; }
  }
</style>

<style>
  /*
    SLOT: per-deck styles
    Typography, layout helpers and slide variants, for example .title, .big-stat, .grid-3.
    Do not redefine .deck-shell, .deck-stage, .slide, .slide.active or .slide:not(.active).
  */
</style>
</head>
<body>
<div class="deck-shell">
  <div class="deck-stage" id="deck-stage">
    <!-- SLOT: slides -->
    <section class="slide active" data-screen-label="01 Title">
      <!-- SLOT: slide 1 content -->
    </section>
    <section class="slide" data-screen-label="02">
      <!-- SLOT: slide 2 content -->
    </section>
    <!-- Add as many slides as the brief needs. Only the first is active. -->
  </div>
</div>

<!-- Deck framework. Do not edit below this line. -->
<nav class="deck-counter" role="navigation" aria-label="Deck navigation">
  <button id="deck-prev" type="button" aria-label="Previous slide">‹</button>
  <span class="deck-count"><span id="deck-cur">01</span> <span class="total">/ <span id="deck-total">01</span></span></span>
  <button id="deck-next" type="button" aria-label="Next slide">›</button>
</nav>
<div class="deck-hint">← / → · space</div>
<script>
(() => {
  const stage = document.getElementById('deck-stage');
  const slides = [...document.querySelectorAll('.slide')];
  const previousButton = document.getElementById('deck-prev');
  const nextButton = document.getElementById('deck-next');
  const currentField = document.getElementById('deck-cur');
  const totalField = document.getElementById('deck-total');
  const storageKey = 'deck:idx:' + (location.pathname || '/');
  const last = Math.max(slides.length - 1, 0);
  let index = 0;

  function fit() {
    let scale = Math.min((innerWidth - 32) / 1920, (innerHeight - 32) / 1080);
    if (!Number.isFinite(scale) || scale <= 0) scale = 1;
    // In a window larger than the stage, the grid has already moved it by its offset.
    const x = (innerWidth - 1920 * scale) / 2 - stage.offsetLeft;
    const y = (innerHeight - 1080 * scale) / 2 - stage.offsetTop;
    stage.style.transform = \`translate(\${x}px, \${y}px) scale(\${scale})\`;
  }

  function paint() {
    slides.forEach((slide, i) => slide.classList.toggle('active', i === index));
    currentField.textContent = String(index + 1).padStart(2, '0');
    totalField.textContent = String(slides.length).padStart(2, '0');
    previousButton.disabled = index === 0;
    nextButton.disabled = index === last;
  }

  function go(i) {
    index = Math.min(Math.max(i, 0), last);
    paint();
    try { localStorage.setItem(storageKey, String(index)); } catch {}
  }

  function restore() {
    try {
      const stored = Number.parseInt(localStorage.getItem(storageKey) ?? '0', 10);
      if (stored >= 0 && stored <= last) index = stored;
    } catch {}
  }

  // Inside an embedding iframe the focus is sometimes on the window, sometimes in the document:
  // both listen, and each press counts once.
  let handled;
  function onKey(event) {
    if (event === handled) return;
    handled = event;
    const { target, key } = event;
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    if (target.isContentEditable || /^(input|textarea)$/i.test(target.tagName)) return;
    if (key === 'ArrowRight' || key === 'PageDown' || key === ' ') go(index + 1);
    else if (key === 'ArrowLeft' || key === 'PageUp') go(index - 1);
    else if (key === 'Home') go(0);
    else if (key === 'End') go(last);
    else return;
    event.preventDefault();
  }

  // The arrow keys work without a first click.
  function takeFocus() {
    try {
      window.focus();
      document.body.focus({ preventScroll: true });
    } catch {}
  }

  window.addEventListener('keydown', onKey, true);
  document.addEventListener('keydown', onKey, true);
  previousButton.addEventListener('click', () => go(index - 1));
  nextButton.addEventListener('click', () => go(index + 1));
  document.body.tabIndex = -1;
  document.body.style.outline = 'none';
  document.addEventListener('mousedown', takeFocus);
  window.addEventListener('load', takeFocus);
  restore();
  window.addEventListener('resize', fit);
  fit();
  paint();
  takeFocus();
})();
</script>
</body>
</html>`;
