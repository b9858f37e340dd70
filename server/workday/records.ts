import type { AddonCategory } from "../../contracts/addon-catalogue";
import type { AddonSaleLine } from "../../contracts/addons";
import type { CheckDeliveryItem, CheckGuardEvent } from "../../contracts/check-delivery";
import type { DayChecksEvent } from "../../contracts/checks";
import type { WorkdayChange, WorkShiftFields } from "../../contracts/workday-api";
import { usualShiftPlan } from "../../lib/domain/usual-money";
import type { Product } from "../addon-products/records";
import type { StoredFile } from "../ground/files";
import type { City, Employee, Terms } from "../ground/world";

/** Who took a record out of the money, and why. The record itself always stays. */
export interface Annulment {
  by: string;
  reason: string;
  at: number;
}

/** Type, cost and percent are those of the moment of the sale. */
export interface SoldLine extends AddonSaleLine {
  category: AddonCategory;
  unit_cost_minor: number;
}

export interface Sale {
  id: string;
  /** Of a sale that the photographer entered in the cabinet. */
  clientKey?: string;
  lines: SoldLine[];
  /** What the sale was before each correction. */
  corrections: (Annulment & { lines: SoldLine[] })[];
  voided?: Annulment;
}

/** The total that somebody has typed as a shift's takings. */
export interface TypedTakings {
  amount: number;
  at: number;
  /**
   * The checks that are part of the total, each with its amount at that time. 0 if it was taken before and arrived later, and nobody
   * has said yet that it is part of it.
   */
  covers: Map<string, number>;
  /**
   * Ids of what somebody has said is not in it: of later checks, and of sessions that may have been told along. For a session's own total,
   * of the checks in the street.
   */
  agreed?: string[];
}

export interface Shift {
  id: string;
  clientKey: string;
  fields: WorkShiftFields;
  /** What a photographer's first check has filled in, where it has opened the shift. */
  openedWith?: WorkShiftFields;
  /** The day's revision at the last change of the takings, and of any other field. */
  revisions: { takings: number; typed: number };
  /** Absent while the takings are what the checks have made them. */
  typedTakings?: TypedTakings;
  /** Units handed out, by product id. */
  issued: Map<string, number>;
  sales: Sale[];
  cancelled?: Annulment;
}

export interface Check {
  id: string;
  shiftId: string;
  employeeId: string;
  employeeName: string;
  amount: number;
  /** "HH:MM" in the city's zone. */
  time: string;
  /** When it reached the server; a seeded check has only its time. */
  storedAt?: number;
  source: string;
  wasCorrected?: true;
  /** Present once somebody else than its photographer has changed the sum: the one that they know, and the latest reason given. */
  correction?: { before: number; reason: string; by: string };
  voided?: Annulment;
  /** Of a check that the photographer entered in the cabinet. `amount` is the one that came with the key. */
  entry?: { clientKey: string; amount: number; receivedAt: number };
}

export interface Payment {
  /** The amount that was due when the payment was marked as made. */
  markedAmount?: number;
  /** The account that marked it; absent for the seed's. */
  markedBy?: number;
  receipts: StoredFile[];
}

interface ShiftReport {
  cash: number;
  shots_count: number;
  photos_count: number;
  issues: string;
}

export interface Day {
  id: string;
  city: City;
  date: string;
  /** Present while the day is closed: a later change of the city's shares or salary rates leaves it alone. */
  closedWith?: Terms;
  /** Stays set when the day is opened again. */
  wasClosed?: true;
  /** Checks that arrived after this moment were not part of the day as it was closed. */
  openedAgainAt?: number;
  /** The terms chosen for a past day that was opened again: those of its closing, or those of the moment it was opened. */
  keptTerms?: Terms;
  revision: number;
  plan: number;
  planRevision: number;
  /** The exact target, once it was set in the day plan. From then on `plan` is its rounding and changes only with it. */
  managedPlanMinor?: number;
  shifts: Shift[];
  /** Oldest first, as are the two lists below. */
  checks: Check[];
  events: DayChecksEvent[];
  changes: WorkdayChange[];
  report?: ShiftReport;
  payments: { shipment: Payment; regional: Payment; director: Payment };
  lastSerial: number;
}

