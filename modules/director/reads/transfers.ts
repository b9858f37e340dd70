// Every city's transfer marks and receipts. They may be acted on only beside amounts of the very same observation.
import type { DirectorSummary } from "../../../contracts/director";
import type { StillCurrent } from "../../../contracts/globals/shell";
import { parseReview } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import {
  confirmedReadBoundary,
  isSavedRead,
  observedReceiptFiles,
  sameReadObservation,
} from "../../../lib/net/read-boundary";
import { isRecord, mapValues } from "../../../lib/parse";
import { shipmentsOf, storeShipments } from "../../../lib/screen/payments/stores";
import { admitSummary, MOST_ATTEMPTS, readSummary } from "./observation";
import { AUX_READS } from "./replies";
import type { ReadScope } from "./scope";

const MARKS_LIFE_MS = 60_000;

interface Within {
  signal: AbortSignal;
  canContinue: StillCurrent;
}

export function createTransfers(scope: ReadScope) {
  const { data } = scope;
  const { state } = scope.host;

  function isConfirmedFor(summary: DirectorSummary, city: string): boolean {
    const seen = state._dirReceiptsMonth?.[city];
    if (seen?.month !== summary.month || !shipmentsOf(state, city, summary.month)) return false;
    const isOfSummary = seen.summaryScope === summary.readBoundary.scope && sameReadObservation(seen, summary);
    return isOfSummary && Date.now() - seen.loadedAt < MARKS_LIFE_MS;
  }

  /** "missed": the reply was sound, but of another observation. */
  async function readCity(summary: DirectorSummary, city: string, within: Within) {
    const { month } = summary;
    const isNewest = globals.beginShipmentRead(city);
    const canContinue = () => within.canContinue() && isNewest();
    const reply = await scope
      .get(AUX_READS.shipmentMarks(city, month), { ...within, canContinue })
      .catch(() => undefined);
    if (!canContinue()) return "failed";
    state._dirReceiptsMonth ??= {};
    delete state._dirReceiptsMonth[city];
    const readBoundary = confirmedReadBoundary(reply);
    if (!reply || !readBoundary) return "failed";
    if (!sameReadObservation(reply, summary)) return "missed";
    const isWhole = [reply.marks, reply.receipts, reply.reviews].every(isRecord);
    if (!isWhole || reply.city !== city || reply.month !== month) return "failed";
    storeShipments(state, city, month, reply);
    state.summaryShipmentReviewsByCity[city] = mapValues(reply.reviews, parseReview);
    if (reply.reviewsState !== "confirmed" || !observedReceiptFiles(reply)) return "failed";
    const summaryScope = summary.readBoundary.scope;
    state._dirReceiptsMonth[city] = { month, summaryScope, readBoundary, loadedAt: Date.now() };
    return "confirmed";
  }

  /** Admits the summary, or a newer one that the marks agree with. True when every city is confirmed. */
  async function confirm(summary: DirectorSummary, within: Within, attempt = 1): Promise<boolean> {
    const cities = isSavedRead(summary) ? [] : summary.byCity.map(({ city }) => city);
    const unconfirmed = cities.filter((city) => !isConfirmedFor(summary, city));
    const outcomes = await Promise.all(unconfirmed.map((city) => readCity(summary, city, within)));
    if (!within.canContinue()) return false;
    if (outcomes.includes("missed") && attempt < MOST_ATTEMPTS)
      return confirm(await readSummary(scope, within), within, attempt + 1);
    admitSummary(scope, summary);
    return outcomes.every((outcome) => outcome === "confirmed");
  }

  /** The city's marks, receipts and reviews in the shared stores are known, and less than a minute old. */
  function isTransfersConfirmed(city: string): boolean {
    const summary = scope.summary();
    return summary !== null && isConfirmedFor(summary, city);
  }

  /** The amounts on screen are those of the last month read, which ended well. */
  function areAmountsCurrent(): boolean {
    const summary = scope.summary();
    return summary !== null && !isSavedRead(summary) && !data.dirLoading && !data._dirRefreshError && !data.dirError;
  }

  return { confirm, isTransfersConfirmed, areAmountsCurrent };
}

export type Transfers = ReturnType<typeof createTransfers>;
