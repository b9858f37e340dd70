import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { weekdayIndex } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { STATUS_LABELS } from "../../../lib/domain/levels";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { cellText } from "../../../lib/screen/ranked-sheet/columns";
import { formatDuration } from "../../../lib/text";
import { type Day, LEVEL_COLUMNS } from "../month/sheet";
import { dayFactsHtml } from "./day-card";
import type { DaysView } from "./view";

/** The lowest level first, and without those that earn nothing. */
const LEVELS = LEVEL_COLUMNS.map(([level]) => level)
  .filter((level) => level !== "0")
  .reverse();

/** Zero is muted by the ledger; a figure that does not exist is a dash. */
const whole = (amount: number | null) => (amount === null ? "—" : Math.round(amount));

const COLUMNS: LedgerColumn<Day>[] = [
  { key: "date", label: "Дата", cell: ({ date }) => formatDayShort(date) },
  { key: "exits", label: "Вых", cell: ({ exits }) => exits },
  ...LEVELS.map(
    (level): LedgerColumn<Day> => ({
      key: level,
      label: level,
      hint: STATUS_LABELS[level],
      cell: ({ levels }) => levels[level],
    }),
  ),
  { key: "hours", label: "Часы", cell: ({ hours }) => (hours > 0 ? formatDuration(hours) : "—") },
  { key: "takings", label: "Сбор", isStrong: true, cell: ({ takings }) => takings },
  { key: "net", label: "В кассу", tone: "good", cell: ({ net }) => whole(net) },
  { key: "pay", label: "ЗП", cell: ({ pay }) => pay },
  { key: "perExit", label: "Сбор/вых", cell: ({ exits, perExit }) => whole(exits > 0 ? perExit : null) },
  { key: "perHour", label: "Сбор/ч", cell: ({ perHour }) => whole(perHour) },
];

export function journalHtml(view: DaysView): Html {
  const { days, stats, sheet, filter, unfolded } = view;
  const level = (name: (typeof LEVELS)[number]) => days.reduce((sum, { levels }) => sum + levels[name], 0);
  return html`<section id="analysisJournal" class="stack">
    <h3 class="analysis-heading">Журнал <span class="note">строка раскрывает состав и эффективность дня</span></h3>
    ${ledgerHtml({
      label: "Журнал",
      columns: COLUMNS,
      rows: days,
      opens: "data-unfold",
      totalsOnTop: true,
      totals: [
        {
          date: `Итого · ${days.length} дн`,
          exits: stats.exits,
          ...Object.fromEntries(LEVELS.map((name) => [name, level(name)])),
          hours: formatDuration(stats.hours),
          takings: stats.takings,
          net: filter.scope ? "—" : stats.net,
          pay: stats.pay,
          perExit: whole(stats.exits > 0 ? stats.takings / stats.exits : null),
          perHour: whole(stats.coverage.rate),
        },
      ],
      row: ({ date, exits }) => ({
        key: date,
        isToday: date === sheet.todayDate,
        isDim: exits === 0,
        className: weekdayIndex(date) >= 5 ? "is-weekend" : undefined,
        drawer: unfolded.has(date) && dayFactsHtml(view, date),
        drawerLabel: `${unfolded.has(date) ? "Свернуть" : "Раскрыть"} день ${formatDayShort(date)}`,
      }),
    })}
  </section>`;
}

/** The sheet as the server sends it, with its own words. */
export function fullSheetHtml({ sheet, days, filter }: DaysView): Html {
  const isWhole = filter.mode === "all" && !filter.scope;
  const columns = sheet.headers.map(
    (header, index): LedgerColumn<Day> => ({
      key: String(index),
      label: header,
      cell: ({ date, cells }) => (index === 0 ? formatDayShort(date) : cellText(cells[index])),
    }),
  );
  const total = isWhole && sheet.total;
  return html`<details id="analysisSheet" class="panel analysis-sheet">
    <summary>Полный лист · исходные показатели выбранного среза</summary>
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
