/*
 * Checks who may reach which route and city, by sending real requests to an in-process server. Two
 * sources supply them: `endpoints` picks from the declared `ROUTES` by their access rules, so new
 * routes are covered without being listed, and `PRIMORSK_REQUESTS` spells out ways to name one
 * city. `answeredOtherwise` sends such a list and returns the requests whose status was not the
 * expected one, so an empty array means success and a failure names the culprits. Each test starts
 * its own server, because its switches and writes change the world.
 */
import { expect, test } from "vitest";
import { ROUTES } from "../domains";
import { startInProcess, TEST_DATE } from "../in-process";
import { type Access, noCity, seesCity } from "./rights";

/** The declared routes behind the sign-in that pass a test, as requests. */
function endpoints(fits: (access: Access & { find: unknown }, method: string) => boolean) {
  // Routes without `access` need no sign-in and drop out. Placeholders such as `:id` stay in the
  // path as literal text, so an expected 401 or 403 has to be decided before a record is looked
  // up.
  return ROUTES.filter(({ access, method }) => access && fits(access, method)).map(
    ({ method, path }) => [method, path] as const,
  );
}

const day = { city: "primorsk", date: TEST_DATE };
const dayQuery = `city=primorsk&date=${TEST_DATE}`;
const period = `city=primorsk&from=${TEST_DATE}&to=${TEST_DATE}`;
/**
 * Names a Primorsk day without the city's code. Some requests below pair it with "severogorsk", so
 * the right has to follow from the record and not from the city that was sent.
 */
const dayId = `d2-${TEST_DATE}`;

/** Every way of naming a city's money: by its code, or only by the id of something in it. */
const PRIMORSK_REQUESTS: [method: string, path: string, body?: object][] = [
  ["GET", `/api/work-day?${dayQuery}`],
  ["GET", `/api/checks?${dayQuery}`],
  ["GET", `/api/presence/changes?${dayQuery}`],
  ["GET", `/api/shipment-receipt?${dayQuery}`],
  ["GET", `/api/work-day/range?${period}`],
  ["GET", `/api/reports/summary?${period}`],
  ["GET", `/api/work-day/report?day_id=${dayId}`],
  ["GET", "/api/employees?city=primorsk"],
  ["GET", "/api/salary-rates?city=primorsk"],
  ["GET", "/api/shipment-marks?city=primorsk&month=2026-07"],
  ["GET", "/api/regional-salary-marks?city=primorsk&month=2026-07"],
  ["GET", "/api/check-delivery-inbox?city=severogorsk&id=1"],
  ["GET", "/api/check-delivery-inbox/today-preview?city=severogorsk&id=1"],
  ["GET", "/api/check-guard/events?city=primorsk"],
  ["PATCH", "/api/cities/2", { admin_pct: 0.9 }],
  ["POST", "/api/work-day/shift", day],
  ["POST", "/api/work-day/shift", { city: "severogorsk", business_day_id: dayId }],
  ["POST", `/api/work-day/shift/${dayId}-1/cancel`, {}],
  ["POST", `/api/work-day/shift/${dayId}-1/cancel-test`, {}],
  ["POST", "/api/work-day/plan", { day_id: dayId }],
  ["POST", "/api/work-day/report", { business_day_id: dayId }],
  ["POST", "/api/work-day/commit", day],
  ["POST", "/api/work-day/reopen", day],
  ["POST", "/api/checks/manual", day],
  ["POST", "/api/addon-issues", day],
  ["PATCH", `/api/addon-sales/${dayId}-2`, { city: "severogorsk" }],
  ["DELETE", `/api/addon-sales/${dayId}-2`, { city: "severogorsk" }],
  ["POST", "/api/shipment-marks", day],
  ["POST", "/api/shipment-receipt", day],
  ["POST", "/api/regional-salary-receipt", day],
  ["POST", "/api/check-delivery-inbox/retry", { id: 2 }],
  ["POST", "/api/check-delivery-inbox/record-today", { id: 1 }],
  ["POST", "/api/check-delivery-inbox/resolve", { id: 1 }],
  ["POST", "/api/check-guard/action", { eventKey: "primorsk:guard:1" }],
];

