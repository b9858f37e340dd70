/*
 * Draws the stock-takes board from the reply held and the status of its read. Rows already held
 * win over a failure: the failure panel and the loading text appear only while there are no cities
 * at all. An empty list of cities is a valid answer and gets its own message inside the board.
 * Each row takes its label, tone, counts and notes from stockTakeOf and ends with the button for
 * its report.
 */
import type { InventoryAuditRow } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import type { RegionalAuditsOverview } from "../../../contracts/regional";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { reportButtonHtml, stockTakeOf } from "../../../lib/screen/stock-take";
import { loadingHtml } from "../month/view";

function rowHtml(row: InventoryAuditRow, month: string): Html {
  const { city, city_title } = row;
  // Without counts the row says that there is no checklist data. A total of 0 still shows "0 / 0",
  // say, but no meter, which would have nothing to measure against.
  const { label, tone, counts, notes } = stockTakeOf(row);
  return boardRowHtml({
    key: city,
    title: typed(city_title || city),
    note: notes.length > 0 && dotted(notes),
    cells: [
      counts
        ? html`<span class="region-progress"><b class="amount">${counts.checked} / ${counts.total}</b>${counts.total > 0 && meterHtml({ value: counts.checked, of: counts.total, tone })}</span>`
        : html`<span class="note">Нет данных чек-листа</span>`,
      chipHtml(label, tone),
      reportButtonHtml(row, month),
    ],
  });
}

export function stockTakesHtml(overview: RegionalAuditsOverview | undefined, { failure }: ReadStatus): Html {
  const { cities, month = "" } = overview ?? {};
  if (!cities && failure) {
    // The mark is handled by the screen's own "reg-retry" action, which reads the open part again,
    // not quietly.
    const action = buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-reg-retry": true } });
    const text = failure.message;
    return html`<div class="panel">${emptyHtml({ icon: "cloud-off", title: "Ревизии не загрузились", text, action })}</div>`;
  }
  if (!cities) return loadingHtml("Загружаю ревизии…", "Мои назначенные доступные города");
  return html`<header class="region-head"><h2 class="title">Ревизии инвентаря</h2><p class="note">Мои назначенные доступные города</p></header>
    ${boardHtml({
      label: "Ревизии инвентаря",
      columns: "11rem 8rem 9rem",
      rows: cities.length
        ? cities.map((row) => rowHtml(row, month))
        : emptyHtml({ icon: "package-search", title: "Нет назначенных доступных городов" }),
    })}`;
}
