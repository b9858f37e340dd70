/*
 * Answers a search over people, the running day's shifts, leads, tasks, expenses and the history,
 * within what the account may see. `placesOf` first parts the words that name a city from the
 * words to look for and puts the cities in order. The finders of the first five kinds run over
 * these places and return results of one common shape, cut to a fixed number per kind. Events come
 * last and are sought by the whole query.
 */
import type { SearchReply, SearchResult } from "../../contracts/search";
import { actionLabel } from "../../lib/domain/audit/actions";
import { formatShortDate } from "../../lib/domain/dates";
import { folded, type Matcher, matcherFor } from "../../lib/domain/find-text";
import { CODE_TO_LEVEL, statusOptionLabel } from "../../lib/domain/levels";
import { formatAmount } from "../../lib/domain/money";
import { formatPhone, hasPhonePart } from "../../lib/domain/phone";
import { LEAD_STATUS_MAP } from "../../lib/domain/staff-tables";
import { listedExpenses } from "../expenses/records";
import { readText } from "../ground/fields";
import { isManagement, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import type { Account, City, World } from "../ground/world";
import { leadsOf } from "../hiring/records";
import { actorName, readableEvents } from "../history/events";
import { localDate, searchMatcher } from "../history/feed";
import { personOf } from "../tasks/holders";
import { tasksIn } from "../tasks/records";
import { nameOf, runningDay } from "../workday/days";

const LEAST_QUERY_LENGTH = 2;
const MOST_PER_KIND = 8;
/**
 * A shorter word must equal a whole part of the title, so that two chance letters do not narrow
 * the search to a city.
 */
const LEAST_CITY_PART = 3;

function findPeople(city: City, matches: Matcher, query: string): SearchResult[] {
  return city.employees
    .filter(
      ({ fullName, phone, telegram }) =>
        matches(fullName, phone, telegram && `@${telegram}`) || hasPhonePart(phone, query),
    )
    .map(({ fullName, level, phone, status }) => ({
      type: "employee",
      label: fullName,
      sublabel: `${status === "fired" ? "Не работает" : statusOptionLabel(CODE_TO_LEVEL[level])} · ${formatPhone(phone)}`,
      city: city.code,
      target: { kind: "employee" },
    }));
}

/** Of the running day only: who is looked for in the evening is usually at work. */
function findShifts(city: City, matches: Matcher): SearchResult[] {
  const { date, shifts } = runningDay(city.world, city);
  return shifts
    .filter((shift) => !shift.cancelled && matches(nameOf(shift)))
    .map((shift) => ({
      type: "shift",
      label: nameOf(shift),
      sublabel: `Выход · ${formatShortDate(date)}`,
      city: city.code,
      target: { kind: "work-day", date, id: shift.id },
    }));
}

function findLeads(city: City, matches: Matcher, query: string): SearchResult[] {
  return leadsOf(city)
    .filter(({ name, phone, telegram }) => matches(name, phone, telegram) || hasPhonePart(phone, query))
    .map(({ name, phone, status }) => ({
      type: "lead",
      label: name || formatPhone(phone),
      sublabel: [LEAD_STATUS_MAP[status]?.label, formatPhone(phone)].filter(Boolean).join(" · "),
      city: city.code,
      target: { kind: "lead" },
    }));
}

/** The newest first. */
function findExpenses(city: City, matches: Matcher): SearchResult[] {
  // `filter` makes a new array, so `reverse` does not disturb the list that was read.
  return listedExpenses(city)
    .filter(({ category, comment, amount }) => matches(category, comment, String(amount)))
    .reverse()
    .map(({ id, kind, date, category, comment, amount }) => ({
      type: "expense",
      label: [category, comment].filter(Boolean).join(" · "),
      sublabel: `${formatAmount(amount, city.currencyCode, city.locale)} · ${formatShortDate(date)}`,
      city: city.code,
      route: kind === "ad" ? "finance-ad" : "finance",
      target: { kind: "expense", id, date },
    }));
}

function findTasks(city: City, matches: Matcher): SearchResult[] {
  // The name is added to a copy, so the task's record stays as it was. A task whose assignee is
  // not found can still match by title or description.
  return tasksIn(city)
    .map((task) => ({ ...task, assignee: personOf(city.world, task.employeeId)?.name }))
    .filter(({ title, descr, assignee = "" }) => matches(title, descr, assignee))
    .map(({ id, title, assignee, due_date }) => ({
      type: "task",
      label: title,
      sublabel: ["Задача", assignee, due_date && `до ${formatShortDate(due_date)}`].filter(Boolean).join(" · "),
      city: city.code,
      route: "tasks",
      target: { kind: "task", id },
    }));
}

/** The newest first. The history opens on the same words. */
function findEvents(world: World, account: Account, query: string): SearchResult[] {
  const matches = searchMatcher(world, query);
  const found: SearchResult[] = [];
  for (const event of readableEvents(world, account).reverse()) {
    // Stops at eight, so further events are neither counted nor told in `more`.
    if (found.length === MOST_PER_KIND) break;
    if (!matches(event)) continue;
    const { action, detail, before, after, target, city } = event;
    const label = actionLabel(action, { ...detail, before, after });
    found.push({
      type: "audit",
      label: [label[0]?.toUpperCase() + label.slice(1), target.employeeName || target.recordLabel]
        .filter(Boolean)
        .join(": "),
      sublabel: [actorName(event).replace(/^@/, ""), formatShortDate(localDate(world, event))].join(" · "),
      city,
      route: `history?q=${encodeURIComponent(query)}`,
    });
  }
  return found;
}

interface Place {
  city: City;
  /** Without the words that name the city. */
  query: string;
  /** How many these are. */
  named: number;
}

/**
 * For «анна приморск» the city Приморск gives the query «анна» and `named` 1, another city the
 * full query and 0. When all words name the city nothing is left to look for, so `named` is 0 as
 * well.
 */
function placeOf(city: City, query: string): Place {
  const parts = folded(city.title).split(/[\s-]+/);
  const names = (word: string) =>
    parts.some((part) => part === word || (word.length >= LEAST_CITY_PART && part.startsWith(word)));
  const words = query.split(/\s+/);
  const others = words.filter((word) => !names(folded(word)));
  return { city, query: others.join(" "), named: others.length ? words.length - others.length : 0 };
}

/**
 * «анна приморск» means the Annas of Приморск. A city's name alone is looked for like any other
 * word. What the query names comes first, then the open city.
 */
function placesOf(cities: readonly City[], query: string, open: unknown): Place[] {
  const places = cities.map((city) => placeOf(city, query));
  // At least 1, so that a city with `named` 0 never equals it. Otherwise a query of a city's name
  // alone would keep its emptied query instead of getting the whole one back below.
  const most = Math.max(1, ...places.map(({ named }) => named));
  const isOpen = ({ city }: Place) => Number(city.code === open);
  // Cities that tie for the most named words all keep their shortened query; the others are
  // searched for all the words. The order matters beyond looks, since the cut per kind keeps the
  // results of the first places.
  return places
    .map((place) => (place.named === most ? place : { city: place.city, query, named: 0 }))
    .sort((a, b) => b.named - a.named || isOpen(b) - isOpen(a));
}

export const routes = [
  read("GET /api/search", {
    who: isManagement,
    find: noCity,
    reply({ world, account, input }): SearchReply {
      const query = readText(input.q, "Запрос").trim();
      // Too short a query is no error: it gets an empty list. Spaces around it do not count.
      if (query.length < LEAST_QUERY_LENGTH) return { ok: true, results: [] };
      const places = placesOf(visibleCities(world, account), query, input.city);
      // All places are searched before the cut, so the number left out is complete.
      const kinds = [findPeople, findShifts, findLeads, findTasks, findExpenses].map((find) =>
        places.flatMap((place) => find(place.city, matcherFor(place.query), place.query)),
      );
      // The ninth result exists only when something is left out, and it names the kind: 11 people
      // give `employee: 3`.
      const left = kinds.flatMap((found) =>
        found[MOST_PER_KIND]?.type ? [[found[MOST_PER_KIND].type, found.length - MOST_PER_KIND]] : [],
      );
      const results = kinds.flatMap((found) => found.slice(0, MOST_PER_KIND));
      return {
        ok: true,
        results: [...results, ...findEvents(world, account, query)],
        more: Object.fromEntries(left),
      };
    },
  }),
];
