// «Переводы»: the manager's salary of the month, and what of it was marked as paid.
import type { Part, Region } from "../context";
import { createMonthView } from "../month/view";
import { paymentRights } from "../payments/marks";
import { transfersHtml } from "./view";

export function createTransfers(region: Region): Part {
  return createMonthView({
    view: "transfers",
    section: "salaryTransfers",
    label: "Переводы региональной зарплаты",
    loading: () => ["Загружаю переводы", "Начисления и чеки региональной зарплаты"],
    html: (regional) =>
      transfersHtml(regional, {
        month: region.selected().month,
        isStale: region.status().state === "stale",
        rights: paymentRights(region),
      }),
  });
}
