// What the panel decides about one city: why it needs somebody, how urgently, and where it stands in the list.
import type { NetworkOwner, NetworkToday } from "../../contracts/network-today";
import { isIsoDate } from "../../lib/domain/dates";
import { formatCount } from "./format";

/** Money is in minor units. Null is "not known", which is never the same as 0. */
export interface Plan {
  /** Null until the city has a target. */
  amount: number | null;
  isAutomatic: boolean;
  revision: number;
  people: number | null;
  atRisk: number;
  unresolved: number;
  blockers: number;
  team: number | null;
  firstDay: { count: number | null; amount: number | null; isComplete: boolean };
  /** Null where the city has no hiring of its own. */
  interviews: number | null;
  note: string;
  approval: { state: string; isApproved: boolean; by: string; at: string };
  /** An earlier read's plan, kept because the newest could not be read. */
  isStale: boolean;
}

interface ServerReason {
  code: string;
  text: string;
  /** An earlier day that it is about. */
  openDate?: string;
}

export interface City {
  code: string;
  title: string;
  /** The facts' own date; empty when the server does not know it. */
  businessDate: string;
  /** The plan's date: the same day, or the next one. */
  planDate: string;
  timezone: string;
  currency: string;
  takings: number | null;
  /** Of the takings, the add-on sales. */
  addons: number;
  checks: number | null;
  averageCheck: number | null;
  staff: {
    worked: number | null;
    workingNow: number | null;
    withoutTime: number;
    confirmed: number | null;
    tentative: number;
  };
  day: { exists: boolean; closed: boolean };
  server: { isCritical: boolean; risk: number; reasons: readonly ServerReason[] };
  tasks: { total: number; items: readonly { title: string; dueTime: string; assignee: string }[] } | undefined;
  owners: readonly NetworkOwner[];
  /** Why the city is among those of the viewed manager: "working", "access_only", or an ordinary assignment. */
  scopeKind: string;
  plan: Plan | undefined;
  planError: string;
}

/** A city on a panel. Where the whole network is shown, it stands once under each of its managers. */
export interface Card extends City {
  key: string;
  /** Null: nobody is known to hold the city. Nothing: the cards are not grouped. */
  owner?: NetworkOwner | null;
}

type Level = "critical" | "attention" | "insufficient_data" | "healthy";
export type Filter = "all" | "action" | "no-plan" | "fill";

export interface Reason extends ServerReason {
  /** "unknown": data is missing or old, which alone never makes a city urgent. */
  kind: "workday" | "people" | "plan" | "unknown";
}

const URGENCY: readonly Level[] = ["critical", "attention", "insufficient_data", "healthy"];

/** What the server says of a plan and of the weather is left to the plan itself and to the forecast's line. */
const LEFT_OUT: readonly string[] = ["plan_missing", "weather_staffing"];

const TO_FILL_IN: readonly string[] = [
  "plan_missing",
  "plan_unresolved",
  "plan_blockers",
  "plan_pd",
  "plan_unknown",
  "time_unknown",
];

export function isFuturePlan({ planDate, businessDate }: City): boolean {
  return planDate !== businessDate;
}

/** An automatic 0 without people is what a day has that nobody has planned. */
export function hasPlan({ plan }: City): boolean {
  if (!plan || plan.amount === null) return false;
  return plan.amount > 0 || !plan.isAutomatic || (plan.people ?? 0) > 0 || plan.revision > 0;
}

function planReasons(city: City): (Reason | false)[] {
  const { plan } = city;
  if (!plan) return [{ code: "plan_unknown", text: "Данные плана недоступны", kind: "unknown" }];
  const { atRisk, unresolved, blockers } = plan;
  return [
    plan.isStale && { code: "plan_stale", text: "План не обновлён — показан предыдущий снимок", kind: "unknown" },
    plan.people === null && { code: "plan_totals_unknown", text: "Число людей в плане недоступно", kind: "unknown" },
    !hasPlan(city) && { code: "plan_missing", text: "План на день не задан", kind: "plan" },
    atRisk > 0 && { code: "plan_risk", text: `Риск выхода: ${formatCount(atRisk)} чел.`, kind: "people" },
    unresolved > 0 && {
      code: "plan_unresolved",
      text: `Проверить состав: ${formatCount(unresolved)} чел.`,
      kind: "people",
    },
    blockers > 0 &&
      unresolved === 0 && { code: "plan_blockers", text: `Замечаний в плане: ${formatCount(blockers)}`, kind: "plan" },
    !plan.firstDay.isComplete && { code: "plan_pd", text: "План ПД заполнен не полностью", kind: "plan" },
  ];
}

