import { Hono } from "hono";
import type { SearchResult } from "../../contracts/search";
import { formatShortDate } from "../../lib/domain/dates";
import { CODE_TO_LEVEL, statusOptionLabel } from "../../lib/domain/levels";
import { readText } from "../ground/fields";
import type { Scope } from "../ground/http";
import { demand, isManagement, visibleCities } from "../ground/rights";
import type { City, World } from "../ground/world";
import { nameOf, runningDay } from "../workday/days";

const LEAST_QUERY_LENGTH = 2;
const MOST_PER_KIND = 8;

type Matcher = (...texts: string[]) => boolean;

function folded(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}

/** Every word of the query must be somewhere, so «ветрова анна» finds «Анна Ветрова». */
function matcherFor(query: string): Matcher {
  const words = folded(query).split(/\s+/);
  return (...texts) => words.every((word) => folded(texts.join(" ")).includes(word));
}

function findPeople(city: City, matches: Matcher): SearchResult[] {
  return city.employees
    .filter(({ fullName, phone, telegram }) => matches(fullName, phone, telegram && `@${telegram}`))
    .map(({ fullName, level, phone, status }) => ({
      type: "employee",
      label: fullName,
      sublabel: `${status === "fired" ? "Не работает" : statusOptionLabel(CODE_TO_LEVEL[level])} · ${phone}`,
      city: city.code,
      target: { kind: "employee" },
    }));
}

/** Of the running day only: who is looked for in the evening is usually at work. */
function findShifts(city: City, matches: Matcher, world: World): SearchResult[] {
  const { date, shifts } = runningDay(world, city);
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

function findTasks(city: City, matches: Matcher): SearchResult[] {
  return city.tasks
    .filter(({ title, assignee }) => matches(title, assignee))
    .map(({ title, assignee, dueDate }) => ({
      type: "task",
      label: title,
      sublabel: `Задача · ${assignee} · до ${formatShortDate(dueDate)}`,
      city: city.code,
      route: "tasks",
    }));
}

export const searchRoutes = new Hono<Scope>().get("/search", (call) => {
  const { world, account } = call.var;
  demand(isManagement(account));
  const query = readText(call.req.query("q"), "Запрос").trim();
  const cities = query.length < LEAST_QUERY_LENGTH ? [] : visibleCities(world, account);
  const matches = matcherFor(query);
  const results = [findPeople, findShifts, findTasks].flatMap((find) =>
    cities.flatMap((city) => find(city, matches, world)).slice(0, MOST_PER_KIND),
  );
  return call.json({ ok: true, results });
});
