/*
 * Turns a month's view into two tables: the journal, whose rows unfold into a day's facts, and the
 * full sheet with the headers it arrived with. Both read the filtered days from the view and
 * change nothing in it. Body cells are worked out from a day by the column definitions, whereas
 * the totals are prepared beforehand and must carry the same keys as the columns. Days without a
 * row are told under the journal in words, drawn from the calendar instead of the filtered days.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, type Marks } from "../../../lib/dom/marks";
import { tidyDecimal } from "../../../lib/domain/analysis";
import { weekdayIndex } from "../../../lib/domain/calendar";
import { daysText } from "../../../lib/domain/counts";
import { formatDayShort } from "../../../lib/domain/dates";
import { STATUS_LABELS } from "../../../lib/domain/levels";
import { sumOf } from "../../../lib/domain/money";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { currencySign } from "../../../lib/screen/money-field";
import { cellText } from "../../../lib/screen/ranked-sheet/columns";
import { formatDuration } from "../../../lib/text";
import { COLUMN, type Day, LEVEL_COLUMNS } from "../month/sheet";
import type { CalendarDay } from "../month/stats";
import { dayFactsHtml } from "./day-card";
import type { DaysView } from "./view";
import { moneyText } from "./words";

/** The lowest level first, and without those that earn nothing. */
const LEVELS = LEVEL_COLUMNS.map(([level]) => level)
  .filter((level) => level !== "0")
  .reverse();

/** Exits at any other level, so that a row adds up. */
function otherExits({ exits, levels }: Pick<Day, "exits" | "levels">): number {
  // Exits at level "0" land here too, since LEVELS leaves that level out. With 5 exits of which 3
  // are at listed levels, 2 remain.
  return tidyDecimal(exits - sumOf(LEVELS, (level) => levels[level]));
}

/** How strongly the best day's takings are tinted, in per cent. */
const HOTTEST = 30;

/** Zero is muted by the ledger; a figure that does not exist is a dash. */
const whole = (amount: number | null) => (amount === null ? "—" : Math.round(amount));

/** How many of a level are many. */
function levelMarks(count: number): Marks {
  // Below 3 there is no mark, exactly 3 is middle, and anything above 3 is high.
  return count < 3 ? {} : { class: count > 3 ? "is-high" : "is-middle" };
}

/**
 * The keys are a contract with the totals in `journalHtml`, which are looked up by them: rename a
 * key in both places. "others" is also the key by which that column is dropped.
 */
const COLUMNS: LedgerColumn<Day>[] = [
  { key: "date", label: "Дата", cell: ({ date }) => formatDayShort(date) },
  { key: "exits", label: "Вых", cell: ({ exits }) => exits },
  ...LEVELS.map(
    (level): LedgerColumn<Day> => ({
      key: level,
      label: level,
      hint: STATUS_LABELS[level],
      cell: ({ levels }) => levels[level],
      marks: ({ levels }) => levelMarks(levels[level]),
    }),
  ),
  { key: "others", label: "Др.", hint: "Другой уровень", cell: otherExits },
  { key: "hours", label: "Часы", cell: ({ hours }) => (hours > 0 ? formatDuration(hours) : "—") },
  { key: "takings", label: "Сбор", isStrong: true, cell: ({ takings }) => takings },
  {
    key: "net",
    label: "В кассу",
    tone: "good",
    cell: ({ net }) => whole(net),
    // The null check keeps a day without a net figure, shown as a dash, from being compared as if
    // it were a number.
    marks: ({ net }) => (net !== null && net < 0 ? { class: "tone-bad" } : {}),
  },
  { key: "pay", label: "ЗП", cell: ({ pay }) => pay },
  { key: "perExit", label: "Сбор/вых", cell: ({ exits, perExit }) => whole(exits > 0 ? perExit : null) },
  { key: "perHour", label: "Сбор/ч", cell: ({ perHour }) => whole(perHour) },
];

/** What the table has no row for, and which past days were idle. */
export function gapsIn(calendar: readonly CalendarDay[], today: string): string[] {
  const gaps: string[] = [];
  const number = ({ date }: CalendarDay) => Number(date.slice(8));
  // Takes undefined as well, because the caller looks one place before the first day. Today is not
  // idle yet: it may still get exits. ISO dates sort as text in calendar order, so plain `<` is
  // enough.
  const isIdle = (day: CalendarDay | undefined) => day !== undefined && day.state === "idle" && day.date < today;
  for (const [index, day] of calendar.entries()) {
    // Today gets this softer line whether it is idle or unknown, so the branch must come before
    // the one for unknown days.
    if (day.date === today && (day.state === "idle" || day.state === "unknown"))
      gaps.push(`${number(day)} · пока тихо`);
    else if (day.state === "unknown") gaps.push(`${number(day)} · нет данных`);
    // Goes on only at the first day of an idle run; later days of the run are already covered by
    // its line.
    if (!isIdle(day) || isIdle(calendar[index - 1])) continue;
    // The first place after this one that is not idle ends the run. When the run reaches the end
    // of the calendar the result is -1, and the slice then takes everything that is left. For idle
    // days at places 1 and 2 it finds 3, and slice(1, 3) gives both.
    const after = calendar.findIndex((other, place) => place > index && !isIdle(other));
    const run = calendar.slice(index, after < 0 ? undefined : after);
    const last = run.at(-1) ?? day;
    gaps.push(
      run.length > 1
        ? `${daysText(run.length)} без выходов (${number(day)}–${number(last)})`
        : `без выходов (${number(day)})`,
    );
  }
  // Counts the days after today that have no work yet, whatever else their state is, so a later
  // day already marked as worked is left out.
  const left = calendar.filter(({ date, state }) => date > today && state !== "worked").length;
  if (left > 0) gaps.push(`Осталось ${daysText(left)} до конца месяца`);
  return gaps;
}

