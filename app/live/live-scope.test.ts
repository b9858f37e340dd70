/*
 * Checks `liveSig` and `liveRenderGate` together, as a reload uses them.
 */
import { expect, test } from "vitest";
import { globals } from "../../lib/globals";
import "./live-scope";

test("a quiet reload repaints only for data that differs from what was last shown", () => {
  const repaints = (quiet: boolean, sum: number) => {
    globals.liveSyncQuiet = quiet;
    // Both stamps differ at each call, so the `false` for an unchanged sum shows that they do not
    // count as a difference.
    const reply = { sum, days: [{ generatedAt: Math.random(), readBoundary: Math.random() }] };
    return globals.liveRenderGate("summary", globals.liveSig(reply));
  };
  expect([repaints(false, 1), repaints(true, 1), repaints(true, 2), repaints(true, 2), repaints(false, 2)]).toEqual([
    true,
    false,
    true,
    false,
    true,
  ]);
});

test("what cannot be compared always counts as changed", () => {
  // JSON has no form for a BigInt. Even the same value must give two different signatures, so that
  // a repaint is not skipped by mistake.
  expect(globals.liveSig(1n)).not.toBe(globals.liveSig(1n));
});
