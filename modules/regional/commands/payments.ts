// Marks and receipts of the transfers and payouts, on every view that shows them.
import type { FinanceReceiptsRequest, ReceiptTarget } from "../../../contracts/receipts";
import { receiptActor } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { report } from "../../../lib/screen/outcome";
import { pressOf } from "../../../lib/screen/payments/cells";
import { agreesToDifference, paymentText, tellOfUnheard, writeMark } from "../../../lib/screen/payments/mark-write";
import { PAYOUTS_PATH } from "../../../lib/screen/payments/payouts";
import { SHIPMENT_MARKS } from "../../../lib/screen/payments/shipment-controls";
import { storeMark } from "../../../lib/screen/payments/stores";
import type { Region } from "../context";
import { payoutFor, transferFor } from "../payments/lookups";
import { paymentRights } from "../payments/marks";
import type { RegionWrite } from "./write";

type Payment = Pick<ReceiptTarget, "city" | "date" | "kind">;

function paymentOf({ dataset }: HTMLElement, usual: Payment["kind"]): Payment {
  const { city = "", date = "", kind } = dataset;
  return { city, date, kind: kind === "director" ? kind : usual };
}

export function bindPayments(region: Region, write: RegionWrite): void {
  const { host, root } = region;

  /** As the server holds it by now. Every write is followed by a read. A difference is paid once the sums agree. */
  function markOf({ city, date, kind }: Payment, isDifference: boolean): boolean | null {
    const regional = region.isConfirmed() && region.month()?.regional;
    if (!regional) return null;
    if (kind === "shipment") {
      const { sent, sentAmount } = transferFor(regional, city, date);
      return sent && !(isDifference && sentAmount !== undefined);
    }
    const { paid, invalidated } = payoutFor(regional, { city, date, kind, amount: 0, currencyCode: "" });
    return paid && !(isDifference && invalidated);
  }

  async function toggle(button: HTMLElement, payment: Payment): Promise<void> {
    const { city, date, kind } = payment;
    const press = pressOf(button);
    const { isMade, amount, paidBefore } = press;
    const whose = paymentText(host, city, date);
    if (!(await agreesToDifference(host, press, kind === "shipment" ? "sent" : "paid", whose))) return;
    const request =
      kind === "shipment"
        ? { path: SHIPMENT_MARKS, body: { city, date, sent: isMade, amount, paidBefore } }
        : { path: PAYOUTS_PATH, body: { city, date, kind, paid: isMade, amount, paidBefore } };
    const isSameContext = region.capture();
    // Busy until the new state is drawn: a second press would send what the button still shows.
    button.setAttribute("aria-busy", "true");
    const outcome = await writeMark(host, write, { ...request, about: `${city} ${date}` }, whose);
    button.removeAttribute("aria-busy");
    if (outcome.kind === "accepted") storeMark(host.state, payment, isMade);
    if (outcome.kind === "unanswered") {
      const held = isSameContext() ? markOf(payment, paidBefore !== undefined) : null;
      storeMark(host.state, payment, paidBefore === undefined ? held : null);
      if (isSameContext()) return tellOfUnheard(host, press, held, whose);
    }
    report(host, outcome);
  }

  function openReceipts(payment: Payment, wish: Partial<FinanceReceiptsRequest> = {}): Promise<unknown> {
    const isShipment = payment.kind === "shipment";
    const shown = () => JSON.stringify([receiptActor(host.state), region.selected().uid, region.selected().month]);
    const opened = shown();
    const isCurrent = () => receiptActor(host.state) !== "" && shown() === opened;
    const rights = () => paymentRights(region);
    return globals.openFinanceReceipts({
      ...payment,
      isCurrent,
      canAttach: () => (isShipment ? rights().marksShipments : rights().marksSalary),
      canDelete: () => !isShipment && rights().deletesSalaryReceipts,
      onChange: () => isCurrent() && region.readAgain(),
      ...wish,
    });
  }

  const opener =
    (kind: Payment["kind"], wish?: Partial<FinanceReceiptsRequest>) => (_mark: string, button: HTMLElement) =>
      openReceipts(paymentOf(button, kind), wish);

  bindActions(host, root, {
    click: {
      "reg-ship-toggle": (_mark, button) => toggle(button, paymentOf(button, "shipment")),
      "reg-salary-toggle": (_mark, button) => toggle(button, paymentOf(button, "regional")),
      "reg-receipt-attach": opener("shipment", { pick: true }),
      "reg-receipt-open": opener("shipment"),
      "reg-salary-receipt-attach": opener("regional", { pick: true }),
      "reg-salary-receipt-open": opener("regional"),
      "reg-salary-receipt-delete": opener("regional", { remove: true }),
      "reg-proof-refresh": region.readAgain,
    },
  });
}
