/*
 * Builds the HTML of one day's shipment cell: the switch, receipt chips, attach button and a
 * prompt to check a changed sum. All values come in through the cell object, and no store is read
 * here. The outer span carries the city and day, and the click handlers in shipment-controls find
 * them from any control inside, so that span must keep enclosing the controls.
 */
import type { Html } from "../../../contracts/html";
import type { ReceiptCollection, ReceiptFile } from "../../../contracts/receipts";
import type { ShipmentReview } from "../../../contracts/summary";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { rowName } from "../../dom/row-name";
import { receiptEndpoint } from "../../domain/receipts";
import { globals } from "../../globals";
import { withQuery } from "../../net/api";
import { attachButtonHtml, markIcon, unknownMarkHtml } from "./cells";
import "./shipment-cell.css";

/** All that one day's cell shows. */
interface ShipmentCell {
  /** Whose it is, where no row of a table says so. */
  name?: string;
  city: string;
  date: string;
  /** The city's, where that is not the current one. */
  currency?: string;
  /** Undefined while it is not known. */
  isSent: boolean | undefined;
  /**
   * False only mutes the switch; it can still be pressed.
   */
  hasTransfer: boolean;
  /** As it is shown beside the switch. */
  transfer?: number;
  /**
   * Undefined draws no chips, whereas a collection without items still draws one button that opens
   * the dialog.
   */
  receipts?: ReceiptCollection;
  review?: ShipmentReview;
  canMark: boolean;
  canAttach: boolean;
}

const CHIPS = 2;

/**
 * Serves both the chip's link and the gallery, so a picture has the same address in either.
 */
export function receiptAddress(city: string, date: string, file: ReceiptFile): string {
  return withQuery(receiptEndpoint("shipment"), { city, date, fileId: file.id });
}

function reviewText({ reason, previousTransfer, currentTransfer }: ShipmentReview, currency?: string): string {
  const words = !reason || reason === "transfer_changed" ? "Сумма отправки изменилась после отметки" : reason;
  // Number.isFinite does not convert, so a missing or null sum leaves the words alone. With 10000
  // and 12000 both are appended, the earlier one first.
  if (![previousTransfer, currentTransfer].every(Number.isFinite)) return words;
  return `${words}: ${globals.formatMoney(previousTransfer, currency)} → ${globals.formatMoney(currentTransfer, currency)}`;
}

function toggleHtml({ date, isSent, hasTransfer, transfer, review, currency, canMark }: ShipmentCell): Html {
  if (isSent === undefined) return unknownMarkHtml();
  const label = isSent ? "Отправлено" : "Ждёт отправки";
  // A number only for a day marked as sent whose review holds a finite earlier sum. That number
  // makes a press ask about the difference; an unsent day has false here, as there is no earlier
  // payment to compare with.
  const sentBefore = isSent && Number.isFinite(review?.previousTransfer) && review?.previousTransfer;
  const looks = `ship-toggle ${isSent ? "is-sent" : "is-waiting"}${hasTransfer ? "" : " is-muted"}`;
  const name = html`title="${label}" aria-label="${label}"`;
  // Without the right it is a span with no data-ship-date, so the click handler has nothing to act
  // on.
  return canMark
    ? html`<button class="${looks}" type="button" data-ship-date="${date}" data-amount="${transfer}" data-paid-before="${sentBefore}" data-currency="${currency}" data-requires-write role="switch" aria-checked="${String(isSent)}" ${name}>${markIcon(isSent)}</button>`
    : html`<span class="${looks} is-readonly" role="img" ${name}>${markIcon(isSent)}</span>`;
}

function chipsHtml({ city, date }: ShipmentCell, { items, count }: ReceiptCollection): Html {
  const allFiles = (label: string) =>
    html`<button class="receipt-chip" type="button" data-ship-receipt="${date}">${label}</button>`;
  // Numbers follow the position in the list, counted before files without an id are dropped: if
  // the first of two has none, the other is still «Чек 2».
  const chips = items.slice(0, CHIPS).flatMap((file, index) => {
    if (!file.id) return [];
    const label = items.length === 1 ? "Чек" : `Чек ${index + 1}`;
    const address = receiptAddress(city, date, file);
    // A real link, so a PDF or a click with a key held opens a tab; for a plain click on a picture
    // the handler cancels that and shows the gallery.
    return html`<a class="receipt-chip" href="${address}" target="_blank" rel="noopener" data-record data-key="${file.id}"
      data-ship-file="${file.id}" title="${label}" aria-label="Открыть ${label}">${
        file.isImage ? html`<img src="${address}" alt="" loading="lazy">` : icon("file")
      }<span class="sr-only">${label}</span></a>`;
  });
  // The remainder comes from count and not from the items listed: a count of 5 gives "+3". When no
  // file could be linked, a single «Чек» button leads to the dialog.
  return html`${chips.length ? chips : allFiles("Чек")}${count > CHIPS && allFiles(`+${count - CHIPS}`)}`;
}

export function shipmentCellHtml(cell: ShipmentCell): Html {
  const { city, date, name, receipts, review } = cell;
  return html`<span class="ship-cell${review && " needs-review"}" data-ship-city="${city}" data-ship-day="${date}"${name && rowName(name)}>
    ${toggleHtml(cell)}
    <span class="finance-receipt-control">
      ${receipts && chipsHtml(cell, receipts)}${cell.canAttach && attachButtonHtml("Добавить чеки отправки", html`data-ship-attach="${date}"`)}
    </span>
    ${review && html`<button class="ship-review says-hint" type="button" data-hint="${reviewText(review, cell.currency)}"><b aria-hidden="true">!</b> <span>Сумма изменилась — сверить</span></button>`}
  </span>`;
}
