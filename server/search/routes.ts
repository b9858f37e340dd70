import type { SearchResult } from "../../contracts/search";
import { actionLabel } from "../../lib/domain/audit/actions";
import { addMonthsIso } from "../../lib/domain/calendar";
import { formatShortDate } from "../../lib/domain/dates";
import { type Matcher, matcherFor } from "../../lib/domain/find-text";
import { CODE_TO_LEVEL, statusOptionLabel } from "../../lib/domain/levels";
import { formatAmount } from "../../lib/domain/money";
import { hasPhonePart } from "../../lib/domain/phone";
import { LEAD_STATUS_MAP } from "../../lib/domain/staff-tables";
import { listedExpenses } from "../expenses/records";
import { readText } from "../ground/fields";
import { isManagement, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import type { Account, City, World } from "../ground/world";
import { leadsOf } from "../hiring/records";
import { actorName, readableEvents } from "../history/events";
import { localDate, searchMatcher } from "../history/feed";
import { tasksIn } from "../tasks/records";
import { personOf } from "../tasks/views";
import { nameOf, runningDay } from "../workday/days";

const LEAST_QUERY_LENGTH = 2;
const MOST_PER_KIND = 8;

function findPeople(city: City, matches: Matcher, query: string): SearchResult[] {
  return city.employees
    .filter(
      ({ fullName, phone, telegram }) =>
        matches(fullName, phone, telegram && `@${telegram}`) || hasPhonePart(phone, query),
    )
    .map(({ fullName, level, phone, status }) => ({
      type: "employee",
      label: fullName,
      sublabel: `${status === "fired" ? "Не работает" : statusOptionLabel(CODE_TO_LEVEL[level])} · ${phone}`,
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
      target: { kind: "work-day", date },
    }));
}

function findLeads(city: City, matches: Matcher, query: string): SearchResult[] {
  return leadsOf(city)
    .filter(({ name, phone, telegram }) => matches(name, phone, telegram) || hasPhonePart(phone, query))
    .map(({ name, phone, status }) => ({
      type: "lead",
      label: name || phone,
      sublabel: [LEAD_STATUS_MAP[status]?.label, phone].filter(Boolean).join(" · "),
      city: city.code,
      target: { kind: "lead" },
    }));
}

/** The newest first, no older than the month before: older ones are looked for in the book. */
function findExpenses(city: City, matches: Matcher): SearchResult[] {
  const since = `${addMonthsIso(runningDay(city.world, city).date.slice(0, 7), -1)}-01`;
  return listedExpenses(city)
    .filter(({ date, category, comment, amount }) => date >= since && matches(category, comment, String(amount)))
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
    if (found.length === MOST_PER_KIND) break;
    if (!matches(event)) continue;
    const { action, detail, after, target, city } = event;
    const label = actionLabel(action, { ...detail, after });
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

export const routes = [
  read("GET /api/search", {
    who: isManagement,
    find: noCity,
    reply({ world, account, input }) {
      const query = readText(input.q, "Запрос").trim();
      const cities = query.length < LEAST_QUERY_LENGTH ? [] : visibleCities(world, account);
      const matches = matcherFor(query);
      const results = [findPeople, findShifts, findLeads, findTasks, findExpenses].flatMap((find) =>
        cities.flatMap((city) => find(city, matches, query)).slice(0, MOST_PER_KIND),
      );
      const events = query.length < LEAST_QUERY_LENGTH ? [] : findEvents(world, account, query);
      return { ok: true, results: [...results, ...events] };
    },
  }),
];
