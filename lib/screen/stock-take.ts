// A city's stock-take of the month, as the overviews of several cities tell of it.
import type { InventoryAuditRow } from "../../contracts/director";
import type { Html } from "../../contracts/html";
import { typed } from "../dom/html";
import { dayAndTime } from "../domain/dates";
import { isCount } from "../parse";
import { buttonHtml } from "./look/controls";
import type { Tone } from "./look/tone";

const STATUSES: Readonly<Record<string, readonly [label: string, tone: Tone]>> = {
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

export function stockTakeOf(row: InventoryAuditRow) {
  const { status = "" } = row;
  const counts = countsOf(row);
  const [label, tone] = STATUSES[status] ?? (["Нет данных", "muted"] as const);
  const isOver = status === "done" || status === "legacy_done";
  const [person, time] = isOver ? [row.finished_by, row.finished_at] : [row.last_checked_by, row.last_checked_at];
  const notes = [counts && `Расхождения: ${counts.differing}`, person && typed(person), time && dayAndTime(time)];
  return { label, tone, counts, notes: notes.filter(Boolean) };
}

/** Only a finished stock-take has a report. */
export function reportButtonHtml(row: InventoryAuditRow, month: string): Html | false {
  const { status, city, city_title, audit_id } = row;
  return (
    status === "done" &&
    isCount(audit_id) &&
    audit_id > 0 &&
    buttonHtml({
      label: "Открыть отчёт",
      isSmall: true,
      marks: {
        "data-inventory-report": audit_id,
        "data-inventory-city": city,
        "data-inventory-month": month,
        "aria-label": `Открыть отчёт: ${city_title || city}, ${month}`,
      },
    })
  );
}
