// How much an event matters. The feed's badge, the centre's queues and the server go by this one rule.
import { asRecord } from "../../parse";
import { actionGroup } from "./actions";
import { type LoggedChange, MONEY_FIELDS, numericChange, STOCK_FIELDS } from "./sides";

export interface AuditSeverity {
  key: "critical" | "review" | "normal";
  label: string;
  icon: string;
  reason: string;
}

const critical = (icon: string, reason: string): AuditSeverity => ({
  key: "critical",
  label: "Критично",
  icon,
  reason,
});

/** What leaves the row is in another city, or in rows of its own. */
const KEEPS_ALL = ["inventory.move", "inventory.split"];

/** What was paid follows from a sum whose own change is judged, or is counted to another day of the same person. */
const FOLLOWS = /\.(mark|credit)$/;

/** Takings below the checks that were already recorded. */
export function isSuspicious({ detail }: LoggedChange): boolean {
  return asRecord(detail).suspicion === "underpayment";
}

export function severityOf(event: LoggedChange): AuditSeverity {
  const action = String(event.action ?? "");
  if (isSuspicious(event)) return critical("siren", "Сбор ниже суммы чеков");
  if (action.endsWith(".delete")) return critical("trash-2", "Удаление нельзя пропустить");
  if (action === "work_day.reopen") return critical("lock-open", "Закрытый день снова открыт");
  const hasFallen = (fields: readonly string[]) => (numericChange(event, fields)?.delta ?? 0) < 0;
  if (!KEEPS_ALL.includes(action) && hasFallen(STOCK_FIELDS)) return critical("trending-down", "Остаток уменьшился");
  if (!FOLLOWS.test(action) && hasFallen(MONEY_FIELDS)) return critical("trending-down", "Сумма уменьшилась");
  const isImportant = ["rates", "money"].includes(actionGroup(action)) || /^(inventory|equipment)\./.test(action);
  return isImportant
    ? { key: "review", label: "Проверить", icon: "eye", reason: "Важное изменение" }
    : { key: "normal", label: "Обычное", icon: "info", reason: "Изменение записано" };
}
