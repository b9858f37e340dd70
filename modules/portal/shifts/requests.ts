// Asking for a place and taking the request back. Where the server allows it both wait in the outbox, also online.
import type { Host } from "../../../contracts/host";
import type { ShiftKind, WriteBody } from "../../../contracts/outbox";
import { actingProfile } from "../../../lib/acting-profile";
import { REQUESTED } from "../../../lib/domain/shift-board";
import { asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import { isFailed } from "../../../lib/screen/outcome";
import type { Read } from "../../../lib/screen/read";
import { withSum } from "../../../lib/text";
import { refusesInPreview } from "../cabinet";
import { portalDayLabel } from "../periods";
import type { OwnWeek } from "./week";

const REQUEST_SENT = "Заявка отправлена — ждёт подтверждения";
const IN_QUEUE = "Статус отправки — в очереди";

/** Which day it was is seen at once: the free times of several days stand close together. */
export function withDay(text: string, date: string, time: string): string {
  // Only the first five characters of the time are kept, so "10:00:00" is shown as "10:00".
  return withSum(text, portalDayLabel(date), time.slice(0, 5));
}

interface QueuedWrite {
  kind: ShiftKind;
  path: string;
  /** The members that tell this write from the others of its kind. */
  target: Record<string, string>;
  /**
   * Sent along in the body but not compared when a twin is looked for.
   */
  more?: WriteBody;
  /** Said once it has gone out at once, in place of `saved`. */
  done: string;
  saved: string;
  /**
   * Said in place of `saved` when the same write was already waiting and no second one was added.
   */
  alreadySaved: string;
}

/**
 * True only for an employee who is not looking at the cabinet as somebody else.
 */
export const isOwnCabinet = ({ state }: Host) => actingProfile()?.role === "employee" && !state.portalAs;

/**
 * Decides whether a write may go through the outbox. The week must allow it and belong to the
 * acting employee, and the device must grant writing for that city. A true answer also tells the
 * type checker that the week is there.
 */
export function mayQueue(host: Host, week: OwnWeek | undefined): week is OwnWeek {
  const profile = actingProfile();
  if (!week?.takesQueued || !isOwnCabinet(host) || week.employeeId !== asText(profile?.employee_id)) return false;
  // Compared with true because the call gives undefined where the global is absent, and that must
  // count as a refusal.
  return globalThis.TarkelPWA?.canWriteShifts(profile, week.city) === true;
}

/**
 * City and employee are compared together, so a write by another account or for another city is
 * not taken for one of this week.
 */
export const isOfWeek = (body: WriteBody, week: OwnWeek) =>
  body.city === week.city && body.expectedEmployeeId === week.employeeId;

export function createRequests(host: Host, read: Read<OwnWeek>) {
  const request = createCommand(host, { failure: "Не удалось записаться", keyField: false });
  const withdrawal = createCommand(host, { failure: "Не удалось отменить", keyField: false });
  const queueing = createCommand(host, { failure: "Ошибка" });

  /** The week that a queued write stands on; nothing when the write goes directly. */
  function weekForQueue(): OwnWeek | undefined {
    // There are three ways out: a week that may be queued on, undefined for a direct request, or
    // an error.
    const week = read.data;
    const isExpected = week?.takesQueued && isOwnCabinet(host);
    if (mayQueue(host, week)) return week;
    // A week that takes no queued writes, or a cabinet that is not the person's own, goes directly
    // to the server.
    if (!isExpected) return undefined;
    // Here the week promised the queue but the account, city or permission no longer fits. The
    // write is stopped rather than sent directly, and the refresh is started without waiting for
    // it.
    void read.refresh();
    throw new Error("Аккаунт или город изменился. Обновите экран смен перед записью");
  }

  // Puts a write into the outbox, or joins the equal one that is already waiting there, and then
  // follows it to its end. Requests and withdrawals both come through here and differ only in the
  // QueuedWrite they bring.
  async function queue(week: OwnWeek, write: QueuedWrite, control: Element): Promise<void> {
    const { kind, path, target } = write;
    const outbox = globalThis.TarkelPWA;
    const author = { expectedActorId: `emp:${week.employeeId}`, expectedEmployeeId: week.employeeId, city: week.city };
    // For a request the date and time must both match, for a withdrawal the slot id, on top of the
    // same city and employee.
    const isSame = (body: WriteBody) =>
      isOfWeek(body, week) && Object.entries(target).every(([name, value]) => body[name] === value);
    // Changed inside `enqueue`, so it must be read only after the send has finished.
    let message = write.saved;

    async function enqueue(body: WriteBody) {
      const waiting = (await outbox?.shiftActionsSnapshot())?.pending;
      // Asked again because the account may have changed while the snapshot was being read.
      if (!mayQueue(host, week)) throw new Error("Аккаунт изменился");
      const twin = waiting?.find((entry) => entry.meta.kind === kind && isSame(entry.body));
      // A refused one will never leave by itself: the person asks anew.
      if (twin?.status !== "pending") return outbox?.enqueueShift(path, body, kind);
      // The waiting entry is handed back as if it had just been stored, so a repeated press
      // follows the first write and adds no second one.
      message = write.alreadySaved;
      return twin;
    }

    // The expected actor and employee travel with the write, since it may leave the device long
    // after it was made.
    const body = { offlineProtocol: 1, ...author, ...target, ...write.more };
    const outcome = await queueing.send({ path, body, about: Object.values(target).join(" "), control, enqueue });
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "queued") void tellEnding(host, outcome.key, { done: write.done, waits: message });
  }

  async function enrollSlot(slotDate: string, slotTime: string, control: Element): Promise<unknown> {
    if (refusesInPreview(host)) return;
    // Throws when the queue was expected but can no longer be used, so nothing below runs and no
    // direct request is sent.
    const [week, path, target] = [weekForQueue(), "/api/my/enroll", { slotDate, slotTime }];
    const named = (text: string) => withDay(text, slotDate, slotTime);
    if (week) {
      return queue(
        week,
        {
          kind: "shift-request",
          path,
          target,
          done: named(REQUEST_SENT),
          saved: `${named("Заявка сохранена на устройстве")}. ${IN_QUEUE}`,
          alreadySaved: named("Эта заявка уже сохранена на устройстве"),
        },
        control,
      );
    }
    // The direct road: the person hears the result only after the server has answered, and the
    // list is read again.
    const outcome = await request.send({ path, body: target, about: `${slotDate} ${slotTime}`, control });
    // An outcome that is neither accepted nor failed ends here without a message.
    if (outcome.kind !== "accepted") return isFailed(outcome) && host.toast(outcome.message, "error");
    // A repeated request is accepted by the server and marked in its reply, so it gets its own
    // wording instead of "sent".
    host.toast(outcome.reply.dedup ? "Ты уже записан на это время" : named(REQUEST_SENT));
    return read.reload();
  }

  // Describes the withdrawal by the slot as last read. The date, time, status and employee go
  // along as `expectedSlot`, which is also where the device's list finds the day and time to show.
  function queuedWithdrawal({ mine, employeeId }: OwnWeek, slotId: string, path: string): QueuedWrite {
    const entry = mine.find(({ id }) => id === slotId);
    // Only a request still unconfirmed in the last read list can be withdrawn through the queue. A
    // slot missing from that list fails the same check, before anything is stored.
    if (entry?.status !== REQUESTED) throw new Error("Нужна исходная неподтверждённая заявка. Обновите список");
    const named = (text: string) => withDay(text, entry.slot_date, entry.slot_time);
    return {
      kind: "shift-withdraw",
      path: `${path}/withdraw`,
      target: { slotId },
      more: { expectedSlot: { slotDate: entry.slot_date, slotTime: entry.slot_time, status: REQUESTED, employeeId } },
      done: named("Запись отменена"),
      saved: `${named("Отзыв сохранён на устройстве")}. ${IN_QUEUE}`,
      alreadySaved: named("Отзыв уже сохранён на устройстве"),
    };
  }

  async function withdrawEnroll(slotId: string, control: Element): Promise<unknown> {
    if (refusesInPreview(host)) return;
    // The queued road adds `/withdraw` to this path, while the direct one sends a DELETE to the
    // path itself.
    const [week, path] = [weekForQueue(), `/api/my/enroll/${encodeURIComponent(slotId)}`];
    // The description is built before `queue` is called, so its error leaves the outbox untouched.
    if (week) return queue(week, queuedWithdrawal(week, slotId, path), control);
    const outcome = await withdrawal.send({ path, method: "DELETE", control });
    if (outcome.kind !== "accepted") return isFailed(outcome) && host.toast(outcome.message, "error");
    host.toast("Запись отменена");
    return read.reload();
  }

  return { enrollSlot, withdrawEnroll };
}
