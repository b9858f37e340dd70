/*
 * Turns the month's sheet and stats into a row of small tiles, each with one figure and a note.
 * Every tile has its own function, which returns false when the data is too thin for its figure.
 * `monthTiles` calls them in the order of `TILES` and drops the false ones, so a new tile needs
 * only a function and a place in that list.
 */
import type { AnalysisShift } from "../../../contracts/analysis";
import { html } from "../../../lib/dom/html";
import { tidyDecimal } from "../../../lib/domain/analysis";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { daysText } from "../../../lib/domain/counts";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import type { Tile } from "../../../lib/screen/look/figures";
import { pluralize } from "../../../lib/text";
import { exitsText, moneyText } from "../days/words";
import { plansOf } from "../month/plans";
import type { MonthSheet } from "../month/sheet";
import { calendarOf, countPast, type MonthStats } from "../month/stats";
import { medianOf, potentialOf } from "./pace";

type TileOf = (sheet: MonthSheet, stats: MonthStats) => Tile | false;

function idle(sheet: MonthSheet): Tile | false {
  // Today is left out, since a day that has not ended may still get an exit.
  const passed = calendarOf(sheet, sheet.days, new Set()).filter(({ date }) => date < sheet.todayDate).length;
  const days = countPast(calendarOf(sheet, sheet.days, new Set()), "idle", sheet.todayDate);
  // The tone changes only above a fifth: of 20 passed days, 4 idle ones stay neutral and 5 warn.
  // Without a passed day, as on the first of the month, there is no tile.
  return (
    passed > 0 && {
      caption: "Простой",
      icon: "moon",
      tone: days > passed * 0.2 ? "warn" : undefined,
      figure: daysText(days),
      note: `без выходов из ${passed} прошедших`,
    }
  );
}

/**
 * Compares the mean takings of a closed day by weekday. Means are used because a month may hold
 * five Mondays but only four Fridays, and sums would favour the Mondays.
 */
function magnet(_sheet: MonthSheet, { closed }: MonthStats): Tile | false {
  const weekdays = WEEKDAYS_SHORT.map((name, index) => {
    const own = closed.filter(({ date }) => weekdayIndex(date) === index);
    return { name, mean: own.length > 0 ? sumOf(own, ({ takings }) => takings) / own.length : 0 };
  }).filter(({ mean }) => mean > 0);
  const sorted = weekdays.toSorted((one, other) => other.mean - one.mean);
  const [best, worst] = [sorted[0], sorted.at(-1)];
  // With a single weekday left, best and worst are the same object, and there is nothing to
  // compare.
  if (!best || !worst || best === worst) return false;
  const ratio = best.mean / worst.mean;
  // Means of 3000 and 2000 give a ratio of 1.5, which is shown; at 1.05 or below the weekdays
  // count as equal and the note names only the mean.
  const times = ratio > 1.05 ? ` · ×${formatNumber(Math.round(ratio * 10) / 10)} к худшему (${worst.name})` : "";
  return { caption: "День-магнит", icon: "magnet", figure: best.name, note: `ср. ${moneyText(best.mean)}${times}` };
}

function median(_sheet: MonthSheet, { closed }: MonthStats): Tile | false {
  const note = "типичный активный день (без выбросов)";
  return (
    closed.length >= 3 && {
      caption: "Медиана дня",
      icon: "chart-no-axes-column",
      figure: moneyText(medianOf(closed)),
      note,
    }
  );
}

/**
 * The division by exits is reached only when there are some; the hourly rate is added to the note
 * only when the coverage has one.
 */
function perExit(_sheet: MonthSheet, { takings, exits, coverage }: MonthStats): Tile | false {
  const rate = coverage.rate === null ? "" : ` · ${moneyText(coverage.rate)}/ч`;
  return (
    exits > 0 && {
      caption: "За выход",
      icon: "footprints",
      figure: moneyText(takings / exits),
      note: `${exitsText(exits)}${rate}`,
    }
  );
}