async function answeredOtherwise(
  status: number,
  send: (method: string, path: string, body?: object) => Promise<{ status: number }>,
  requests: readonly (readonly [string, string, object?])[],
): Promise<string[]> {
  const exceptions: string[] = [];
  // One request at a time, in list order, since they share one server and a write may change what
  // the next one meets.
  for (const [method, path, body] of requests) {
    if ((await send(method, path, body)).status !== status) exceptions.push(`${method} ${path}`);
  }
  return exceptions;
}

test("no endpoint answers a revoked session", async () => {
  const server = startInProcess();
  const owner = server.api("owner");
  // Revoked only after `owner` was connected, so the requests carry a session that used to be
  // valid.
  server.switches.revokeSessions("owner");
  expect(
    await answeredOtherwise(
      401,
      owner.send,
      endpoints(() => true),
    ),
  ).toEqual([]);
});

/** The own sign-in, what one hears of on one's own devices, and a problem that one reports. */
const PERSONAL_WRITES =
  /^\/(auth\/|api\/((me|my)\/(password|login)$|my\/(bug-report|accounts\/(switch|forget))$|(my\/)?security\/|notifications\/([^/]+\/read|read-all|prefs|extras)$|push\/|widget\/token$))/;

test("an observer reads a city's money and writes nothing but what is their own", async () => {
  const { send } = startInProcess().api("observer");
  const reads = PRIMORSK_REQUESTS.filter(([method]) => method === "GET");
  const writes = endpoints(({ personal }, method) => method !== "GET" && !personal);
  expect(await answeredOtherwise(200, send, reads)).toEqual([]);
  expect(await answeredOtherwise(403, send, writes)).toEqual([]);
  // Personal writes are exempt from the 403 above, so they are pinned by name instead: a new
  // personal route fails the test until it is added to the pattern or to this list.
  const others = endpoints(({ personal }) => personal === true).filter(([, path]) => !PERSONAL_WRITES.test(path));
  expect(others.map(([, path]) => path).sort()).toEqual([
    "/api/academy/quiz/answer",
    "/api/documents/zip",
    expect.stringContaining("/api/ratings/simulate/"),
  ]);
});

test.each(["admin", "manager", "regional", "recruiter", "observer", "photographer"])(
  "%s is refused by every route that is declared for others",
  async (login) => {
    const server = startInProcess();
    const foreign = endpoints(({ who }) => !who(server.account(login)));
    // Without this, a login that may use every route would pass on an empty list, having proved
    // nothing.
    expect(foreign).not.toEqual([]);
    expect(await answeredOtherwise(403, server.api(login).send, foreign)).toEqual([]);
  },
);

test("no route about a city accepts a foreign one", async () => {
  const { send } = startInProcess().api("admin");
  const accepted: string[] = [];
  // `find` is compared by identity: a route declared with `noCity` itself concerns no city and is
  // left out.
  for (const [method, path] of endpoints(({ find }) => find !== noCity)) {
    // Day, period and month go to every route, so that a missing parameter is less likely to be
    // the reason for a refusal than the city.
    const query = `city=aksai&date=${TEST_DATE}&from=${TEST_DATE}&to=${TEST_DATE}&month=2026-07`;
    // Any status from 400 up counts as refused, because these requests have no body and may fail
    // on that first.
    if ((await send(method, `${path}?${query}`)).status < 400) accepted.push(`${method} ${path}`);
  }
  expect(accepted).toEqual([]);
});

/** Where cities meet: the arena, also beside the day, the chat of all staff, and where goods may be moved. */
const SHARED_BY_ALL = /duels|team-chat|move-destinations|^\/api\/work-day$/;

