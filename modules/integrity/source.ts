// The way from a case to its record on the record's own screen.
import type { Host } from "../../contracts/host";
import { placeOf } from "../../lib/domain/audit/place";
import { formatBusinessDate } from "../../lib/domain/dates";
import { openRecord } from "../../lib/screen/open-record";
import type { Issue } from "./issue";
import { showSnapshot } from "./snapshot";

const SHOWN_MS = 3200;

/** A refused switch of the city or the day ends it: the person stays in the centre. */
export async function openSource(host: Host, issue: Issue): Promise<void> {
  const { action, city, entityType, entityId, target, businessDate } = issue;
  const place = placeOf({ action, city, entity: entityType, entity_id: entityId, target }, host.state.cities);
  const arrival = await openRecord(host, { ...place, date: place.date || businessDate }, SHOWN_MS);
  if (arrival === "stopped") return;
  if (arrival === "missing") {
    const day = businessDate && ` за ${formatBusinessDate(businessDate)}`;
    host.toast(
      place.isDeleted
        ? `Запись уже удалена. Открыт рабочий экран${day}; исходные данные остаются в Истории.`
        : `Экран открыт, но точная запись не найдена${day.replace(/\.$/, "")}. Возможно, её уже изменили или удалили.`,
      "info",
    );
  }
  if (arrival !== "shown" || place.isDeleted) showSnapshot(host, issue, place.isDeleted);
}
