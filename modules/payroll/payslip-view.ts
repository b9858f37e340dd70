/*
 * Builds the payslip sheet as HTML from a head known at once and a report that comes later.
 * `payslipHtml` is the entry: it draws the title from whichever of the two it has and adds the
 * panels once there is a report. The status, the amount left and the overpayment come from the
 * shared payout helpers, which are handed the report in the shape of a table row. Nothing is kept
 * between calls.
 */
import type { Html } from "../../contracts/html";
import type { PayslipGross, PayslipReport } from "../../contracts/payroll";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { monthLabelRu } from "../../lib/domain/calendar";
import { formatShortDate } from "../../lib/domain/dates";
import { levelOfCode } from "../../lib/domain/levels";
import { leftOutText, leftToPay, overpaidOf, takenOff } from "../../lib/domain/payouts";
import { REFERRAL_PERCENT } from "../../lib/domain/salary";
import { chipHtml } from "../../lib/screen/look/controls";
import { editorHtml } from "../../lib/screen/look/editor";
import { type Fact, factsHtml } from "../../lib/screen/look/figures";
import { noticeHtml, panelGridHtml, panelHtml } from "../../lib/screen/look/panels";
import { levelHtml, personHtml } from "../../lib/screen/look/person";
import { money } from "../../lib/screen/rail-figures";
import { overpaidHtml, paidWhenHtml, payslipStatusMeta } from "./status";

/** What is known before the reply. */
export type PayslipHead = Pick<PayslipReport, "employee" | "level" | "month"> & { cityTitle: string };

/**
 * The payout helpers are given a row with a `payout` figure, while a payslip holds that sum in
 * `gross.total`. The copy adds it under the expected name and keeps `paid`, `openPaid` and the
 * rest as they are.
 */
const rowOf = (report: PayslipReport) => ({ ...report, payout: report.gross.total });

/**
 * The second argument is true only when the report lists no open dates; a single open date turns
 * it to false.
 */
function statusOf(report: PayslipReport) {
  return payslipStatusMeta(report.paidStatus, !report.openDates.length, leftToPay(rowOf(report)));
}

const overpaidIn = (report: PayslipReport) => overpaidOf(rowOf(report));

/**
 * The `Record` type makes the compiler demand a label for each part added to `PayslipGross`. The
 * order of the keys is the order of the lines on the sheet, and `total` is excluded because it has
 * a line of its own below them.
 */
const PART_LABELS: Record<Exclude<keyof PayslipGross, "total">, string> = {
  salary: "Оклад (ЗП)",
  addonInstantPhotoSalary: "ЗП с моментальных фото",
  addonKeychainSalary: "ЗП с брелоков",
  bonus: "Бонус",
  trainee: "ЗП стажировщикам",
  referralBonus: `Агрессивный набор · ${REFERRAL_PERCENT}`,
  duelAdjustment: "Зарубы",
};
const PARTS = Object.keys(PART_LABELS) as (keyof typeof PART_LABELS)[];
/** Of the others a line says only what there is. */
const USUAL_PARTS: readonly string[] = ["salary", "addonInstantPhotoSalary", "addonKeychainSalary", "bonus"];

function accruedHtml({ gross }: PayslipReport): Html {
  // A usual part stays even at zero, another one needs a figure. With salary 0, trainee 0 and a
  // duel adjustment of -500, the salary line shows zero, the trainee line is gone and the
  // adjustment is shown, since a negative number counts as present.
  const named = PARTS.filter((part) => gross[part] || USUAL_PARTS.includes(part));
  const lines = factsHtml(named.map((part): Fact => [PART_LABELS[part], money(gross[part])]));
  // The total is the report's own figure, not a sum of the lines above it, so dropping a line
  // cannot change it.
  const total = html`<p class="payslip-total"><span>Итого к выплате</span><b class="title amount">${money(gross.total)}</b></p>`;
  return panelHtml({ title: "Начислено", body: [lines, total] });
}

