// One person's working days. Names that end in `Minor` or `_minor` are hundredths; all other money is whole units.
import type { PayParts } from "./pay";
import type { ReadBoundary } from "./read-boundary";

export interface HistoryMoney extends PayParts {
  unit: "major";
  /** An open day's pay is still an estimate. */
  state: "frozen" | "estimated";
  revenue: number;
  addonRevenue: number;
  payout: number;
}

export interface HistoryDay {
  dayId: string;
  businessDate: string;
  status: "open" | "closed";
  /** Shifts. */
  exits: number;
  money: HistoryMoney;
}

/** What a reply proves of itself: whose it is, and that it is one observation of the data. */
export interface HistoryProof {
  ok: true;
  version: 1;
  employeeId: string;
  city: string;
  currencyCode: string;
  timezone: string;
  readBoundary: ReadBoundary;
}

export interface HistoryPageReply extends HistoryProof {
  from: string;
  to: string;
  /** Newest first. */
  days: HistoryDay[];
  hasMore: boolean;
  nextCursor: string | null;
}
