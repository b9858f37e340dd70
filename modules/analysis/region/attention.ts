/*
 * Turns the state of a region into a short list of things that need attention, and draws them as
 * links in one panel. Discrepancies and overdue tasks come from ready counts, while the findings
 * about plans and trends are worked out from the cities. The panel is never without a row: when
 * nothing is wrong, a single good finding stands in.
 */
import type { RegionAnalysis, RegionAnalysisCity } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { citiesText } from "../../../lib/domain/counts";
import { panelHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";
import { endsBelow } from "./money";

/**
 * The list is cut from its end, so the order in which findings are written below is their order of
 * importance.
 */
const SHOWN = 6;
const BEHIND_PERCENT = 85;

interface Finding {
  tone: Tone;
  icon: string;
  title: string;
  /** City names among it, which are never translated. */
  names?: string;
  /**
   * Shown only where a finding has no names.
   */
  text?: string;
  link: "#integrity" | "#tasks" | "#regional";
}

function namesOf(cities: readonly RegionAnalysisCity[]): string {
  return cities.map(({ title }) => title).join(", ");
}

export function findingsOf({
  cities,
  tasks,
  integrity,
}: Pick<RegionAnalysis["regional"], "cities" | "tasks" | "integrity">): Finding[] {
  // Strictly below: a city expected to reach exactly 85 per cent is not behind. One city may stand
  // here and among the falling ones too.
  const behind = cities.filter((city) => endsBelow(BEHIND_PERCENT, city));
  // The title speaks of a forecast as soon as one city behind has a forecast that differs from its
  // takings. Where the two are equal for all of them, the shortfall is already a fact.
  const isForeseen = behind.some(({ forecastRevenue, revenue }) => forecastRevenue !== revenue);
  const falling = cities.filter(({ trendPct }) => trendPct !== null && trendPct < 0);
  // Written as a negated comparison so that a goal which is no number counts as missing, along
  // with zero and negative ones.
  const unplanned = cities.filter(({ monthGoal }) => !(monthGoal > 0));
  // A condition that does not hold leaves false in its place, which the filter below removes.
  const findings: (Finding | false)[] = [
    integrity.critical > 0 && {
      tone: "bad",
      icon: "shield-alert",
      title: `${integrity.critical} ${pluralize(integrity.critical, "критичное расхождение", "критичных расхождения", "критичных расхождений")}`,
      text: "Открыть центр расхождений",
      link: "#integrity",
    },
    tasks.overdue > 0 && {
      tone: "warn",
      icon: "clock-alert",
      title: `${tasks.overdue} ${pluralize(tasks.overdue, "просроченная задача", "просроченные задачи", "просроченных задач")}`,
      text: "Разобрать сроки и ответственных",
      link: "#tasks",
    },
    behind.length > 0 && {
      tone: "warn",
      icon: "target",
      title: `${citiesText(behind.length)} ниже ${BEHIND_PERCENT}% плана${isForeseen ? " по прогнозу" : ""}`,
      names: namesOf(behind),
      link: "#regional",
    },
    falling.length > 0 && {
      tone: "bad",
      icon: "trending-down",
      title: `Отрицательный тренд: ${falling.length}`,
      names: falling.map(({ title, trendPct }) => `${title} −${Math.abs(trendPct ?? 0)}%`).join(" · "),
      link: "#regional",
    },
    unplanned.length > 0 && {
      tone: "info",
      icon: "calendar-plus",
      title: `Без плана: ${unplanned.length}`,
      names: namesOf(unplanned),
      link: "#regional",
    },
  ];
  const found = findings.filter((finding) => finding !== false);
  if (found.length > 0) return found.slice(0, SHOWN);
  const text = "Регион идёт без открытых расхождений и просрочек";
  return [{ tone: "good", icon: "circle-check", title: "Критичных сигналов нет", text, link: "#regional" }];
}

export function controlHtml(region: RegionAnalysis["regional"]): Html {
  const { tasks, integrity } = region;
  // These counts stand in the heading even when they are zero, unlike the findings.
  const counts = [
    ["#tasks", tasks.active, "активно"],
    ["#tasks", tasks.review, "на проверке"],
    ["#integrity", integrity.total, pluralize(integrity.total, "расхождение", "расхождения", "расхождений")],
  ] as const;
  // Names are wrapped in data-i18n-skip to keep them from translation; the plain text stays open
  // to it.
  const rows = findingsOf(region).map(
    (finding) => html`<a class="analysis-finding" href="${finding.link}">
      ${icon(finding.icon, toneClass(finding.tone))}
      <span><b>${finding.title}</b> <span class="note">${finding.names ? html`<span data-i18n-skip>${finding.names}</span>` : finding.text}</span></span>
      ${icon("chevron-right")}
    </a>`,
  );
  return panelHtml({
    title: "Задачи и расхождения",
    icon: "list-checks",
    note: html`<span class="analysis-counts">${counts.map(([link, count, word]) => html`<a href="${link}"><b>${count}</b> <span>${word}</span></a>`)}</span>`,
    body: rows,
    isFlush: true,
  });
}