/** By what a day is paid, and to whom, where that no longer follows the city. */
export function agreedTerms({ closedWith, keptTerms }: Pick<Day, "closedWith" | "keptTerms">): Terms | undefined {
  return closedWith ?? keptTerms;
}

export function emptyDay(city: City, date: string): Day {
  return {
    id: `d${city.id}-${date}`,
    city,
    date,
    revision: 0,
    plan: 0,
    planRevision: 0,
    shifts: [],
    checks: [],
    events: [],
    changes: [],
    payments: { shipment: { receipts: [] }, regional: { receipts: [] }, director: { receipts: [] } },
    lastSerial: 0,
  };
}

/** Every id begins with its day's, so a request that names only a shift or a sale still leads to the day. */
export function nextId(day: Day): string {
  day.lastSerial += 1;
  return `${day.id}-${day.lastSerial}`;
}

export function blankShiftFields(currency = "RUB"): WorkShiftFields {
  return {
    employee_name: "",
    employee_id: "",
    camera: "",
    category: "",
    location_name: "",
    trainee_name: "",
    trainee_employee_id: "",
    level_code: "P",
    start_time: "",
    end_time: "",
    phone: "",
    telegram: "",
    revenue: 0,
    bonus: 0,
    plan: usualShiftPlan(currency),
    obzvon: 0,
    referral_enabled: false,
    referrer_employee_id: null,
    route_points: [],
  };
}

/** A card without a level means a first day: a shift without one would pay nothing. */
export function fieldsOfEmployee(
  { id, fullName, level, camera, phone, telegram }: Employee,
  currency?: string,
): WorkShiftFields {
  const blank = blankShiftFields(currency);
  const level_code = level || blank.level_code;
  const person = { employee_id: id, employee_name: fullName, level_code, camera, phone, telegram };
  return Object.assign(blank, person, { category: "переходник" });
}

export function addShift(day: Day, fields: WorkShiftFields, clientKey = ""): Shift {
  const id = nextId(day);
  const revisions = { takings: day.revision, typed: day.revision };
  const shift: Shift = { id, clientKey: clientKey || id, fields, revisions, issued: new Map(), sales: [] };
  day.shifts.push(shift);
  return shift;
}

export function addCheck(
  day: Day,
  shift: Shift,
  { amount, time, source }: Pick<Check, "amount" | "time" | "source">,
): Check {
  const { employee_id: employeeId, employee_name: employeeName } = shift.fields;
  const added = { id: nextId(day), shiftId: shift.id, employeeId, employeeName, amount, time, source };
  day.checks.push(added);
  return added;
}

export function saleLine(product: Product, quantity: number, totalMinor: number): SoldLine {
  return {
    product_id: product.id,
    name: product.name,
    category: product.category,
    quantity,
    line_total_minor: totalMinor,
    commission_pct: product.commissionPct,
    unit_cost_minor: product.costMinor,
    recommended_total_minor: product.recommended_price_minor * quantity,
    alert_total_minor: product.alert_price_minor * quantity,
  };
}

export function liveShifts(day: Day): Shift[] {
  return day.shifts.filter((shift) => !shift.cancelled);
}

export function activeChecks(day: Day, shift?: Shift): Check[] {
  return day.checks.filter((check) => !check.voided && (!shift || check.shiftId === shift.id));
}

/** The active checks whose shift is gone: their money is in no takings. */
export function orphanedChecks(day: Day): Check[] {
  const known = new Set(liveShifts(day).map(({ id }) => id));
  return activeChecks(day).filter(({ shiftId }) => !known.has(shiftId));
}

export function postedSales(shift: Shift): Sale[] {
  return shift.sales.filter((sale) => !sale.voided);
}

export interface Delivery extends Omit<CheckDeliveryItem, "revision" | "retryBlockedReason"> {
  revision: number;
  /** Empty when the sender was not recognised. */
  employeeId: string;
  /** The business date that its check went to. */
  recordedDate: string;
  /** Why a person recorded or closed it by hand. */
  note: string;
}

export interface GuardedCheck extends Omit<CheckGuardEvent, "canAct" | "availableActions"> {
  employeeId: string;
  /** Set by the action that takes the event off the list. */
  decision?: { action: string; reason: string };
}
