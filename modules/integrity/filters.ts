// What narrows the list of discrepancies. The choice is kept in the page's own query, before the fragment.
import type { CityRecord } from "../../contracts/city";
import type { IssueChangeType, IssueDateBasis, IssueOrder, IssueQueue } from "../../contracts/history";
import { addDaysIso, cityDateIso, isCalendarDate } from "../../lib/domain/dates";

export interface Filters {
  queue: IssueQueue;
  search: string;
  /** Empty for all cities that the person sees, and for an open end of the period. */
  city: string;
  from: string;
  to: string;
  dateBasis: IssueDateBasis;
  changeType: IssueChangeType;
  sort: IssueOrder;
}

export const QUEUES = {
  critical: { label: "Критичные", note: "нужна срочная проверка", icon: "siren", tone: "bad" },
  review: { label: "На проверке", note: "ожидают решения", icon: "eye", tone: "warn" },
  resolved: { label: "Решённые", note: "уже закрыты", icon: "circle-check", tone: "good" },
  auto_hidden: { label: "Скрыты системой", note: "отменены системой", icon: "eye-off", tone: "muted" },
} as const satisfies Record<IssueQueue, object>;

export const DATE_BASES: Readonly<Record<IssueDateBasis, string>> = {
  event: "Дате изменения",
  business: "Рабочей дате",
};
export const CHANGE_TYPES: Readonly<Record<IssueChangeType, string>> = {
  all: "Все изменения",
  revenue: "Сбор",
  checks: "Чеки",
  addons: "Допродажи",
  expenses: "Расходы",
  inventory: "Инвентарь и техника",
};
export const ORDERS: Readonly<Record<IssueOrder, string>> = {
  newest: "Сначала новые",
  oldest: "Сначала старые",
  city: "По городам",
};
export const PERIODS = {
  today: "Сегодня",
  yesterday: "Вчера",
  week: "7 дней",
  month: "Месяц",
  all: "Всё время",
} as const;
export type PeriodName = keyof typeof PERIODS;

type Period = Pick<Filters, "from" | "to">;

export const NO_FILTERS: Omit<Filters, "queue"> = {
  search: "",
  city: "",
  from: "",
  to: "",
  dateBasis: "event",
  changeType: "all",
  sort: "newest",
};

function isKeyOf<Table extends object>(table: Table, key: unknown): key is keyof Table {
  return typeof key === "string" && Object.hasOwn(table, key);
}

/** On the device's own calendar: the list spans cities whose days differ. */
export function periodDates(name: PeriodName, now?: Date): Period {
  const today = cityDateIso(undefined, now);
  if (name === "all") return { from: "", to: "" };
  if (name === "yesterday") return { from: addDaysIso(today, -1), to: addDaysIso(today, -1) };
  if (name === "week") return { from: addDaysIso(today, -6), to: today };
  return { from: name === "month" ? `${today.slice(0, 7)}-01` : today, to: today };
}

/** Nothing for a period of the person's own. */
export function periodNameOf({ from, to }: Period, now?: Date): PeriodName | undefined {
  return (Object.keys(PERIODS) as PeriodName[]).find((name) => {
    const dates = periodDates(name, now);
    return dates.from === from && dates.to === to;
  });
}

const NAMES = {
  city: "integrityCity",
  search: "integrityQ",
  from: "integrityFrom",
  to: "integrityTo",
  dateBasis: "integrityDateBasis",
  queue: "integrityFilter",
  changeType: "integrityChangeType",
  sort: "integritySort",
} as const satisfies Record<keyof Filters, string>;

/** What the address does not say, or says wrongly, has its usual value. The queue may be missing. */
export function filtersInAddress(
  query: string,
  cities: readonly CityRecord[],
): Omit<Filters, "queue"> & Partial<Filters> {
  const params = new URLSearchParams(query);
  const text = (field: keyof Filters) => params.get(NAMES[field])?.trim() ?? "";
  const date = (field: "from" | "to") => (isCalendarDate(text(field)) ? text(field) : "");
  const [queue, dateBasis, changeType, sort] = [text("queue"), text("dateBasis"), text("changeType"), text("sort")];
  const city = text("city").toLowerCase();
  const isKnownCity = !cities.length || cities.some(({ code }) => code.toLowerCase() === city);
  return {
    search: text("search"),
    city: isKnownCity ? city : "",
    from: date("from"),
    to: date("to"),
    dateBasis: isKeyOf(DATE_BASES, dateBasis) ? dateBasis : NO_FILTERS.dateBasis,
    changeType: isKeyOf(CHANGE_TYPES, changeType) ? changeType : NO_FILTERS.changeType,
    sort: isKeyOf(ORDERS, sort) ? sort : NO_FILTERS.sort,
    ...(isKeyOf(QUEUES, queue) && { queue }),
  };
}

/** The rest of the query stays as it is. */
export function addressWith(filters: Filters, address: string): string {
  const url = new URL(address);
  for (const [field, name] of Object.entries(NAMES) as [keyof Filters, string][]) {
    const isUsual = (field === "changeType" || field === "sort") && filters[field] === NO_FILTERS[field];
    if (filters[field] && !isUsual) url.searchParams.set(name, filters[field]);
    else url.searchParams.delete(name);
  }
  return `${url.pathname}${url.search}${url.hash}`;
}

/** A change of a filter is no step of its own for the browser's "back". */
export function rememberInAddress(filters: Filters): void {
  history.replaceState(history.state, "", addressWith(filters, location.href));
}

/** What the server says it applied, where it is of use: a clamped period, a tidied search. Never the city or the queue. */
export function withApplied(filters: Filters, applied: Readonly<Record<string, unknown>>): Filters {
  const { q, from, to, dateBasis, changeType, sort } = applied;
  return {
    ...filters,
    ...(typeof q === "string" && { search: q }),
    ...(typeof from === "string" && from && { from }),
    ...(typeof to === "string" && to && { to }),
    ...(isKeyOf(DATE_BASES, dateBasis) && { dateBasis }),
    ...(isKeyOf(CHANGE_TYPES, changeType) && { changeType }),
    ...(isKeyOf(ORDERS, sort) && { sort }),
  };
}

/** The same choice in «История», which keeps it in the fragment. */
export function historyHref({ city, from, to, search }: Filters): string {
  const chosen = Object.entries({ city, from, to, q: search }).filter(([, value]) => value);
  return chosen.length ? `#history?${new URLSearchParams(chosen)}` : "#history";
}
