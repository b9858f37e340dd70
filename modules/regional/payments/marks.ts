// The marks and receipts of a day's transfer and payouts, with the buttons that change them. A button's `data-city`,
// `data-date` and `data-kind` name the payment; what a press does is bound in `commands/`.
import type { Html } from "../../../contracts/html";
import type { ReceiptCollection } from "../../../contracts/receipts";
import type { RegionalSalaryTransfer, RegionalShipmentMark } from "../../../contracts/regional";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, type Marks, marksHtml } from "../../../lib/dom/marks";
import { attachButtonHtml, markIcon, unknownMarkHtml } from "../../../lib/screen/payments/cells";
import type { Region } from "../context";
import { money } from "../format";
import { kindOf } from "./lookups";

/** What the person may do with payments at this moment. */
export interface PaymentRights {
  /** The figures on screen are the server's own. Without it nothing may be changed, whatever the rights. */
  isConfirmed: boolean;
  /**
   * Covers both the transfer's mark and attaching its receipts. Opening receipts that are already
   * there needs no right.
   */
  marksShipments: boolean;
  marksSalary: boolean;
  deletesSalaryReceipts: boolean;
}

/**
 * Month and confirmation are read once per call, so the result is a snapshot and has to be asked
 * for again after a read. Each right is tied to `isOpen`: a month with `canMarkShipment: true`
 * still gives `marksShipments: false` while the figures are unconfirmed. With no month at all,
 * every right is false.
 */
export function paymentRights({ month, isConfirmed }: Pick<Region, "month" | "isConfirmed">): PaymentRights {
  const [data, isOpen] = [month(), isConfirmed()];
  return {
    isConfirmed: isOpen,
    marksShipments: isOpen && data?.canMarkShipment === true,
    marksSalary: isOpen && Boolean(data?.canMarkRegionalSalary),
    deletesSalaryReceipts: isOpen && Boolean(data?.canDeleteRegionalSalaryReceipt),
  };
}

const SENT = { made: "Отправлено", waits: "Ждёт отправки" };

/**
 * Transfers and payouts share this chip. The caller's marks decide which of the two a press opens.
 */
function receiptsHtml(receipt: ReceiptCollection, marks: Marks): Html {
  return html`<button class="receipt-chip" type="button"${marksHtml(marks)}>${icon("file")}<span>Чеки · ${receipt.count}</span></button>`;
}

/**
 * An amount of 0 mutes the button but does not disable it. `mayMark` can stay at its default for
 * transfers, because `sentToggleHtml` draws no button for those who may not mark.
 */
function toggleClass(isMade: boolean, amount: number, mayMark = true): string {
  return classes("ship-toggle", isMade ? "is-sent" : "is-waiting", !amount && "is-muted", !mayMark && "is-readonly");
}

function sentToggleHtml(mark: RegionalShipmentMark, { marksShipments }: PaymentRights): Html {
  const { city, date, sent, amount, sentAmount, currencyCode } = mark;
  // Without the right the state is told in words and no button is drawn, so there is nothing to
  // press. While the figures are unconfirmed, this holds for everybody.
  if (!marksShipments) return html`<span class="note">${sent ? "Отправка отмечена" : "Отправка не отмечена"}</span>`;
  const label = sent ? SENT.made : SENT.waits;
  const place = { "data-city": city, "data-date": date };
  const sums = { "data-amount": amount, "data-paid-before": sentAmount, "data-currency": currencyCode };
  const pressed = { "aria-pressed": String(sent) };
  const marks = { "data-reg-ship-toggle": true, "data-requires-write": true, ...place, ...sums, ...pressed };
  return html`<button class="${toggleClass(sent, amount)}" type="button" title="${label}" aria-label="${label}"${marksHtml(marks)}>${markIcon(sent)}</button>`;
}

/** Undefined while the month's marks are not read: money that was sent must not look unsent. */
export function shipmentControlsHtml(mark: RegionalShipmentMark | undefined, rights: PaymentRights): Html {
  if (!mark) return unknownMarkHtml();
  const place = { "data-city": mark.city, "data-date": mark.date };
  // The extra class depends on `sentAmount` being present, not on its size, so a recorded 0 sets
  // it too. Existing receipts can be opened by every reader, while the button for adding the first
  // ones needs the right to mark.
  return html`<span class="${classes("ship-cell", mark.sentAmount !== undefined && "needs-review")}">${sentToggleHtml(mark, rights)}${
    mark.receipt
      ? receiptsHtml(mark.receipt, { "data-reg-receipt-open": true, ...place })
      : rights.marksShipments &&
        attachButtonHtml("Добавить чеки отправки", marksHtml({ "data-reg-receipt-attach": true, ...place }))
  }</span>`;
}

