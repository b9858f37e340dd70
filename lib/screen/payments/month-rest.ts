/*
 * Turns an unparsed list of month remainders into one warning notice. Rows go from parseMonthRest
 * to monthRestHtml, which groups them by month and has monthText word each group. Sums are
 * formatted row by row and joined, never added, since rows of one month may differ in currency.
 * Nothing owed means undefined instead of an empty notice.
 */
import type { Html } from "../../../contracts/html";
import type { MonthRest } from "../../../contracts/summary";
import { dotted } from "../../dom/dotted";
import { html } from "../../dom/html";
import { monthLabelRu } from "../../domain/calendar";
import { globals } from "../../globals";
import { groupedBy } from "../../grouped";
import { asNumber, asRecords, asText } from "../../parse";
import { noticeHtml } from "../look/panels";

export function parseMonthRest(rests: unknown): MonthRest[] {
  return asRecords(rests).map(({ month, currencyCode, company, leaders }) => ({
    month: asText(month),
    currencyCode: asText(currencyCode),
    company: asNumber(company),
    leaders: asNumber(leaders),
  }));
}

type LeadersText = (sum: string) => string;

/**
 * Undefined when neither figure of the month is above zero; the caller's flatMap then drops the
 * month.
 */
function monthText(month: string, rests: readonly MonthRest[], leadersText: LeadersText): Html | undefined {
  function textOf(figure: "company" | "leaders", text: (sum: string) => string): string[] {
    // Zero and negative rests are left out. With company rests of 12000 in one currency, 0 in a
    // second and 300 in a third, two sums remain, joined by " + ".
    const owed = rests.filter((rest) => rest[figure] > 0);
    const sums = owed.map((rest) => globals.formatMoney(rest[figure], rest.currencyCode));
    return sums.length ? [text(sums.join(" + "))] : [];
  }
  const parts = [...textOf("company", (sum) => `компании не отправлено ${sum}`), ...textOf("leaders", leadersText)];
  return parts.length ? dotted([html`<b>${monthLabelRu(month)}</b>`, ...parts]) : undefined;
}

/** «Декабрь 2026 · компании не отправлено 12 000 ₽ · …», a line for each month that owes anything. The caller words its leaders' part. */
export function monthRestHtml(rests: readonly MonthRest[] = [], leadersText: LeadersText): Html | undefined {
  const months = groupedBy(rests, ({ month }) => month);
  const lines = [...months].flatMap(([month, own]) => monthText(month, own, leadersText) ?? []);
  return lines.length ? noticeHtml({ icon: "clock-3", tone: "warn", text: lines, isBrief: true }) : undefined;
}
