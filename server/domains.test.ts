/*
 * Checks the whole table of routes at once, so a new domain is covered without a test of its own.
 * The first tests look at the declarations, in the running table and in the types. The others
 * start a server in the process and send requests to the listed routes: first with damaged or poor
 * bodies, then with awkward names in the stored data. Failures are gathered into a list and
 * compared with an empty one, so a single run names all the routes at fault.
 */
import { expect, expectTypeOf, test } from "vitest";
import { BROKEN_DOMAINS, ROUTES } from "./domains";
import { STORES } from "./ground/records";
import type { isSignedIn, noCity } from "./ground/rights";
import type { read, write } from "./ground/route";
import { recordHistory } from "./history/seed";
import { type InProcessServer, startInProcess, TEST_DATE } from "./in-process";

test("every domain loads, and no two declare one address", () => {
  // Parameter names are dropped, since "/a/:id" and "/a/:key" answer the same requests and have to
  // count as one address.
  const addresses = ROUTES.map(({ method, path }) => `${method} ${path.replace(/:\w+/g, ":")}`);
  // One known route must be there, or an empty table would pass the next check.
  expect(addresses).toContain("GET /api/work-day");
  // Keeps the addresses that have already stood earlier in the list, so a failure shows which one
  // is repeated.
  expect(addresses.filter((address, place) => addresses.indexOf(address) !== place)).toEqual([]);
  expect(BROKEN_DOMAINS).toEqual([]);
});

// The type check runs these lines, not the test runner.
test("a route without its rights or its city does not compile", () => {
  type Declaration = Parameters<typeof read>[1] | Parameters<typeof write>[1];
  // Has the handler of a read and that of a write, so that only the rights or the city can be what
  // is lacking.
  type Handlers = { reply(): { ok: true }; apply(): { ok: true } };
  type Who = { who: typeof isSignedIn };
  type Find = { find: typeof noCity };
  // The complete declaration has to fit first; otherwise the two refusals below could come from a
  // mistake in the handlers.
  expectTypeOf<Handlers & Who & Find>().toExtend<Declaration>();
  expectTypeOf<Handlers & Find>().not.toExtend<Declaration>();
  expectTypeOf<Handlers & Who>().not.toExtend<Declaration>();
});

const DAY = { city: "severogorsk", date: TEST_DATE };

test.each([
  ["a broken body", '{"city":', /40[03]/],
  ["a list for a body", "[]", /40[03]/],
  ["a bottomless body", `{"clientKey":"k","a":${"[".repeat(20_000)}${"]".repeat(20_000)}}`, /40[03]/],
  ["an empty body", "{}", /[24]\d\d/],
  ["nothing but a day", JSON.stringify(DAY), /[24]\d\d/],
])("no route crashes on %s", async (_name, body, fitting) => {
  // One server serves all the routes of a case, so what an earlier write did is still there for
  // the later ones.
  const fetch = startInProcess().connect("owner");
  const unfitting: string[] = [];
  for (const { method, path, access } of ROUTES) {
    const isRead = method === "GET";
    // The day goes into the address for all methods, and a read gets no body because fetch refuses
    // one with GET. Parameters such as ":id" are sent as they stand.
    const { status } = await fetch(`${path}?${new URLSearchParams(DAY)}`, { method, body: isRead ? null : body });
    // Reads, and writes that declare no `access`, must only not end in 500. The other writes must
    // match the pattern of the case: 400 or 403 for a damaged body, any 2xx or 4xx for a readable
    // one.
    const fits = isRead || !access ? status !== 500 : fitting.test(String(status));
    if (!fits) unfitting.push(`${method} ${path}: ${status}`);
  }
  expect(unfitting).toEqual([]);
});

/** Whatever looks for such a text in a table finds what every object inherits. */
const ODD_NAMES = ["constructor", "__proto__"];

function retype(value: unknown, name: string, seen: Set<unknown>): void {
  // Records may point at each other, so `seen` ends the walk in a circle. Binary views are
  // skipped, or their bytes would be walked one by one.
  if (typeof value !== "object" || value === null || seen.has(value) || ArrayBuffer.isView(value)) return;
  seen.add(value);
  const isTable = value instanceof Map || value instanceof Set;
  // The letter or space must come before the first digit: "Акт № 5" is renamed, while "2026-07-10
  // 12:00" and "201" stay, so ids and dates still match. Keys of maps are not touched.
  for (const [key, own] of isTable ? [] : Object.entries(value)) {
    // Codes and times have neither Russian letters nor spaces.
    if (typeof own === "string" && /^\D*[а-яё ]/i.test(own)) Object.assign(value, { [key]: name });
  }
  for (const own of isTable ? value.values() : Object.values(value)) retype(own, name, seen);
}

/** Gives everything that a person could have named this name, wherever it stands. */
async function nameEverything(server: InProcessServer, name: string): Promise<void> {
  const { world } = server;
  await recordHistory(server);
  // Stores are made before the renaming, so that their records exist to be renamed.
  for (const { make } of STORES.values()) make(world);
  const seen = new Set<unknown>();
  // A store with nothing for this owner gives undefined, which `retype` passes over.
  for (const { made } of STORES.values())
    for (const owner of [world, ...world.cities]) retype(made.get(owner)?.records, name, seen);
}

test.each(ODD_NAMES)("whatever people call their things, «%s» ends no list", async (name) => {
  const server = startInProcess();
  await nameEverything(server, name);
  // The query offers a day, a month and a range together, so that routes with different needs get
  // past reading their input. The name is also what is searched for.
  const query = new URLSearchParams({ ...DAY, month: "2026-07", from: "2026-07-01", to: TEST_DATE, q: name });
  const unfitting: string[] = [];
  // Two roles are tried, because an answer may be put together differently for each.
  for (const login of ["owner", "photographer"]) {
    const fetch = server.connect(login);
    for (const { method, path } of ROUTES) {
      if (method !== "GET") continue;
      const response = await fetch(`${path}?${query}`);
      if (response.status === 500) unfitting.push(`${login} ${path}`);
    }
  }
  expect(unfitting).toEqual([]);
});
