import type { InventoryAuditRow } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import type { RegionalAuditsOverview } from "../../../contracts/regional";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { dayAndTime } from "../../../lib/domain/dates";
import { isCount } from "../../../lib/parse";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { loadingHtml } from "../month/view";

const STATUS: Readonly<Record<string, readonly [string, Tone]>> = {
  open: ["В процессе", "info"],
  done: ["Завершена", "good"],
  legacy_done: ["Старая отметка", "muted"],
};

/** Nothing unless the check list of this very stock-take is known and makes sense. */
function countsOf({ status, counts }: InventoryAuditRow) {
  const { total, checked, diff, missing } = counts ?? {};
  if (status !== "open" && status !== "done") return undefined;
  if (!isCount(total) || !isCount(checked) || !isCount(diff) || !isCount(missing) || checked > total) return undefined;
  return { total, checked, differing: diff + missing };
}

function reportButtonHtml({ status, city, city_title, audit_id }: InventoryAuditRow, month: string) {
  return (
    status === "done" &&
    isCount(audit_id) &&
    audit_id > 0 &&
    buttonHtml({
      ...{ label: "Открыть отчёт", isSmall: true },
      marks: {
        ...{ "data-inventory-report": audit_id, "data-inventory-city": city, "data-inventory-month": month },
        "aria-label": `Открыть отчёт: ${city_title || city}, ${month}`,
      },
    })
  );
}

function rowHtml(row: InventoryAuditRow, month: string): Html {
  const { status = "", city, city_title } = row;
  const counts = countsOf(row);
  const isOver = status === "done" || status === "legacy_done";
  const [person, time] = isOver ? [row.finished_by, row.finished_at] : [row.last_checked_by, row.last_checked_at];
  const [label, tone] = STATUS[status] ?? (["Нет данных", "muted"] as const);
  const notes = [
    counts && `Расхождения: ${counts.differing}`,
    person && typed(person),
    time && dayAndTime(time),
  ].filter(Boolean);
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
