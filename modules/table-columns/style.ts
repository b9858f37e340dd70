import { sumOf } from "../../lib/domain/money";
import { readPrefs, type TableColumnPrefs } from "./prefs";

export function headCells(table: HTMLTableElement): HTMLTableCellElement[] {
  return [...(table.tHead?.rows[0]?.cells ?? [])];
}

/** Rules by position, so that they hold for whatever rows a screen paints later. */
function rulesFor(key: string, { hidden = [], widths, scale = 1 }: TableColumnPrefs, columns: number): string[] {
  const table = `table[data-coledit="${CSS.escape(key)}"]`;
  const cells = (position: number | string) => `${table} > :is(thead, tbody, tfoot) > tr > :nth-child(${position})`;
  const rules = hidden.map((position) => `${cells(position)} { display: none !important }`);
  if (scale !== 1) rules.push(`${table} { zoom: ${scale} }`);
  if (!widths) return rules;

  // The table is as wide as its columns, so a wider one never narrows its neighbours.
  const positions = Array.from({ length: columns }, (_, index) => index + 1);
  const shown = positions.filter((position) => !hidden.includes(position)).map((position) => widths[position] ?? 0);
  const total = shown.includes(0) ? "auto" : `${sumOf(shown, (width) => width)}px`;
  return [
    ...rules,
    `${table} { table-layout: fixed; width: ${total} !important; min-width: 0 !important; max-width: none }`,
    `${table} > colgroup > col { width: auto !important }`,
    `${table} > * > tr > * { overflow: hidden; text-overflow: ellipsis }`,
    ...Object.entries(widths).map(([position, width]) => `${cells(position)} { width: ${width}px !important }`),
  ];
}

export function applyStyle(table: HTMLTableElement, key: string, prefs = readPrefs(key)): void {
  let sheet = document.head.querySelector<HTMLElement>(`style[data-coledit-style="${CSS.escape(key)}"]`);
  if (!sheet) {
    sheet = document.head.appendChild(document.createElement("style"));
    sheet.dataset.coleditStyle = key;
  }
  const text = rulesFor(key, prefs, headCells(table).length).join("\n");
  if (sheet.textContent !== text) sheet.textContent = text;
}
