import { expect, expectTypeOf, test } from "vitest";
import { BROKEN_DOMAINS, ROUTES } from "./domains";
import type { isSignedIn, noCity } from "./ground/rights";
import type { read, write } from "./ground/route";
import { startInProcess, TEST_DATE } from "./in-process";

test("every domain loads, and no two declare one address", () => {
  const addresses = ROUTES.map(({ method, path }) => `${method} ${path.replace(/:\w+/g, ":")}`);
  expect(addresses).toContain("GET /api/work-day");
  expect(addresses.filter((address, place) => addresses.indexOf(address) !== place)).toEqual([]);
  expect(BROKEN_DOMAINS).toEqual([]);
});

// The type check runs these lines, not the test runner.
test("a route without its rights or its city does not compile", () => {
  type Declaration = Parameters<typeof read>[1] | Parameters<typeof write>[1];
  type Handlers = { reply(): { ok: true }; apply(): { ok: true } };
  type Who = { who: typeof isSignedIn };
  type Find = { find: typeof noCity };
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
  const fetch = startInProcess().connect("owner");
  const unfitting: string[] = [];
  for (const { method, path, access } of ROUTES) {
    const isRead = method === "GET";
    const { status } = await fetch(`${path}?${new URLSearchParams(DAY)}`, { method, body: isRead ? null : body });
    const fits = isRead || !access ? status !== 500 : fitting.test(String(status));
    if (!fits) unfitting.push(`${method} ${path}: ${status}`);
  }
  expect(unfitting).toEqual([]);
});
