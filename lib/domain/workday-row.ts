import type { AppState } from "../../contracts/state";
import type { ShiftContent, WorkdayRow, WorkdayScope } from "../../contracts/workday";
import { everyFieldOf } from "../every-field";
import { isTakingsText, parseMoney } from "./money";
import { usualShiftPlan } from "./usual-money";

export const FIRST_DAY_LEVEL = "П";

/** A shift may move twice in a day: its route holds these points besides the one at which it starts. */
export const MAX_ROUTE_MOVES = 2;

export function workdayScope(city: string, date: string): WorkdayScope {
  return `${city}|${date}`;
}

/** The workday is open, and on one day's cards rather than on a period. */
export function showsOneDay({ route, rangeMode }: Pick<AppState, "route" | "rangeMode">): boolean {
  return route === "today" && !rangeMode;
}

export function blankRow(id: string, scope: WorkdayScope, currency = "RUB"): WorkdayRow {
  return {
    id,
    _workdayScope: scope,
    savedId: null,
    employee: "",
    employee_id: "",
    camera: "",
    category: "переходник",
    location: "",
    trainee: "",
    trainee_employee_id: "",
    _traineeLinkKnown: true,
    referral_enabled: false,
    referrer_employee_id: "",
    referrer_name: "",
    referral_bonus_minor: 0,
    startedAt: "",
    status: FIRST_DAY_LEVEL,
    phone: "",
    telegram: "",
    endedAt: "",
    revenue: "",
    bonus: "",
    plan: String(usualShiftPlan(currency)),
    routePoints: [],
    _checkCount: 0,
    _checkTotal: 0,
    _lastCheckTime: "",
  };
}

/** Every row has a level and a plan, and the others come with a name or a point. */
type ImpliedField = "status" | "plan" | `${string}employee_id` | `refer${string}` | "routePoints";

const ENTERED_FIELDS = everyFieldOf<Omit<ShiftContent, ImpliedField>>()([
  "employee",
  "revenue",
  "camera",
  "location",
  "category",
  "trainee",
  "startedAt",
  "endedAt",
  "phone",
  "telegram",
  "bonus",
]);

export function rowIsEmpty(row: Partial<ShiftContent> | null | undefined): boolean {
  return !ENTERED_FIELDS.some((field) => row?.[field]?.trim());
}

/** Every new row comes with its equipment filled in, which does not yet make it a shift. */
export function isBlank(row: Partial<ShiftContent>): boolean {
  return !ENTERED_FIELDS.some((field) => field !== "category" && row[field]?.trim());
}

/** A colleague changed the shift first, and the operator has yet to choose a version. */
export function hasConflict(row: WorkdayRow): boolean {
  return (row._conflictRevision ?? "") !== "";
}

export function isRouteComplete(points: ShiftContent["routePoints"]): boolean {
  return points.every((point) => point.location_name.trim() && /^\d\d:\d\d$/.test(point.starts_at.trim()));
}

function claimsReferral(row: WorkdayRow): boolean {
  return row.status.trim() === FIRST_DAY_LEVEL && row.referral_enabled;
}

export function isReferrerPickPending(row: WorkdayRow): boolean {
  return claimsReferral(row) && row._referralSelectionPending === true && !row.referrer_employee_id.trim();
}

/** While the box is ticked and nobody is chosen yet, a "no" would drop the referral that the server holds. */
export function referralMembers(row: WorkdayRow): { referral_enabled?: boolean; referrer_employee_id?: string | null } {
  if (isReferrerPickPending(row)) return {};
  const referrer = claimsReferral(row) ? row.referrer_employee_id.trim() : "";
  return { referral_enabled: referrer !== "", referrer_employee_id: referrer || null };
}

/** Takings that cannot be saved are never sent, so the figures keep what the server holds: «5о00» is not 500. */
export function takingsOf(row: WorkdayRow): number {
  return parseMoney(isTakingsText(row.revenue) ? row.revenue : row._serverRevenue);
}
