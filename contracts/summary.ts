// What the server answers about a city's month. Amounts are whole units of the city's currency.
import type { FileObservation, ReadBoundary } from "./read-boundary";
import type { ByDate, ReceiptCollection } from "./receipts";

/** The money of one day, or its sum over several. */
export interface MoneyFigures {
  /** The turnover: `baseSum` and `addonSales`. */
  sum: number;
  /** The shifts' takings. */
  baseSum: number;
  addonSales: number;
  /** The photographers' commission on add-on sales. */
  addonSalary: number;
  addonCompany: number;
  /** What the sold goods cost. Only shown: it is in no other figure. */
  addonCost: number;
  exits: number;
  basePhotoSalary: number;
  /** `basePhotoSalary` and `addonSalary`. */
  photoSalary: number;
  /** What the trainers of first-day shifts get. */
  traineeSalary: number;
  referralBonus: number;
  bonus: number;
  /** Without advertising. Records that wait for approval count; refunds are negative. */
  expense: number;
  /** Lowers only the transfer, never the net. */
  adExpense: number;
  net: number;
  adminShare: number;
  regionalShare: number;
  regionalDirectorShare: number;
  /** Penalties posted on the date; they raise the transfer. */
  penalty: number;
  /** What the city sends to the company. May be negative. */
  transfer: number;
}

export interface SummaryDay extends MoneyFigures {
  date: string;
  regionalDirectorEnabled: boolean;
  /** The problems named in the day's report. A day note takes its place. */
  comment: string;
}

export type DecadeNumber = 1 | 2 | 3;

/** `average` is per day with takings, rounded. */
export type SummaryTotals = Record<"total" | "decade1" | "decade2" | "decade3" | "average", MoneyFigures>;

/** GET /api/summary?city[&month] */
export interface SummaryMonthPayload {
  ok: true;
  city: string;
  month: string;
  /** «Июль 2026». */
  monthLabel: string;
  /** The city's business date. */
  todayDate: string;
  activeDayCount: number;
  /** The running day's shifts, whatever month was asked for; `levels` counts them by level letter. */
  today: { exits: number; levels: Record<string, number> };
  /** Every date of the month, in order. */
  days: SummaryDay[];
  totals: SummaryTotals;
  /** Only on a copy saved on the device. */
  offlineSavedAt?: number;
  /** Never sent: the client attaches it. */
  obzvonProgress?: ObzvonProgress;
}

export interface ObzvonPeriod {
  /** What the call centre registered. */
  obzvon: number;
  revenue: number;
  /** Never below 0. */
  remaining: number;
  /** One decimal; may exceed 100. */
  percent: number;
}

/** GET /api/obzvon-summary?city */
export interface ObzvonProgress {
  ok: true;
  city: string;
  today: ObzvonPeriod;
  month: ObzvonPeriod;
}

/** GET /api/targets?city&month, and PUT /api/targets {city, month, target} */
export interface SummaryTargetRecord {
  ok: true;
  city: string;
  month: string;
  /** 0: none is set. */
  target: number;
  mtdActual: number;
  /** What the month will have brought; 0 where nothing is known to go by. */
  projected: number;
  /** What the running decade will have brought. Null in any other month. */
  projectedDecade: number | null;
  pct: number;
}

/** A decade without a plan has no key. */
export type DecadePlanMap = Partial<Record<DecadeNumber, number>>;

/** GET /api/decade-targets?city&month, and POST /api/decade-targets {city, month, decade, target} */
export interface DecadePlansReply {
  ok: true;
  city: string;
  month: string;
  targets: DecadePlanMap;
}

/** GET /api/summary-notes?city */
export interface SummaryNotesReply {
  ok: true;
  city: string;
  notes: ByDate<string>;
  offlineWriteProtocol: 1;
}

export interface SummaryNoteCommand {
  city: string;
  date: string;
  /** As typed; one that trims to nothing removes the note. */
  note: string;
  /** The note that the writer started from. */
  expectedNote: string | null;
  clientKey: string;
}

/** POST /api/summary-notes: the command with `offlineProtocol` 1 and `expectedActorId`. */
export interface SummaryNoteReceipt {
  ok: true;
  city: string;
  date: string;
  /** Trimmed. */
  note: string;
}

/** The transfer changed after it was marked as sent. */
export interface ShipmentReview {
  reason: string;
  previousTransfer: number;
  currentTransfer: number;
}

interface MonthOfMarks {
  ok: true;
  city: string;
  month: string;
  marks: ByDate<boolean>;
  receipts: ByDate<ReceiptCollection>;
  offlineSavedAt?: number;
}

/** GET /api/shipment-marks?city&month. A mark is set by POST {city, date, sent}. */
export interface ShipmentMarksRecord extends MonthOfMarks {
  reviews: ByDate<ShipmentReview>;
  reviewsState: "confirmed";
  readBoundary: ReadBoundary;
  fileObservation: FileObservation;
}

/** GET /api/regional-salary-marks?city&month. A mark is set by POST {city, date, paid}. */
export interface RegionalSalaryMarksRecord extends MonthOfMarks {
  /** Closed days only: an open day's amount is its live `regionalShare`. */
  amounts: ByDate<number>;
  /** Days whose amount changed after the payout was marked. */
  invalidated: ByDate<{ previous: number; current: number }>;
  /** Absent while the city has no regional manager. */
  regionalUserId?: number;
  canMark: boolean;
  canAttach: boolean;
  canDelete: boolean;
}

/** What a month owes still, in one currency and for its closed days. */
export interface MonthRest {
  month: string;
  currencyCode: string;
  /** Of the cities' transfers, what has not been sent. */
  company: number;
  /** Of its leaders' pay, what has not been marked as paid. */
  leaders: number;
}
