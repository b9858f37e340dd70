// What narrows the feed. The filters live in the address, so that they survive a reload and can be passed on.
import type { CityRecord } from "../../contracts/city";
import { entityLabel } from "../../lib/domain/audit/actions";
import { dateText } from "../../lib/domain/audit/subject";
import { cityTitleByCode } from "../../lib/domain/city";
import { addDaysIso, isIsoDate } from "../../lib/domain/dates";
import { auditActorName } from "../../lib/domain/people";

/** Empty is off. */
export interface HistoryFilters {
  city: string;
  entityGroup: string;
  /** The author's id, else their name. Only an address sets it. */
  user: string;
  from: string;
  to: string;
  /** As it is being typed; the address and the server get it trimmed. */
  q: string;
}

export type Range = "today" | "week" | "month" | "all";

const KEYS = ["city", "entityGroup", "user", "from", "to", "q"] as const;
const DAYS_BACK: Readonly<Record<Exclude<Range, "all">, number>> = { today: 0, week: 6, month: 29 };

export const NO_FILTERS: HistoryFilters = { city: "", entityGroup: "", user: "", from: "", to: "", q: "" };

export function filtersFrom(params: URLSearchParams): HistoryFilters {
  const text = (name: string, longest: number) => (params.get(name) ?? "").trim().slice(0, longest);
  const date = (name: string) => (isIsoDate(text(name, 10)) ? text(name, 10) : "");
  return {
    city: text("city", 40).toLowerCase(),
    entityGroup: text("entityGroup", 40).toLowerCase(),
    user: text("user", 120),
    from: date("from"),
    to: date("to"),
    q: text("q", 120),
  };
}

/** The address and the server name the filters alike. */
export function filterQuery(filters: HistoryFilters): string {
  const set = KEYS.map((key) => [key, filters[key].trim()] as const).filter(([, value]) => value);
  return String(new URLSearchParams(Object.fromEntries(set)));
}

export function fragmentOf(filters: HistoryFilters): string {
  const query = filterQuery(filters);
  return query ? `#history?${query}` : "#history";
}

export function periodOf(range: Range, today: string): Pick<HistoryFilters, "from" | "to"> {
  return range === "all" ? { from: "", to: "" } : { from: addDaysIso(today, -DAYS_BACK[range]), to: today };
}

/** None for a period of other days. */
export function rangeOf({ from, to }: HistoryFilters, today: string): Range | undefined {
  const ranges: Range[] = ["all", "today", "week", "month"];
  return ranges.find((range) => {
    const period = periodOf(range, today);
    return period.from === from && period.to === to;
  });
}

interface FilterChip {
  key: "city" | "entityGroup" | "user" | "period" | "q";
  label: string;
}

/** One for each filter that is on. The group's label is the server's where it has one. */
export function chipsOf(
  filters: HistoryFilters,
  cities: readonly CityRecord[],
  groupLabel = entityLabel(filters.entityGroup),
): FilterChip[] {
  const { city, entityGroup, user, from, to, q } = filters;
  const [start, end] = [dateText(from) || "начала", dateText(to) || "сегодня"];
  const chips: (FilterChip | false)[] = [
    city !== "" && { key: "city", label: cityTitleByCode(cities, city) },
    entityGroup !== "" && { key: "entityGroup", label: groupLabel },
    user !== "" && { key: "user", label: auditActorName(user) },
    (from || to) !== "" && { key: "period", label: start === end ? start : `${start} — ${end}` },
    q.trim() !== "" && { key: "q", label: `Поиск: ${q.trim()}` },
  ];
  return chips.filter((chip) => chip !== false);
}

export function without(filters: HistoryFilters, key: string): HistoryFilters {
  return { ...filters, ...(key === "period" ? { from: "", to: "" } : { [key]: "" }) };
}

const OF_THE_CENTRE = ["City", "Q", "From", "To", "DateBasis", "Filter", "ChangeType", "Sort"];

/** The centre of discrepancies keeps its filters in the page's query, and everything else there is somebody else's. */
export function centreLink({ city, q, from, to }: HistoryFilters, address: string): string {
  const url = new URL(address);
  for (const name of OF_THE_CENTRE) url.searchParams.delete(`integrity${name}`);
  for (const [name, value] of Object.entries({ City: city, Q: q.trim(), From: from, To: to })) {
    if (value) url.searchParams.set(`integrity${name}`, value);
  }
  return `${url.pathname}${url.search}#integrity`;
}
