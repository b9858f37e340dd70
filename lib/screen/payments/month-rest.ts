import type { Html } from "../../../contracts/html";
import type { MonthRest } from "../../../contracts/summary";
import { dotted } from "../../dom/dotted";
import { html } from "../../dom/html";
import { monthLabelRu } from "../../domain/calendar";
import { globals } from "../../globals";
import { asNumber, asRecords, asText } from "../../parse";
import { noticeHtml } from "../look/panels";

export function parseMonthRest(rests: unknown): MonthRest[] {
  return asRecords(rests).map(({ currencyCode, company, leaders }) => ({
    currencyCode: asText(currencyCode),
    company: asNumber(company),
    leaders: asNumber(leaders),
  }));
}

/** «Декабрь 2026 · компании не отправлено 12 000 ₽ · …», for as long as there is anything. The caller words its leaders' part. */
export function monthRestHtml(
  month: string,
  rests: readonly MonthRest[] | undefined,
  leadersText: (sum: string) => string,
): Html | undefined {
  function textOf(figure: "company" | "leaders", text: (sum: string) => string): string[] {
    const owed = (rests ?? []).filter((rest) => rest[figure] > 0);
    const sums = owed.map((rest) => globals.formatMoney(rest[figure], rest.currencyCode));
    return sums.length ? [text(sums.join(" + "))] : [];
  }
  const parts = [...textOf("company", (sum) => `компании не отправлено ${sum}`), ...textOf("leaders", leadersText)];
  if (!parts.length) return undefined;
  const text = dotted([html`<b>${monthLabelRu(month)}</b>`, ...parts]);
  return noticeHtml({ icon: "clock-3", tone: "warn", text, isBrief: true });
}
