import type { MoneyClaims, ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { FIRST_DAY_LEVEL, isRouteComplete } from "../../../lib/domain/workday-row";
import { contentOf } from "./read-row";
import { clampTime24 } from "./time-text";

const APART = "\u0001";

/** Changes with every keystroke in the row, and with nothing else. Devices have it stored. */
export function rowFingerprint(row: ShiftContent): string {
  const [referral_enabled, routePoints] = [Number(row.referral_enabled), JSON.stringify(row.routePoints)];
  return Object.values({ ...contentOf(row), referral_enabled, routePoints }).join(APART);
}

export function rowIdentityFingerprint(row: ShiftContent): string {
  return [row.employee, row.employee_id, row.phone, row.telegram].join(APART);
}

export function referralFingerprint(row: WorkdayRow): string {
  return [Number(row.referral_enabled), row.referrer_employee_id, row.referrer_name, row.referral_bonus_minor].join(
    APART,
  );
}

export function hasLocalRouteDraft(row: WorkdayRow): boolean {
  return row._routeDraftDirty === true || !isRouteComplete(row.routePoints);
}

/** The amounts that are the operator's own word. The others follow the server, where checks keep raising them. */
export function moneyClaims(row: WorkdayRow): Required<MoneyClaims> {
  const claims = (field: "revenue" | "bonus") =>
    row._dirtyMoney?.[field] === true || (row.savedId === null && row[field].trim() !== "");
  return { revenue: claims("revenue"), bonus: claims("bonus") };
}

export function isSameAmount(typed: string, stored: string | number): boolean {
  return isMoneyText(typed) && parseMoney(typed) === parseMoney(stored);
}

function storedForm(row: ShiftContent): string {
  const { employee, employee_id, trainee, trainee_employee_id, startedAt, endedAt, routePoints, ...others } =
    contentOf(row);
  const { referral_enabled, referrer_employee_id, referrer_name, revenue, bonus, plan, ...texts } = others;
  return [
    employee_id || employee,
    trainee_employee_id || trainee,
    referral_enabled && texts.status === FIRST_DAY_LEVEL ? referrer_employee_id : "",
    clampTime24(startedAt),
    clampTime24(endedAt),
    ...Object.values(texts),
    ...routePoints.flatMap((point) => [point.location_name, point.starts_at]),
  ]
    .map((text) => text.trim())
    .join(APART);
}

/** Whether a save of this content would leave the server's shift as it is: «5 000 » and 5000 are the same. */
export function serverHolds(server: ShiftContent, content: ShiftContent, claims: MoneyClaims): boolean {
  return (
    storedForm(content) === storedForm(server) &&
    isSameAmount(content.plan, server.plan) &&
    (!claims.revenue || isSameAmount(content.revenue, server.revenue)) &&
    (!claims.bonus || isSameAmount(content.bonus, server.bonus))
  );
}
