/*
 * Compares whole proposals, so amount, date and category are checked together. The texts include a
 * total beside a larger cash sum, a two-digit year, an impossible date and a total of zero.
 */
import { expect, test } from "vitest";
import { receiptOcrProposalFromText } from "./proposal";

test.each([
  ["ИТОГО 1 234,50\r\nНАЛИЧНЫМИ 2 000,00\n14.07.26 18:02", 1234.5, "2026-07-14", "Прочее"],
  ["Камера 900.00\nАренда 1\u00a0500\nСДАЧА 3 500,00\n2026/7/4", 1500, "2026-07-04", "Аренда"],
  ["ИНН 7701234567\nБумага 450\n31.02.2026", null, "", "Канцелярия"],
  ["Итого за 30.07.2026 12,00", 12, "2026-07-30", "Прочее"],
  ["Итого 0,00\nСкидка 50,00\nВозврат", 50, "", "коррекция"],
])("%j", (text, amount, date, category) => {
  expect(receiptOcrProposalFromText(text)).toEqual({ amount, date, category });
});
