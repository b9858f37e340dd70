/*
 * Runs made-up memo routes on an in-process server to check what surrounds a handler: rights,
 * one-time writes, audit events and the read boundary. `start` gives each test its own server and
 * the path of one seeded memo, and tests then reach into the same world to move the clock or
 * withdraw a city. Due work and notices are tested on that server too, while file headers and
 * paging are tested by direct calls.
 */
import { expect, test, vi } from "vitest";
import { startInProcess } from "../in-process";
import { auditLog, auditTrail } from "./audit";
import type { DueWork } from "./due-work";
import { fileResponse, readUpload } from "./files";
import { noticesFor, notify } from "./notifications";
import { pageOf } from "./paging";
import { readBoundary } from "./read-boundary";
import { cityRecords, newId, recordById } from "./records";
import { isManagement, isSignedIn, namedCity, noCity } from "./rights";
import { read, write } from "./route";
import type { City } from "./world";

interface Memo {
  id: string;
  text: string;
}

/**
 * Each city starts with one memo whose text is the city's own code, so a test knows the old text
 * without reading it. Later calls must hand out the same list, since the DELETE route changes it
 * in place.
 */
const memosOf = cityRecords("ground.memos", (city): Memo[] => [{ id: newId(city.world), text: city.code }]);

const memoTrail = auditTrail<{ city: City; record: Memo }>({
  entity: "post",
  right: isManagement,
  describe: ({ city, record: { id, text } }) => ({ id, city, fields: { text }, target: { route: "memos" } }),
});

/**
 * The path is taken before any request, so `remove` can go on naming a memo that is already gone.
 * Its fixed `clientKey` makes every call a repeat of one and the same write.
 */
function start({ slowPart = async () => {}, dueWork = [] as DueWork[] } = {}) {
  const routes = [
    read("GET /api/memos", {
      who: isManagement,
      find: namedCity,
      reply: (call, { city }) => ({ ok: true, ...pageOf(memosOf(city), call.input), readBoundary: readBoundary(call) }),
    }),
    write("PATCH /api/memos/:id", {
      who: isManagement,
      find: (call) => recordById(call, memosOf, "No memo"),
      apply(call, found) {
        // The change happens inside the callback so that the trail can compare the memo before and
        // after it. Assigning outside would leave no difference to record.
        memoTrail.changed(call, found, { action: "post.update" }, () => Object.assign(found.record, call.body));
        return { ok: true };
      },
    }),
    write("DELETE /api/memos/:id", {
      who: isManagement,
      find: (call) => recordById(call, memosOf, "No memo"),
      prepare: slowPart,
      apply(call, found) {
        const { city, record } = found;
        memosOf(city).splice(memosOf(city).indexOf(record), 1);
        memoTrail.removed(call, found, { action: "post.delete" });
        return { ok: true, id: record.id };
      },
    }),
    write("POST /api/memos/file", {
      who: isSignedIn,
      find: noCity,
      // The limit is exactly the length of "%PDF-1.7", 8 bytes, which passes; the 9 bytes of
      // "123456789" get 413.
      prepare: ({ input }) => readUpload("memo", input.data, { maxBytes: 8 }),
      apply: (_call, _found, { type, sha256 }) => ({ ok: true, type, sha256 }),
    }),
  ];
  const server = startInProcess({ extra: { routes, dueWork } });
  const [city] = server.world.cities;
  if (!city) throw new Error("the world has no city");
  const api = server.api("manager");
  const path = `/api/memos/${memosOf(city)[0]?.id}`;
  return { ...server, city, api, path, remove: () => api.send("DELETE", path, { clientKey: "k" }) };
}

// The 20 ms pause holds both twins in `prepare` together, so neither is refused early because the
// other has finished. The third call comes when the memo no longer exists, and must still get 200
// from the remembered reply.
test("twins that are both past their slow part apply once, and a repeat is answered although its record is gone", async () => {
  const { world, remove } = start({ slowPart: () => new Promise((resolve) => setTimeout(resolve, 20)) });
  const replies = [...(await Promise.all([remove(), remove()])), await remove()];
  expect(replies.map(({ status, body }) => [status, body.dedup])).toEqual([
    [200, undefined],
    [200, true],
    [200, true],
  ]);
  expect(auditLog(world)).toHaveLength(1);
});

test.each([
  ["city", 403],
  ["session", 401],
])("a %s that is withdrawn during the slow part stops the write", async (lost, status) => {
  // The loss happens inside `prepare`, when the first checks have already passed. Only a second
  // check before `apply` can stop the write, and the memo that is still counted proves that it
  // did.
  const { switches, city, remove } = start({
    slowPart: async (): Promise<void> =>
      lost === "city" ? switches.takeCity("manager", city.code) : switches.revokeSessions("manager"),
  });
  expect([(await remove()).status, memosOf(city).length]).toEqual([status, 1]);
});

