/*
 * Searches through the real route on a server in the same process, under logins with different
 * rights. `find` starts a new server for each call, so a test that first writes or changes data
 * keeps a server of its own. Expected arrays are matched with their length, so an extra result
 * also fails a test.
 */
import { expect, test } from "vitest";
import type { SearchReply, SearchResult } from "../../contracts/search";
import { expensesOf } from "../expenses/records";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";

async function find(login: string, query: string): Promise<SearchResult[]> {
  const path = `/api/search?q=${encodeURIComponent(query)}`;
  return (await startInProcess().api(login).get<{ results: SearchResult[] }>(path)).body.results;
}

// The query has the surname first, other capitals and «е» for «ё». The task can be found as well,
// because tasks are matched by their assignee's name.
test("a person is found by words in any order, with the shift that they work today", async () => {
  expect(await find("manager", "елкина МАРЬЯ")).toMatchObject([
    { type: "employee", label: "Марья Ёлкина", city: "severogorsk", target: { kind: "employee" } },
    { type: "shift", label: "Марья Ёлкина", target: { kind: "work-day", date: TEST_DATE } },
    { type: "task", route: "tasks", target: { kind: "task", id: expect.any(Number) } },
  ]);
});

// The array also fixes the order of the cities, since no open city is sent.
test.each([
  ["manager", ["severogorsk"]],
  ["regional", ["severogorsk", "zarechye"]],
  ["owner", ["severogorsk", "zarechye", "aksai"]],
])("%s finds tasks only in %j", async (login, cities) => {
  const tasks = (await find(login, "фотобумаг")).filter(({ type }) => type === "task");
  expect(tasks.map(({ city }) => city)).toEqual(cities);
});

test("what was left out is told, and the open city comes before the others, but after one that the query names", async () => {
  const server = startInProcess();
  const search = async (query: string) => {
    const path = `/api/search?q=${encodeURIComponent(query)}&city=aksai`;
    const { results, more } = (await server.api("owner").get<SearchReply>(path)).body;
    const people = results.filter(({ type }) => type === "employee");
    // Those shown and those left out together, because the reply is cut to eight people.
    return [people[0]?.city, people.length + (more?.employee ?? 0)];
  };
  const { cities } = server.world;
  const everybody = cities.flatMap(({ employees }) => employees.filter(({ phone }) => phone.includes("900"))).length;
  const inPrimorsk = cities.find(({ code }) => code === "primorsk")?.employees.length;
  // «900» alone names no city, so the open one leads and people of all cities count. With
  // «приморск» that city goes before the open one, and the others are searched for both words and
  // find nobody.
  expect([await search("900"), await search("900 приморск")]).toEqual([
    ["aksai", everybody],
    ["primorsk", inPrimorsk],
  ]);
});

test("a change is found by what was done, and opens the history on the same words", async () => {
  const server = startInProcess();
  const expense = { city: "severogorsk", date: TEST_DATE, amount: 350, category: "Прочее", comment: "Такси" };
  await server.api("manager").post("/api/expenses", expense);
  const search = async (login: string) =>
    (await server.api(login).get<{ results: SearchResult[] }>("/api/search?q=добавили расход 350")).body.results;
  // The expense itself is not among the results: «добавили» and «расход» belong to the action, and
  // an expense is matched by category, comment and sum.
  expect(await search("owner")).toMatchObject([
    { type: "audit", label: "Добавили расход: Такси", city: "severogorsk" },
  ]);
  expect((await search("owner"))[0]?.route).toMatch(/^history\?q=/);
  expect(await search("manager2")).toEqual([]);
});

test("an expense is found by its words or sum, and names its record for the book", async () => {
  const server = startInProcess();
  const expense = { city: "severogorsk", date: TEST_DATE, amount: 4321, category: "Прочее", comment: "Такси ночью" };
  await server.api("manager").post("/api/expenses", { ...expense, kind: "ad" });
  // The sum is matched as plain digits, without the grouping or currency of the sublabel.
  for (const query of ["ночью такси", "4321"]) {
    const path = `/api/search?q=${encodeURIComponent(query)}`;
    const { results } = (await server.api("manager").get<{ results: SearchResult[] }>(path)).body;
    expect(results[0]).toMatchObject({
      type: "expense",
      label: "Прочее · Такси ночью",
      route: "finance-ad",
      target: { kind: "expense", id: expect.anything(), date: TEST_DATE },
    });
  }
});

test("an expense is found however old it is", async () => {
  const server = startInProcess();
  const [oldest] = expensesOf(cityByCode(server.world, "severogorsk"));
  // Changes the record in the running world, so the search must go to this same server.
  Object.assign(oldest ?? {}, { comment: "Билет в Приозёрск" });
  const { results } = (await server.api("manager").get<{ results: SearchResult[] }>("/api/search?q=приозёрск")).body;
  expect(results[0]?.target).toEqual({ kind: "expense", id: oldest?.id, date: "2026-01-03" });
});

test("a foreign city's phone number finds nobody", async () => {
  // The account decides which cities are searched: the same digits find one person for the admin
  // and none for the manager of another city.
  expect([(await find("admin", "5550203")).length, (await find("manager", "5550203")).length]).toEqual([1, 0]);
});

test("a phone number is found however it is written", async () => {
  const found = await Promise.all(
    ["9005560002", "+79005560002", "8 900 556-00-02"].map((query) => find("manager", query)),
  );
  // Three equal expectations, one for the first result of each way of writing the number.
  expect(found.map(([first]) => first)).toMatchObject([1, 2, 3].map(() => ({ type: "lead", city: "severogorsk" })));
});

// The query is long enough to be searched, so 403 comes from the right and not from the text.
test.each(["recruiter", "photographer"])("%s may not search", async (login) => {
  expect((await startInProcess().api(login).get("/api/search?q=an")).status).toBe(403);
});
