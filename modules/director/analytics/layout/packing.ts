// Panels of different heights in columns without holes: each spans as many of the grid's fine rows as it needs.

/** As in the sheet. */
const TRACK = 8;
const GAP = 12;

/** The panel is stretched to its last row, so that the gap under it is always the same. */
function spanOf(height: number): { rows: number; height: number } {
  const rows = Math.max(1, Math.ceil((height + GAP) / (TRACK + GAP)));
  return { rows, height: rows * TRACK + (rows - 1) * GAP };
}

function panelsOf(row: HTMLElement): HTMLElement[] {
  return [...row.children].filter((child) => child instanceof HTMLElement);
}

export function packPanels(row: HTMLElement): void {
  if (!row.offsetWidth) return;
  const panels = panelsOf(row);
  // The spans stay while measuring: without them the page would collapse, and lose its scroll position.
  for (const { style } of panels) style.minHeight = "";
  const hasColumns = getComputedStyle(row).gridTemplateColumns.includes(" ");
  const heights = panels.map((panel) => (hasColumns ? panel.getBoundingClientRect().height : 0));
  for (const [place, { style }] of panels.entries()) {
    const span = heights[place] ? spanOf(heights[place]) : undefined;
    style.gridRowEnd = span ? `span ${span.rows}` : "";
    style.minHeight = span ? `${span.height}px` : "";
  }
}

/** Packs again when a panel changes its size by itself: another width, a late font, a translation. */
export function watchSizes(row: HTMLElement, signal: AbortSignal): void {
  let frame = 0;
  const observer = new ResizeObserver(() => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => packPanels(row));
  });
  for (const panel of panelsOf(row)) observer.observe(panel);
  signal.addEventListener("abort", () => observer.disconnect());
}
