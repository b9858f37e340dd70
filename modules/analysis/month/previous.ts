import type { Host } from "../../../contracts/host";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { createRead } from "../../../lib/screen/read";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { type MonthSheet, parseSheet, SHEET_FAILED, sheetUrl } from "./sheet";

/**
 * The month before the chosen one. It is read when a tab first asks, and only once: a comparison that cannot be made is
 * left out, and a failing server is not asked again with every repaint.
 */
export function createPrevious(
  host: Host,
  month: () => string,
  repaint: () => void,
): { sheet(): MonthSheet | undefined; status(): ReadStatus; askAgain(): boolean } {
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
  return {
    sheet() {
      if (asked !== url()) {
        asked = url();
        // Not inside the painting that asks: a read repaints as it starts.
        queueMicrotask(() => void read.load());
      }
      return read.data;
    },
    status: () => read.status,
    /**
     * A new visit or a live change does: what is missing, or only the device's copy, may have become available. True where
     * the next painting will ask.
     */
    askAgain() {
      const { hasData, savedAt } = read.status;
      const isMissing = asked !== "" && (!hasData || savedAt !== undefined);
      if (isMissing) asked = "";
      return isMissing;
    },
  };
}
