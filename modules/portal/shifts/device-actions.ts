// Requests and withdrawals that are on this device, or have just left it.
import type { Html } from "../../../contracts/html";
import type { WriteBody } from "../../../contracts/outbox";
import { html } from "../../../lib/dom/html";
import { asRecord, asText } from "../../../lib/parse";
import type { FollowedWrite } from "../../../lib/screen/follow";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { type QueueCard, queueCardHtml, queueHtml } from "../../../lib/screen/look/queue-card";
import { portalDayLabel } from "../periods";

/**
 * Confirmed writes beyond this number drop off the list; waiting and refused ones are not limited.
 */
const CONFIRMED_SHOWN = 10;

/**
 * A request names its slot by `slotDate`, a withdrawal by `expectedSlot`; a body with neither is
 * not a shift command.
 */
export const isShiftCommand = (body: WriteBody) =>
  body.offlineProtocol === 1 && Boolean(body.slotDate ?? body.expectedSlot);

/** What a request or a withdrawal is about. */
export function placeOf(body: WriteBody): { date: string; time: string } {
  // A request carries date and time in the body itself, a withdrawal one level down, in the slot
  // it expects to find.
  const { slotDate, slotTime } = body.slotDate ? body : asRecord(body.expectedSlot);
  return { date: asText(slotDate), time: asText(slotTime) };
}

function titleHtml({ state, body }: FollowedWrite): Html {
  const { date, time } = placeOf(body);
  const [request, withdrawal] =
    state === "confirmed" ? ["Заявка принята сервером", "Отзыв принят сервером"] : ["Заявка на смену", "Отзыв заявки"];
  // A slot id is what marks a withdrawal: a request knows only the date and time.
  return html`<span>${body.slotId ? withdrawal : request}</span> · <span>${portalDayLabel(date)}</span> · ${time}`;
}

/**
 * Gives the part of the card that depends on how the write stands. Only a refused write gets a
 * button, since it is the person who has to clear it away.
 */
function standingOf(write: FollowedWrite): Pick<QueueCard, "state" | "face" | "reason" | "actions"> {
  // An empty error adds neither the text nor the dot before it.
  const line = (text: string, error: string) => html`<span>${text}</span>${error && html` · <span>${error}</span>`}`;
  if (write.state === "waiting") {
    return {
      state: "local",
      face: { icon: "cloud-upload" },
      reason: line("Сохранено на устройстве — ждёт отправки", write.delay),
    };
  }
  if (write.state !== "refused") {
    return {
      state: "confirmed",
      face: { icon: "check" },
      reason: "Подтверждение доставки. Текущий статус — в списке «Мои записи».",
    };
  }
  // A conflict and a plain failure differ in state, icon and advice, but both show the last error
  // and can be discarded.
  const { conflict, lastError } = write.entry;
  return {
    state: conflict ? "conflict" : "failed",
    face: conflict ? { icon: "git-compare-arrows", tone: "warn" } : { icon: "octagon-alert", tone: "bad" },
    reason: line(conflict ? "Конфликт — обновите список и проверьте заявку" : "Не отправлено", lastError),
    actions: buttonHtml({ label: "Убрать отклонённое предложение", marks: { "data-shift-discard": write.key } }),
  };
}

export function deviceActionsHtml(writes: readonly FollowedWrite[], isSavedWeek: boolean): Html {
  const open = writes.filter(({ state }) => state === "waiting" || state === "refused");
  // Cut from the end: of 13 confirmed writes the first three in the given order are left out.
  const confirmed = writes.filter(({ state }) => state === "confirmed").slice(-CONFIRMED_SHOWN);
  // Waiting and refused writes come before the confirmed ones, whatever their order in the input.
  const cards = [...open, ...confirmed].map((write) =>
    queueCardHtml({ key: write.key, title: titleHtml(write), ...standingOf(write) }),
  );
  return html`<h2 class="portal-caption">Действия на устройстве</h2>
    ${isSavedWeek && html`<p class="caption">Список слотов сохранён ранее. Доступность проверится при отправке.</p>`}
    ${cards.length ? queueHtml(cards) : html`<p class="note">Очередь пуста.</p>`}`;
}
