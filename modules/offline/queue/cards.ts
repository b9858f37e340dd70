import type { Html } from "../../../contracts/html";
import type { OutboxEntry } from "../../../contracts/outbox";
import { html } from "../../../lib/dom/html";
import type { KeptDraft } from "../../../lib/net/kept-drafts";
import { isUnseen } from "../../../lib/net/waited-writes";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { type QueueCard, queueCardHtml } from "../../../lib/screen/look/queue-card";
import { mayRepeat } from "../outbox/may-repeat";
import { adviceOf, conflictOf, detailsOf, isEntry, kindOf, type QueueRow, statusOf, titleOf } from "./describe";

/** What the open day holds is changed there: it would send a removed one anew. */
const HELD_BY_THE_DAY: readonly unknown[] = ["workday.shift", "workday.plan"];

const isFree = (entry: OutboxEntry) => isUnseen(entry) && !HELD_BY_THE_DAY.includes(entry.body.offlineOperation);

function removalLabel(entry: OutboxEntry): string {
  if (isUnseen(entry)) return "Не отправлять";
  return kindOf(entry) === "hiring-command"
    ? "Удалить отклонённую правку и её черновик"
    : "Убрать отклонённое предложение";
}

function lookOf(row: QueueRow): Pick<QueueCard, "state" | "face"> {
  if (!isEntry(row)) return { state: "confirmed", face: { icon: "check" } };
  if (row.status !== "failed") return { state: "local", face: { icon: "cloud-upload" } };
  return row.conflict
    ? { state: "conflict", face: { icon: "git-compare-arrows", tone: "warn" } }
    : { state: "failed", face: { icon: "octagon-alert", tone: "bad" } };
}

/** There is always a way on with what was typed: a refused write is never only to be deleted. Its record may be gone. */
function actionsHtml(entry: OutboxEntry, canOpen: boolean, canEdit: boolean, canRemove: boolean): Html {
  const isRefused = entry.status === "failed";
  const canRepeat = mayRepeat(entry);
  const action = (label: string, mark: string, isMain = false) =>
    buttonHtml({ label, kind: isMain ? "main" : undefined, marks: { [mark]: entry.id } });
  return html`${canRepeat && action("Повторить отправку", "data-queue-retry", true)}
    ${canEdit && action("Изменить", "data-queue-edit", !canRepeat)}
    ${canOpen && action("Открыть", "data-queue-open", isRefused && !canRepeat && !canEdit)}
    ${canRemove && !canEdit && action("Скопировать текст", "data-queue-copy", isRefused && !canRepeat && !canOpen)}
    ${canRemove && action(removalLabel(entry), "data-queue-remove")}`;
}

interface CardOptions {
  amount?: string;
  /** What went wrong with the person's last action on this card. */
  trouble?: string;
  /** Its record has a screen that this person may open. */
  canOpen?: boolean;
  /** The form in which it was made can take it back. */
  canEdit?: boolean;
  /** A later edit carries the whole record, and would send this one's words all the same. */
  isSaidAgain?: boolean;
  /** Further buttons. */
  actions?: Html | false;
}

export function cardHtml(
  row: QueueRow,
  { amount, trouble, canOpen = false, canEdit = false, isSaidAgain = false, actions }: CardOptions,
): Html {
  const advice = adviceOf(row);
  const [theirs, assurance] = advice ? ["", advice] : (conflictOf(row) ?? []);
  const canRemove = isEntry(row) && (row.status === "failed" || (isFree(row) && !isSaidAgain));
  const own = isEntry(row) && (canOpen || canRemove) && actionsHtml(row, canOpen, canEdit, canRemove);
  return queueCardHtml({
    key: row.id,
    ...lookOf(row),
    title: titleOf(row),
    reason: detailsOf(row),
    amount: amount || undefined,
    body: html`<p class="queue-status">${trouble ?? statusOf(row)}</p>
      ${assurance && html`<p class="queue-conflict">${theirs && html`<span>${theirs.replace(/\.$/, "")}</span>. `}<span>${assurance}</span></p>`}`,
    actions: (actions || own) && html`${actions}${own}`,
    marks: { "data-offline-card": true },
  });
}

/** It can only be corrected where it was typed. */
export function draftCardHtml({ key, title, details, trouble }: KeptDraft): Html {
  return queueCardHtml({
    key,
    state: trouble ? "failed" : "local",
    face: trouble ? { icon: "octagon-alert", tone: "bad" } : { icon: "cloud-upload" },
    title,
    reason: details,
    body: html`<p class="queue-status">${trouble ? `Не отправлено: ${trouble}` : "Сохранено на телефоне · уйдёт само, когда дойдёт очередь"}</p>`,
    actions: buttonHtml({ label: "Открыть", kind: trouble ? "main" : undefined, marks: { "data-queue-draft": key } }),
    marks: { "data-offline-card": true },
  });
}
