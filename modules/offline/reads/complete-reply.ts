// Which replies an ordinary screen may get back whole. Asked when saving and again before answering, since a plan
// saved for "today" stops being today's at 08:00.
import type { CityRecord } from "../../../contracts/city";
import { addDaysIso, cityOperationalDateIso } from "../../../lib/domain/dates";
import { isCount, isRecord } from "../../../lib/parse";
import { family, isExactRead, type ReadPolicyMatch } from "./policy";
import { areRows, type Fields, has, isDay, isFiniteNumber, isText, isTexts } from "./shapes";

/**
 * What the caller knows apart from the address. `employee` is consulted for "/api/my/home" alone;
 * `catalogue` supplies the time zones that turn "today" into a date.
 */
interface Reader {
  employee: boolean;
  catalogue: readonly CityRecord[];
}

/**
 * `city` and `date` are the raw query values, null when absent. `date` may be a word such as
 * "tomorrow", so `isPlanOfDay` sorts out exact days before words.
 */
interface Asked extends Reader {
  city: string | null;
  date: string | null;
  params: URLSearchParams;
}

const isBoolean = (value: unknown) => typeof value === "boolean";
const isAmount = (value: unknown) => isFiniteNumber(value) && value >= 0;
const isId = (value: unknown) => (isText(value) || isCount(value)) && Boolean(value);
const isRecordOrNull = (value: unknown) => value === null || isRecord(value);
/**
 * "all" is no single city, so recruiters or checks asked for across cities are refused, whatever
 * the reply says of itself.
 */
const isOneCity = (city: string | null) => Boolean(city) && city !== "all";
const isOfCity = (reply: Fields, { city }: Asked) => isOneCity(city) && reply.city === city;
const isOfDay = (reply: Fields, { date }: Asked) => isDay(date) && reply.date === date;
/**
 * A missing field passes, but null has to be listed: `offlineCreateSmsContract` may be null, while
 * a null `offlineCreateSmsReplayContract` fails the reply.
 */
const isAbsentOr = (value: unknown, ...allowed: unknown[]) => value === undefined || allowed.includes(value);

/**
 * Judged by the clock at the moment of the call. While the plan's city is on 2025-03-10, "today"
 * needs a businessDate of 2025-03-10 and "tomorrow" one of 2025-03-11; the same payload stops
 * passing once that city's day turns.
 */
function isPlanOfDay(plan: Fields, { date, catalogue }: Asked): boolean {
  if (isDay(date)) return plan.businessDate === date;
  // The zone is that of the plan's own city, not of the city asked for, because lists of several
  // cities send each row through here and their days may turn at different moments.
  const zone = catalogue.find(({ code }) => code === plan.city)?.timezone;
  // A missing date ends here too, which is why "/api/regional/network/today" fills in "today"
  // before asking.
  if (!zone || (date !== "today" && date !== "tomorrow")) return false;
  return plan.businessDate === addDaysIso(cityOperationalDateIso(zone), date === "today" ? 0 : 1);
}

/**
 * Unlike `isOfCity`, this lets city=all through when the reply names "all" as well. A `date`
 * parameter refuses the list even when it is empty, since only its presence is looked at. An id of
 * 0 passes; null, undefined and "" do not.
 */
function isCandidateList(list: unknown, reply: Fields, { city, params }: Asked): boolean {
  return Boolean(city) && reply.city === city && !params.has("date") && areRows(list, ({ id }) => (id ?? "") !== "");
}

function isSource(source: Fields): boolean {
  return (
    isId(source.id) &&
    has(source, "code title label", isText) &&
    source.code !== "" &&
    (source.scope === "city" || source.scope === "global") &&
    has(source, "builtin enabled requiresRecruiter editable", isBoolean)
  );
}

/**
 * Keyed by the exact path. Inside an entry the order matters: `has` or `isRecord` must vouch for a
 * nested object before a later line reads its fields, as with `reply.attention` and its
 * `citiesAtRisk`.
 */
