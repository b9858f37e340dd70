/** The shared sheet «Деньги Общ», cell by cell. */
import type { DirectorMoneyGrid } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { formatNumber } from "../../../lib/domain/money";
import { cellText } from "../days/money-sheet";

/**
 * Prints the sheet's grid as a table, leaving out rows in which every cell is an empty string. The
 * first two cells decide whether a row looks like a heading or a total, and numbers are formatted
 * while text passes unchanged. With no rows to print, a note stands in place of the table and
 * carries the error if there is one.
 */
type Row = DirectorMoneyGrid["grid"][number];

/**
 * Anchored at the start only, so a longer name that begins with one of these words also counts as
 * a total.
 */
const TOTAL_ROW = /^(?:общая сумма|%|план|выполнение|успешность|премия)/i;

function rowClass([first, second]: Row): string | false {
  const name = cellText(first);
  // A named row is a heading only if the name is exactly "дата", in either case. A nameless one is
  // a heading when its second cell holds non-empty text.
  const isHead = name ? /^дата$/i.test(name) : typeof second === "string" && cellText(second) !== "";
  return isHead ? "dir-money-head ledger-head" : TOTAL_ROW.test(name) && "dir-money-total ledger-total";
}

/** The sheet keeps a share as a fraction. */
function written(cell: Row[number]): string {
  if (typeof cell !== "number") return cell;
  // 0.256 becomes 256, then 25.6%. Zero and numbers of size 1 or more are printed plainly.
  return cell !== 0 && Math.abs(cell) < 1 ? `${formatNumber(Math.round(cell * 1000) / 10)}%` : formatNumber(cell);
}

export function moneyMirrorHtml(sheet: Pick<DirectorMoneyGrid, "grid" | "syncedAt"> | null, error = ""): Html {
  if (!sheet?.grid.length)
    return html`<p class="note">${error ? `Лист «Деньги Общ» недоступен: ${error}` : "Лист «Деньги Общ» недоступен"}</p>`;
  const rows = sheet.grid
    .filter((row) => row.some((cell) => cell !== ""))
    .map((row) => html`<tr class="${rowClass(row)}">${row.map((cell) => html`<td>${written(cell)}</td>`)}</tr>`);
  // An unreadable time gives NaN, and the "updated" note is then left out.
  const synced = new Date(sheet.syncedAt);
  const time = synced.toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
  return html`${!Number.isNaN(synced.getTime()) && html`<p class="note">обновлено ${time}</p>`}
    <div class="panel ledger"><div class="table-wrap"><table class="table"><tbody>${rows}</tbody></table></div></div>`;
}