test("only a real change leaves an event and moves the cursor and the read boundary", async () => {
  const { api, path, world, city } = start();
  const boundary = async () => (await api.get(`/api/memos?city=${city.code}`)).body.readBoundary;
  const before = world.cursor;
  // The memo already holds this text, so the PATCH succeeds and the commit stays at `before`. The
  // next one, with "new", makes it `before + 1`.
  await api.send("PATCH", path, { text: city.code });
  expect([auditLog(world), await boundary()]).toMatchObject([[], { commit: before }]);

  await api.send("PATCH", path, { text: "new" });
  expect(auditLog(world)).toMatchObject([{ before: { text: city.code }, after: { text: "new" } }]);
  expect(await boundary()).toMatchObject({
    commit: before + 1,
    scope: expect.stringMatching(/^[0-9a-f]{64}$/),
    clockFrame: "UTCminute:2026-07-16T15:42",
  });
});

// An hour holds 60 periods of 60,000 ms, yet the digest runs once, not 60 times. It is given the
// time the world started, as it has not run before. The second request finds nothing due, and the
// single logged error shows that the failed job is not retried at once either.
test("due work that was missed runs once before the next request, also after a job that failed", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const run = vi.fn();
  const failing = { name: "failing", everyMs: 60_000, run: () => JSON.parse("{") };
  const { api, switches, world } = start({ dueWork: [failing, { name: "digest", everyMs: 60_000, run }] });
  await api.get("/api/me");
  expect(run).not.toHaveBeenCalled();

  switches.setClock(world.now() + 3_600_000);
  expect([(await api.get("/api/me")).status, (await api.get("/api/me")).status]).toEqual([200, 200]);
  expect(run).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ source: "system" }), world.startedAt);
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
});

// The owner is missing as the author, and the admin because the city is taken after the notice was
// stored: the audience is judged on reading. A login listed twice would mean that the second
// `notify` had stored another notice.
test("a notice is stored once per key and reaches its audience while they have the city, but not its author", () => {
  const { world, city, account, switches } = start();
  const notice = { kind: "info", values: {}, city, route: "today", audience: isManagement, key: "once" };
  for (const _repeat of [1, 2]) notify({ world, account: account("owner"), source: "crm" }, notice);
  switches.takeCity("admin", city.code);
  const told = world.accounts.flatMap((one) => noticesFor(world, one).map(() => one.login));
  expect(told).toEqual(["manager", "regional", "observer", "director"]);
});

// The first case claims to be a PNG but holds PDF bytes, and the bytes win over the label.
test.each([
  [`data:image/png;base64,${btoa("%PDF-1.7")}`, { status: 200, body: { type: "application/pdf" } }],
  [
    btoa("abc"),
    { status: 200, body: { type: "application/octet-stream", sha256: expect.stringMatching(/^ba7816bf/) } },
  ],
  [btoa("123456789"), { status: 413 }],
  ["не base 64", { status: 422 }],
])("an upload is judged by its bytes: %s", async (data, reply) => {
  expect(await start().api.post("/api/memos/file", { data })).toMatchObject(reply);
});

// SVG and HTML can carry scripts, so they are downloaded instead of shown. In the plain
// `filename`, each character that is unsafe there turns into an underscore: the slash, CR, LF and
// lone surrogate of the last name give four.
test.each([
  ["image/png", "чек.png", `inline; filename="___.png"; filename*=UTF-8''%D1%87%D0%B5%D0%BA.png`],
  ["image/svg+xml", "a.svg", /^attachment; filename="?a.svg"?$/],
  ["text/html", "../a\r\n\ud800.html", /^attachment; filename="?.._a___.html"?$/],
])("a file of type %s is served in place only if it cannot run", (type, name, disposition) => {
  const { headers } = fileResponse({ name, type, content: new Uint8Array(1) });
  expect(headers.get("Content-Disposition")).toMatch(disposition);
  expect(headers.get("X-Content-Type-Options")).toBe("nosniff");
});

// The second page is full and also the last, so a full page alone must not count as a sign of
// more.
test("pages end exactly", () => {
  const list = (...ids: number[]) => ids.map((id) => ({ id }));
  expect(pageOf(list(4, 3, 2, 1), { limit: "2" })).toMatchObject({ items: list(4, 3), nextOffset: 2 });
  expect(pageOf(list(4, 3, 2, 1), { limit: "2", offset: "2" })).toMatchObject({ items: list(2, 1), hasMore: false });
});
