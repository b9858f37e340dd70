// Which of the month's transfers were sent: the read and the switch.
import type { StillCurrent } from "../../../contracts/globals/shell";
import { parseReview } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import { isSavedCopy, readJson } from "../../../lib/net/api";
import { mapValues } from "../../../lib/parse";
import { createSentSwitch, SHIPMENT_MARKS } from "../../../lib/screen/payments/shipment-controls";
import { forgetShipments, shipmentsOf, storeShipments } from "../../../lib/screen/payments/stores";
import type { Summary } from "../context";

export function createShipments(summary: Summary, onRead: () => void) {
  const { host } = summary;
  const { state } = host;
  /** What the last read has brought, until a press or another read of the city. */
  let confirmed: { isCurrent: StillCurrent; month: string; leftAt: number } | undefined;
  /** What is held was read in an earlier visit. It stands until this one's first answer, and falls if there is none. */
  let isEarlier = false;

  function isKnownSince(moment = Number.POSITIVE_INFINITY): boolean {
    const month = summary.month();
    const isHeld = confirmed?.month === month && confirmed.isCurrent() && shipmentsOf(state, host.city.code(), month);
    return Boolean(isHeld) && (confirmed?.leftAt ?? 0) >= moment;
  }

  /** Of the chosen city and month. The live refresh knows since when nothing has changed. */
  async function loadShipmentMarks(currentSince?: number): Promise<"fresh" | "failed" | "overtaken"> {
    if (!summary.isOpen()) return "overtaken";
    if (isKnownSince(currentSince)) return "fresh";
    const city = host.city.code();
    const month = summary.month();
    const leftAt = performance.now();
    const isCurrent = globals.beginShipmentRead(city);
    const answer = await readJson(host.transport, SHIPMENT_MARKS, { city, month }).catch(() => undefined);
    const failed = () => {
      if (isEarlier) {
        forgetShipments(state, city);
        onRead();
      }
      return "failed" as const;
    };
    // It may have come before the month, and says nothing without it.
    await summary.whenRead();
    if (!isCurrent() || !summary.data()) return "overtaken";
    if (!answer?.response.ok || !answer.reply.ok) return failed();
    const { reply } = answer;
    if ((reply.city ?? city) !== city || (reply.month ?? month) !== month) return failed();
    // The device's copy may lack a mark: it neither replaces what was read, nor stands beside figures that look fresh.
    const isSaved = isSavedCopy(answer);
    if (isSaved && ((shipmentsOf(state, city, month) && !isEarlier) || !summary.isSaved())) return failed();
    storeShipments(state, city, month, reply);
    isEarlier = false;
    state.summaryShipmentReviewsByCity[city] = mapValues(reply.reviews, parseReview);
    confirmed = isSaved ? undefined : { isCurrent, month, leftAt };
    onRead();
    return isSaved ? "failed" : "fresh";
  }

  const sent = createSentSwitch(host, {
    async readAgain(city) {
      if (city !== host.city.code()) return true;
      const outcome = await loadShipmentMarks();
      // Before the person is told what has become of the press.
      summary.repaint();
      return outcome !== "failed";
    },
    repaint: summary.repaint,
  });

  return {
    loadShipmentMarks,
    isSent: sent.markOf,
    toggleShipmentMark: sent.toggle,
    beginVisit() {
      isEarlier = true;
    },
  };
}
