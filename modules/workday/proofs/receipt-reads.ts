import type {
  ReceiptCollection,
  ReceiptTarget,
  RegionalSalaryLoad,
  WorkdayReceiptLoad,
} from "../../../contracts/receipts";
import { isIsoDate } from "../../../lib/domain/dates";
import { failedReadStatus, parseByDate, parseCollection, parseMarks, uploadKey } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import { type Answer, isSavedCopy, readJson } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { asNumber, asText } from "../../../lib/parse";
import { host, state } from "../page";
import { renderWorkdayReceipt } from ".";
import { updateFinanceMetrics } from "./finance-metrics";

const PAYOUT_READ_TRIES = 3;

/** Reads are made and compared under this key, so that one person never sees what was read for another. */
export function workdayReceiptActor(): string {
  return asText(state.profile?.id ?? state.profile?.uid);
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
  const load = state.regionalSalaryLoadByCity[city];
  return load?.actor === workdayReceiptActor() && load.month === businessMonth() ? load : undefined;
}

/** A good read shows what the server really holds, so an unconfirmed upload is no longer in doubt. */
function forgetUploadError(target: ReceiptTarget): void {
  if (state.receiptUploadByKey[uploadKey(target)] === "error") delete state.receiptUploadByKey[uploadKey(target)];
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
    load.receipts = parseByDate(answer.reply.receipts, parseCollection);
    state.summaryReceiptsByCity[city] = load.receipts;
    state.summaryMarksByCity[city] = parseMarks(answer.reply.marks);
    if (!quiet) forgetUploadError({ actor, city, date, kind: "shipment" });
  } else {
    load.status = answer ? failedReadStatus(answer.response) : "error";
  }
  renderWorkdayReceipt();
}

/** The server asks for a repeat when the month's figures moved while it counted them. */
async function readPayouts(city: string, month: string, tries = PAYOUT_READ_TRIES): Promise<Answer> {
  const answer = await readJson(server, "/api/regional-salary-marks", { city, month });
  const { code, retryable } = answer.reply;
  const mayRepeat = answer.response.status === 503 && code === "FINANCIAL_READ_RETRY" && retryable === true;
  return mayRepeat && tries > 1 ? readPayouts(city, month, tries - 1) : answer;
}

function payoutsOf(answer: Answer): Omit<RegionalSalaryLoad, "actor" | "month"> {
  const { marks, receipts, amounts, regionalUserId, canMark, canAttach, canDelete } = answer.reply;
  const isSaved = isSavedCopy(answer);
  return {
    status: isSaved ? "saved" : "ready",
    regionalUserId: asText(regionalUserId),
    marks: parseMarks(marks),
    receipts: parseByDate(receipts, parseCollection),
    amounts: parseByDate(amounts, (amount) => asNumber(amount)),
    access: isSaved ? {} : { canMark: canMark === true, canAttach: canAttach === true, canDelete: canDelete === true },
  };
}

export async function loadRegionalSalaryMarks(city: string, { quiet = false } = {}): Promise<void> {
  const actor = workdayReceiptActor();
  const { date } = state;
  const held = payoutLoadOf(city);
  if (!city || !actor || !isIsoDate(date) || (!quiet && held?.status === "loading")) return;
  const month = businessMonth();
  const nothingYet = { regionalUserId: "", marks: {}, receipts: {}, amounts: {}, access: {} };
  const load: RegionalSalaryLoad = { actor, month, status: "loading", ...nothingYet, ...(quiet && held) };
  state.regionalSalaryLoadByCity[city] = load;

  const answer = await readPayouts(city, month).catch(() => undefined);
  if (state.regionalSalaryLoadByCity[city] !== load) return;
  if (answer?.response.ok && answer.reply.ok) Object.assign(load, payoutsOf(answer));
  else load.status = answer ? failedReadStatus(answer.response) : "error";
  if (load.status === "ready" && !quiet) forgetUploadError({ actor, city, date, kind: "regional" });
  updateFinanceMetrics();
  renderWorkdayReceipt();
}

/** Takes what the receipts dialog has just listed, so that the cards agree with it without another read. */
export function storeReceipts({ city, date, kind }: ReceiptTarget, collection: ReceiptCollection): void {
  const receipts = (kind === "shipment" ? shipmentLoadOf(city) : payoutLoadOf(city))?.receipts;
  if (kind === "shipment") globals.invalidateShipmentReads(city);
  if (!receipts) return;
  if (collection.count || collection.missing) receipts[date] = collection;
  else delete receipts[date];
}
