/*
 * Runs the dialog in which a person reviews one bot check, and sends its two writes: a repeated
 * processing or a recording with today's date. openCheckDeliveryPreview reads the event, keeps it
 * in shown, paints it and then asks for today's offer in the background. A click is looked up in
 * ACTIONS, whose entries change the Review through update, and update repaints the body from it.
 * The identity of that one Review object tells whether a late answer still belongs to the dialog
 * on screen.
 */
import { closest } from "../../../lib/dom/dom";
import { patch } from "../../../lib/dom/patch";
import { chatSessionKey } from "../../../lib/domain/chat-session";
import { parseDeliveryItem } from "../../../lib/domain/check-delivery";
import { dottedDate } from "../../../lib/domain/dates";
import { accepted, readJson, sendJson } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { createModal, type Modal } from "../../../lib/screen/modal";
import { elements, engine, host, state } from "../page";
import { mayChangeDay } from "../write-right";
import { openDayOfIncident } from "./incident-day";
import { parseTodayPreview, provenRecord } from "./incident-rules";
import { type Review, reviewHtml } from "./review-markup";

const INBOX = "/api/check-delivery-inbox";
/**
 * The same limit stands as maxlength on the textarea in the review's markup and in the words of
 * the refusal below; change them together.
 */
const MAX_REASON_LENGTH = 500;

let modal: Modal;
let wiredDialog: HTMLElement | undefined;
/**
 * Grows with each opening that passes the first checks, so a slower earlier read can tell that it
 * has been overtaken.
 */
let newestOpening = 0;
/**
 * The actor is the session key at the time of opening; update compares it with the current one.
 */
let shown: { review: Review; actor: string } | undefined;

function find<Found extends HTMLElement>(selector: string): Found | null | undefined {
  return elements.checkDeliveryDialog.querySelector<Found>(selector);
}

function close(): void {
  // Forgetting the review is what makes answers still on their way fail the identity test in
  // update.
  shown = undefined;
  modal.close();
}

/** An answer for a dialog that was closed or replaced changes nothing; another person's dialog is closed. */
function update(review: Review, changes: Partial<Review>): boolean {
  if (shown && shown.actor !== chatSessionKey(state)) close();
  if (shown?.review !== review) return false;
  // The review is changed in place, so functions that hold it across an await see the new step
  // too.
  patch(elements.checkDeliveryDialogBody, reviewHtml(Object.assign(review, changes)));
  return true;
}

async function offerTodayRecording(review: Review): Promise<void> {
  const { id, city } = review.item;
  const failed = "Не удалось проверить запись сегодняшней датой.";
  // Success and failure both become a set of changes: either a preview, which brings the button
  // for today's date, or words that say why there is none.
  const offer = await readJson(server, `${INBOX}/today-preview`, { city, id: String(id) })
    .then((answer) => ({ preview: parseTodayPreview(accepted(answer, failed), review.item) }))
    .catch((error) => ({ todayStatus: errorMessage(error, failed) }));
  // The person may have pressed retry while the offer was loading. It is then dropped, since a
  // review makes one write at most.
  if (review.step === "open") update(review, offer);
}

async function readReview(id: number, city: string): Promise<Review> {
  const reply = accepted(await readJson(server, INBOX, { city, id: String(id) }), "Событие недоступно");
  const item = parseDeliveryItem(asRecord(reply.item));
  // Checked before anything is shown, because later writes take their id from this item.
  if (item.id !== id || item.city !== city) throw new Error("Ответ не соответствует выбранному событию.");
  return {
    item,
    canRetry: Boolean(reply.canRetry),
    revision: reply.revision ?? item.revision,
    step: "open",
    status: asText(reply.retryBlockedReason) || "Проверьте событие перед повторной обработкой.",
    todayStatus: "",
    reason: "",
    result: "",
  };
}

export async function openCheckDeliveryPreview(eventId: number | string, city: string): Promise<boolean> {
  const id = Number(eventId);
  const actor = chatSessionKey(state);
  if (!Number.isSafeInteger(id) || id <= 0 || !city || !actor) return false;
  wireReviewDialog();
  const opening = ++newestOpening;
  const { route } = state;
  // Three things can overtake the read: a newer opening, a change of session and a move to another
  // route. In each case the result is dropped without a message.
  const isWanted = () => opening === newestOpening && actor === chatSessionKey(state) && route === state.route;
  try {
    const review = await readReview(id, city);
    if (!isWanted()) return false;
    close();
    shown = { review, actor };
    // The body is emptied so that nothing of the previous review, such as a typed reason, is there
    // when the new one is patched in.
    elements.checkDeliveryDialogBody.replaceChildren();
    update(review, {});
    modal.open();
    // Not awaited: the dialog opens at once, and the function turns its own failures into
    // todayStatus.
    offerTodayRecording(review);
    return true;
  } catch (error) {
    if (isWanted()) host.toast(errorMessage(error, "Событие недоступно"), "error");
    return false;
  }
}

