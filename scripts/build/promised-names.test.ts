/*
 * Checks that the edition follows the names that screens can call, and stays the same when
 * comments, values or private names change.
 */
import { expect, it } from "vitest";
import { editionOf } from "./promised-names";

/**
 * `doors` is reached in steps: the global `TarkelOutbox` leads to `outbox`, which spreads it.
 * Nothing leads to `own`.
 */
const CODE = `
export const doors = {
  /** Waits. */
  enqueue: (body: string) => send(body, 3),
};

export const outbox = publish("TarkelOutbox", {
  flush,
  ...doors,
});

declare global {
  interface Globals {
    openPayout(id: string): void;
  }
  var TarkelOutbox: typeof outbox | undefined;
}

const own = { flushed: 0 };
`;

/**
 * Replaces the first occurrence alone; two empty strings leave the code as it is.
 */
const editionWith = (was: string, is: string) => editionOf([{ path: "modules/a.ts", text: CODE.replace(was, is) }]);

it.each([
  ["openPayout", "openPayment", true],
  ["flush,", "flush,\n  hold,", true],
  ["enqueue", "queue", true],
  ["TarkelOutbox:", "TarkelQueue:", true],
  ["Waits", "Goes", false],
  ["3", "4", false],
  ["flushed", "sent", false],
])("%j in place of %j: another edition is %s", (was, is, isAnother) => {
  expect(editionWith(was, is) !== editionWith("", "")).toBe(isAnother);
});