function overviewHtml(report: PayslipReport): Html {
  const { label, tone } = statusOf(report);
  const [overpaid, surplus] = [overpaidIn(report), takenOff(rowOf(report))];
  // The conditional lines are spread from an empty array when their figure is zero, so they leave
  // no gap. `as const` keeps each one a label and value pair instead of a loose array.
  const body = factsHtml([
    ["Смены / выходы", `${report.shifts} / ${report.exits}`],
    ["Основной сбор", money(report.revenue)],
    ["Допродажи", money(report.addonRevenue)],
    ["Выплачено", money(report.paid)],
    ...(report.openPaid ? [["Из них за незакрытые дни", money(report.openPaid)] as const] : []),
    ...(surplus ? [["Переплата за другие периоды", money(surplus)] as const] : []),
    ["Статус", label, tone],
    ...(overpaid ? [["Переплата", money(overpaid), "bad"] as const] : []),
  ]);
  return panelHtml({ title: "Сводка", body });
}

function daysHtml({ breakdown }: PayslipReport): Html {
  const title = "Выходы по дням";
  // With no days the caption takes the place of the table, so no bare header row is drawn.
  if (!breakdown.length) return panelHtml({ title, body: html`<p class="caption">Нет закрытых выходов за месяц</p>` });
  const rows = breakdown.map(
    ({ date, revenue, payout }) =>
      html`<tr><td class="is-text">${formatShortDate(date)}</td><td>${money(revenue)}</td><td>${money(payout)}</td></tr>`,
  );
  const head = html`<tr><th class="is-text" scope="col">Дата</th><th scope="col">Выручка</th><th scope="col">К выплате</th></tr>`;
  return panelHtml({ title, body: html`<table class="table"><thead>${head}</thead><tbody>${rows}</tbody></table>` });
}

function payoutsHtml({ payouts }: PayslipReport): Html {
  const rows = payouts.map(
    (payout) => html`<li class="payout-history-row">
      <span><b class="amount">${money(payout.amount)}</b>${payout.note && typed(payout.note)}</span>
      <span>${paidWhenHtml(payout)}</span>
    </li>`,
  );
  const none = html`<p class="caption">Выплат по этому месяцу ещё не было</p>`;
  return panelHtml({ title: "История выплат", body: rows.length ? html`<ul class="payout-list">${rows}</ul>` : none });
}

export function payslipHtml(head: PayslipHead, report: PayslipReport | undefined): Html {
  // One source is taken whole, not field by field: once the report is here, an empty name in it
  // shows as "—" and does not fall back to the head.
  const { employee, level, month } = report ?? head;
  // The city title is read from the head in both cases, because the parsed report carries none.
  const place = html`${typed(head.cityTitle)} · <span>${monthLabelRu(month)}</span>`;
  const status = report && statusOf(report);
  const openDates = report?.openDates ?? [];
  // Stays undefined until the report comes. The length is compared with 0 so that an empty list
  // yields `false` and not the number 0 as a piece of the sheet.
  const sheet: HtmlValue = report && [
    openDates.length > 0 && noticeHtml({ text: leftOutText(openDates), icon: "calendar-clock", tone: "warn" }),
    panelGridHtml([accruedHtml(report), overviewHtml(report)], 280),
    daysHtml(report),
    payoutsHtml(report),
    html`<p class="note payslip-print-foot">Tarkel · <span>Расчётный лист</span> · ${place}</p>`,
  ];
  // The notice holder is part of the body with or without a report, because the dialog finds it by
  // its `data-payslip-notice` attribute.
  return editorHtml({
    isOneForm: true,
    title: personHtml({ name: employee || "—", badge: level && levelHtml(levelOfCode(level)), note: place }),
    tools: report && status && html`${chipHtml(status.label, status.tone)}${overpaidHtml(overpaidIn(report))}`,
    body: [html`<div data-payslip-notice hidden></div>`, sheet],
  });
}
