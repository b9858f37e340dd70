/*
 * Checks cities lent until a date: giving, listing, replacing, expiring and revoking them, and who
 * may do so. The tests start their own servers and lend through `give` or, in one case, through
 * the city's team. The effect is read from the borrower's profile or from the list as a given
 * caller sees it. Expiry is reached by moving the server's clock, not by waiting.
 */
import { expect, test } from "vitest";
import type { AccessDelegationsReply } from "../../contracts/account-access";
import type { CityRecord } from "../../contracts/city";
import { DAY_MS } from "../../lib/durations";
import { type InProcessServer, startInProcess, TEST_NOW } from "../in-process";

const PATH = "/api/access-delegations";
/**
 * The day itself still belongs to the loan, so it ends only once the business day of the 18th is
 * over.
 */
const LAST_DAY = "2026-07-18";

const listFor = async (server: InProcessServer, login: string) =>
  (await server.api(login).get<AccessDelegationsReply>(PATH)).body;

/**
 * This form fits only accounts without another reference. The owner sees everybody, so the
 * photographer's 404 in the table below means that the reference did not match.
 */
const refOf = (server: InProcessServer, login: string) => `a:${server.account(login).accountId}`;

function give(server: InProcessServer, actor: string, target: string, fields: object = {}) {
  const body = { targetRef: refOf(server, target), city: "primorsk", expiresOn: LAST_DAY, ...fields };
  return server.api(actor).post(PATH, body);
}

/**
 * The profile may come without `temporary_cities`, which is read here as none.
 */
async function profileOf(server: InProcessServer, login: string) {
  const { cities, temporary_cities: temporary = [] } = (await server.api(login).get("/api/me")).body.user as {
    cities: string[];
    temporary_cities?: string[];
  };
  return { cities, temporary };
}

test("a city given until a date is listed, and goes when its last business day has ended", async () => {
  const server = startInProcess();
  expect((await give(server, "owner", "manager")).status).toBe(200);
  // A lent city stands in both lists: it works like the person's own, and the second list marks
  // that it will go.
  expect(await profileOf(server, "manager")).toEqual({ cities: ["severogorsk", "primorsk"], temporary: ["primorsk"] });
  const given = { fullName: "Ольга Громова", city: "primorsk", expiresOn: LAST_DAY, givenBy: "Виктор Лерант" };
  expect((await listFor(server, "owner")).items).toContainEqual(expect.objectContaining(given));
  const { cities } = (await server.api("manager").get<{ cities: CityRecord[] }>("/api/cities")).body;
  // Only the lent city carries an end; the permanent one has no such field.
  expect(cities.map(({ lent_until }) => lent_until)).toEqual([undefined, LAST_DAY]);

  // By the calendar it is already the 19th, but the end is compared with the city's operational
  // date, so the night after the last day still counts.
  server.switches.setClock("2026-07-19T07:58:00+03:00");
  expect((await profileOf(server, "manager")).cities).toHaveLength(2);
  // Three days on, the business day of the 18th is over for certain, and both the profile and the
  // list must forget the loan.
  server.switches.setClock(TEST_NOW + 3 * DAY_MS);
  expect(await profileOf(server, "manager")).toEqual({ cities: ["severogorsk"], temporary: [] });
  expect((await listFor(server, "owner")).items).not.toContainEqual(expect.objectContaining(given));
});

test("a later date takes the place of the first, and revoking ends it at once", async () => {
  const server = startInProcess();
  await give(server, "admin", "manager");
  // Same person, city and source, so the second grant replaces the first and a single row remains.
  // The date moves while the manager's cities stay as they were.
  await give(server, "admin", "manager", { expiresOn: "2026-07-20" });
  // The list may hold other people's loans from the starting data, hence the filter.
  const own = (await listFor(server, "admin")).items.filter(({ login }) => login === "manager");
  expect(own.map(({ expiresOn, canRevoke }) => [expiresOn, canRevoke])).toEqual([["2026-07-20", true]]);
  await server.api("admin").post(`${PATH}/${own[0]?.id}/revoke`);
  expect((await profileOf(server, "manager")).cities).toEqual(["severogorsk"]);
});

test("a city that its team gives until a date is listed too", async () => {
  const server = startInProcess();
  const { id } = server.account("manager");
  // The team names its member by the account's id as text. Such a grant records no giver, so
  // `givenBy` is empty.
  const items = [{ tgId: String(id), adminRole: "member", expiresOn: LAST_DAY }];
  const saved = await server.api("owner").post("/api/cities/5/team", { items });
  expect(saved.status).toBe(200);
  expect((await listFor(server, "owner")).items).toContainEqual(
    expect.objectContaining({ login: "manager", city: "aksai", givenBy: "" }),
  );
});

// A caller who may not act, or a target out of their reach, gives 403; a loan that makes no sense
// gives 422. The administrator, for one, already has Primorsk for good. The 15th has ended by the
// test's clock. An empty date must fail as 400, because an empty end in a grant means that it has
// none.
test.each<[actor: string, target: string, fields: object, status: number]>([
  ["manager", "recruiter", {}, 403],
  ["regional", "manager", {}, 403],
  ["admin", "manager", { city: "aksai" }, 403],
  ["admin", "regional", {}, 403],
  ["owner", "photographer", {}, 404],
  ["owner", "director", {}, 422],
  ["owner", "admin", {}, 422],
  ["owner", "manager", { expiresOn: "2026-07-15" }, 422],
  ["owner", "manager", { expiresOn: "" }, 400],
])("%s may not lend to %s with %j", async (actor, target, fields, status) => {
  const server = startInProcess();
  const before = await listFor(server, "owner");
  expect((await give(server, actor, target, fields)).status).toBe(status);
  // A refused loan must leave no row behind and must not replace one that was there.
  expect(await listFor(server, "owner")).toEqual(before);
});

test("nobody passes on a city that they have only for a while", async () => {
  const server = startInProcess();
  await give(server, "owner", "admin", { city: "aksai" });
  // Aksai is missing although the administrator now has it: the form offers only what they have
  // without an end.
  expect((await listFor(server, "admin")).cities.map(({ code }) => code)).toEqual(["severogorsk", "primorsk"]);
  expect((await give(server, "admin", "manager", { city: "aksai" })).status).toBe(422);
  // The same rule must hold for the ordinary save, or a loan could be turned into a permanent city
  // for somebody else. The loan raised the administrator's revision and the manager's is still 0,
  // so the administrator's alone is the right sum, and the refusal is not a mere conflict.
  const forGood = {
    action: "save",
    targetRef: refOf(server, "manager"),
    cities: ["severogorsk", "aksai"],
    expectedActorId: server.account("admin").id,
    expectedRevision: server.account("admin").accessRevision,
  };
  expect((await server.api("admin").post("/api/admin/account-access", forGood)).status).toBe(422);
});

test("a regional manager reads the list of their cities and offers nothing", async () => {
  const server = startInProcess();
  const { items, cities, people } = await listFor(server, "regional");
  // The test lends nothing itself; this loan is in the starting data. Reading is open to the
  // regional manager, revoking is not.
  expect(items.map(({ login, canRevoke }) => [login, canRevoke])).toEqual([["manager2", false]]);
  expect([cities, people]).toEqual([[], []]);
});