function staffReasons({ staff: { tentative, withoutTime } }: City): (Reason | false)[] {
  return [
    tentative > 0 && {
      code: "people_unconfirmed",
      text: `Не подтверждены ${formatCount(tentative)} чел.`,
      kind: "people",
    },
    withoutTime > 0 && {
      code: "time_unknown",
      text: `У ${formatCount(withoutTime)} чел. не указано время`,
      kind: "people",
    },
  ];
}

/** The most telling first. A reason of the server's takes the place of the panel's own with the same code. */
export function reasonsFor(city: City): Reason[] {
  const isFuture = isFuturePlan(city);
  const told = city.server.reasons.filter(({ code, text }) => text && !LEFT_OUT.includes(code));
  const lacksFacts = [city.takings, city.staff.worked, city.checks].includes(null);
  const found: (Reason | false)[] = [
    ...(isFuture ? [] : told).map(
      ({ code, text, openDate }): Reason => ({
        code: code || text,
        text,
        openDate,
        kind: code === "staffing_gap" ? "people" : "workday",
      }),
    ),
    !isIsoDate(city.businessDate) && { code: "date_unknown", text: "Рабочая дата не получена", kind: "unknown" },
    lacksFacts && { code: "facts_unknown", text: "Часть фактических данных недоступна", kind: "unknown" },
    ...planReasons(city),
    ...(isFuture ? [] : staffReasons(city)),
  ];
  const reasons = new Map<string, Reason>();
  for (const reason of found) if (reason && !reasons.has(reason.code)) reasons.set(reason.code, reason);
  return [...reasons.values()];
}

/** Tomorrow's plan is never critical, and neither is a day whose trouble may be the weather. */
export function cityLevel(city: City): Level {
  const reasons = reasonsFor(city);
  if (reasons.every(({ kind }) => kind === "unknown")) return reasons.length > 0 ? "insufficient_data" : "healthy";
  const { isCritical, reasons: told } = city.server;
  const mayBeCritical = !isFuturePlan(city) && !told.some(({ code }) => code === "weather_staffing");
  return isCritical && mayBeCritical ? "critical" : "attention";
}

export function byUrgency<Row extends City>(cities: readonly Row[]): Row[] {
  const ranked = cities.map((city) => ({ city, level: URGENCY.indexOf(cityLevel(city)) }));
  ranked.sort(
    (a, b) =>
      a.level - b.level || b.city.server.risk - a.city.server.risk || a.city.title.localeCompare(b.city.title, "ru"),
  );
  return ranked.map(({ city }) => city);
}

const FILTERS: Record<Filter, (city: City) => boolean> = {
  all: () => true,
  action: (city) => reasonsFor(city).length > 0,
  "no-plan": (city) => city.plan !== undefined && !hasPlan(city),
  fill: (city) => reasonsFor(city).some(({ code }) => TO_FILL_IN.includes(code)),
};

export function isShown(city: City, { search, filter }: { search: string; filter: Filter }): boolean {
  const folded = (text: string) => text.toLocaleLowerCase("ru");
  return folded(city.title).includes(folded(search)) && FILTERS[filter](city);
}

export function cardsOf(cities: readonly City[], selection: NetworkToday["scope"]["selection"]): Card[] {
  return cities.flatMap((city): Card[] => {
    const key = `${city.code}|${city.businessDate}`;
    if (selection !== "all") return [{ ...city, key }];
    if (city.owners.length === 0) return [{ ...city, key: `${key}|unassigned`, owner: null }];
    return city.owners.map((owner) => ({ ...city, key: `${key}|${owner.uid}`, owner }));
  });
}

/** The keys of the cards from the top. While somebody is busy with the list, known cards keep their places. */
export function arrange(cards: readonly Card[], placed: readonly string[], isHeld: boolean): string[] {
  const nameOf = ({ owner }: Card) => (owner === undefined ? "" : (owner?.displayName ?? "Назначение не подтверждено"));
  const grouped = (list: readonly Card[]) =>
    [...list].sort(
      (a, b) =>
        nameOf(a).localeCompare(nameOf(b), "ru") ||
        String(a.owner?.uid ?? "").localeCompare(String(b.owner?.uid ?? "")),
    );
  const fresh = grouped(byUrgency(cards));
  if (!isHeld || placed.length === 0) return fresh.map(({ key }) => key);
  const kept = placed.flatMap((key) => cards.filter((card) => card.key === key));
  return grouped([...kept, ...fresh.filter(({ key }) => !placed.includes(key))]).map(({ key }) => key);
}
