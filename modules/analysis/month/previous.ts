import type { Host } from "../../../contracts/host";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { createRead } from "../../../lib/screen/read";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { type MonthSheet, parseSheet, SHEET_FAILED, sheetUrl } from "./sheet";

/** Last month is still being corrected. */
const KEPT_MS = 5 * 60_000;

/**
 * The month before the chosen one. It is read when a tab first asks, and then not with every repaint: a comparison that
 * cannot be made is left out.
 */
export function createPrevious(
  host: Host,
  month: () => string,
  repaint: () => void,
): { sheet(): MonthSheet | undefined; status(): ReadStatus; askAgain(): boolean; answered(): Promise<unknown> } {
  const { city } = host;
  const before = () => addMonthsIso(month(), -1);
  const url = () => sheetUrl(city.code(), before());
  const read = createRead(host, {
    url,
    parse: (reply) =>
      parseSheet(reply, {
        city: city.code(),
        cityTitle: city.title(),
        month: before(),
        businessDate: city.businessDate(),
      }),
    onNews: repaint,
    ignoresSyncTime: true,
    failure: SHEET_FAILED,
  });
  let asked = "";
  let askedAt = 0;
  let answer: Promise<unknown> = Promise.resolve();
  return {
    sheet() {
      if (asked !== url()) {
        asked = url();
        askedAt = Date.now();
        // Not inside the painting that asks: a read repaints as it starts.
        answer = Promise.resolve().then(() => (read.data ? read.refresh() : read.load()));
      }
      return read.data;
    },
    status: () => read.status,
    answered: () => answer,
    /**
     * A new visit or a live change does, for what is missing, only the device's copy, or old. True where the next painting
     * will ask.
     */
    askAgain() {
      const { hasData, savedAt } = read.status;
      const isOld = !hasData || savedAt !== undefined || Date.now() - askedAt > KEPT_MS;
      const asksAgain = asked !== "" && isOld;
      if (asksAgain) asked = "";
      return asksAgain;
    },
  };
}
