/**
 * Opens the receipts dialog for a day's payment, and keeps the stores in step with it.
 *
 *   openScopedReceipts(host, { city, date, kind: "shipment" }, repaint, { pick: true });
 */
import type { Host } from "../../../contracts/host";
import type { FinanceReceiptsRequest } from "../../../contracts/receipts";
import { receiptActor } from "../../domain/receipts";
import { globals } from "../../globals";
import { canAttachReceipt, canMarkShipment } from "./rights";
import { monthOf, type Payment, payoutsOf, storeReceipts } from "./stores";

export function openScopedReceipts(
  { state }: Pick<Host, "state">,
  payment: Payment,
  repaint: () => void,
  extra: Partial<FinanceReceiptsRequest> = {},
): Promise<HTMLDialogElement | undefined> {
  // The person and the route are fixed at opening; isCurrent compares them with the live ones
  // later, so a dialog left over from another person or screen can tell that it is out of date.
  const actor = receiptActor(state);
  const shown = globals.liveRouteScopeKey();
  const isShipment = payment.kind === "shipment";
  // Looked up on each call, so a newer read changes the rights of an open dialog. Payouts not read
  // grant none.
  const access = () => payoutsOf(state, payment.city, monthOf(payment.date))?.access ?? {};
  // Extra comes last and overrides even with undefined: bindShipmentCells switches off the repaint
  // on upload that way.
  return globals.openFinanceReceipts({
    ...payment,
    isCurrent: () => actor !== "" && receiptActor(state) === actor && globals.liveRouteScopeKey() === shown,
    canAttach: () => (isShipment ? canAttachReceipt(state) : access().canAttach === true),
    canDelete: () => (isShipment ? canMarkShipment(state) : access().canDelete === true),
    onChange(collection) {
      // Stored before the repaint, which draws from the stores. A null collection removes the
      // day's entry.
      storeReceipts(state, payment, collection);
      repaint();
    },
    onUpload: repaint,
    ...extra,
  });
}
