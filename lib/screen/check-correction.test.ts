/*
 * Runs each correction against a host that records and declines every question, then compares the
 * questions and the resulting fields.
 */
import { expect, test } from "vitest";
import { askCorrectedAmount, beginCorrection } from "./check-correction";

// 8499 is one short of ten times 850, so it passes unasked.
test.each([
  [850, 900, []],
  [850, 8499, []],
  [850, 850_900, ["confirm"]],
  [850, 700, ["danger"]],
  [850, 850, []],
])("a check of %i that becomes %i asks %j", async (before, after, asked) => {
  const questions: string[] = [];
  const host = {
    // `push` returns the new length, 1 here, so this answers false.
    confirm: async () => questions.push("confirm") === 0,
    danger: async () => {
      questions.push("danger");
      return null;
    },
  };
  const fields = await askCorrectedAmount(host, beginCorrection("1", before), after, "", "");
  expect([questions, fields]).toEqual([asked, asked.length || after === before ? null : { amount: after }]);
});
