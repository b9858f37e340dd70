// A closed day has two payments to prove: the transfer to the company and the regional manager's salary.
import type { ReceiptKind } from "../../../contracts/receipts";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isIsoDate } from "../../../lib/domain/dates";
import { uploadKey } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import { openScopedReceipts } from "../../../lib/screen/payments/receipts";
import { canAttachReceipt, canMarkShipment } from "../../../lib/screen/payments/rights";
import { isDayClosed } from "../closing/open-day";
import { mayWriteNow } from "../controller/gate";
import { elements, host, state } from "../page";
import { updateFinanceMetrics, wirePayoutControl } from "./finance-metrics";
import { type ReceiptSide, workdayReceiptCard } from "./receipt-cards";
import {
  loadWorkdayPayouts,
  loadWorkdayReceipts,
  paintProofsWith,
  payoutLoadOf,
  repaintPayouts,
  shipmentLoadOf,
  workdayReceiptActor,
} from "./receipt-reads";

/** The person, city and date that the cards on screen belong to; empty while there are none. */
let paintedFor = "";
/**
 * The day's revision at the last paint; undefined until the first one, which therefore never
 * counts as a change.
 */
let paintedRevision: number | undefined;

/**
 * Gives a key only on the today route, for a closed day, with person, city and a valid date all
 * known. One missing fact yields the empty string, which hides the cards and blocks their clicks.
 */
function dayOnScreen(): string {
  const facts = [workdayReceiptActor(), host.city.code(), isIsoDate(state.date) && state.date];
  return state.route === "today" && isDayClosed() && facts.every(Boolean) ? JSON.stringify(facts) : "";
}

/**
 * Zero is finite and is formatted; a missing or non-finite amount leaves the text empty.
 */
function moneyOrNothing(amount: number | undefined): string {
  return Number.isFinite(amount) ? globals.formatMoney(amount) : "";
}

function sideOf(kind: ReceiptKind): ReceiptSide {
  const city = host.city.code();
  const { date } = state;
  const day = { kind, city, date };
  // The key includes the person, so an upload belongs to whoever began it and doesn't appear under
  // another user.
  const upload = state.receiptUploadByKey[uploadKey({ ...day, actor: workdayReceiptActor() })];
  const mayWrite = mayWriteNow(state.profile);
  if (kind === "shipment") {
    const load = shipmentLoadOf(city);
    return {
      ...day,
      upload,
      amount: moneyOrNothing(state.dayFinance?.transfer),
      read: load?.status ?? "loading",
      receipts: load?.receipts[date],
      canAttach: canAttachReceipt(state),
      canDelete: canMarkShipment(state),
    };
  }
  // The rights to the salary receipt arrive with the payout read. Until then attaching and
  // deleting are both off, and afterwards they also need `mayWrite`.
  const load = payoutLoadOf(city);
  return {
    ...day,
    upload,
    amount: moneyOrNothing(load?.amounts[date]),
    read: load?.status ?? "loading",
    receipts: load?.receipts[date],
    canAttach: mayWrite && load?.access.canAttach === true,
    canDelete: mayWrite && load?.access.canDelete === true,
    paid: load?.status === "ready" && load.marks?.[date] === true,
    unassigned: !load?.regionalUserId,
  };
}

/**
 * Works in a fixed order: drop an outdated payout load, note the day and revision, start the reads
 * that are due, then build the cards from what the state holds. Leaving the today route empties
 * the noted day, so coming back to a closed day reads its payout again.
 */
export function renderWorkdayReceipt(): void {
  const day = dayOnScreen();
  const city = host.city.code();
  // Closing the day fixes its payout and reopening frees it: what was read before either is out of date.
  if (state.route === "today" && day !== paintedFor) delete state.regionalSalaryLoadByCity[city];
  // A colleague's receipt raises the day's revision. Left unseen, it would have the money sent a second time.
  const quiet = paintedRevision !== undefined && state.dayRevision !== paintedRevision;
  // Noted before the reads start. These hold this function as their painter, and a repaint from
  // within them must find the day and revision already noted, or it would start the same reads
  // again.
  paintedFor = day;
  paintedRevision = state.dayRevision;
  // A revision that goes from 4 to 5 rereads quietly even though a load exists; otherwise only a
  // missing load is read.
  if (day && (quiet || !shipmentLoadOf(city))) loadWorkdayReceipts(city, { quiet });
  if (day && (quiet || !payoutLoadOf(city))) loadWorkdayPayouts(city, { quiet });
  elements.workdayReceipt.toggleAttribute("hidden", !day);
  const cards = day ? [sideOf("shipment"), sideOf("regional")].map(workdayReceiptCard) : [];
  patch(elements.workdayReceipt, html`${cards}`);
}

function handleWorkdayReceiptClick(event: Event): void {
  const button = closest(event, "button");
  // The cards may still show the day before a switch. A click counts only while the painted key
  // equals the present one, so no receipt is opened for a different person, city or date.
  if (!button || !paintedFor || paintedFor !== dayOnScreen()) return;
  // A button outside the shipment card is taken to belong to the regional one.
  const kind = button.closest('[data-receipt-kind="shipment"]') ? "shipment" : "regional";
  const { city, date } = sideOf(kind);
  const open = (wish = {}) => openScopedReceipts(host, { city, date, kind }, repaintPayouts, wish);

  if (button.matches("[data-workday-proof-retry]")) {
    if (kind === "shipment") loadWorkdayReceipts(city);
    else loadWorkdayPayouts(city);
    // Repaints without waiting for the read just started.
    renderWorkdayReceipt();
  } else if (button.matches("[data-ship-attach], [data-regpay-attach]")) open({ pick: true });
  else if (button.matches("[data-ship-receipt], [data-regpay-receipt]")) open();
  else if (button.matches("[data-ship-unreceipt], [data-regpay-unreceipt]")) open({ remove: true });
}

export function wireReceipts(): void {
  paintProofsWith({ receipts: renderWorkdayReceipt, metrics: updateFinanceMetrics });
  // One listener on the container serves the buttons of both cards, including those that a later
  // patch puts in.
  elements.workdayReceipt.addEventListener("click", handleWorkdayReceiptClick);
  wirePayoutControl();
}
