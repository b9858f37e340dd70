/*
 * Fills the overview page for a route with headings from the route table and content below them.
 * renderOverview then takes one of two ways: a route listed in ANALYSIS_READS paints through the
 * bridge and hands its running read back to the caller, while any other gets markup built at once
 * from the open day and returns undefined. All data and formatting helpers come through the
 * bridge, and nothing is remembered between calls.
 */
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { formatBusinessDate } from "../../lib/domain/dates";
import { shiftsInWords } from "../../lib/domain/shift-figures";
import { publish } from "../../lib/publish";
import { formatDuration } from "../../lib/text";
import type { RouterBridge } from "./router-bridge";

/** The page that the three analysis routes share. For any other route it sums up the open day's draft. */

/** Each paints what its screen already holds and returns the fresh read. */
const ANALYSIS_READS: Readonly<Record<string, (bridge: RouterBridge) => unknown>> = {
  analysis(bridge) {
    // The cash pace segment has its own page and its own read, so it returns before the general
    // analysis is painted or loaded.
    if (bridge.state._ajSeg === "cash-pace") {
      bridge.renderCashPacePage();
      return bridge.loadCashPaceAnalysis();
    }
    if (bridge.state.analysis) bridge.renderAnalysisBetaLab();
    return bridge.loadAnalysis();
  },
  points(bridge) {
    // Painted ahead of the read only when the screen is on and data is already held; otherwise the
    // first paint is left until after the read has started.
    if (bridge.state.pointsBeta && bridge.state.points) bridge.renderPointsBeta();
    return bridge.loadPoints();
  },
  staff(bridge) {
    if (bridge.state.staffBeta && bridge.state.staff) bridge.renderStaffBeta();
    return bridge.loadStaffAnalysis();
  },
};

function shiftsSummary(bridge: RouterBridge): Html {
  const { date, rows } = bridge.state;
  const savedDays = String(bridge.listSavedBusinessDates().length);
  return html`<div class="overview-grid">
    <article class="overview-card">
      <span>Открытый день</span><strong>${formatBusinessDate(date)}</strong>
      <small>${`${shiftsInWords(rows.length)} в текущем черновике`}</small>
      <a class="btn" href="#today" data-overview-route="today">Открыть рабочий день</a>
    </article>
    ${bridge.overviewMetricCard("hard-drive", "Сохранено локально", savedDays, "рабочих дней в этом браузере")}
  </div>`;
}

function staffNames(bridge: RouterBridge): Html {
  // Names are trimmed before the Set, so rows that differ only in outer spaces count as one
  // person. Rows without a name shrink to a single empty string, which the filter drops.
  const names = [...new Set(bridge.state.rows.map((row) => row.employee.trim()))].filter(Boolean);
  if (!names.length) return bridge.overviewEmpty("users", "Сотрудники появятся после добавления выходов.");
  const lines = names.map((name) => html`<li>${icon("user")}<span data-i18n-skip>${name}</span></li>`);
  return html`<ul class="stack">${lines}</ul>`;
}

function dayMetrics(bridge: RouterBridge, route: string): Html {
  const { revenue, hours, exits, payroll, net, hourRate } = bridge.calculateDayMetrics();
  const { overviewMetricCard: card, formatMoney: money } = bridge;
  // Without revenue the share is 0, since the division would give NaN or Infinity. With a payroll
  // of 3000 and revenue of 12000 it is 25.
  const payrollShare = revenue ? Math.round((payroll / revenue) * 100) : 0;
  return html`<div class="overview-grid">
    ${card("banknote", route === "finance" ? "Сбор" : "Выручка", money(revenue), shiftsInWords(exits))}
    ${card("clock-3", "Часы", formatDuration(hours), `${money(hourRate)} / час`)}
    ${card("badge-russian-ruble", "Зарплата", money(payroll), `${payrollShare}% от сбора`)}
    ${card("landmark", "Чистыми", money(net), "по текущему черновику")}
  </div>
  <p class="note">${icon("info")}Сводка по текущему черновику рабочего дня. Сохранённые цифры берутся из базы CRM.</p>`;
}

function draftView(bridge: RouterBridge, route: string): Html {
  if (route === "shifts") return shiftsSummary(bridge);
  // Any route other than shifts and team falls through to the day's metrics, an unknown one
  // included.
  return route === "team" ? staffNames(bridge) : dayMetrics(bridge, route);
}

function renderOverview(bridge: RouterBridge, route: string): unknown {
  const entry = bridge.ROUTES[route];
  // A route without an entry empties the three headings, so those of the previous route do not
  // stay on.
  document.getElementById("overviewEyebrow")?.replaceChildren(entry?.eyebrow ?? "");
  document.getElementById("overviewTitle")?.replaceChildren(entry?.title ?? "");
  document.getElementById("overviewDescription")?.replaceChildren(entry?.description ?? "");

  const content = document.getElementById("overviewContent");
  const startRead = ANALYSIS_READS[route];
  // Written by hand, not painted: the analysis screens fill the same element.
  if (content && !startRead) content.innerHTML = draftView(bridge, route).markup;
  const read = startRead?.(bridge);
  // Runs after the painting, because only icons already in the element can be filled in. The read
  // is not awaited, so what it paints later is not covered by this call.
  if (content) globalThis.TarkelIcons?.hydrate(content);
  return read;
}

export const overviewView = publish("TarkelOverviewView", { create: () => Object.freeze({ renderOverview }) });
