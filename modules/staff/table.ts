// The classic form: the server's sheet, as each person likes to read it.
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { asRecord } from "../../lib/parse";
import { buttonHtml, segmentsHtml } from "../../lib/screen/look/controls";
import { columnOf, numberIn, rateIn } from "../../lib/screen/ranked-sheet/columns";
import type { Ranking } from "../../lib/screen/ranked-sheet/sheet";
import { rankingTableHtml } from "../../lib/screen/ranked-sheet/table";
import { readStoredJson, writeStoredJson } from "../../lib/storage";

const KEY = "tq:staffView";
/**
 * Shared by the exits filter and the sort by exits, so both look for the same column.
 */
const EXITS = /выход/i;

/**
 * The keys are what storage holds, so a renamed key sends a stored view back to total. The rubHour
 * pattern wants exactly one character before the slash: it takes "₽/час" and passes over
 * "Сбор/час".
 */
const SORTS = [
  { key: "total", label: "Общий сбор", patterns: [/общий сбор/i] },
  { key: "avg", label: "Средний сбор", patterns: [/средний сбор/i, /средн/i] },
  { key: "perHour", label: "Сбор в час", patterns: [/сбор ?\/ ?ч/i] },
  { key: "rubHour", label: "ЗП в час", patterns: [/^\S\/час/i] },
  { key: "hours", label: "Время работы", patterns: [/время работы/i, /время/i, /часов/i, /часы/i] },
  { key: "salary", label: "ЗП", patterns: [/зп/i] },
  { key: "exits", label: "Выходы", patterns: [EXITS] },
] as const;

/**
 * Both lists must keep 0: viewOf falls back to it for a value that is not offered, and the buttons
 * show it as «Все».
 */
const FEWEST_EXITS = [0, 2, 3, 4, 5];
const TOPS = [0, 5, 10, 20];

interface StaffView {
  sortBy: (typeof SORTS)[number]["key"];
  sortDir: "asc" | "desc";
  /** 0 hides nobody. */
  minExits: number;
  /** 0 shows all. */
  topN: number;
}

/**
 * Stored views and changes from the page both pass through here. Each field is checked by itself,
 * so a stored minExits of 7 becomes 0 while a good sortBy beside it survives.
 */
function viewOf(value: unknown): StaffView {
  const stored = asRecord(value);
  const among = (choices: readonly number[], value: unknown) => choices.find((choice) => choice === value) ?? 0;
  return {
    sortBy: SORTS.find(({ key }) => key === stored.sortBy)?.key ?? "total",
    sortDir: stored.sortDir === "asc" ? "asc" : "desc",
    minExits: among(FEWEST_EXITS, stored.minExits),
    topN: among(TOPS, stored.topN),
  };
}

export function readStaffView(): StaffView {
  return viewOf(readStoredJson(KEY));
}

/** A choice that the device cannot store still holds for this visit. */
export function changedView(view: StaffView, change: Partial<Record<keyof StaffView, unknown>>): StaffView {
  // The change is laid over the old view before the check, so callers may pass raw values from the
  // page, and only checked ones reach storage.
  const next = viewOf({ ...view, ...change });
  writeStoredJson(KEY, next);
  return next;
}

/** Without the limit to the first few. A column that an older month lacks neither hides nor sorts. */
export function filteredAndSorted(ranking: Ranking, { sortBy, sortDir, minExits }: StaffView): Ranking {
  const { headers, rows } = ranking;
  const exits = columnOf(headers, EXITS);
  const column = columnOf(headers, ...(SORTS.find(({ key }) => key === sortBy)?.patterns ?? []));
  const direction = sortDir === "asc" ? 1 : -1;
  // Both branches make a new array, because the sort below works in place and must not reorder the
  // rows of the ranking that was passed in.
  const kept = exits < 0 ? [...rows] : rows.filter((row) => numberIn(row[exits]) >= minExits);
  // Two rows without a figure compare as 0 and keep their order. If only the first lacks one, the
  // result is 1 - 0 = 1, which puts it behind; direction is left out of that case on purpose.
  kept.sort((one, other) => {
    const [own, others] = [rateIn(one[column]), rateIn(other[column])];
    // Who has no such figure comes last, whichever end is up.
    return own === null || others === null
      ? Number(own === null) - Number(others === null)
      : direction * (own - others);
  });
  return { ...ranking, rows: kept };
}

/**
 * The direction button names the present order in its label but carries the opposite one in its
 * mark, so a click sends the value to change to.
 */
function settingsHtml({ sortBy, sortDir, minExits, topN }: StaffView): Html {
  const choices = (values: readonly number[], label: (value: number) => string) =>
    values.map((value) => ({ value: String(value), label: value ? label(value) : "Все" }));
  return html`<div class="toolbar staff-settings">
    <div class="staff-setting">
      <label class="note" for="staffSortBy">Сортировка</label>
      <select id="staffSortBy" class="input" data-staff-sort>${SORTS.map(
        ({ key, label }) => html`<option value="${key}" ${key === sortBy && "selected"}>${label}</option>`,
      )}</select>
      ${buttonHtml({
        label: sortDir === "asc" ? "▲ по возр." : "▼ по убыв.",
        marks: {
          id: "staffSortDir",
          title: "Направление сортировки",
          "data-staff-dir": sortDir === "asc" ? "desc" : "asc",
        },
      })}
    </div>
    <div class="staff-setting"><span class="note">Мин. выходов</span>${segmentsHtml({
      label: "Мин. выходов",
      mark: "data-staff-min",
      chosen: String(minExits),
      choices: choices(FEWEST_EXITS, (count) => `≥${count}`),
    })}</div>
    <div class="staff-setting"><span class="note">Показать</span>${segmentsHtml({
      label: "Показать",
      mark: "data-staff-top",
      chosen: String(topN),
      choices: choices(TOPS, (count) => `Топ ${count}`),
    })}</div>
  </div>`;
}

export function tableHtml(ranking: Ranking, view: StaffView): Html {
  const { headers, rows } = filteredAndSorted(ranking, view);
  // The limit is applied after filtering and sorting, so it keeps the first of the ordered rows; 0
  // keeps them all.
  const shown = view.topN ? rows.slice(0, view.topN) : rows;
  // The total is that of the whole sheet, before any filter. With 20 rows, 12 of them past the
  // exits limit and a top of 5, the caption says 5 of 20.
  const [count, all] = [shown.length, ranking.rows.length];
  return html`<p class="caption"><span>Лист «Анализ фотографов»</span> · ${
    count === all ? count : html`<span>показано ${count} из ${all}</span>`
  }</p>
  ${settingsHtml(view)}
  ${rankingTableHtml({ label: "Сотрудники", headers, rows: shown, sort: null, editedAs: "staff" })}`;
}