/** A director is paid against a receipt. One whose file is gone proves nothing. */
export function needsReceipt(payout: RegionalSalaryTransfer): boolean {
  // A receipt with an empty `items` list counts as proof, because no file in it is known to be
  // gone. With files listed, one that is still there is enough: one missing and one present
  // passes, a single missing one does not.
  const hasProof =
    payout.receipt && (!payout.receipt.items.length || payout.receipt.items.some((file) => !file.missing));
  // A payout that is already paid is never held back here, so its mark can still be taken off
  // after the file has gone.
  return kindOf(payout) === "director" && !payout.paid && !hasProof;
}

/** Beside the sum that is due by now. */
export function paidBeforeHtml({ paidAmount, currencyCode }: RegionalSalaryTransfer): Html | false {
  // Compared with undefined, not by truth, so a recorded payment of 0 is still shown.
  return paidAmount !== undefined && html` · <span>выплачено ${money(paidAmount, currencyCode)}</span>`;
}

/**
 * `kindOf` fills in "regional" for a payout without a kind, so the buttons always name one of the
 * two payouts that a city can have on a date.
 */
export function payoutPlace(payout: RegionalSalaryTransfer): Marks {
  return { "data-city": payout.city, "data-date": payout.date, "data-kind": kindOf(payout) };
}

/**
 * Unlike the transfer's toggle, this one stays a button without the right and is only disabled, so
 * its title can still say what the payout waits for.
 */
export function paidToggleHtml(payout: RegionalSalaryTransfer, rights: PaymentRights, { hasLabel = false } = {}): Html {
  const { paid, amount } = payout;
  const isBlocked = needsReceipt(payout);
  const hint = paid ? "ЗП выплачена" : isBlocked ? "Сначала прикрепи скрин перевода" : "Ждёт выплаты";
  // `aria-label` is given only when there is no visible label, since it would replace that text as
  // the button's name for a screen reader.
  const marks = {
    "data-reg-salary-toggle": true,
    "data-requires-write": rights.marksSalary,
    ...payoutPlace(payout),
    "data-amount": amount,
    "data-paid-before": payout.paidAmount,
    "data-currency": payout.currencyCode,
    "aria-pressed": String(paid),
    "aria-label": hasLabel ? undefined : hint,
    disabled: !rights.marksSalary || isBlocked,
  };
  return html`<button class="${classes(toggleClass(paid, amount, rights.marksSalary && !isBlocked), hasLabel && "has-label")}" type="button" title="${hint}"${marksHtml(marks)}>${markIcon(paid)}${
    hasLabel &&
    html`<span>${paid ? "Выплата отмечена" : rights.marksSalary ? "Отметить выплату" : "Ждёт выплаты"}</span>`
  }</button>`;
}

/**
 * The chip comes before the check of rights: whoever may not mark payouts can still open their
 * receipts.
 */
function payoutReceiptsHtml(payout: RegionalSalaryTransfer, { marksSalary }: PaymentRights): Html | false {
  const place = payoutPlace(payout);
  if (payout.receipt) return receiptsHtml(payout.receipt, { "data-reg-salary-receipt-open": true, ...place });
  return (
    marksSalary &&
    attachButtonHtml("Добавить чеки выплаты", marksHtml({ "data-reg-salary-receipt-attach": true, ...place }))
  );
}

/** The amount with its mark and receipts, for a city's row. */
export function payoutControlsHtml(payout: RegionalSalaryTransfer, rights: PaymentRights): Html {
  return html`<span class="region-payout"><b class="amount" data-live>${money(payout.amount, payout.currencyCode)}</b>
    <span class="ship-cell">${paidToggleHtml(payout, rights)}${payoutReceiptsHtml(payout, rights)}</span>
    ${needsReceipt(payout) && html`<small class="note">Нужен скрин перевода</small>`}
    ${payout.invalidated && html`<small class="tone-warn"><span>Сумма изменилась — проверь снова</span>${paidBeforeHtml(payout)}</small>`}
    ${payout.recipient && html`<small class="note"><span>Получатель:</span> ${typed(payout.recipient)}</small>`}
  </span>`;
}
