/*
 * Draws the body of one person's dossier from three lists of shifts that are already narrowed to
 * that person. `dossierHtml` takes sums, plans, weeks and usual starts from the whole shifts, and
 * the ranking of points from the shifts divided by point, because one route may pass several. The
 * month before serves a single figure, the change of the average shift. Each part leaves something
 * out or shows a gap when there is too little data.
 */
import type { AnalysisShift } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { sumCoverage, tidyDecimal } from "../../../lib/domain/analysis";
import { sumOf } from "../../../lib/domain/money";
import { groupedBy } from "../../../lib/grouped";
import { barChartHtml } from "../../../lib/screen/charts/bars";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { changeHtml, tileHtml } from "../../../lib/screen/look/figures";
import { toneClass } from "../../../lib/screen/look/tone";
import { coverageText, exitsText, moneyText } from "../days/words";
import { startHour } from "../hours";
import { takingsOf } from "../month/groups";
import { plansOf } from "../month/plans";

type Shifts = readonly AnalysisShift[];

interface PersonMonth {
  shifts: Shifts;
  /** The shifts, divided among the points of their routes. */
  pointShifts: Shifts;
  /** Of the month before. */
  previous: Shifts;
}

/**
 * Exits may be fractions, and `tidyDecimal` clears the noise of adding them.
 */
const exitsOf = (shifts: Shifts) => tidyDecimal(sumOf(shifts, ({ exits }) => exits));

const FEWEST_TO_COMPARE = 2;

/** What a shift brings, against the month before, in whole per cent. */
function changeOf({ shifts, previous }: Pick<PersonMonth, "shifts" | "previous">): number | null {
  // One shift is no average, so either month with fewer than two gives no comparison.
  if (shifts.length < FEWEST_TO_COMPARE || previous.length < FEWEST_TO_COMPARE) return null;
  const before = takingsOf(previous) / previous.length;
  // Averages per shift, not totals: 6000 a shift after 4000 is 1.5 − 1, or 50. A month before
  // without takings gives `null` instead of a division by zero.
  return before > 0 ? Math.round((takingsOf(shifts) / shifts.length / before - 1) * 100) : null;
}

/**
 * Handed to `plansOf` as the least number of planned shifts; without a result the line about plans
 * is left out.
 */
const FEWEST_PLANNED = 3;

/**
 * The number of labels sets the number of columns, and the last index, 4, is the bound used in
 * `weeksHtml`.
 */
const WEEKS = ["н1", "н2", "н3", "н4", "н5"];

/** By the day of the month: 1 to 7, 8 to 14 and so on. */
function weeksHtml(shifts: Shifts): Html {
  // `slice(8)` cuts the day out of an ISO date. The 7th gives floor(6 / 7) = 0, the 8th gives 1
  // and the 31st gives 4, so the fifth week holds the 29th to the 31st.
  const weeks = WEEKS.map((_, week) =>
    shifts.filter(({ date }) => Math.min(4, Math.floor((Number(date.slice(8)) - 1) / 7)) === week),
  );
  // A week without shifts has the value `null`, a gap rather than a zero, and its title says that
  // the person did not work. The others are divided by exits, not by the number of shifts.
  return barChartHtml({
    label: "Недели месяца",
    points: weeks.map((own, week) => ({
      label: WEEKS[week] ?? "",
      title: `Неделя ${week + 1}: ${own.length > 0 ? exitsText(exitsOf(own)) : "не работал"}`,
    })),
    series: [
      {
        label: "ср. за смену",
        tone: "info",
        values: weeks.map((own) => (own.length > 0 ? takingsOf(own) / exitsOf(own) : null)),
      },
    ],
    format: moneyText,
    formatAxis: moneyText,
    showsValues: true,
    empty: "Сбора за месяц нет",
  });
}

const POINTS_SHOWN = 3;

function pointsHtml(shifts: Shifts): Html {
  // Grouped by key and labelled with the name in the group's first shift. Sorting comes before the
  // cut, so the three points with the highest takings remain.
  const rows = [...groupedBy(shifts, ({ pointKey }) => pointKey).values()]
    .map((own) => ({
      label: own[0]?.pointName ? typed(own[0].pointName) : "Без точки",
      value: takingsOf(own),
      note: exitsText(exitsOf(own)),
    }))
    .sort((one, other) => other.value - one.value)
    .slice(0, POINTS_SHOWN);
  return rankedBarsHtml({ rows, tone: "info", format: moneyText });
}

const HOURS_SHOWN = 2;

/**
 * Returns the most frequent starting hours, or an empty string when no shift has a start; the
 * caller then omits the line. Starts of 11, 11, 11, 14, 14 and 16 give «11:00, 14:00».
 */
function usualStarts(shifts: Shifts): string {
  const started = shifts.filter((shift) => startHour(shift) !== undefined);
  return [...groupedBy(started, (shift) => `${startHour(shift)}:00`)]
    .sort(([, one], [, other]) => other.length - one.length)
    .slice(0, HOURS_SHOWN)
    .map(([hour]) => hour)
    .join(", ");
}

export function dossierHtml(month: PersonMonth, key: string, sign: string): Html {
  const { shifts, pointShifts } = month;
  // Guards the average below, which divides by the number of shifts.
  if (shifts.length === 0) return html`<p class="note">Нет данных за месяц</p>`;
  const coverage = sumCoverage(shifts);
  const plans = plansOf(shifts, FEWEST_PLANNED);
  // 60 is still good and 40 still a warning; 39 is bad.
  const planTone = plans && (plans.percent >= 60 ? "good" : plans.percent >= 40 ? "warn" : "bad");
  const starts = usualStarts(shifts);
  const change = changeOf(month);
  // The count is of shifts, not exits, and the average per shift uses the same divisor, so these
  // figures agree with each other.
  const figures = [
    { caption: "сбор", figure: moneyText(takingsOf(shifts)) },
    { caption: "смен", figure: shifts.length },
    { caption: `${sign}/учтённый час`, figure: moneyText(coverage.rate), note: coverageText(coverage) },
    {
      caption: `${sign}/смену`,
      figure: moneyText(takingsOf(shifts) / shifts.length),
      change: changeHtml(change),
      note: change !== null && "Средняя смена к прошлому месяцу",
    },
  ];
  return html`<div class="analysis-figures">${figures.map(tileHtml)}</div>
    ${
      plans &&
      html`<p class="analysis-plans">${icon("target", toneClass(planTone))}<span>${`План взят в ${plans.hits} из ${plans.planned} смен`}</span><b class="${toneClass(planTone)}">${plans.percent}%</b></p>`
    }
    <section><h3 class="caption">Недели месяца · ср. за смену</h3>${weeksHtml(shifts)}</section>
    <section><h3 class="caption">Его точки</h3>${pointsHtml(pointShifts)}</section>
    ${starts && html`<p class="note">${`Любимое время начала: ${starts}`}</p>`}
    ${buttonHtml({ label: "Показать весь месяц через него", icon: "filter", marks: { "data-dossier-filter": key } })}`;
}
