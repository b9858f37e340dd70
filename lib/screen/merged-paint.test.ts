/*
 * Runs the merged painter on fake timers, so its delay passes without waiting, and a timer left
 * behind by an immediate paint would show up as a second call.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { mergePaints } from "./merged-paint";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("what several reads bring in one moment is painted once, at once for whoever waits, and never again later", () => {
  const paint = vi.fn();
  const painter = mergePaints(paint);
  painter.settle();
  expect(paint).not.toHaveBeenCalled();

  for (let reply = 0; reply < 3; reply++) painter.soon();
  vi.runAllTimers();
  expect(paint).toHaveBeenCalledTimes(1);

  // Both are called detached from the painter, so neither may come to rely on `this`.
  for (const atOnce of [painter.settle, painter.now]) {
    paint.mockClear();
    painter.soon();
    atOnce();
    vi.runAllTimers();
    expect(paint).toHaveBeenCalledTimes(1);
  }
});
