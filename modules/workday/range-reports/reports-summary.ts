/*
 * Runs the dialog that sums up a city's short reports over a chosen period. wireReportsSummary
 * creates the modal, so it has to run before the dialog can be opened. Opening resets the dates
 * and clears earlier results; submitting checks the dates, reads the answer and paints the totals
 * and the list. A counter of openings ties each request to the opening in which it was made, so an
 * answer that comes after a reopening is dropped.
 */
import type { Html } from "../../../contracts/html";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { cityDateIso } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { type Answer, accepted, isSavedCopy, readJson } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText, errorMessage } from "../../../lib/parse";
import { createModal, type Modal } from "../../../lib/screen/modal";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { elements, host, state } from "../page";

let modal: Modal;
let newestOpening = 0;

export function maySeeReportsSummary(): boolean {
  const { profile } = state;
  // A profile that is not there yet counts as having no right.
  return Boolean(profile?.is_admin || profile?.can_view_all);
}

function show(totals: Html, body: Html): void {
  paint(elements.reportsSummaryTotals, totals);
  paint(elements.reportsSummaryBody, body);
}

function reportHtml(report: Record<string, unknown>): Html {
  // Trimmed first, so a text of spaces alone draws no empty paragraph.
  const issues = asText(report.issues).trim();
  return html`<li class="report">
    <b>${globals.formatDayShort(asText(report.date))}</b><b class="amount">${globals.formatMoney(report.cash)}</b>
    <p class="caption"><span>Съёмок: ${asNumber(report.shots_count)}</span> · <span>Фото: ${asNumber(report.photos_count)}</span></p>
    ${issues && html`<p class="report-issues" data-i18n-skip>${issues}</p>`}
  </li>`;
}

function renderReportsSummary(answer: Answer): void {
  // Nothing is painted before this check, so if it throws, the caller's catch replaces the
  // placeholder with the message.
  const reply = accepted(answer, "Ошибка");
  const totals = asRecord(reply.totals);
  const reports = asRecords(reply.reports);
  const tiles = [
    ["Касса", globals.formatMoney(totals.cash)],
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

function openReportsSummaryDialog(): void {
  const { reportsSummaryFrom, reportsSummaryTo } = elements;
  if (!maySeeReportsSummary()) return;
  newestOpening++;
  // The city's date, not the browser's: on 2026-07-15 there, the period runs from 2026-07-01 to
  // 2026-07-15.
  const today = cityDateIso(host.city.timezone());
  reportsSummaryFrom.value = `${today.slice(0, 7)}-01`;
  reportsSummaryTo.value = today;
  show(html``, html`<p class="empty">Задай период и нажми «Показать».</p>`);
  modal.open();
}

async function loadReportsSummary(event: Event): Promise<void> {
  // Without this the browser would submit the form itself and leave the page.
  event.preventDefault();
  const { reportsSummaryFrom, reportsSummaryTo, reportsSummarySubmit } = elements;
  const [from, to] = [reportsSummaryFrom.value, reportsSummaryTo.value];
  if (!from || !to) return host.toast("Укажи даты периода");
  // ISO dates compare correctly as text. Equal dates pass and mean a single day.
  if (from > to) return host.toast("Начало периода позже конца");
  // Taken before the request, to be compared after it. Closing alone does not change the number.
  const opening = newestOpening;
  const query = { city: host.city.code(), from, to };
  show(html``, skeletonHtml(3));
  try {
    const answer = await whileDisabled([reportsSummarySubmit], () =>
      readJson(host.transport, "/api/reports/summary", query),
    );
    if (opening === newestOpening) renderReportsSummary(answer);
  } catch (error) {
    // A late failure is dropped like a late answer, or it would overwrite the fresh dialog.
    if (opening === newestOpening)
      show(html``, html`<p class="empty" role="alert">${errorMessage(error, "Ошибка")}</p>`);
  }
}

export function wireReportsSummary(): void {
  modal = createModal(host, elements.reportsSummaryDialog);
  elements.reportsSummaryButton.addEventListener("click", openReportsSummaryDialog);
  elements.reportsSummaryForm.addEventListener("submit", loadReportsSummary);
}