async function sendRetry({ item, revision }: Review): Promise<string> {
  const reply = accepted(
    await sendJson(server, "POST", `${INBOX}/retry`, { id: item.id, revision }),
    "Не удалось повторить",
  );
  if (reply.alreadyProcessed) return "Чек уже обработан. Повтор не создан.";
  return reply.alreadyQueued ? "Чек уже ожидает обработки." : "Поставлен в очередь. Запись в CRM ещё не подтверждена.";
}

async function retry(review: Review): Promise<void> {
  if (!mayChangeDay()) return;
  update(review, { step: "retrying" });
  // A failure becomes the status text, so both outcomes end in the step "retried", where a refresh
  // is offered instead of another retry.
  const status = await sendRetry(review).catch((error) => errorMessage(error, "Не удалось повторить"));
  if (update(review, { step: "retried", status })) find('[data-review="refresh"]')?.focus();
  // Reloaded even when the dialog is gone or the request failed, since the server may have acted
  // before the answer was lost.
  engine.loadCheckDeliveryInbox(true);
}

async function recordToday(review: Review): Promise<void> {
  const { item, preview } = review;
  const field = find<HTMLTextAreaElement>("textarea");
  // Read from the field itself: review.reason is filled on cancel, not while typing.
  const reason = field?.value.trim() ?? "";
  if (!preview || !mayChangeDay()) return;
  if (!reason || reason.length > MAX_REASON_LENGTH) {
    update(review, { result: "Укажите причину записи (до 500 символов)." });
    return field?.focus();
  }
  update(review, { step: "recording", result: "Проверяем и записываем чек…" });
  const failed = "Запись не подтверждена. Обновите состояние перед повторным действием.";
  try {
    // The revision and date are those of the offer, not of the event, so the command names what
    // the person was shown.
    const command = { id: item.id, revision: preview.revision, targetBusinessDate: preview.targetBusinessDate, reason };
    const reply = accepted(await sendJson(server, "POST", `${INBOX}/record-today`, command), failed);
    // Throws when the proof does not match the offer, and the catch then leaves the review without
    // a record.
    const record = provenRecord(reply, preview);
    const result = record.wasKnown
      ? `Чек уже записан ${dottedDate(record.businessDate)}. Повторная запись не создана.`
      : `Чек записан ${dottedDate(record.businessDate)}.`;
    update(review, { step: "recorded", result, record });
  } catch (error) {
    // The step is "recorded" here too, but the missing record keeps the way to the workday
    // disabled and leaves a refresh as the next action.
    update(review, { step: "recorded", result: errorMessage(error, failed) });
  }
  engine.loadCheckDeliveryInbox(true);
}

/**
 * The keys are the data-review values of the buttons in the review's markup.
 */
const ACTIONS: Readonly<Record<string, (review: Review) => void>> = {
  retry,
  record: recordToday,
  today(review) {
    update(review, { step: "today", result: "" });
    find("h3")?.focus();
  },
  cancel(review) {
    // The textarea is read before update repaints and removes it, so the text returns when the
    // panel is opened again.
    update(review, { step: "open", reason: find<HTMLTextAreaElement>("textarea")?.value ?? "" });
    find('[data-review="today"]')?.focus();
  },
  refresh({ item }) {
    close();
    openCheckDeliveryPreview(item.id, item.city);
  },
  workday({ item, record }) {
    // Taken before closing; a proven record outranks the event, whose own business date may
    // differ.
    const { businessDate, checkId } = record ?? item;
    close();
    openDayOfIncident({ id: item.id, city: item.city, businessDate, checkId });
  },
};

function handleReviewClick(event: Event): void {
  const action = ACTIONS[closest(event, "[data-review]")?.dataset.review ?? ""];
  const review = shown?.review;
  // The empty update serves as a check: if the session has changed it closes the dialog and
  // returns false, and the action does not run.
  if (action && review && update(review, {})) action(review);
}

/** The bell may open the review on another screen, before the workday's late parts are there. */
export function wireReviewDialog(): void {
  // Called at every opening as well as at start; the comparison prevents a second click listener
  // on the same element, while a replaced element is wired anew.
  if (wiredDialog === elements.checkDeliveryDialog) return;
  wiredDialog = elements.checkDeliveryDialog;
  modal = createModal(host, elements.checkDeliveryDialog, { backdrop: false });
  elements.checkDeliveryDialog.addEventListener("click", handleReviewClick);
}
