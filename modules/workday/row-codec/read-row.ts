import type {
  RoutePoint,
  RowEditMarks,
  RowSaveMarks,
  ServerId,
  ShiftContent,
  UnansweredSave,
  WorkdayRow,
} from "../../../contracts/workday";
import type { ChecksInQuestion, WorkShiftFields } from "../../../contracts/workday-api";
import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { FIRST_DAY_LEVEL, MAX_ROUTE_MOVES } from "../../../lib/domain/workday-row";
import { everyFieldOf } from "../../../lib/every-field";
import { asNumber, asRecord, asRecords, asText, asTexts, isRecord } from "../../../lib/parse";

type Fields = Record<string, unknown>;

type RuledField = "status" | "referral_enabled" | "referrer_employee_id" | "referrer_name" | "routePoints";
type TextField = Exclude<keyof ShiftContent, RuledField>;

/** The server's name of each text that a person enters. */
export const COLUMNS = {
  employee: "employee_name",
  employee_id: "employee_id",
  camera: "camera",
  category: "category",
  location: "location_name",
  trainee: "trainee_name",
  trainee_employee_id: "trainee_employee_id",
  startedAt: "start_time",
  phone: "phone",
  telegram: "telegram",
  endedAt: "end_time",
  revenue: "revenue",
  bonus: "bonus",
  plan: "plan",
} as const satisfies Readonly<Record<TextField, keyof WorkShiftFields>>;
/** Only for the compiler, which thereby names a shift's field that the workday's rows don't know yet. */
everyFieldOf<WorkShiftFields>()([
  Object.values(COLUMNS),
  ["level_code", "referral_enabled", "referrer_employee_id", "route_points", "obzvon"],
]);
export const TEXT_FIELDS = Object.keys(COLUMNS) as TextField[];

function readTexts(textOf: (field: TextField) => unknown): Record<TextField, string> {
  return Object.fromEntries(TEXT_FIELDS.map((field) => [field, asText(textOf(field))])) as Record<TextField, string>;
}

function fieldsOf(columns: readonly string[]): string[] {
  const fields = Object.entries({ ...COLUMNS, status: "level_code" });
  return fields.flatMap(([field, column]) => (columns.includes(column) ? field : []));
}

const STORED_FLAGS = [
  "_unsynced",
  "_pendingSave",
  "_retryableSaveError",
  "_legacyRecovery",
  "_isTakenBack",
  "_referralSelectionPending",
  "_levelTouched",
  "_routeDraftDirty",
] as const;

const STORED_TEXTS = ["_saveError", "_offlinePendingClientKey", "_offlineSentFingerprint"] as const;
const STORED_NUMBERS = ["_serverRevenue", "duel_stake_amount", "duel_stake_minor"] as const;

export function asServerId(value: unknown): ServerId | null {
  return typeof value === "number" || (typeof value === "string" && value.trim()) ? value : null;
}

export function levelOfCode(code: unknown): string | undefined {
  return typeof code === "string" && Object.hasOwn(CODE_TO_LEVEL, code) ? CODE_TO_LEVEL[code] : undefined;
}

/** A stored 0 shows as an empty field. */
export function amountText(value: unknown): string {
  return String(asNumber(value) || "");
}

/** Only a first-day shift can earn its referrer a bonus. */
export function readReferral(source: Fields, level: string) {
  const enabled = level === FIRST_DAY_LEVEL && source.referral_enabled === true;
  return {
    referral_enabled: enabled,
    referrer_employee_id: enabled ? asText(source.referrer_employee_id).trim() : "",
    referrer_name: enabled ? asText(source.referrer_name).trim() : "",
    referral_bonus_minor: enabled ? Math.max(0, asNumber(source.referral_bonus_minor)) : 0,
  };
}

function readRoute(points: unknown): RoutePoint[] {
  return asRecords(points)
    .slice(0, MAX_ROUTE_MOVES)
    .map((point) => ({ location_name: asText(point.location_name), starts_at: asText(point.starts_at) }));
}

export function readChecksInQuestion(value: unknown): ChecksInQuestion | undefined {
  const { typed, corrected, couldBe, payment, ...question } = asRecord(value);
  if (!Array.isArray(couldBe)) return undefined;
  const tally = (name: "added" | "late") => {
    const { count, amount, time } = asRecord(question[name]);
    return { count: asNumber(count), amount: asNumber(amount), time: asText(time) };
  };
  const { before, now } = asRecord(corrected);
  const { id, amount } = asRecord(payment);
  return {
    typed: asNumber(typed),
    added: tally("added"),
    late: tally("late"),
    corrected: { before: asNumber(before), now: asNumber(now) },
    couldBe: couldBe.map((sum) => asNumber(sum)),
    ...(id !== undefined && { payment: { id: asText(id), amount: asNumber(amount) } }),
  };
}

