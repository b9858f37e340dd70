/*
 * Checks that sleeping until a moment long past ends at once.
 */
import { expect, test } from "vitest";
import { sleep, waitAtMost } from "./async";

test("a moment long past is not waited for", async () => {
  // Negated and cut to 32 bits, this delay would wrap to 60,000 ms, far beyond the second allowed
  // below.
  const sinceTheEpoch = 2 ** 32 - 60_000;
  const waited = sleep(-sinceTheEpoch).then(() => "over");
  expect(await waitAtMost(waited, 1000)).toBe("over");
});
