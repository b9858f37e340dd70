// What stands out in a city's month, in words. The filter of the days does not narrow it.

import type { AnalysisShift } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { sumCoverage } from "../../../lib/domain/analysis";
import { mondayOf, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { changePct } from "../../../lib/domain/compared";
import { sumOf } from "../../../lib/domain/money";
import { groupedBy } from "../../../lib/grouped";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";
import { sumsByHour } from "../hours";
import { NAMELESS, takingsOf } from "../month/groups";
import type { MonthSheet } from "../month/sheet";
import { moneyText } from "./words";

/**
 * With `press` the row is drawn as a button that carries these marks; without it, as plain text.
 */
interface Signal {
  tone: Tone;
  icon: string;
  text: string;
  /** Filters by the point, or opens the person's dossier. */
  press?: Marks;
}

type Shifts = readonly AnalysisShift[];

/**
 * Rows in the folded panel; the rest wait behind the button in its foot.
 */
const SHOWN = 4;

const exitsOf = (shifts: Shifts) => sumOf(shifts, ({ exits }) => exits);
/**
 * Distinct dates: two people at one point on the same day make one day, not two.
 */
const datesIn = (shifts: Shifts) => new Set(shifts.map(({ date }) => date)).size;
/**
 * Divides by zero on an empty list, so callers check `datesIn` first.
 */
const perDay = (shifts: Shifts) => takingsOf(shifts) / datesIn(shifts);
/**
 * Shifts without a point are left out, or they would be compared as if they were one point.
 */
const byPoint = (shifts: Shifts) =>
  groupedBy(
    shifts.filter(({ pointKey }) => pointKey !== NAMELESS),
    ({ pointKey }) => pointKey,
  );
const byPerson = (shifts: Shifts) =>
  groupedBy(
    shifts.filter(({ employeeKey }) => employeeKey !== NAMELESS),
    ({ employeeKey }) => employeeKey,
  );
const nameOf = ([shift]: Shifts) => shift?.employeeName ?? "";
const dossierOf = ([shift]: Shifts): Marks => ({ "data-dossier": shift?.employeeKey });

/**
 * Fewest dates in either month, least average day in the earlier one, least change in per cent,
 * and how many points are told.
 */
const MOVE = { days: 3, from: 3000, percent: 25, shown: 3 };

/** By their average days: a point that was staffed less often is no weaker for that. */
function movedPoints(shifts: Shifts, previous: Shifts): Signal[] {
  const known = byPoint(previous);
  return [...byPoint(shifts)]
    .flatMap(([key, own]) => {
      const earlier = known.get(key) ?? [];
      // The dates are checked before `perDay` is asked, which spares it an empty list. A point
      // with no shifts in the month before has no dates there and is dropped here.
      if (datesIn(own) < MOVE.days || datesIn(earlier) < MOVE.days || perDay(earlier) < MOVE.from) return [];
      // Without a computable change the point counts as unmoved and drops out on the next line.
      const change = changePct(perDay(own), perDay(earlier)) ?? 0;
      return Math.abs(change) < MOVE.percent ? [] : [{ key, own, change }];
    })
    .sort((one, other) => Math.abs(other.change) - Math.abs(one.change))
    .slice(0, MOVE.shown)
    .map(({ key, own, change }) => ({
      tone: change > 0 ? "good" : "bad",
      icon: change > 0 ? "trending-up" : "trending-down",
      text: `Точка «${own[0]?.pointName ?? ""}»: ${change > 0 ? "+" : "−"}${Math.abs(change)}% к прошлому месяцу (ср. ${moneyText(perDay(own))}/день)`,
      press: { "data-point": key },
    }));
}

/**
 * `exits` is the least for each of the weeks, not for their sum.
 */
const TREND = { weeks: 3, exits: 2, shown: 2 };

function risingAndFalling(shifts: Shifts): Signal[] {
  return [...byPerson(shifts).values()]
    .flatMap((own) => {
      // Sorted by Monday before the cut, so the last three are the latest ones whatever order the
      // shifts came in.
      const weeks = [...groupedBy(own, ({ date }) => mondayOf(date))]
        .sort(([one], [other]) => one.localeCompare(other))
        .slice(-TREND.weeks)
        .map(([, week]) => week);
      // Also guards the division below: each week that gets past it has at least two exits.
      if (weeks.length < TREND.weeks || weeks.some((week) => exitsOf(week) < TREND.exits)) return [];
      const [first = 0, second = 0, third = 0] = weeks.map((week) => takingsOf(week) / exitsOf(week));
      // Both steps must go the same way, strictly: 10000, 10000, 12000 is no rise.
      const rises = first < second && second < third;
      if (!rises && !(first > second && second > third)) return [];
      // From the first week to the third, the middle one ignored: 10000, 9000, 8000 gives 20.
      // `Math.max` keeps a first week without takings from dividing by zero.
      return [{ own, rises, change: Math.round((Math.abs(third - first) / Math.max(1, first)) * 100) }];
    })
    .sort((one, other) => other.change - one.change)
    .slice(0, TREND.shown)
    .map(({ own, rises, change }) => ({
      tone: rises ? "good" : "warn",
      icon: rises ? "rocket" : "life-buoy",
      text: rises
        ? `${nameOf(own)} растёт 3 недели подряд (+${change}% к ср. смене)`
        : `${nameOf(own)} снижается 3 недели подряд (−${change}%) — стоит поговорить`,
      press: dossierOf(own),
    }));
}

/**
 * Fewest dates for a weekday to be judged, fewest such weekdays, and the share of the mean below
 * which the weakest is told.
 */
const WEAK = { dates: 2, weekdays: 4, share: 0.75 };

function weakWeekday(shifts: Shifts): Signal[] {
  const byWeekday = groupedBy(shifts, ({ date }) => String(weekdayIndex(date)));
  // Names and groups meet by index, so `WEEKDAYS_SHORT` must run in the order that `weekdayIndex`
  // counts.
  const weekdays = WEEKDAYS_SHORT.flatMap((name, index) => {
    const own = byWeekday.get(String(index)) ?? [];
    return datesIn(own) < WEAK.dates ? [] : [{ name, mean: perDay(own) }];
  });
  if (weekdays.length < WEAK.weekdays) return [];
  // The mean of the weekday means, so a weekday with more dates weighs no more than another. Four
  // weekdays at 4000, two at 5000 and one at 2000 give 28000 / 7 = 4000, and the limit is 3000.
  const mean = sumOf(weekdays, (weekday) => weekday.mean) / weekdays.length;
  // Needs at least one weekday, which the check above ensures. Of equals the earlier weekday
  // stays.
  const weakest = weekdays.reduce((kept, weekday) => (weekday.mean < kept.mean ? weekday : kept));
  if (weakest.mean >= mean * WEAK.share) return [];
  const text = `${weakest.name} стабильно слабее: ср. ${moneyText(weakest.mean)} против ${moneyText(mean)} по месяцу`;
  return [{ tone: "warn", icon: "calendar-x", text }];
}

/**
 * Both `from` and `to` are included. With more than `most` empty hours nothing is said at all.
 */
const EMPTY_HOURS = { from: 11, to: 19, shifts: 30, most: 3 };

function emptyHours(shifts: Shifts): Signal[] {
  if (shifts.length < EMPTY_HOURS.shifts) return [];
  // The position in the list is the hour itself, hence the comparison of `hour` with the bounds.
  const empty = sumsByHour(shifts).flatMap(({ exits }, hour) =>
    exits === 0 && hour >= EMPTY_HOURS.from && hour <= EMPTY_HOURS.to ? [`${hour}:00`] : [],
  );
  if (empty.length === 0 || empty.length > EMPTY_HOURS.most) return [];
  const text = `${empty.length > 1 ? "Часы" : "Час"} ${empty.join(", ")} пустует — на смены в это время никто не выходил`;
  return [{ tone: "info", icon: "clock-3", text }];
}

/**
 * Both must be reached, in exits and hours with countable time, so that one lucky shift does not
 * win.
 */
const STAR = { exits: 5, hours: 15 };

function star(shifts: Shifts): Signal[] {
  const [best] = [...byPerson(shifts).values()]
    .map((own) => ({ own, ...sumCoverage(own) }))
    .filter(({ eligible, eligibleHours }) => eligible >= STAR.exits && eligibleHours >= STAR.hours)
    .sort((one, other) => (other.rate ?? 0) - (one.rate ?? 0));
  if (!best) return [];
  // Exits can be shares of a route; two decimals hide the tail that adding them leaves.
  const exits = Math.round(best.eligible * 100) / 100;
  const count = `${exits} ${pluralize(exits, "смене", "сменах", "сменах")}`;
  const text = `Лучший сбор за учтённый час: ${nameOf(best.own)} — ${moneyText(best.rate)}/час на ${count} с надёжным временем`;
  return [{ tone: "good", icon: "star", text, press: dossierOf(best.own) }];
}

/**
 * Gathers all kinds of signal from the shifts divided by point. Trends and weekday averages get
 * finished days, while empty hours and the star also count the running day, whose starts and
 * countable hours are already real. `previous` may be empty, and then no point is said to have
 * moved.
 */
export function signalsOf(sheet: MonthSheet, previous: Shifts = []): Signal[] {
  const { pointShifts = [] } = sheet;
  // A day that is still running would pass for a fall of whoever works on it.
  const finished = pointShifts.filter(({ isCurrent }) => !isCurrent);
  // The order is the priority: the folded panel shows the first four. At most 3 + 2 + 1 + 1 + 1 =
  // 8 can come.
  return [
    ...movedPoints(finished, previous),
    ...risingAndFalling(finished),
    ...weakWeekday(finished),
    ...emptyHours(pointShifts),
    ...star(pointShifts),
  ];
}

/**
 * Returns `false` for no signals, so that no empty panel is drawn.
 */
export function signalsHtml(signals: readonly Signal[], showsAll: boolean): Html | false {
  if (signals.length === 0) return false;
  const rows = signals.slice(0, showsAll ? undefined : SHOWN).map(({ tone, icon: name, text, press }) => {
    const content = html`${icon(name, toneClass(tone))}<span>${text}</span>`;
    return press
      ? html`<li><button class="analysis-signal" type="button"${marksHtml(press)}>${content}${icon("chevron-right")}</button></li>`
      : html`<li class="analysis-signal">${content}</li>`;
  });
  // Counted from the full list, not from the rows drawn, so the button remains when all are shown
  // and can fold them again. Five signals give «Ещё 1»; four give no foot.
  const more = signals.length - SHOWN;
  return panelHtml({
    title: "Сигналы города · весь месяц",
    icon: "radar",
    note: "наблюдения, не доказанные причины",
    isFlush: true,
    body: html`<ul class="analysis-signals">${rows}</ul>`,
    foot:
      more > 0 &&
      buttonHtml({
        label: showsAll ? "Свернуть" : `Ещё ${more}`,
        kind: "quiet",
        isSmall: true,
        marks: { "data-signals-more": true },
      }),
  });
}