/** The server's record of a shift, laid over a blank row. */
export function rowFromShift(value: unknown, blank: WorkdayRow): WorkdayRow {
  const shift = asRecord(value);
  const status = levelOfCode(shift.level_code) ?? FIRST_DAY_LEVEL;
  const content: ShiftContent = {
    ...readTexts((field) => shift[COLUMNS[field]]),
    status,
    ...readReferral(shift, status),
    revenue: amountText(shift.revenue),
    bonus: amountText(shift.bonus),
    plan: asText(shift.plan ?? blank.plan),
    routePoints: readRoute(shift.route_points),
  };
  return {
    ...blank,
    id: asText(shift.client_key) || blank.id,
    savedId: asServerId(shift.id),
    _revision: asServerId(shift.revision) ?? "",
    ...content,
    _serverRevenue: asNumber(shift.revenue),
    _checkCount: Math.max(0, asNumber(shift.check_count)),
    _checkTotal: Math.max(0, asNumber(shift.check_total)),
    _lastCheckTime: asText(shift.last_check_time),
    _checksInQuestion: readChecksInQuestion(shift.checks_in_question),
    ...("takings_typed_at" in shift && { _takingsTypedAt: asText(shift.takings_typed_at) }),
    ...("first_shift_date" in shift && { _firstShiftDate: asText(shift.first_shift_date) }),
    ...(shift.filled_by_check !== undefined && { _filledByCheck: fieldsOf(asTexts(shift.filled_by_check)) }),
    duel_stake_amount: asNumber(shift.duel_stake_amount, 500),
    duel_stake_minor: Math.max(0, asNumber(shift.duel_stake_minor) || 50_000),
    duel_stake_percent: asServerId(shift.duel_stake_percent) ?? 10,
  };
}

function readContent(stored: Fields, blank: ShiftContent): ShiftContent & { referral_bonus_minor: number } {
  const status = asText(stored.status) || asText(stored.level) || FIRST_DAY_LEVEL;
  return {
    ...readTexts((field) => (field in stored ? stored : blank)[field]),
    status,
    ...readReferral(stored, status),
    routePoints: readRoute(stored.routePoints),
  };
}

function readUnansweredSave(stored: Fields, blank: ShiftContent): UnansweredSave {
  const claims = asRecord(stored.claims);
  return {
    content: readContent(asRecord(stored.content), blank),
    claims: { revenue: claims.revenue === true, bonus: claims.bonus === true },
  };
}

function readMarks(stored: Fields, blank: ShiftContent): RowEditMarks & RowSaveMarks {
  const marks: RowEditMarks & RowSaveMarks = {};
  for (const flag of STORED_FLAGS) if (flag in stored) marks[flag] = stored[flag] === true;
  for (const name of STORED_TEXTS) if (stored[name]) marks[name] = asText(stored[name]);
  const { _dirtyMoney: dirty, _unansweredSaves: unanswered, _personBefore: person } = stored;
  if (isRecord(person)) {
    const { _dirtyMoney, _levelTouched } = readMarks(person, blank);
    marks._personBefore = { ...contentOf(readContent(person, blank)), _dirtyMoney, _levelTouched };
  }
  if (isRecord(dirty)) marks._dirtyMoney = { revenue: dirty.revenue === true, bonus: dirty.bonus === true };
  if (stored._beside) marks._beside = asTexts(stored._beside);
  if (unanswered) marks._unansweredSaves = asRecords(unanswered).map((save) => readUnansweredSave(save, blank));
  const conflict = asServerId(stored._conflictRevision);
  return conflict === null ? marks : { ...marks, _conflictRevision: conflict };
}

/** A row of a draft, perhaps of an older version of the app, completed from a blank one. */
export function rowFromDraft(value: unknown, blank: WorkdayRow): WorkdayRow {
  const stored = asRecord(value);
  const row: WorkdayRow = {
    ...blank,
    ...readContent(stored, blank),
    ...readMarks(stored, blank),
    id: asText(stored.id) || blank.id,
    savedId: asServerId(stored.savedId),
    _revision: asServerId(stored._revision) ?? "",
    _traineeLinkKnown: Object.hasOwn(stored, "trainee_employee_id") && stored._traineeLinkKnown !== false,
    _checkCount: asNumber(stored._checkCount),
    _checkTotal: asNumber(stored._checkTotal),
    _lastCheckTime: asText(stored._lastCheckTime),
    _checksInQuestion: readChecksInQuestion(stored._checksInQuestion),
    duel_stake_percent: asServerId(stored.duel_stake_percent) ?? undefined,
  };
  for (const name of STORED_NUMBERS) if (name in stored) row[name] = asNumber(stored[name]);
  return row;
}

/** A copy of what the operator entered, which later edits of the row do not reach. */
export function contentOf(row: ShiftContent): ShiftContent {
  return {
    employee: row.employee,
    employee_id: row.employee_id,
    camera: row.camera,
    category: row.category,
    location: row.location,
    trainee: row.trainee,
    trainee_employee_id: row.trainee_employee_id,
    referral_enabled: row.referral_enabled,
    referrer_employee_id: row.referrer_employee_id,
    referrer_name: row.referrer_name,
    status: row.status,
    startedAt: row.startedAt,
    endedAt: row.endedAt,
    phone: row.phone,
    telegram: row.telegram,
    revenue: row.revenue,
    bonus: row.bonus,
    plan: row.plan,
    routePoints: row.routePoints.map((point) => ({ ...point })),
  };
}
