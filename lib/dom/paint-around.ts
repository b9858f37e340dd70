/** The pressed row stays under the finger, although what stands above it folds or changes its height. */
export function paintAround(row: Element, paint: () => void): void {
  const before = row.getBoundingClientRect().top;
  paint();
  const moved = row.isConnected ? row.getBoundingClientRect().top - before : 0;
  if (moved) scrollBy({ top: moved, behavior: "instant" });
}
