/*
 * Checks which replies `liveSig` takes for equal.
 */
import { expect, test } from "vitest";
import { liveSig } from "./live-signature";

test("only the moment of the answer may differ between equal replies", () => {
  // The random stamps sit inside a list, so they must be dropped at any depth.
  const reply = (sum: number) => ({ sum, days: [{ generatedAt: Math.random(), readBoundary: Math.random() }] });
  expect(liveSig(reply(1))).toBe(liveSig(reply(1)));
  expect(liveSig(reply(2))).not.toBe(liveSig(reply(1)));
});

test("what cannot be compared always counts as changed", () => {
  // `JSON.stringify` throws on a BigInt, which leads to the random fallback.
  expect(liveSig(1n)).not.toBe(liveSig(1n));
});
