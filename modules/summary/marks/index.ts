// The proof that a day's money has left: the marks and receipts of its transfer and of the regional manager's payout.
import { type HtmlValue, html } from "../../../lib/dom/html";
import { receiptActor } from "../../../lib/domain/receipts";
import { bindFileIntake, type FileLimits, MEGABYTE } from "../../../lib/screen/files/intake";
import { unknownMarkHtml } from "../../../lib/screen/payments/cells";
import { bindPayoutControls } from "../../../lib/screen/payments/payout-controls";
import { loadRegionalSalaryMarks } from "../../../lib/screen/payments/payouts";
import { canAttachReceipt, canMarkShipment } from "../../../lib/screen/payments/rights";
import { shipmentCellHtml } from "../../../lib/screen/payments/shipment-cell";
import { bindShipmentCells } from "../../../lib/screen/payments/shipment-controls";
import { forgetPayments, payoutsOf, shipmentsOf } from "../../../lib/screen/payments/stores";
import type { Part, Summary } from "../context";
import type { Day } from "../month/model";
import type { Pairing, PairingRequest } from "../month/read";
import { createChangedSums } from "./changed-sums";
import { createShipments } from "./shipments";

export interface Marks extends Part {
  /** Reads the payouts that go with a month before it is shown. Nothing when they cannot be had. */
  pair(request: PairingRequest): Promise<Pairing | undefined>;
  /** Unknown until the shipment marks of this city and month are read. */
  isSent(date: string): boolean | undefined;
  /** The last read of the shipment marks brought nothing fresh. */
  hasReadFailed(): boolean;
  /** The switch and the receipts of the day's transfer; "—" while the marks are unread. */
  shipmentHtml(day: Day): HtmlValue;
  /** `day.regional` with the payout's switch and receipts. */
  regionalHtml(day: Day): HtmlValue;
}

const DROP_LIMITS: FileLimits = {
  types: [["image/*", "application/pdf"], "Нужен скриншот (PNG/JPEG) или PDF"],
  size: [20 * MEGABYTE, "Файл слишком большой (максимум 20 МБ)"],
};

export function createMarks(summary: Summary): Marks {
  const { host, page, repaint, repaintSoon, isSaved } = summary;
  const { state } = host;
  const shipments = createShipments(summary, showRead);
  const payouts = bindPayoutControls(host, page, { repaint, isSaved, readAgain: readPayoutsAgain });
  let hasReadFailed = false;
  /** What the cells were last painted from. */
  let painted = "";
  /** Whose payments are held. */
  let heldFor = "";
  /** The payouts that are held were read in an earlier visit. */
  let hasEarlierPayouts = false;

  const held = () => shipmentsOf(state, host.city.code(), summary.month());
  const reviewOf = (date: string) => state.summaryShipmentReviewsByCity[host.city.code()]?.[date];
  const isSent = (date: string) => held() && shipments.isSent(host.city.code(), date);
  const canAttach = () => canAttachReceipt(state) && !isSaved();
  const canMark = () => canMarkShipment(state) && !isSaved();

  const changedSums = createChangedSums(summary, canMark);

  function paymentsText(): string {
    const [city, month] = [host.city.code(), summary.month()];
    return JSON.stringify([held(), payoutsOf(state, city, month), state.summaryShipmentReviewsByCity[city]]);
  }

  /** Most reads bring nothing new, and the payouts that came with the month have no paint of their own. */
  function showRead(): void {
    if (paymentsText() !== painted) repaintSoon();
  }

  async function readShipments(currentSince?: number): Promise<void> {
    hasReadFailed = (await shipments.loadShipmentMarks(currentSince)) === "failed";
  }

  async function readPayoutsAgain(city: string): Promise<void> {
    if (!summary.isOpen() || city !== host.city.code()) return;
    await loadRegionalSalaryMarks(host, city, summary.month(), { quiet: true });
    repaint();
  }

  async function pair({ city, month, isSaved: cachedOnly, signal }: PairingRequest): Promise<Pairing | undefined> {
    const load = await loadRegionalSalaryMarks(host, city, month, { quiet: true, cachedOnly, signal });
    if (!load) return undefined;
    const isRead = load.status === "ready" || load.status === "saved";
    if (!isRead && hasEarlierPayouts) Object.assign(load, { marks: undefined, receipts: {}, invalidated: {} });
    hasEarlierPayouts = false;
    if (!isRead) return undefined;
    return { amounts: load.amounts, savedAt: load.offlineSavedAt };
  }

  function shipmentHtml({ date, transfer }: Day): HtmlValue {
    const receipts = held()?.receipts;
    if (!receipts) return html`<span class="ship-cell">${unknownMarkHtml()}</span>`;
    return shipmentCellHtml({
      city: host.city.code(),
      date,
      isSent: isSent(date),
      hasTransfer: transfer > 0,
      transfer,
      receipts: receipts[date],
      review: reviewOf(date),
      canMark: canMark(),
      canAttach: canAttach(),
    });
  }

  /** The dialog's list has ended the read that was on its way, and that one may have carried a colleague's mark. */
  function onListed(): void {
    repaint();
    void shipments.loadShipmentMarks();
  }

  const openReceipts = bindShipmentCells(host, page, {
    canMark,
    canAttach,
    toggle: shipments.toggleShipmentMark,
    onListed,
  });
  bindFileIntake(host, page, {
    limits: DROP_LIMITS,
    places: "[data-ship-day]",
    isAllowed: canAttach,
    take: (files, cell) => openReceipts(cell, { files }),
  });

  return {
    reset(visit) {
      // Who comes back finds the marks standing. Those of another month or person are dropped.
      const next = JSON.stringify([receiptActor(state), host.city.code(), summary.month()]);
      if (next !== heldFor) forgetPayments(state);
      heldFor = next;
      hasEarlierPayouts = true;
      shipments.beginVisit();
      changedSums.reset(visit);
    },
    loadBeside: () => readShipments(),
    refresh: (context) => readShipments(context?.currentSince),
    hasReadFailed: () => hasReadFailed,
    pair,
    isSent,
    shipmentHtml,
    regionalHtml: (day) => payouts.regionalSalaryControlFor(day.date, host.city.code(), day.regional),
    paint() {
      painted = paymentsText();
      changedSums.paint();
    },
  };
}
