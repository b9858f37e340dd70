/*
 * Fills the overview page for a route, either by starting one of the analysis reads or by drawing
 * a summary of the open day's draft. `renderOverview` sets the heading, then looks the route up in
 * `ANALYSIS_READS`. A route found there paints what the bridge's state already holds and hands
 * back its read; any other gets markup built from the current rows and metrics. State and
 * calculations come through the bridge, except for the count of saved days, which is taken from
 * the browser's storage.
 */
import type { Bridge } from "../../contracts/bridge";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { formatBusinessDate } from "../../lib/domain/dates";
import { shiftsInWords } from "../../lib/domain/shift-figures";
import { STORAGE_PREFIX } from "../../lib/settings";
import { formatDuration } from "../../lib/text";

type OverviewBridge = Bridge<
  | "state"
  | "ROUTES"
  | "formatMoney"
  | "calculateDayMetrics"
  | "loadAnalysis"
  | "loadCashPaceAnalysis"
  | "loadPoints"
  | "loadStaffAnalysis"
  | "renderAnalysisBetaLab"
  | "renderCashPacePage"
  | "renderPointsBeta"
  | "renderStaffBeta"
>;

/** The page that the three analysis routes share. For any other route it sums up the open day's draft. */

/** Each paints what its screen already holds and returns the fresh read. */
const ANALYSIS_READS: Readonly<Record<string, (bridge: OverviewBridge) => unknown>> = {
  analysis(bridge) {
    // Cash pace lives inside the analysis route as a segment, so it has to be picked out before
    // the usual sheet is painted and read.
    if (bridge.state._ajSeg === "cash-pace") {
      bridge.renderCashPacePage();
      return bridge.loadCashPaceAnalysis();
    }
    if (bridge.state.analysis) bridge.renderAnalysisBetaLab();
    return bridge.loadAnalysis();
  },
  points(bridge) {
    // Both are needed for a first painting; with either missing the screen waits for the read.
    if (bridge.state.pointsBeta && bridge.state.points) bridge.renderPointsBeta();
    return bridge.loadPoints();
  },
  staff(bridge) {
    if (bridge.state.staffBeta && bridge.state.staff) bridge.renderStaffBeta();
    return bridge.loadStaffAnalysis();
  },
};

export function overviewMetricCard(iconName: string, label: string, value: string, note: string): Html {
  return html`<article class="overview-card">
    ${icon(iconName)}<span>${label}</span><strong>${value}</strong><small>${note}</small>
  </article>`;
}

export function overviewEmpty(iconName: string, message: string): Html {
  return html`<div class="overview-empty">${icon(iconName)}<p>${message}</p></div>`;
}

/** Only the default city's drafts from before they were kept per person. */
function listSavedBusinessDates(): string[] {
  const prefix = `${STORAGE_PREFIX}:`;
  // The whole rest of the key must look like a date, so keys with further parts fall out. Only the
  // shape is checked, not whether such a day exists.
  return Object.keys(localStorage)
    .filter((key) => key.startsWith(prefix))
    .map((key) => key.slice(prefix.length))
    .filter((rest) => /^\d{4}-\d{2}-\d{2}$/.test(rest))
    .sort();
}

function shiftsSummary(bridge: OverviewBridge): Html {
  const { date, rows } = bridge.state;
  const savedDays = String(listSavedBusinessDates().length);
  return html`<div class="overview-grid">
    <article class="overview-card">
      <span>Открытый день</span><strong>${formatBusinessDate(date)}</strong>
      <small>${`${shiftsInWords(rows.length)} в текущем черновике`}</small>
      <a class="btn" href="#today" data-overview-route="today">Открыть рабочий день</a>
    </article>
    ${overviewMetricCard("hard-drive", "Сохранено локально", savedDays, "рабочих дней в этом браузере")}
  </div>`;
}

function staffNames(bridge: OverviewBridge): Html {
  // Names are trimmed before the set, so "Анна " and "Анна" are one person; rows without a name
  // leave a single empty text, which the filter drops.
  const names = [...new Set(bridge.state.rows.map((row) => row.employee.trim()))].filter(Boolean);
  if (!names.length) return overviewEmpty("users", "Сотрудники появятся после добавления выходов.");
  const lines = names.map((name) => html`<li>${icon("user")}<span data-i18n-skip>${name}</span></li>`);
  return html`<ul class="stack">${lines}</ul>`;
}

function dayMetrics(bridge: OverviewBridge, route: string): Html {
  const { revenue, hours, exits, payroll, net, hourRate } = bridge.calculateDayMetrics();
  const [card, money] = [overviewMetricCard, bridge.formatMoney];
  // Payroll of 3000 on a revenue of 12000 gives 25; without revenue it is 0 rather than a division
  // by zero.
  const payrollShare = revenue ? Math.round((payroll / revenue) * 100) : 0;
  return html`<div class="overview-grid">
    ${card("banknote", route === "finance" ? "Сбор" : "Выручка", money(revenue), shiftsInWords(exits))}
    ${card("clock-3", "Часы", formatDuration(hours), `${money(hourRate)} / час`)}
    ${card("badge-russian-ruble", "Зарплата", money(payroll), `${payrollShare}% от сбора`)}
    ${card("landmark", "Чистыми", money(net), "по текущему черновику")}
  </div>
  <p class="note">${icon("info")}Сводка по текущему черновику рабочего дня. Сохранённые цифры берутся из базы CRM.</p>`;
}

function draftView(bridge: OverviewBridge, route: string): Html {
  if (route === "shifts") return shiftsSummary(bridge);
  // Any route not named here falls to the day's metrics; `finance` differs only in the caption of
  // the first card.
  return route === "team" ? staffNames(bridge) : dayMetrics(bridge, route);
}

/**
 * Returns the started read for the caller to wait on, and undefined for a draft route.
 */
export function renderOverview(bridge: OverviewBridge, route: string): unknown {
  const entry = bridge.ROUTES[route];
  // A heading element that is absent is skipped, and a route without an entry clears the texts
  // left by the one before.
  document.getElementById("overviewEyebrow")?.replaceChildren(entry?.eyebrow ?? "");
  document.getElementById("overviewTitle")?.replaceChildren(entry?.title ?? "");
  document.getElementById("overviewDescription")?.replaceChildren(entry?.description ?? "");

  const content = document.getElementById("overviewContent");
  const startRead = ANALYSIS_READS[route];
  // Written by hand, not painted: the analysis screens fill the same element.
  if (content && !startRead) content.innerHTML = draftView(bridge, route).markup;
  // Runs even without the content element, since the read matters to the caller too.
  const read = startRead?.(bridge);
  // Has to follow both kinds of painting above. The read is not awaited, so what it paints later
  // is not covered by this call.
  if (content) globalThis.TarkelIcons?.hydrate(content);
  return read;
}
