import type { RegionalSalaryLoad, WorkdayReceiptLoad } from "../../../contracts/receipts";
import { isIsoDate } from "../../../lib/domain/dates";
import { failedReadStatus, parseCollection, receiptActor } from "../../../lib/domain/receipts";
import { readJson } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { mapValues } from "../../../lib/parse";
import { loadRegionalSalaryMarks } from "../../../lib/screen/payments/payouts";
import { forgetUploadError, payoutsOf, storeShipments } from "../../../lib/screen/payments/stores";
import { host, state } from "../page";

interface Painters {
  receipts(): void;
  metrics(): void;
}

let paint: Painters | undefined;

/** Both paint from these reads and ask for them, so they cannot be imported here. */
export function paintProofsWith(painters: Painters): void {
  paint = painters;
}

export function workdayReceiptActor(): string {
  return receiptActor(state);
}

function dayKey(city: string): string {
  return JSON.stringify([workdayReceiptActor(), city, state.date]);
}

function businessMonth(): string {
  return state.date.slice(0, 7);
}

/** The read of the shipment receipts, if it was made for this person, city and business date. */
export function shipmentLoadOf(city: string): WorkdayReceiptLoad | undefined {
  return state.workdayReceiptLoad?.key === dayKey(city) ? state.workdayReceiptLoad : undefined;
}

/** The read of the payouts, if it was made for this person and the business date's month. */
export function payoutLoadOf(city: string): RegionalSalaryLoad | undefined {
  return payoutsOf(state, city, businessMonth());
}

/** A quiet read, which nobody asked for, leaves the card as it is until the answer and its warning after it. */
export async function loadWorkdayReceipts(city: string, { quiet = false } = {}): Promise<void> {
  const actor = workdayReceiptActor();
  const { date } = state;
  const held = shipmentLoadOf(city);
  if (!city || !actor || !isIsoDate(date) || (!quiet && held?.status === "loading")) return;
  const load: WorkdayReceiptLoad = { key: dayKey(city), status: "loading", receipts: {}, ...(quiet && held) };
  state.workdayReceiptLoad = load;

  const answer = await readJson(server, "/api/shipment-marks", { city, month: businessMonth() }).catch(() => undefined);
  if (state.workdayReceiptLoad !== load) return;
  if (load.key !== dayKey(host.city.code())) {
    // Left as "loading", the entry would serve a return to this day and never end.
    state.workdayReceiptLoad = undefined;
    return;
  }
  if (answer?.response.ok && answer.reply.ok) {
    load.status = "ready";
    load.receipts = mapValues(answer.reply.receipts, parseCollection);
    // By now the summary may have filled the stores with a month of its own.
    if (state.route === "today") storeShipments(state, city, businessMonth(), answer.reply);
    if (!quiet) forgetUploadError(state, { city, date, kind: "shipment" });
  } else {
    load.status = answer ? failedReadStatus(answer.response) : "error";
  }
  paint?.receipts();
}

export function repaintPayouts(): void {
  if (state.route !== "today") return;
  paint?.metrics();
  paint?.receipts();
}

export async function loadWorkdayPayouts(city: string, { quiet = false } = {}): Promise<void> {
  const { date, route } = state;
  if (route !== "today" || !city || !workdayReceiptActor() || !isIsoDate(date)) return;
  if (!quiet && payoutLoadOf(city)?.status === "loading") return;
  const load = await loadRegionalSalaryMarks(host, city, businessMonth(), { quiet });
  if (load !== payoutLoadOf(city)) return;
  if (load?.status === "ready" && !quiet) forgetUploadError(state, { city, date, kind: "regional" });
  repaintPayouts();
}
