/*
 * Checks which replies may be shown, which may confirm, and which two count as one observation.
 * The cases start from the valid boundary that `reply` builds, and override its fields or put
 * others beside it, so a refusal comes from that change alone.
 */
import { expect, test } from "vitest";
import { DAY_MS } from "../durations";
import {
  confirmedReadBoundary,
  displayReadBoundary,
  observedReceiptFiles,
  sameDisplayObservation,
  sameReadObservation,
} from "./read-boundary";

const [START, END] = ["2026-07-16T15:42:10.000Z", "2026-07-16T15:42:11.000Z"];

function reply(changed: object = {}, beside: object = {}) {
  const named = { epoch: "a", commit: 0, scope: "f".repeat(64), clockFrame: "UTCminute:2026-07-16T15:42" };
  const times = { startedAt: START, completedAt: END };
  return { readBoundary: { version: 1, stable: true, state: "confirmed", ...named, ...times, ...changed }, ...beside };
}

// `2 ** 53` is just past the safe integers, the date in words would parse but lacks the required
// form, and the last case ends in minute 15:43 while its frame says 15:42.
test.each([
  { version: "1" },
  { stable: 1 },
  { state: "stale" },
  { epoch: " " },
  { commit: -1 },
  { commit: 1.5 },
  { commit: 2 ** 53 },
  { scope: "f".repeat(63) },
  { scope: `F${"f".repeat(63)}` },
  { startedAt: "16 July 2026 15:42:10 GMT" },
  { startedAt: "2026-07-16Tnever" },
  { startedAt: END, completedAt: START },
  { completedAt: "2026-07-16T15:43:00.100Z" },
])("a boundary with %j vouches for nothing", (changed) => {
  expect([displayReadBoundary(reply()), displayReadBoundary(reply(changed))]).toEqual([
    reply().readBoundary,
    undefined,
  ]);
});

// An age equal to the limit is already too old, and the spare minute keeps the first case under it
// while the test runs. A time of 0 still marks the reply as saved.
test.each([
  ["almost a day old", (now: number) => now - DAY_MS + 60_000, true, true],
  ["a day old", (now: number) => now - DAY_MS, true, false],
  ["from the future", (now: number) => now + 60_000, false, false],
  ["without a time", () => 0, false, false],
])("a saved copy %s never confirms", (_name, savedAt, isShown, isShownWithinADay) => {
  const saved = reply({}, { offlineSavedAt: savedAt(Date.now()) });
  const verdicts = [confirmedReadBoundary(saved), displayReadBoundary(saved), displayReadBoundary(saved, DAY_MS)];
  expect(verdicts.map(Boolean)).toEqual([false, isShown, isShownWithinADay]);
  expect([sameReadObservation(saved, reply()), sameDisplayObservation(saved, reply())]).toEqual([false, isShown]);
});

// `scope` is not compared. The last case moves the times along with the frame, as the boundary
// would otherwise be invalid.
test.each([
  [{ scope: "0".repeat(64) }, true],
  [{ commit: 1 }, false],
  [{ epoch: "b" }, false],
  [
    {
      startedAt: "2026-07-16T15:43:00Z",
      completedAt: "2026-07-16T15:43:00Z",
      clockFrame: "UTCminute:2026-07-16T15:43",
    },
    false,
  ],
])("a reply that differs in %j is of the same observation: %s", (changed, isSame) => {
  expect(sameReadObservation(reply(), reply(changed))).toBe(isSame);
});

// Sharing the boundary's edges counts as within it; one millisecond outside does not.
test.each([
  [{}, true],
  [{ startedAt: "2026-07-16T15:42:09.999Z" }, false],
  [{ completedAt: "2026-07-16T15:42:11.001Z" }, false],
  [{ atomicWithDatabase: true }, false],
])("files looked at with %j count as observed: %s", (changed, isObserved) => {
  const fileObservation = {
    state: "observed",
    atomicWithDatabase: false,
    startedAt: START,
    completedAt: END,
    ...changed,
  };
  expect(observedReceiptFiles(reply({}, { fileObservation }))).toBe(isObserved);
});
