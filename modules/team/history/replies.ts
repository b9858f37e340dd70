// Nothing of a reply is drawn unless it proves to be about the person, city and days that were asked for.
import type { Reply } from "../../../contracts/reply";
import { isMonthIso, type Period, payrollRange } from "../../../lib/domain/calendar";
import { isCalendarDate } from "../../../lib/domain/dates";
import { confirmedReadBoundary } from "../../../lib/net/read-boundary";
import { asRecord, asRecords, asText } from "../../../lib/parse";

/**
 * The figures of a day, finite numbers in major units once parseDayHead has built it. isClosed
 * comes from the day's status and isEstimated from the state of its money, so neither follows from
 * the other.
 */
export interface DayHead {
  dayId: string;
  businessDate: string;
  isClosed: boolean;
  isEstimated: boolean;
  exits: number;
  revenue: number;
  salary: number;
  payout: number;
}

export interface HistoryPage extends Period {
  city: string;
  timezone: string;
  currencyCode: string;
  days: DayHead[];
  hasMore: boolean;
  nextCursor: string;
}

const PAGE_DAYS = 30;
/**
 * Checks the shape and the clock, hours 00 to 23, but not the calendar: 2024-02-30 still matches.
 * The fraction is allowed and not captured.
 */
const WALL_TIME = /^(\d{4}-\d\d-\d\d)[ T]((?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d)(?:\.\d{1,6})?(Z|[+-]\d\d:\d\d)?$/;

/**
 * Number.isFinite converts nothing, so numeric text, null, NaN and the infinities all fail.
 */
export const isFigure = (value: unknown): value is number => Number.isFinite(value);

/**
 * Gives back the same reply or throws. The keys of expected name fields of the reply, and each
 * must be strictly equal to its value: "101" does not match 101.
 */
export function confirmed(reply: Reply, id: string, expected: Readonly<Record<string, string>>): Reply {
  const isOwn = reply.ok === true && reply.version === 1 && reply.employeeId === id;
  const isPlaced = [reply.city, reply.currencyCode, reply.timezone].every((text) => typeof text === "string" && text);
  // Without a confirmed boundary this compares undefined with false, so a reply that lacks one is
  // refused as well.
  const isFresh = confirmedReadBoundary(reply)?.temporalReuse === false;
  if (isOwn && isPlaced && isFresh && Object.entries(expected).every(([key, value]) => reply[key] === value))
    return reply;
  throw new Error("История не подтверждена для выбранного сотрудника/дня");
}

export function monthRange(month: string): Period | undefined {
  return isMonthIso(month) ? payrollRange(month, "month") : undefined;
}

/**
 * Serves the rows of a list and the summary of an opened day. Money in another unit, in an unknown
 * state or with a figure missing throws, so no sum is replaced by a guess.
 */
export function parseDayHead({ dayId, businessDate, status, exits, money }: Record<string, unknown>): DayHead {
  const { unit, state, revenue, salary, payout } = asRecord(money);
  const isKnown = unit === "major" && (state === "frozen" || state === "estimated");
  if (!isKnown || !isFigure(exits) || !isFigure(revenue) || !isFigure(salary) || !isFigure(payout))
    throw new Error("Неполные деньги дня");
  const standing = { isClosed: status === "closed", isEstimated: state === "estimated" };
  return { dayId: asText(dayId), businessDate: asText(businessDate), ...standing, exits, revenue, salary, payout };
}

export function parsePage(reply: Reply): HistoryPage {
  const rows = asRecords(reply.days).filter(({ dayId, businessDate }) => dayId && businessDate);
  // The filtered rows are compared with the raw list by length, so one row without an id or date
  // fails the whole page and does not silently vanish. An empty list passes, a missing one does
  // not.
  if (!Array.isArray(reply.days) || reply.days.length !== rows.length || rows.length > PAGE_DAYS)
    throw new Error("Неполная страница истории");
  return {
    from: asText(reply.from),
    to: asText(reply.to),
    city: asText(reply.city),
    timezone: asText(reply.timezone),
    currencyCode: asText(reply.currencyCode),
    days: rows.map(parseDayHead),
    hasMore: reply.hasMore === true,
    nextCursor: asText(reply.nextCursor),
  };
}

/** A time without a zone is UTC. One that a calendar would have to move is not shown. */
export function checkTime(createdAt: unknown, timeZone: string): string {
  // Text that does not match leaves the date empty, and the next line turns it away.
  const [, date = "", time, zone = "Z"] = WALL_TIME.exec(asText(createdAt)) ?? [];
  if (!isCalendarDate(date) || !timeZone) return "Время недоступно";
  // Intl throws on an unknown time zone, and format throws on NaN, which an offset such as +99:99
  // gives although it fits the pattern.
  try {
    return new Intl.DateTimeFormat("ru-RU", { timeZone, dateStyle: "short", timeStyle: "medium" }).format(
      Date.parse(`${date}T${time}${zone}`),
    );
  } catch {
    return "Время недоступно";
  }
}