test.each(["admin", "regional"])(
  "nothing that %s reads names a foreign city or somebody who only works there",
  async (login) => {
    const server = startInProcess();
    const { world } = server;
    const me = server.account(login);
    const [own] = world.cities;
    const foreign = world.cities.filter((city) => !seesCity(me, city));
    // Accounts that may view everything are no strangers, nor is anybody who shares at least one
    // city with the reader.
    const strangers = world.accounts.filter(
      ({ cities, rights }) => !rights.can_view_all && !cities.some((code) => me.cities.includes(code)),
    );
    // The names are changed in the world itself before any request, so a reply that mentions one
    // gives itself away by the word "Чужой".
    for (const city of foreign) city.title = `Чужой ${city.code}`;
    for (const account of strangers) account.fullName = `Чужой ${account.login}`;
    // A code counts only in double quotes, as a whole JSON string: "aksai" on its own is a hit,
    // but the same letters inside a longer text are not.
    const isForeign = new RegExp(`Чужой|"(${foreign.map(({ code }) => code).join("|")})"`);

    const telling: string[] = [];
    for (const { method, path } of ROUTES.filter(
      (route) => route.method === "GET" && !SHARED_BY_ALL.test(route.path),
    )) {
      // The first placeholder gets the id of the reader's own city, and the query its code, so a
      // foreign name in the answer was not asked for.
      const request = `${path.replace(/:\w+/, String(own?.id))}?${dayQuery.replace("primorsk", String(own?.code))}&month=2026-07`;
      const reply = await server.connect(login)(request, { method });
      // Refusals are passed over, since only a successful reply can show data.
      if (reply.ok && isForeign.test(await reply.text())) telling.push(path);
    }
    // The first half guards against a reader who sees all cities, for whom no foreign code would
    // exist to be found.
    expect([foreign.length > 0, telling]).toEqual([true, []]);
  },
);

test.each(["manager", "recruiter", "photographer"])("%s gets nowhere near the money of Primorsk", async (login) => {
  const server = startInProcess();
  // Even with the city granted, the photographer must get 403: belonging to a city does not open
  // its money.
  if (login === "photographer") server.switches.grantCity(login, "primorsk");
  expect(await answeredOtherwise(403, server.api(login).send, PRIMORSK_REQUESTS)).toEqual([]);
});

test("a city that is taken away closes at once, also for the repeat of an accepted write", async () => {
  const server = startInProcess();
  const admin = server.api("admin");
  // Sent once while the city is still held and again, unchanged, after it is taken. The kept reply
  // for this `client_key` must not be handed out then, so the right has to be tested before the
  // repeat is answered.
  const check = { city: "primorsk", amount: 500, client_key: "one" };
  expect((await admin.post("/api/photographer/check", check)).status).toBe(200);

  server.switches.takeCity("admin", "primorsk");
  const requests: typeof PRIMORSK_REQUESTS = [
    ...PRIMORSK_REQUESTS,
    ["POST", "/api/photographer/check", check],
    ["GET", "/api/live-cursor?city=primorsk"],
  ];
  expect(await answeredOtherwise(403, admin.send, requests)).toEqual([]);
  // `toMatchObject` still compares the length of arrays, so this also proves that no second city
  // is left.
  expect((await admin.get("/api/cities")).body).toMatchObject({ cities: [{ code: "severogorsk" }] });
});

test("presence leaves out the caller, foreign cities and those who fell silent", async () => {
  const server = startInProcess();
  const ping = async (login: string, city: string) => {
    const { body } = await server.api(login).post<{ active: { name: string }[] }>("/api/presence/ping", { city });
    return body.active.map(({ name }) => name);
  };
  await ping("owner", "aksai");
  await ping("regional", "severogorsk");
  // The owner is active in another city and the manager is the caller, which leaves only the
  // regional's name.
  expect(await ping("manager", "severogorsk")).toEqual(["Роман Юрьев"]);
  // The clock jumps 26 seconds past the regional's ping, long enough to count as silent, while the
  // manager's new ping is again left out as the caller's own.
  server.switches.setClock(server.world.now() + 26_000);
  expect(await ping("manager", "severogorsk")).toEqual([]);
});
