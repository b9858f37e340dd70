// The regional approval. It never shows for content that the server has not acknowledged.
import type { DayPlan } from "../../contracts/day-plan";
import { parseTimestamp } from "../../lib/domain/dates";
import { isSavedPlan } from "./saved-copy";

/** What stands between the record and the screen. A widget knows only `isStale`. */
interface ApprovalDoubts {
  /** The last read failed. */
  isStale?: boolean;
  /** Drafts, an open replacement or recalculation. */
  isDirty?: boolean;
  hasFailure?: boolean;
  isDenied?: boolean;
  isBeingChanged?: boolean;
}

export interface ApprovalView {
  approved: boolean;
  /** The record is sound and fresh, so its hash may be approved. */
  isCurrent: boolean;
  label: string;
  /** Who approved and when. */
  attribution: string;
}

function isSoundRecord({ header: { regionalApproval: record } }: DayPlan): boolean {
  if (!record || !/^[0-9a-f]{64}$/.test(record.contentSha256 ?? "")) return false;
  return ["approved", "pending", "changed"].includes(record.state) && record.approved === (record.state === "approved");
}

function attributionOf({ header: { regionalApproval: record } }: DayPlan): string {
  const who = record?.approvedByUid && `Пользователь ${record.approvedByUid}`;
  return [who, parseTimestamp(record?.approvedAt)?.toLocaleString("ru-RU")].filter(Boolean).join(" · ");
}

export function approvalOf(plan: DayPlan, doubts: ApprovalDoubts = {}): ApprovalView {
  const { isStale, isDirty, hasFailure, isDenied, isBeingChanged } = doubts;
  const state = plan.header.regionalApproval?.state;
  const isCurrent = !isSavedPlan(plan) && !isStale && isSoundRecord(plan);
  const approved = isCurrent && state === "approved" && !isDirty && !hasFailure && !isDenied;
  const labels: [boolean | undefined, string][] = [
    [isSavedPlan(plan), "Сохранённый статус · офлайн"],
    [isBeingChanged, "Подтверждаю…"],
    [isStale || hasFailure, "Статус требует сверки"],
    [isDirty, "Сначала сохраните изменения"],
    [approved, "Одобрено"],
    [state === "changed", "Нужно одобрить заново"],
    [isCurrent, "На проверке"],
    [state === "unrecorded", "В истории не отмечено"],
  ];
  const label = labels.find(([holds]) => holds)?.[1] ?? "Статус недоступен";
  return { approved, isCurrent, label, attribution: approved ? attributionOf(plan) : "" };
}
