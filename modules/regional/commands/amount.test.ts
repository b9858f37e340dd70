import { expect, test } from "vitest";
import { readAmount } from "./amount";

const REFUSED = "Сбор: укажи неотрицательную сумму, например 1 234,56";

test.each([
  ["5000", 5000],
  ["1 234,56", 1234.56],
  ["1\u00a0234\u202f567.5", 1234567.5],
  [" +12,3 ", 12.3],
  ["12\u00a0345,50\u00a0₽", 12345.5],
  ["", REFUSED],
  ["5о0", REFUSED],
  ["1,234", REFUSED],
  ["12 34", REFUSED],
  ["-5", REFUSED],
  ["999999999999999", "Сбор: слишком большая сумма"],
])("%j", (text, expected) => {
  const read = () => readAmount(text, "Сбор");
  if (typeof expected === "number") expect(read()).toBe(expected);
  else expect(read).toThrow(expected);
});
