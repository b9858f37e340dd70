import { expect, test } from "vitest";
import { readBatch } from "./batch";

const REPLY = {
  type: "tarkel-offline-ui-batch",
  cacheName: "tarkel-operations-shell-vA",
  ok: true,
  total: 9,
  nextCursor: 2,
  done: false,
};

test.each([
  ["two files on", {}, true],
  ["a shell of no files", { total: 0, nextCursor: 0, done: true }, true],
  ["a refusal", { ok: false, nextCursor: 0 }, true],
  ["another build's worker", { cacheName: "tarkel-operations-shell-vB" }, false],
  ["three files on", { nextCursor: 3 }, false],
  ["no step forward", { nextCursor: 0 }, false],
  ["at the end, yet not done", { total: 2 }, false],
  ["done before the end", { done: true }, false],
])("the answer to the first batch: %s", (_name, changes, isValid) => {
  expect(readBatch({ ...REPLY, ...changes }, "A", 0) !== undefined).toBe(isValid);
});