function atWork({ pointShifts = [] }: MonthSheet): Tile | false {
  // Sets count each person and point once, however many shifts they share.
  const people = new Set(pointShifts.map(({ employeeKey }) => employeeKey)).size;
  const points = new Set(pointShifts.map(({ pointKey }) => pointKey)).size;
  const note = `${points} ${pluralize(points, "точка", "точки", "точек")} за месяц`;
  return people > 0 && { caption: "В деле", icon: "users", figure: `${people} чел`, note };
}

function weekend(_sheet: MonthSheet, { worked, takings }: MonthStats): Tile | false {
  // Weekday indexes start from Monday at 0, so 5 and 6 are Saturday and Sunday.
  const own = sumOf(
    worked.filter(({ date }) => weekdayIndex(date) >= 5),
    (day) => day.takings,
  );
  // This may be NaN when nothing was taken, but then `own` is 0 and the tile is not made.
  const share = `${Math.round((own / takings) * 100)}%`;
  return (
    own > 0 && {
      caption: "Выходные",
      icon: "calendar-days",
      figure: share,
      note: `${moneyText(own)} — доля Сб+Вс в сборе`,
    }
  );
}

function plans({ shifts = [] }: MonthSheet): Tile | false {
  const reached = plansOf(shifts, 10);
  return (
    reached !== undefined && {
      caption: "План выходов",
      icon: "target",
      tone: reached.percent >= 60 ? "good" : "warn",
      figure: `${reached.percent}%`,
      note: `взят в ${reached.hits} из ${reached.planned} смен`,
    }
  );
}

function potential(_sheet: MonthSheet, { closed }: MonthStats): Tile | false {
  const { more, top } = potentialOf(closed);
  const note = `если каждый день — как средний из топ-5 (${moneyText(top)})`;
  // Eight closed days are required because the mean of the best five says little about a month of
  // five or six; gains under 1000 are not shown either.
  return (
    closed.length >= 8 && more >= 1000 && { caption: "Потенциал", icon: "rocket", figure: `+${moneyText(more)}`, note }
  );
}

/** The person and the point that do best together, once they have met often enough. */
function pair({ pointShifts = [] }: MonthSheet): Tile | false {
  const pairs = new Map<string, AnalysisShift[]>();
  for (const shift of pointShifts) {
    // Person and point together make the key, so someone who works at two points forms two pairs.
    const key = `${shift.employeeKey}|${shift.pointKey}`;
    pairs.set(key, [...(pairs.get(key) ?? []), shift]);
  }
  // Pairs under three exits go before the sort, which also keeps zero out of the division. Then
  // 9000 over 3 exits beats 10000 over 4, by 3000 to 2500 for an exit.
  const [best] = [...pairs.values()]
    .map((own) => ({
      own,
      exits: tidyDecimal(sumOf(own, ({ exits }) => exits)),
      takings: sumOf(own, ({ revenue }) => revenue),
    }))
    .filter(({ exits }) => exits >= 3)
    .sort((one, other) => other.takings / other.exits - one.takings / one.exits);
  const shift = best?.own[0];
  // The limit of ten counts all rows of the month, not those of the winning pair.
  if (!shift || !best || pointShifts.length < 10) return false;
  const names = `${shift.employeeName.split(" ")[0] || "—"} × ${shift.pointName || "—"}`;
  return {
    caption: "Связка",
    icon: "link-2",
    figure: html`<span class="analysis-words" data-i18n-skip>${names}</span>`,
    note: `ср. ${moneyText(best.takings / best.exits)} · ${exitsText(best.exits)}`,
  };
}

const TILES: readonly TileOf[] = [idle, magnet, median, perExit, atWork, weekend, plans, potential, pair];

export function monthTiles(sheet: MonthSheet, stats: MonthStats): Tile[] {
  // The comparison with false also narrows the type to `Tile`.
  return TILES.map((tile) => tile(sheet, stats)).filter((tile) => tile !== false);
}