export function journalHtml(view: DaysView): Html {
  const { days, stats, sheet, filter, unfolded, calendar } = view;
  // The 0 keeps an empty list from giving -Infinity. The heat below divides by this figure only
  // for a day with takings above 0, so the divisor is then above 0 too.
  const most = Math.max(0, ...days.map(({ takings }) => takings));
  const gaps = gapsIn(calendar, sheet.todayDate);
  const level = (name: (typeof LEVELS)[number]) => sumOf(days, ({ levels }) => levels[name]);
  // Also decides whether the column for other levels is shown at all: a month without such exits
  // doesn't get a column of zeros.
  const others = tidyDecimal(sumOf(days, otherExits));
  // Averages and the total row come from summed figures, not from averaging the rows. Net is a
  // dash in the totals while a point or person is chosen. Heat is a share of the best day: with a
  // best of 1000, a day of 500 gets 15 %. The weekend mark needs exits, and the 11th and 21st are
  // marked because a new decade starts there.
  return html`<section id="analysisJournal" class="stack">
    <h3 class="analysis-heading">Журнал <span class="note">строка раскрывает состав и эффективность дня</span></h3>
    ${stats.exits > 0 && html`<p class="note">${`Средние за месяц: ${moneyText(stats.takings / stats.exits)}/выход · ${moneyText(stats.coverage.rate)}/ч · ЗП/ч ${moneyText(stats.payPerHour)} (по суммам, не по дням)`}</p>`}
    ${ledgerHtml({
      label: "Журнал",
      columns: COLUMNS.filter(({ key }) => key !== "others" || others > 0),
      rows: days,
      opens: "data-unfold",
      totalsOnTop: true,
      totals: [
        {
          date: `Итого · ${days.length} дн`,
          exits: stats.exits,
          ...Object.fromEntries(LEVELS.map((name) => [name, level(name)])),
          others,
          hours: formatDuration(stats.hours),
          takings: stats.takings,
          net: filter.scope ? "—" : stats.net,
          pay: stats.pay,
          perExit: whole(stats.exits > 0 ? stats.takings / stats.exits : null),
          perHour: whole(stats.coverage.rate),
        },
      ],
      row: ({ date, exits, takings }) => ({
        key: date,
        isToday: date === sheet.todayDate,
        isDim: exits === 0,
        className: classes(
          exits > 0 && weekdayIndex(date) >= 5 && "is-weekend",
          ["11", "21"].includes(date.slice(8)) && "is-decade",
        ),
        marks: { style: takings > 0 && `--heat:${Math.round((takings / most) * HOTTEST)}%` },
        drawer: unfolded.has(date) && dayFactsHtml(view, date),
        drawerLabel: `${unfolded.has(date) ? "Свернуть" : "Раскрыть"} день ${formatDayShort(date)}`,
      }),
    })}
    ${gaps.length > 0 && html`<ul class="note analysis-gaps">${gaps.map((gap) => html`<li>${gap}</li>`)}</ul>`}
  </section>`;
}

/** How strongly a cell is tinted at the column's highest figure, in per cent. */
const TINTS: Readonly<Record<number, { figure(day: Day): number; most: number }>> = {
  [COLUMN.takings]: { figure: ({ takings }) => takings, most: 48 },
  [COLUMN.pay]: { figure: ({ pay }) => pay, most: 20 },
};

/** The sheet as the server sends it, with its own words, but in the city's currency. */
export function fullSheetHtml({ sheet, days, filter, currency }: DaysView): Html {
  // The sheet's own total covers the unfiltered month, so it is shown only when neither a mode nor
  // a scope narrows the rows. Otherwise it would not match them.
  const isWhole = filter.mode === "all" && !filter.scope;
  const sign = currencySign(currency);
  const columns = sheet.headers.map((header, index): LedgerColumn<Day> => {
    // Found by the column's place in the sheet, so most columns have no tint and this is undefined
    // for them.
    const tint = TINTS[index];
    const highest = tint ? Math.max(0, ...days.map(tint.figure)) : 0;
    return {
      key: String(index),
      label: header.replace("₽", sign),
      cell: ({ date, cells }) => (index === 0 ? formatDayShort(date) : cellText(cells[index])),
      marks: (day) => {
        const figure = tint?.figure(day) ?? 0;
        // A figure above 0 guarantees that the highest is above 0, so nothing is divided by zero.
        // Takings of 250 against a highest of 1000 give 12 %, a quarter of 48.
        return { style: tint && figure > 0 && `--tint:${Math.round((figure / highest) * tint.most)}%` };
      },
    };
  });
  const total = isWhole && sheet.total;
  return html`<details id="analysisSheet" class="panel analysis-sheet">
    <summary>Полный лист · исходные показатели выбранного среза ${icon("chevron-down", "fold-mark")}</summary>
    ${ledgerHtml({
      label: "Полный лист",
      columns,
      rows: days,
      row: ({ date, exits }) => ({ key: date, isToday: date === sheet.todayDate, isDim: exits === 0 }),
      totals: total ? [Object.fromEntries(total.map((cell, index) => [String(index), cellText(cell)]))] : [],
      isDense: true,
      isMatrix: true,
    })}
  </details>`;
}
