/**
 * Draws a small SVG chart from a fixed series, without a script or a chart library. The values are
 * first scaled to points inside the insets, and the same points then serve the filled area, the
 * line and the end dot, so the three cannot drift apart. Colours come from the page's --accent
 * property.
 */
const WEEKS = [38, 44, 41, 52, 49, 61, 58, 67, 71, 76, 82, 88];
const WIDTH = 720;
const HEIGHT = 160;
const INSET_X = 8;
const INSET_Y = 14;

/** A rising weekly series in the accent colour, stretched to the width of its card. */
export function inlineLineChart(): string {
  const min = Math.min(...WEEKS);
  // Used as a divisor below, so the series needs at least two different values. Here it is 88 - 38
  // = 50.
  const span = Math.max(...WEEKS) - min;
  // Twelve points leave eleven gaps: (720 - 16) / 11 = 64, so x runs from 8 to 712 in whole
  // numbers.
  const step = (WIDTH - 2 * INSET_X) / (WEEKS.length - 1);
  // SVG counts y downwards, hence the 1 minus. The lowest value, 38, lands at 146.0, the highest,
  // 88, at 14.0, and 61 at 14 + 132 * 0.54 = 85.3.
  const points = WEEKS.map((value, week) => ({
    x: INSET_X + step * week,
    y: (INSET_Y + (HEIGHT - 2 * INSET_Y) * (1 - (value - min) / span)).toFixed(1),
  }));
  const line = points.map(({ x, y }) => `${x},${y}`).join(' ');
  // The line is extended to the bottom edge at both ends, 8,160 and 712,160, so that the polygon
  // closes along the base and not straight from last point to first.
  const area = `${INSET_X},${HEIGHT} ${line} ${WIDTH - INSET_X},${HEIGHT}`;
  // Only the last week gets a visible dot; a circle of radius 0 is not drawn.
  const dots = points.map(
    ({ x, y }, week) =>
      `<circle cx="${x}" cy="${y}" r="${week === points.length - 1 ? 4 : 0}" fill="var(--accent)" />`,
  );
  // With preserveAspectRatio off, the width follows the card while the height stays at 160. The
  // gradient is found by its id, which has to be unique in the whole page, so a second chart would
  // need another id.
  return `<svg class="chart" viewBox="0 0 ${WIDTH} ${HEIGHT}" preserveAspectRatio="none" width="100%" height="${HEIGHT}" role="img" aria-label="Weekly revenue rising over twelve weeks">
<defs><linearGradient id="lg" x1="0" y1="0" x2="0" y2="1"><stop offset="0%" stop-color="var(--accent)" stop-opacity="0.32" /><stop offset="100%" stop-color="var(--accent)" stop-opacity="0" /></linearGradient></defs>
<polygon points="${area}" fill="url(#lg)" />
<polyline points="${line}" fill="none" stroke="var(--accent)" stroke-width="2.5" stroke-linejoin="round" stroke-linecap="round" />
${dots.join('')}
</svg>`;
}
