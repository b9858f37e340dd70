/*
 * Checks when the warning appears and how many buttons it offers, by counting the
 * data-analysis-checks marks in its markup. String stands in for the money formatter, as the
 * amounts do not matter here.
 */
import { expect, it } from "vitest";
import { checkWarningHtml } from "./warning";

const QUERY = { endpoint: "/api/checks" as const, city: "aksai", dates: ["2026-07-12"] };
const buttonsIn = (finding: Parameters<typeof checkWarningHtml>[0]) =>
  String(checkWarningHtml(finding, String)).match(/data-analysis-checks/g)?.length ?? 0;

it("no finding, no warning", () => {
  // A count of zero gives no warning even when a query comes with it, and a negative count is
  // treated the same.
  const none = [undefined, {}, { orphanCount: 0, checksQueries: [QUERY] }, { orphanCount: -1 }];
  expect(none.map((finding) => checkWarningHtml(finding, String))).toEqual([false, false, false, false]);
});

it("only what can be asked for has a button", () => {
  const elsewhere = { ...QUERY, endpoint: "/api/expenses" as "/api/checks" };
  // Each query breaks one rule: another endpoint, a space in the city code, no dates, a date that
  // is not ISO. Of the five queries passed below, only QUERY itself earns a button.
  const odd = [elsewhere, { ...QUERY, city: "a b" }, { ...QUERY, dates: [] }, { ...QUERY, dates: ["завтра"] }];
  expect(buttonsIn({ orphanCount: 2, orphanTotal: 1550, checksQueries: [QUERY, ...odd] })).toBe(1);
  expect(buttonsIn({ orphanCount: 2, checksQuery: QUERY })).toBe(1);
});