const SHAPES: Readonly<Record<string, (reply: Fields, asked: Asked) => boolean>> = {
  "/api/work-day": (reply, { city, date }) => reply.city === city && reply.date === date && Array.isArray(reply.shifts),

  "/api/my/home": (reply, { employee, params }) => employee && reply.mode === (params.get("mode") ?? "full"),

  "/api/dashboard": (reply, asked) =>
    isOfDay(reply, asked) &&
    has(reply.totals, "revenue plan percentToPlan net citiesAtRisk", isFiniteNumber) &&
    has(reply.attention, "pendingApprovals openShifts newLeads", isFiniteNumber) &&
    isTexts(reply.attention.citiesAtRisk) &&
    Array.isArray(reply.currencies) &&
    isRecord(reply.currencyBuckets) &&
    isBoolean(reply.mixedCurrency) &&
    areRows(
      reply.cities,
      (row) =>
        isText(row.city) &&
        (asked.params.has("ago") ? isDay(row.date) : isOfDay(row, asked)) &&
        has(row, "revenue plan percentToPlan exits shiftsOpen netToday", isFiniteNumber),
    ),

  "/api/my-day": (reply, asked) =>
    isOfDay(reply, asked) &&
    ["head_admin", "regional", "city_lead"].some((view) => view === reply.view) &&
    (reply.scope === null || isTexts(reply.scope)) &&
    has(reply.snapshot, "collectedToday planToday percentToPlan exitsToday netToday", isFiniteNumber) &&
    has(reply.snapshot, "yesterdayCollected toShipTotal toShipCities", isFiniteNumber) &&
    areRows(reply.cities) &&
    has(reply.approvals, "count total", isFiniteNumber) &&
    areRows(reply.approvals.items) &&
    Array.isArray(reply.alerts) &&
    has(reply, "checklist team leaderboard", isRecord) &&
    has(reply, "health split splitState", isRecordOrNull),

  "/api/hiring/sources": (reply, asked) =>
    isOfCity(reply, asked) &&
    [null, "0", "1", "true", "false"].includes(asked.params.get("includeDisabled")) &&
    isBoolean(reply.canEdit) &&
    areRows(reply.sources, isSource) &&
    isAbsentOr(reply.offlineCreateProtocol, 1) &&
    isAbsentOr(reply.offlineCreateSmsContract, null, 20) &&
    isAbsentOr(reply.offlineCreateSmsReplayContract, 20),

  "/api/hiring/recruiters": (reply, asked) =>
    isOfCity(reply, asked) &&
    areRows(reply.recruiters, (row) => isId(row.employeeId) && has(row, "name avatar", isText)),

  "/api/leads": (reply, asked) => isCandidateList(reply.leads, reply, asked) && isRecord(reply.counts),

  "/api/interviews": (reply, asked) => isCandidateList(reply.interviews, reply, asked),

  "/api/checks": (reply, asked) =>
    isOneCity(asked.city) &&
    isOfDay(reply, asked) &&
    areRows(reply.items, ({ amount }) => isAmount(amount)) &&
    isAmount(reply.total) &&
    has(reply, "count voidedCount", isCount) &&
    areRows(reply.byPhotographer, ({ amount, count }) => isAmount(amount) && isCount(count)) &&
    areRows(reply.events),

  "/api/operations/day-plan": (reply, asked) => {
    // The plan may come wrapped in `plan` or be the reply itself. The `has` test stands first
    // because the wrapped value can be anything, and the tests after it read its fields.
    const plan = reply.plan ?? reply;
    return (
      has(plan, "header workflow cityPlan calculation totals capabilities interviews historicalCityHint", isRecord) &&
      isOfCity(plan, asked) &&
      isPlanOfDay(plan, asked) &&
      has(plan, "roster unplannedActual mentorOptions availableReserves", areRows) &&
      Array.isArray(plan.blockers) &&
      Number.isSafeInteger(plan.blockersCount) &&
      isRecordOrNull(plan.publishedSnapshot)
    );
  },

  "/api/operations/day-plans": (reply, asked) =>
    Array.isArray(reply.errors) &&
    areRows(
      reply.cities,
      (plan) => isText(plan.city) && isPlanOfDay(plan, asked) && has(plan, "header cityPlan totals", isRecord),
    ),

  "/api/regional/network/today": (reply, asked) =>
    areRows(reply.cities, (row) => isText(row.city) && isPlanOfDay(row, { ...asked, date: asked.date ?? "today" })),
};

/** Every other listed read only has to be about what was asked for. */
function answersItsQuery(reply: Fields, { path, params }: ReadPolicyMatch): boolean {
  if (!isExactRead(path) || ["hiringV2", "chat", "academy"].includes(family(path))) return false;
  if (path === "/api/dir-payroll" && (params.get("projection") ?? "summary") !== "summary") return false;
  // Silence is no contradiction: asked for month=2025-01, a reply without `month` passes and one
  // with "2025-02" does not. A date word does contradict: date=today against "2025-01-02" is
  // refused.
  const contradicts = (key: string) => params.has(key) && isText(reply[key]) && reply[key] !== params.get(key);
  if (isOneCity(params.get("city")) && contradicts("city")) return false;
  // `ok` counts as a key, so a bare { ok: true } is refused for holding nothing else.
  return Object.keys(reply).length > 1 && !["date", "month", "week"].some(contradicts);
}

/** JSON can spell a number that parses as infinite, and would write it back as null. */
function demandFiniteNumbers(value: unknown): void {
  // For example, 1e999 parses as Infinity. The throw leaves `ordinaryPayload` as an error, not as
  // the null of a reply that fails its shape.
  if (typeof value === "number" && !Number.isFinite(value)) throw new TypeError("Invalid saved number");
  if (typeof value === "object" && value) for (const inner of Object.values(value)) demandFiniteNumbers(inner);
}

/** The payload itself, not a copy: it always comes fresh from the parser or from the database. */
export function ordinaryPayload(policy: ReadPolicyMatch, payload: unknown, reader: Reader): Fields | null {
  if (!isRecord(payload) || payload.ok !== true) return null;
  const { path, params } = policy;
  const asked = { ...reader, params, city: params.get("city"), date: params.get("date") };
  // Only a path missing from the table yields undefined here. With `||` in place of `??`, a reply
  // that failed its own shape would get a second chance under the looser rule.
  if (!(SHAPES[path]?.(payload, asked) ?? answersItsQuery(payload, policy))) return null;
  demandFiniteNumbers(payload);
  return payload;
}
