import type { Html } from "../../../contracts/html";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { cityDateIso } from "../../../lib/domain/dates";
import { type Answer, accepted, isSavedCopy, readJson } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText, errorMessage } from "../../../lib/parse";
import { bridge } from "./bridge";

let newestOpening = 0;

export function maySeeReportsSummary(): boolean {
  const { profile } = bridge().getState();
  return Boolean(profile?.is_admin || profile?.can_view_all);
}

function show(totals: Html, body: Html): void {
  paint(bridge().getElements().reportsSummaryTotals, totals);
  paint(bridge().getElements().reportsSummaryBody, body);
}

function reportHtml(report: Record<string, unknown>): Html {
  const issues = asText(report.issues).trim();
  return html`<li class="report">
    <b>${bridge().formatDayShort(asText(report.date))}</b><b class="amount">${bridge().formatMoney(report.cash)}</b>
    <p class="caption"><span>Съёмок: ${asNumber(report.shots_count)}</span> · <span>Фото: ${asNumber(report.photos_count)}</span></p>
    ${issues && html`<p class="report-issues" data-i18n-skip>${issues}</p>`}
  </li>`;
}

export function renderReportsSummary(answer: Answer): void {
  const reply = accepted(answer, "Ошибка");
  const totals = asRecord(reply.totals);
  const reports = asRecords(reply.reports);
  const tiles = [
    ["Касса", bridge().formatMoney(totals.cash)],
    ["Смен", asNumber(totals.count)],
    ["Съёмок", asNumber(totals.shots_count)],
    ["Фото", asNumber(totals.photos_count)],
  ];
  show(
    html`${tiles.map(([label, value]) => html`<div><span class="caption">${label}</span><b class="figure">${value}</b></div>`)}`,
    html`${isSavedCopy(answer) && html`<span class="chip is-local">Сохранённая копия</span>`}
      ${reports.length ? html`<ul class="list">${reports.map(reportHtml)}</ul>` : html`<p class="empty">За этот период отчётов нет.</p>`}`,
  );
}

export function openReportsSummaryDialog(): void {
  const { reportsSummaryFrom, reportsSummaryTo, reportsSummaryDialog } = bridge().getElements();
  if (!maySeeReportsSummary() || !reportsSummaryFrom || !reportsSummaryTo) return;
  newestOpening++;
  const today = cityDateIso(bridge().currentCityTz());
  reportsSummaryFrom.value = `${today.slice(0, 7)}-01`;
  reportsSummaryTo.value = today;
  show(html``, html`<p class="empty">Задай период и нажми «Показать».</p>`);
  reportsSummaryDialog?.showModal();
}

export async function loadReportsSummary(event: Event): Promise<void> {
  event.preventDefault();
  const { reportsSummaryFrom, reportsSummaryTo, reportsSummarySubmit } = bridge().getElements();
  const [from, to] = [reportsSummaryFrom?.value, reportsSummaryTo?.value];
  if (!from || !to) return bridge().showToast("Укажи даты периода");
  if (from > to) return bridge().showToast("Начало периода позже конца");
  const opening = newestOpening;
  const query = { city: bridge().currentCity(), from, to };
  show(html``, bridge().skeletonHtml(3));
  try {
    const answer = await whileDisabled([reportsSummarySubmit], () => readJson(bridge(), "/api/reports/summary", query));
    if (opening === newestOpening) renderReportsSummary(answer);
  } catch (error) {
    if (opening === newestOpening)
      show(html``, html`<p class="empty" role="alert">${errorMessage(error, "Ошибка")}</p>`);
  }
}
