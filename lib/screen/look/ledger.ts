import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { rowName } from "../../dom/row-name";
import { formatNumber } from "../../domain/money";
import { CARD_FOLD } from "./brief-card";
import { iconButtonHtml } from "./controls";
import { type Tone, toneClass } from "./tone";
import "./rows.css";
import "./ledger.css";

/**
 * A table of figures whose head, first column and totals stick.
 *
 *   ledgerHtml({
 *     label: "Дни месяца",
 *     columns: [{ key: "date", label: "Дата", cell: dayName }, { key: "net", label: "Чистая", tone: "good", cell: (day) => day.net }],
 *     rows: days,
 *     row: (day) => ({ key: day.date, isToday: day.date === today, drawer: open.has(day.date) && drawerHtml(day) }),
 *     totals: [{ date: "Итого", net: total.net }],
 *     opens: "data-day",
 *   })
 *
 * A row's buttons are the cell of an `isText` column, in a `<span class="toolbar">`. Its label is empty, or would stand alone on
 * an observer's phone.
 *
 * On a phone or an upright tablet each row is a card. A column with `isMain` makes it a brief one: its first cell, that figure large, and whatever
 * `stays` (the next step). All else folds under a tap, as does what carries the class `card-folds` in a cell that stays.
 *
 * It is as high as the window allows; a screen that has more above it sets `--ledger-height`, one with many columns
 * `--table-min`, below which the rows fold.
 */

export interface LedgerColumn<Row> {
  key: string;
  label: string;
  /** In the head, in place of the label: a button. */
  head?: Html;
  /** A number is written in groups, and muted when it is zero. */
  cell(row: Row): HtmlValue;
  marks?(row: Row): Marks;
  tone?: Tone;
  isStrong?: boolean;
  /** Words, on the left; twice as wide on a card. */
  isText?: boolean;
  hint?: string;
  width?: number;
  /** What the reader came for. One to a table. */
  isMain?: boolean;
  /** In sight on a brief card, too. Totals show it only where it holds for every row. */
  stays?: boolean | ((row: Row) => boolean);
}

interface LedgerRow {
  key: string;
  isToday?: boolean;
  /** A day on which nothing happened. */
  isDim?: boolean;
  /** What stands under the row while it is open. */
  drawer?: Html | false;
  /** The name of its chevron. */
  drawerLabel?: string;
  className?: string;
  marks?: Marks;
}

/** The cells of a summing row by their columns' keys. */
export type LedgerTotal = Readonly<Record<string, HtmlValue>>;

interface Ledger<Row> {
  label: string;
  columns: readonly LedgerColumn<Row>[];
  rows: readonly Row[];
  row(row: Row): LedgerRow;
  /** The total first; those after it (decades, the average) are plainer. */
  totals?: readonly LedgerTotal[];
  totalsOnTop?: boolean;
  /** Rows open: each carries this attribute with its key, and ends in a chevron for the keyboard. */
  opens?: `data-${string}`;
  /** Rows of 27 px in place of 34. */
  isDense?: boolean;
  /** Stays a table that scrolls on a phone; otherwise each row becomes a card. */
  isMatrix?: boolean;
  /** Gives it the column editor, whose choices are kept under this key. Call `sweepTableColumns()` after painting. */
  editedAs?: string;
  /** Above the head: quiet buttons. On phones they come out with the view bar's «…». */
  tools?: HtmlValue;
  keepsTools?: boolean;
}

/** Rows show as cards: on a phone, whichever way it is held, and on an upright tablet. */
export function hasCards(): boolean {
  return matchMedia("(max-width: 1000px)").matches;
}

function cellHtml<Row>(column: LedgerColumn<Row>, index: number, value: HtmlValue, fold: HtmlValue, row?: Row): Html {
  const { key, label, tone, isStrong, isText, isMain } = column;
  const marks = (row && column.marks?.(row)) ?? {};
  const stays = typeof column.stays === "function" ? row !== undefined && column.stays(row) : column.stays;
  const look = classes(value === 0 ? "is-zero" : toneClass(tone), isStrong && "is-strong", isText && "is-text");
  const className = classes(`${marks.class ?? look}`, isMain ? "card-main" : stays && "card-stays");
  const all = marksHtml({ "data-key": key, "data-col": key, ...marks, class: className || undefined });
  const content = typeof value === "number" ? formatNumber(value) : value;
  if (index === 0) return html`<th scope="row"${all}>${fold}${content}</th>`;
  // The label is an element, not an attribute shown by the style sheet, so that it is translated.
  return html`<td${all}>${content !== undefined && html`<span class="cell-label">${label}</span>${content}`}</td>`;
}

function headCellHtml<Row>({ key, label, head, isText, hint, width }: LedgerColumn<Row>, index: number): Html {
  const style = width === undefined ? undefined : `width:${width}px;min-width:${width}px`;
  const column = { "data-key": key, "data-col": key, "data-col-label": label, "data-col-lock": index === 0 };
  return html`<th scope="col"${marksHtml({ ...column, class: isText && "is-text", title: hint, style })}>${head ?? label}</th>`;
}

function isBrief<Row>(columns: readonly LedgerColumn<Row>[]): boolean {
  return columns.some((column) => column.isMain);
}

