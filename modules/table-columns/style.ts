import { sumOf } from "../../lib/domain/money";
import { readPrefs, type TableColumnPrefs } from "./prefs";

export function headCells(table: HTMLTableElement): HTMLTableCellElement[] {
  return [...(table.tHead?.rows[0]?.cells ?? [])];
}

/** Rules by position, so that they hold for whatever rows a screen paints later. */
function rulesFor(
  table: HTMLTableElement,
  key: string,
  { hidden = [], widths, scale = 1 }: TableColumnPrefs,
): string[] {
  const marked = `table[data-coledit="${CSS.escape(key)}"]`;
  const cells = (position: number | string) => `${marked} > :is(thead, tbody, tfoot) > tr > :nth-child(${position})`;
  const rules = hidden.map((position) => `${cells(position)} { display: none !important }`);
  if (scale !== 1) rules.push(`${marked} { zoom: ${scale} }`);
  if (!widths) return rules;

  // The table is as wide as its columns, so a wider one never narrows its neighbours.
  const positions = headCells(table).map((_, index) => index + 1);
  const shown = positions.filter((position) => !hidden.includes(position)).map((position) => widths[position] ?? 0);
  const total = shown.includes(0) ? "auto" : `${sumOf(shown, (width) => width)}px`;
  const sizes = [
    `${marked} { table-layout: fixed; width: ${total} !important; min-width: 0 !important; max-width: none }`,
    `${marked} > colgroup > col { width: auto !important }`,
    // Without an opened row's drawer, which spans them all.
    `${marked} > * > tr > :not([colspan]) { overflow: hidden; text-overflow: ellipsis }`,
    ...Object.entries(widths).map(([position, width]) => `${cells(position)} { width: ${width}px !important }`),
  ];
  // The widths follow the account to its phone and to narrow windows, where such a table has cards and no columns.
  const asTable = "@media print, (width > 1000px) { @container (min-width: 60em) {";
  return [...rules, ...(table.closest(".has-cards") ? [asTable, ...sizes, "} }"] : sizes)];
}

export function applyStyle(table: HTMLTableElement, key: string, prefs = readPrefs(key)): void {
  let sheet = document.head.querySelector<HTMLElement>(`style[data-coledit-style="${CSS.escape(key)}"]`);
  if (!sheet) {
    sheet = document.head.appendChild(document.createElement("style"));
    sheet.dataset.coleditStyle = key;
  }
  const text = rulesFor(table, key, prefs).join("\n");
  if (sheet.textContent !== text) sheet.textContent = text;
}
