// The conversion view: how many of a period's leads got how far, and from where.
import type { FunnelPeriod, HiringFunnel } from "../../../contracts/hiring-funnel";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { formatNumber } from "../../../lib/domain/money";
import { LEAD_SOURCE_MAP } from "../../../lib/domain/staff-tables";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { stripHtml } from "../../../lib/screen/look/figures";
import { panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { animateCountUp } from "../../../lib/screen/motion/motion";
import { createRead } from "../../../lib/screen/read";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import { leadTone } from "./tones";

const COUNT_UP_MS = 650;
const PERIODS: readonly { value: FunnelPeriod; label: string }[] = [
  { value: "all", label: "Всё время" },
  { value: "30", label: "30 дней" },
  { value: "7", label: "7 дней" },
];

/**
 * Whole numbers go through formatNumber(); others keep one decimal with a comma, so 11.14 becomes
 * "11,1".
 */
const decimal = (value: number) => (Number.isInteger(value) ? formatNumber(value) : value.toFixed(1).replace(".", ","));

/**
 * A stage without a numeric average keeps null, not 0. stagesHtml() leaves the clock out for null,
 * while a real 0 is shown as "0 дн".
 */
function parseFunnel(reply: Reply): HiringFunnel {
  return {
    totalLeads: asNumber(reply.totalLeads),
    winRate: asNumber(reply.winRate),
    contactRate: asNumber(reply.contactRate),
    refusedRate: asNumber(reply.refusedRate),
    stages: asRecords(reply.stages).map(({ code, label, count, avgDaysInStage }) => ({
      code: asText(code),
      label: asText(label),
      count: asNumber(count),
      avgDaysInStage: typeof avgDaysInStage === "number" ? avgDaysInStage : null,
    })),
    sources: asRecords(reply.sources).map(({ source, total, conversionPct }) => ({
      source: asText(source),
      total: asNumber(total),
      conversionPct: asNumber(conversionPct),
    })),
  };
}

function statsHtml({ totalLeads, winRate, contactRate, refusedRate }: HiringFunnel) {
  // The attribute holds the raw number and the text the formatted one. paintFigures() reads the
  // attribute back as the target of the count-up, so it must stay unformatted.
  const figure = (value: number, suffix = "%") =>
    html`<span data-count-up="${value}">${decimal(value)}</span>${suffix}`;
  return stripHtml([
    { caption: "Лидов в воронке", icon: "users", tone: "info", figure: figure(totalLeads, "") },
    { caption: "Записаны", icon: "trophy", tone: "good", figure: figure(winRate) },
    { caption: "Дошли до контакта", icon: "phone-call", tone: "warn", figure: figure(contactRate) },
    { caption: "Отказы", icon: "user-x", tone: "bad", figure: figure(refusedRate) },
  ]);
}

function stagesHtml({ stages, totalLeads }: HiringFunnel) {
  if (!stages.length) return html`<p class="note">Нет данных</p>`;
  const rows = stages.map(({ code, label, count, avgDaysInStage: days }, place) => {
    // The first stage has no predecessor and counts as following 0. In both that case and after an
    // empty stage the share is left out, since there is nothing to divide by. With 45 before and
    // 20 here it reads 44%.
    const before = stages[place - 1]?.count ?? 0;
    const step = before > 0 && html`<span>${`${Math.round((100 * count) / before)}% с пред. этапа`}</span>`;
    const stay =
      days !== null && html`<span title="Среднее время на этапе">${icon("clock")}${`${decimal(days)} дн`}</span>`;
    return {
      label,
      value: count,
      tone: leadTone(code),
      note: html`<span class="candidate-facts">${step}${stay}</span>`,
    };
  });
  // The scale takes in the total and the largest stage, so no bar is longer than it, and the 1
  // keeps it above zero for an empty funnel.
  return rankedBarsHtml({ rows, size: "funnel", of: Math.max(1, totalLeads, ...stages.map(({ count }) => count)) });
}

function sourcesHtml({ sources }: HiringFunnel) {
  if (!sources.length) return html`<p class="note">Источники не заполнены</p>`;
  // A source that LEAD_SOURCE_MAP does not know is shown by its raw code.
  const rows = sources.map(({ source, total, conversionPct }) => ({
    label: html`<span class="candidate-facts">${serviceBrandHtml(source)}${LEAD_SOURCE_MAP[source] ?? source}</span>`,
    value: total,
    after: `лид. · ${decimal(conversionPct)}%`,
  }));
  return rankedBarsHtml({ rows });
}

/**
 * Paints the period buttons and returns the read. Nothing is requested yet: the page calls load()
 * when the view is entered.
 */
export function createFunnel(host: Host) {
  const { funnelPeriods, funnelNotice, funnelFigures } = findElements({
    funnelPeriods: "element",
    funnelNotice: "element",
    funnelFigures: "element",
  });
  // Shared by the buttons and the request's address.
  let period = "all";

  function paintFigures(funnel: HiringFunnel | undefined): void {
    if (!funnel) return void paint(funnelFigures, html``);
    const panels = [
      panelHtml({ title: "Воронка по этапам", body: stagesHtml(funnel) }),
      panelHtml({ title: "Источники лидов", body: sourcesHtml(funnel) }),
    ];
    // The count-up starts only if paint() answers true; otherwise the figures are left standing.
    if (!paint(funnelFigures, html`${statsHtml(funnel)}${panelGridHtml(panels)}`)) return;
    for (const figure of funnelFigures.querySelectorAll<HTMLElement>("[data-count-up]")) {
      const target = Number(figure.dataset.countUp);
      // A fraction is counted in tenths and divided back for display: 11.1 runs to 111 and ends as
      // "11,1". A whole number such as 45 runs to 45 as it is.
      const steps = Number.isInteger(target) ? 1 : 10;
      const format = (value: number) => decimal(value / steps);
      animateCountUp(figure, target * steps, gamifReduceMotion(), { format, dur: COUNT_UP_MS });
    }
  }

  const read = createRead(host, {
    // Built anew for each request, so it takes the city and the period of that moment.
    url: () => withQuery("/api/hiring/funnel", { city: host.city.code(), period }),
    parse: parseFunnel,
    paint: paintFigures,
    notice: () => funnelNotice,
    failure: "Не удалось загрузить воронку",
  });

  function paintPeriods(): void {
    patch(
      funnelPeriods,
      segmentsHtml({ label: "Период", mark: "data-funnel-period", chosen: period, choices: PERIODS }),
    );
  }

  // The period has to be set before load(), which builds its address from it. The buttons are
  // repainted first, so the choice shows before the answer arrives.
  function choosePeriod(chosen: string): Promise<boolean> {
    period = chosen;
    paintPeriods();
    return read.load();
  }

  paintPeriods();
  bindActions(host, funnelPeriods, { click: { "funnel-period": choosePeriod } });
  return read;
}
