// «Люди»: who is steady, and what has changed since the month before.

import type { AnalysisShift } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import type { Period } from "../../../lib/domain/calendar";
import { changePct, comparedMonths } from "../../../lib/domain/compared";
import { addDaysIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { groupedBy } from "../../../lib/grouped";
import { type RankedRow, rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { factsHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { exitsText, moneyText } from "../days/words";
import { NAMELESS, takingsOf } from "../month/groups";
import type { MonthSheet } from "../month/sheet";

type Shifts = readonly AnalysisShift[];

/**
 * Sums the takings of each point or person. Rows under the NAMELESS key are dropped before
 * grouping, or they would add up to one large face or point that does not exist.
 */
function takingsBy(key: "pointKey" | "employeeKey", shifts: Shifts): Map<string, number> {
  const named = shifts.filter((shift) => shift[key] !== NAMELESS);
  return new Map([...groupedBy(named, (shift) => shift[key])].map(([name, own]) => [name, takingsOf(own)]));
}

/**
 * The thresholds of the steadiness panel: finished shifts in all, exits and mean takings of one
 * person, people left after that, and rows shown in each list.
 */
const STEADY = { shifts: 15, own: 5, mean: 500, people: 3, shown: 3 };

interface Spread {
  key: string;
  name: string;
  exits: number;
  mean: number;
  /** The standard deviation against the mean. */
  spread: number;
}

/** The steadiest first. An exit that is still running says nothing yet. */
export function spreadsOf(shifts: Shifts): Spread[] {
  const finished = shifts.filter(({ isCurrent, employeeKey }) => !isCurrent && employeeKey !== NAMELESS);
  // This counts the shifts of everybody together; the limits for one person apply only after
  // grouping.
  if (finished.length < STEADY.shifts) return [];
  const scored = [...groupedBy(finished, ({ employeeKey }) => employeeKey)]
    .map(([key, own]) => {
      const mean = takingsOf(own) / own.length;
      // The variance divides by the number of exits, not by one less. Takings of 800 and 1200 have
      // a mean of 1000 and a variance of 40000, so the deviation is 200 and the spread 0.2, shown
      // as ±20%.
      const variance = sumOf(own, ({ revenue }) => (revenue - mean) ** 2) / own.length;
      // A mean of zero makes the spread NaN or infinite here. The filter on the mean below removes
      // such people before the sort, which could not order them, so it must stay ahead of it.
      return { key, name: own[0]?.employeeName ?? "", exits: own.length, mean, spread: Math.sqrt(variance) / mean };
    })
    .filter(({ exits, mean }) => exits >= STEADY.own && mean >= STEADY.mean)
    .sort((one, other) => one.spread - other.spread);
  return scored.length < STEADY.people ? [] : scored;
}

/**
 * Shows both ends of the one list that `spreadsOf` has sorted, and gives false when it is empty,
 * so that the panel is left out.
 */
export function stabilityHtml({ shifts = [] }: MonthSheet): Html | false {
  const spreads = spreadsOf(shifts);
  if (spreads.length === 0) return false;
  // The list is sorted upwards, so its last spread is the largest. Both columns get this same
  // reference, which keeps their bars comparable with each other.
  const of = spreads.at(-1)?.spread;
  const list = (title: string, tone: "good" | "warn", people: readonly Spread[]) => {
    const rows = people.map(({ key, name, exits, mean, spread }) => ({
      label: typed(name),
      value: spread,
      text: `±${Math.round(spread * 100)}%`,
      note: `ср. ${moneyText(mean)} · ${exitsText(exits)}`,
      press: { "data-key": key, "data-dossier": key, "aria-haspopup": "dialog" },
    }));
    return html`<section><h4 class="caption">${title}</h4>${rankedBarsHtml({ rows, tone, of })}</section>`;
  };
  // The second column takes the tail and reverses it, so the least steady person leads. With fewer
  // than six people the two columns share some of them.
  return panelHtml({
    title: "Стабильность",
    icon: "anchor",
    note: "разброс сбора от смены к смене",
    body: html`<div class="analysis-columns">${list("Скала", "good", spreads.slice(0, STEADY.shown))}${list(
      "Качели",
      "warn",
      spreads.slice(-STEADY.shown).reverse(),
    )}</div>`,
    foot: "меньше — надёжнее · нажатие открывает досье",
  });
}

/** So long without an exit, a person or a point is gone. The first days of a month alone do not tell it. */
const GONE_DAYS = 14;

/** Of those whom the month before knows and this one does not: the keys of those who are gone. */
function goneIn({ month, todayDate }: MonthSheet, key: "pointKey" | "employeeKey", previous: Shifts): Set<string> {
  // On 2026-07-03 the border is 2026-06-19, so whoever worked on June 25 is not yet gone. By July
  // 20 it is July 6, later than any date of June, and every key of June comes back; so it does for
  // a month that is over. The callers must therefore drop those who are present this month
  // themselves.
  const since = todayDate.startsWith(month) ? addDaysIso(todayDate, -GONE_DAYS) : todayDate;
  // ISO dates sort as text in the order of time, so plain comparison is enough.
  const seen = new Set(previous.filter(({ date }) => date >= since).map((shift) => shift[key]));
  return new Set(previous.map((shift) => shift[key]).filter((each) => !seen.has(each)));
}

interface PointChange {
  key: string;
  now: number;
  before: number;
  /** The whole month before knows nothing of it. */
  isNew: boolean;
  isGone: boolean;
}

/** The finished days against the same ones of the month before. What has moved most comes first. */
export function pointChanges(sheet: MonthSheet, previous: Shifts): PointChange[] {
  // Both months are cut to the periods given here; without such periods there is nothing to
  // compare and the list is empty.
  const periods = comparedMonths(sheet.month, sheet.todayDate);
  if (!periods) return [];
  // Both ends of the period belong to it.
  const takingsIn = (shifts: Shifts, { from, to }: Period) =>
    takingsBy(
      "pointKey",
      shifts.filter(({ date }) => from <= date && date <= to),
    );
  const [now, before] = [takingsIn(sheet.pointShifts ?? [], periods.current), takingsIn(previous, periods.previous)];
  // On the running day, too, somebody may work there.
  const present = takingsBy("pointKey", sheet.pointShifts ?? []);
  // `known` spans the whole previous month, not just the compared days. A point that first opened
  // there on the 25th is thus not called new when this month is compared up to the 10th.
  const [known, gone] = [takingsBy("pointKey", previous), goneIn(sheet, "pointKey", previous)];
  // The union of both sides keeps points that have takings in only one of the months; the other
  // side counts as 0. A fall from 9000 to 5000 moves 4000 and goes before a rise from 1000 to
  // 3000.
  return [...new Set([...now.keys(), ...before.keys()])]
    .map((key) => ({
      key,
      now: now.get(key) ?? 0,
      before: before.get(key) ?? 0,
      isNew: !known.has(key),
      isGone: !present.has(key) && gone.has(key),
    }))
    .filter((point) => point.now > 0 || point.before > 0)
    .sort((one, other) => Math.abs(other.now - other.before) - Math.abs(one.now - one.before));
}

const POINTS_SHOWN = 12;

/**
 * New and gone are settled first, as a percentage would say little about them. A null percentage
 * leaves the row without a change, and an unchanged one reads «+0%» in the muted tone.
 */
function changeText({ now, before, isNew, isGone }: PointChange): Html | false {
  if (isNew) return html`<span class="tone-good">новая</span>`;
  if (isGone) return html`<span class="tone-bad">закрыта?</span>`;
  const percent = changePct(now, before);
  if (percent === null) return false;
  const tone = percent > 0 ? "tone-good" : percent < 0 ? "tone-bad" : "muted";
  return html`<span class="${tone}">${percent < 0 ? "−" : "+"}${Math.abs(percent)}%</span>`;
}

export function pointsHtml(sheet: MonthSheet, previous: Shifts): Html | false {
  // Later entries replace earlier ones in a Map, so this month's name wins over the previous
  // month's for the same key.
  const names = new Map([...previous, ...(sheet.pointShifts ?? [])].map((shift) => [shift.pointKey, shift.pointName]));
  // The rows are cut after sorting by change, so the twelve that moved most remain. A point
  // without takings now shows its earlier sum as text, while its bar value stays 0.
  const rows = pointChanges(sheet, previous)
    .slice(0, POINTS_SHOWN)
    .map(
      (point): RankedRow => ({
        label: typed(names.get(point.key) || point.key),
        value: point.now,
        previous: point.before,
        text: moneyText(point.now || point.before),
        after: changeText(point),
      }),
    );
  const isRunning = sheet.todayDate.startsWith(sheet.month);
  if (rows.length === 0) return false;
  return panelHtml({
    title: "Точки · месяц к месяцу",
    icon: "map-pin",
    note: isRunning ? "завершённые дни · к тем же дням прошлого месяца" : "к прошлому месяцу",
    body: rankedBarsHtml({ rows, tone: "info" }),
  });
}

const FACES_SHOWN = 5;

/** Against the whole month before: whoever worked late in it is no new face. */
export function teamHtml(sheet: MonthSheet, previous: Shifts): Html {
  const { shifts = [] } = sheet;
  const names = new Map([...previous, ...shifts].map((shift) => [shift.employeeKey, shift.employeeName]));
  const [now, before] = [takingsBy("employeeKey", shifts), takingsBy("employeeKey", previous)];
  // Gives the entries of `faces` that `known` lacks, highest takings first. The order of arguments
  // decides the meaning: newcomers are missing in `before`, leavers are missing in `now`.
  const missingIn = (known: ReadonlyMap<string, number>, faces: ReadonlyMap<string, number>) =>
    [...faces].filter(([key]) => !known.has(key)).sort(([, one], [, other]) => other - one);
  // The count in the heading and the sum below cover everybody; only the names are cut. Seven
  // faces give five rows and «+2 ещё».
  const column = (title: string, verb: string, faces: readonly (readonly [string, number])[]) =>
    faces.length > 0 &&
    html`<section><h4 class="caption">${title} · ${faces.length}</h4>${factsHtml(
      faces.slice(0, FACES_SHOWN).map(([key, takings]) => [typed(names.get(key) || key), moneyText(takings)]),
    )}${faces.length > FACES_SHOWN && html`<p class="note">+${faces.length - FACES_SHOWN} ещё</p>`}
      <p class="note">${verb} ${moneyText(sumOf(faces, ([, takings]) => takings))}</p></section>`;
  const areGone = goneIn(sheet, "employeeKey", previous);
  // Leavers must pass both tests: no takings entry this month, and a long enough absence by
  // `goneIn`. Either alone would report people who still work or who were merely off for the first
  // days.
  const [come, gone] = [missingIn(before, now), missingIn(now, before).filter(([key]) => areGone.has(key))];
  return panelHtml({
    title: "Команда · приток и отток",
    icon: "users",
    note: "к прошлому месяцу",
    body:
      come.length + gone.length > 0
        ? html`<div class="analysis-columns">${column("Новые лица", "вместе собрали", come)}${column("Пропали", "в прошлом месяце делали", gone)}</div>`
        : html`<p class="note">Состав без изменений — все те же лица.</p>`,
  });
}
