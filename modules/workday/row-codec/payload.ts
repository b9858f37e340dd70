import type { RoutePoint, ServerId, ShiftRevision, WorkdayRow } from "../../../contracts/workday";
import type { WorkShiftFields } from "../../../contracts/workday-api";
import { LEVEL_TO_CODE } from "../../../lib/domain/levels";
import { isMoneyText, isTakingsText, parseMoney } from "../../../lib/domain/money";
import { isRouteComplete, MAX_ROUTE_MOVES, referralMembers } from "../../../lib/domain/workday-row";
import { COLUMNS, TEXT_FIELDS } from "./read-row";
import { clampTime24 } from "./time-text";

/** Older than every revision of a shift: a save built on it goes through only where there is no such shift yet. */
export const BEFORE_ANY_REVISION = 0;

/** The body of a shift's save. */
export interface WorkShiftPayload extends Partial<Omit<WorkShiftFields, "level_code">> {
  business_day_id?: ServerId;
  level_code: string | null;
  client_key: string;
  id?: ServerId;
  expected_revision?: ShiftRevision;
  level_touched?: true;
  beside?: string[];
}

const NOT_A_NUMBER = {
  revenue: "Сбор указан не числом. Исправь сумму, чтобы сохранить выход",
  bonus: "Бонус указан не числом. Исправь сумму, чтобы сохранить выход",
  plan: "План выхода указан не числом. Исправь сумму, чтобы сохранить выход",
} as const;

const TAKINGS_OUT_OF_RANGE = "Сбор может быть от 0 до 100 000 000. Исправь сумму, чтобы сохранить выход";

function amountOf(row: WorkdayRow, field: keyof typeof NOT_A_NUMBER): number {
  if (!isMoneyText(row[field])) throw new Error(NOT_A_NUMBER[field]);
  if (field === "revenue" && !isTakingsText(row.revenue)) throw new Error(TAKINGS_OUT_OF_RANGE);
  return parseMoney(row[field]);
}

function routeOf(row: WorkdayRow): RoutePoint[] {
  const points = row.routePoints.slice(0, MAX_ROUTE_MOVES);
  if (!isRouteComplete(points)) throw new Error("Заполните новую точку и время её начала в маршруте");
  return points.map((point) => ({ location_name: point.location_name.trim(), starts_at: point.starts_at.trim() }));
}

/** Throws, in words for the person, while the row cannot be saved as it stands. */
export function rowToShiftPayload(row: WorkdayRow, dayId: ServerId | null = null): WorkShiftPayload {
  const { savedId } = row;
  // A first save that the page gave up on can still arrive after the next one, and must not overwrite it then.
  const revision = savedId === null ? BEFORE_ANY_REVISION : (row._revision ?? "");
  const sends = (field: "revenue" | "bonus") => savedId === null || row._dirtyMoney?.[field];
  const columns = TEXT_FIELDS.map((field) => [COLUMNS[field], row[field]] as const);
  const { trainee_employee_id, revenue, bonus, ...texts } = Object.fromEntries(columns);
  return {
    ...(dayId !== null && { business_day_id: dayId }),
    ...texts,
    level_code: LEVEL_TO_CODE[row.status.trim()] ?? null,
    // The pause before a save can end in the middle of a time: it goes as it would stand once the field is left.
    start_time: clampTime24(row.startedAt),
    end_time: clampTime24(row.endedAt),
    plan: amountOf(row, "plan"),
    client_key: row.id,
    ...referralMembers(row),
    ...(row._traineeLinkKnown && { trainee_employee_id }),
    route_points: routeOf(row),
    ...(sends("revenue") && { revenue: amountOf(row, "revenue") }),
    ...(sends("bonus") && { bonus: amountOf(row, "bonus") }),
    ...(savedId !== null && { id: savedId }),
    ...((savedId === null || row._beside) && { beside: row._beside ?? [] }),
    ...(revision !== "" && { expected_revision: revision }),
    ...(row._levelTouched && { level_touched: true }),
  };
}
