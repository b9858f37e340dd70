/*
 * Checks the words about the next interview, first from the function itself and then through the
 * board's tile, with the clock held at one moment. In UTC that moment is still the 16th, in the
 * city already the 17th.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { setsOf } from "./interviews/sets";
import { IVB_STRIP_BLOCKS } from "./interviews/tiles";
import { nextInterviewLabel } from "./next-interview";
import { parseInterview } from "./reads/records";

// 07:05 in the city.
beforeAll(() => void vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-16T21:05:00Z") }));
afterAll(() => void vi.useRealTimers());

// Without a zone no time is over, and an empty time sorts first and shows as a dash. A meeting at
// 07:05 sharp still counts as ahead.
test.each([
  [[], true, "встреч нет"],
  [["10:00", "06:30"], false, "ближайшее в 06:30"],
  [["10:00", ""], false, "ближайшее в —"],
  [["06:00", "07:04"], true, "все встречи прошли"],
  [["09:00", "07:05", "06:00"], true, "ближайшее в 07:05"],
])("interviews at %j, today: %s", (times, today, label) => {
  expect(
    nextInterviewLabel(
      times.map((time) => ({ time })),
      today ? "Asia/Vladivostok" : undefined,
    ),
  ).toBe(label);
});

test("the board's tile of today names a meeting to come", () => {
  const held = ["06:00", "09:00"].map((time) => parseInterview({ id: time, scheduledDate: "2026-07-17", time }));
  const data = { held, sets: setsOf(held, "2026-07-17"), zone: "Asia/Vladivostok" };
  expect(IVB_STRIP_BLOCKS[0]?.render(data)).toMatchObject({ markup: expect.stringContaining("ближайшее в 09:00") });
});
