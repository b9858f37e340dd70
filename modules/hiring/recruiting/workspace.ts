// The read over all cities, and the lists that are cut from it.
import type { RecruitingStats } from "../../../contracts/recruiting";
import type { Reply } from "../../../contracts/reply";
import { isIsoDate } from "../../../lib/domain/dates";
import { asRecord, asRecords, asText, isCount } from "../../../lib/parse";
import { parseInterview, parseLead } from "../reads/records";
import type { Candidate } from "./candidate";

export interface WorkspaceCity {
  code: string;
  title: string;
  /**
   * May be empty, as it is not checked like the dates; whoever shows a time must cope with that.
   */
  timezone: string;
  /**
   * The date by the city's own calendar, as the reply gives it.
   */
  today: string;
  tomorrow: string;
  stats: RecruitingStats;
}

export interface Workspace {
  cities: WorkspaceCity[];
  /** The leads, then the interviews. */
  records: Candidate[];
}

export const WORKSPACE_FAILED = "Не удалось загрузить данные. Нажмите «Обновить».";

/**
 * The `never` type lets the checks below use it as the other branch of a conditional and still
 * return the plain checked type.
 */
function refuse(): never {
  throw new Error(WORKSPACE_FAILED);
}

/**
 * A missing list is refused, not read as an empty one.
 */
const listIn = (value: unknown) => (Array.isArray(value) ? asRecords(value) : refuse());
const dateIn = (value: unknown) => (isIsoDate(asText(value)) ? asText(value) : refuse());
const countIn = (value: unknown) => (isCount(value) ? value : refuse());

function parseCity(row: Record<string, unknown>, reply: Reply): WorkspaceCity {
  const code = asText(row.code);
  // Dates and counts lie in separate maps by city code. A city absent from either cannot pass,
  // since each of its dates and counts is checked below.
  const dates = asRecord(asRecord(reply.datesByCity)[code]);
  const stats = asRecord(asRecord(reply.statsByCity)[code]);
  return {
    code,
    title: asText(row.title) || code,
    timezone: asText(row.timezone),
    today: dateIn(dates.today),
    tomorrow: dateIn(dates.tomorrow),
    stats: {
      newLeadsToday: countIn(stats.newLeadsToday),
      interviewsToday: countIn(stats.interviewsToday),
      interviewsTomorrow: countIn(stats.interviewsTomorrow),
      completedToday: countIn(stats.completedToday),
      noShowToday: countIn(stats.noShowToday),
      confirmedToday: countIn(stats.confirmedToday),
    },
  };
}

/** A reply with a hole is refused whole: a missing count must not read as a day without meetings. */
export function parseWorkspace(reply: Reply, granted: readonly string[]): Workspace {
  const cities = listIn(reply.cities).map((row) => parseCity(row, reply));
  const codes = new Set(cities.map(({ code }) => code));
  // Two rows with one code give a set of 1 against a list of 2, so a repeated city is refused, as
  // is one outside the granted codes.
  if (codes.size < cities.length || cities.some(({ code }) => !granted.includes(code))) refuse();
  // The kind is part of the key, so a lead and an interview with the same id in one city stay
  // apart. Both the set and the lookups must build it the same way.
  const keyOf = (kind: unknown, row: Record<string, unknown>) => [kind, row.cityCode, row.id].join(" ");
  const repeated = listIn(reply.duplicatePhones).flatMap(({ items }) => asRecords(items));
  const duplicates = new Set(repeated.map((item) => keyOf(item.entity, item)));
  // Due outranks today when both flags are set, and anything but a literal true counts as unset.
  const leads = listIn(reply.leads).map(
    (row): Candidate => ({
      kind: "lead",
      card: parseLead(row),
      isDuplicate: duplicates.has(keyOf("lead", row)),
      call: row.callbackDue === true ? "due" : row.callbackToday === true ? "today" : undefined,
    }),
  );
  const interviews = listIn(reply.interviews).map(
    (row): Candidate => ({
      kind: "interview",
      card: parseInterview(row),
      isDuplicate: duplicates.has(keyOf("interview", row)),
    }),
  );
  // A record from a city that the reply does not list is dropped quietly, unlike a foreign city,
  // which refuses the reply.
  return { cities, records: [...leads, ...interviews].filter(({ card }) => codes.has(card.cityCode)) };
}

export function inCity(workspace: Workspace, code: string): Workspace {
  // No code gives back the same object, not a copy, so the result must not be changed in place.
  if (!code) return workspace;
  return {
    cities: workspace.cities.filter((city) => city.code === code),
    records: workspace.records.filter(({ card }) => card.cityCode === code),
  };
}

/**
 * Takes leads whose call is due or for today, and those new or not reached. One with a call
 * promised for a later day stays out. Nothing is sorted here: the order is that of the reply.
 */
export function contactQueue({ records }: Workspace): Candidate[] {
  return records.filter(
    (record) => record.kind === "lead" && (record.call || ["new", "no_answer"].includes(record.card.status)),
  );
}

/** Those still ahead, on each city's own day. */
export function meetingsOn({ cities, records }: Workspace, day: "today" | "tomorrow"): Candidate[] {
  // Two cities can be on different dates at the same moment, so each card is compared with its own
  // city's day.
  const dates = new Map(cities.map((city) => [city.code, city[day]]));
  // Filtering makes a new array, so the sort leaves the workspace's records in their order. Times
  // compare as text, which relies on the leading zero: "9:00" would land after "10:00".
  return records
    .filter((record) => record.kind === "interview")
    .filter(
      ({ card }) => card.scheduledDate === dates.get(card.cityCode) && ["planned", "confirmed"].includes(card.status),
    )
    .sort((a, b) => a.card.time.localeCompare(b.card.time));
}
