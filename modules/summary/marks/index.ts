import type { HtmlValue } from "../../../lib/dom/html";
import { formatNumber } from "../../../lib/domain/money";
import type { Part, Summary } from "../context";
import type { Day } from "../month/model";
import type { Pairing, PairingRequest } from "../month/read";

export interface Marks extends Part {
  /** Reads the payouts that go with a month before it is shown. Nothing when they cannot be had. */
  pair(request: PairingRequest): Promise<Pairing | undefined>;
  /** Unknown until the shipment marks of this city and month are read. */
  isSent(date: string): boolean | undefined;
  /** The switch and the receipts of the day's transfer; "—" while the marks are unread. */
  shipmentHtml(day: Day): HtmlValue;
  /** `day.regional` with the payout's switch and receipts. */
  regionalHtml(day: Day): HtmlValue;
}

export function createMarks(_summary: Summary): Marks {
  return {
    pair: async () => ({ amounts: {} }),
    isSent: () => undefined,
    shipmentHtml: () => "—",
    regionalHtml: (day) => formatNumber(day.regional),
  };
}