function rowHtml<Row>({ columns, row: describe, opens }: Ledger<Row>, row: Row): Html {
  const { key, isToday, isDim, drawer, drawerLabel = "Подробнее", className: own, marks } = describe(row);
  const fold = !opens && isBrief(columns) && CARD_FOLD;
  const cells = columns.map((column, index) => cellHtml(column, index, column.cell(row), fold, row));
  const chevron =
    opens &&
    html`<td class="ledger-chevron">${iconButtonHtml({
      label: drawerLabel,
      icon: "chevron-down",
      kind: "quiet",
      marks: { [opens]: key, "aria-expanded": String(Boolean(drawer)) },
    })}</td>`;
  const className = classes(
    "ledger-row",
    isBrief(columns) && "brief-card",
    isToday && "is-today",
    isDim && "is-dim",
    drawer && "is-open",
    own,
  );
  return html`<tr class="${className}" data-record data-key="${key}"${marksHtml({ ...(opens && { [opens]: key }), ...marks })}>${cells}${chevron}</tr>${
    drawer &&
    html`<tr class="ledger-drawer" data-key="${key} drawer"><td colspan="${columns.length + (opens ? 1 : 0)}"><div class="stack"${rowName(columns[0]?.cell(row))}>${drawer}</div></td></tr>`
  }`;
}

/** So many are higher than any window below `ledger.css`'s limit, so that the table surely scrolls. */
const LONG_ROWS = 60;

export function ledgerHtml<Row>(ledger: Ledger<Row>): Html {
  const {
    label,
    columns,
    rows,
    totals = [],
    totalsOnTop,
    opens,
    isDense,
    isMatrix,
    editedAs,
    tools,
    keepsTools,
  } = ledger;
  const corner = opens && html`<td class="ledger-chevron"></td>`;
  const fold = isBrief(columns) && CARD_FOLD;
  const sums = totals.map(
    (total, place) =>
      html`<tr class="${classes(place === 0 ? "ledger-total" : "ledger-subtotal", fold && "brief-card")}">${columns.map((column, index) => cellHtml(column, index, total[column.key], fold))}${corner}</tr>`,
  );
  const isLong = rows.length >= LONG_ROWS;
  return html`<div class="${classes("panel ledger", isDense && "is-dense", !isMatrix && "has-cards", isLong && "is-long")}">
    ${(tools || editedAs) && html`<div class="${classes("toolbar ledger-tools", !keepsTools && "folds")}">${tools}</div>`}
    <div class="table-wrap" role="region" aria-label="${label}" tabindex="0"><table class="table"${marksHtml({ "data-coledit": editedAs })}>
      <thead><tr class="ledger-head">${columns.map(headCellHtml)}${corner}</tr>${totalsOnTop && sums}</thead>
      <tbody>${rows.map((row) => rowHtml(ledger, row))}</tbody>
      ${!totalsOnTop && sums.length > 0 && html`<tfoot>${sums}</tfoot>`}
    </table></div>
  </div>`;
}

function stuckHeights(scroller: Element): { head: number; foot: number } {
  const heightOf = (part: string) => scroller.querySelector(`:scope > table > ${part}`)?.clientHeight ?? 0;
  return { head: heightOf("thead"), foot: heightOf("tfoot") };
}

/** Brings a row to the middle of what the sticky head and totals leave free. The page itself does not move. */
export function centreRow(row: Element | null | undefined): void {
  const scroller = row?.closest(".table-wrap");
  if (!row || !scroller) return;
  const { head, foot } = stuckHeights(scroller);
  const middle = (head + scroller.clientHeight - foot) / 2;
  const { top, height } = row.getBoundingClientRect();
  scroller.scrollTop += top + height / 2 - scroller.getBoundingClientRect().top - middle;
}

function isCard(row: Element): boolean {
  return row.closest(".ledger.has-cards") !== null && hasCards();
}

/** For a screen that opens. Cards scroll with the page, and where the window is low it has to move for a table, too. */
export function showRow(row: Element | null | undefined): void {
  if (!row) return;
  if (isCard(row)) {
    row.scrollIntoView({ block: "center", behavior: "instant" });
    return;
  }
  centreRow(row);
  if (row.getBoundingClientRect().bottom > innerHeight)
    row.closest(".ledger")?.scrollIntoView({ block: "nearest", behavior: "instant" });
}

/**
 * Once a row has opened, its drawer is brought into sight, or as much of it as fits under the row. The answer does so anew
 * for what has come into the drawer since, unless somebody has scrolled meanwhile.
 */
export function showDrawer(row: Element | null | undefined): () => void {
  const drawer = row?.nextElementSibling;
  const scroller = row?.closest<HTMLElement>(".table-wrap");
  if (!row || !scroller || !drawer?.matches(".ledger-drawer")) return () => {};
  const { head, foot } = isCard(row) ? { head: 0, foot: 0 } : stuckHeights(scroller);
  scroller.style.scrollPaddingBlock = `${head}px ${foot}px`;
  for (const part of [drawer, row]) part.scrollIntoView({ block: "nearest", inline: "nearest" });
  const { top } = row.getBoundingClientRect();
  return () => void (row.getBoundingClientRect().top === top && showDrawer(row));
}
