/*
 * Runs the read side of the engine on a simulated device: which replies are stored, when a copy
 * stands in for the network, and what removes or hides it. Each test opens its own device, reads
 * through the engine, then cuts the network, moves the clock or replaces `fetch`. Saving goes on
 * after a read has returned, so tests that look into storage first wait for `whenReadSaved`.
 */
import { expect, test, vi } from "vitest";
import type { Reply } from "../../../contracts/reply";
import { TEST_DATE } from "../../../server/testing/test-server";
import { city, openDevice, POSTS } from "../../../tests/support/offline-device";
import { LEASE_MS } from "./leases";

test("a leased reply is answered again under any spelling of its query, but only when the network fails", async () => {
  const { server, engine, leaveWith, setOnline, read } = await openDevice("observer");
  await leaveWith(`${POSTS}&a=1`);
  const copy = await engine.read(`/api/posts?a=1&city=${city}`);
  expect([copy.headers.get("X-Tarkel-Offline"), await copy.json()]).toMatchObject([
    "saved",
    { items: [{ id: 7 }], offlineSavedAt: expect.any(Number) },
  ]);
  // An abort is no transport failure, and the aborted signal also makes the read no longer
  // current, so the error comes through although a copy exists.
  await expect(engine.read(`${POSTS}&a=1`, { signal: AbortSignal.abort() })).rejects.toThrow();

  setOnline(true);
  // A 503 is still an answer: `fetch` resolves, the copy is not consulted, and since the status is
  // neither 401 nor 403 the copy is not dropped either.
  server.switches.refuse({ path: "/api/posts" }, 503);
  expect((await read(`${POSTS}&a=1`)).ok).toBe(false);
  setOnline(false);
  // `lifetimeUntil` caps a copy at `LEASE_MS` after its saving, so this jump outlives it and the
  // failed fetch's own TypeError reaches the caller.
  vi.setSystemTime(Date.now() + LEASE_MS);
  await expect(read(`${POSTS}&a=1`)).rejects.toThrow(TypeError);
});

test("replies that repeat themselves are stored once, but again after another tab has stored a different one", async () => {
  const { engine, outbox, read } = await openDevice();
  const stored = vi.fn();
  addEventListener("tarkel:offline-operation-read-updated", stored);
  const paths = [`/api/work-day?city=${city}&date=${TEST_DATE}`, `/api/audit?city=${city}`, POSTS];
  // Three paths read twice make six reads but three stored events; a repeat still reports true,
  // because its copy is on the device.
  for (const path of [...paths, ...paths]) {
    await read(path);
    expect(await engine.whenReadSaved(path)).toBe(true);
  }
  removeEventListener("tarkel:offline-operation-read-updated", stored);
  expect(stored).toHaveBeenCalledTimes(3);

  const copy = async () => (await engine.snapshots()).find(({ path }) => path === POSTS);
  const [kept, turn] = [await copy(), Date.now() + 1000];
  // Writes past the engine, as another tab would: the copy loses its items and its `|turn` row is
  // dated a second ahead. What this tab remembers having stored is now out of date, so the same
  // reply has to be written again, not skipped as a repeat.
  await outbox.transactOutbox(outbox.OFFLINE.SNAPSHOTS, "readwrite", ({ store }) => {
    store(outbox.OFFLINE.SNAPSHOTS).put({ ...kept, value: { ...kept?.value, items: [] } });
    store(outbox.OFFLINE.SNAPSHOTS).put({ id: `${kept?.id}|turn`, newest: turn, kept: turn });
  });
  await read(POSTS);
  await engine.whenReadSaved(POSTS);
  expect((await copy())?.value.items).toHaveLength(1);
});

test("reads that bring nothing new ask the device nothing; who then loses the network has the copy and can change it", async () => {
  const { engine, read, setOnline, editPost, deliver, applied } = await openDevice();
  const readAll = async () => {
    for (const path of [POSTS, "/api/cities"]) {
      await read(path);
      await engine.whenReadSaved(path);
    }
  };
  // These rounds store the copies before the spy is set, so that the three rounds after it bring
  // nothing new.
  for (let round = 0; round < 2; round++) await readAll();
  // IndexedDB can be neither read nor written without a transaction, so no call here means the
  // device was not touched.
  const transactions = vi.spyOn(IDBDatabase.prototype, "transaction");
  for (let round = 0; round < 3; round++) await readAll();
  expect(transactions).not.toHaveBeenCalled();
  setOnline(false);
  expect(await read(POSTS)).toHaveProperty("offlineSavedAt");
  await editPost("а");
  await deliver();
  expect(applied).toEqual(["а"]);
});

// There is deliberately no wait for the save here: `copyOf` awaits `whenReadSaved` itself before
// it looks for a copy.
test("the reply that came just before the network went is there for the very next read", async () => {
  const { read, setOnline } = await openDevice();
  await read(POSTS);
  setOnline(false);
  expect(await read(POSTS)).toHaveProperty("offlineSavedAt");
});

// `change` makes the next reply out of the first, and `stays` holds for the copy and the identity
// row alike. A 404 starts no save, and a body with `offlineSavedAt` ends one before the lease is
// looked at. A 403 invalidates the path, as does an ok reply whose lease is absent or, two minutes
// over a day, too long.
test.each<[string, number, (reply: Reply) => Reply, boolean]>([
  ["404", 404, () => ({ ok: false }), true],
  ["a copy from another layer", 200, () => ({ ok: true, offlineSavedAt: 1 }), true],
  ["403", 403, () => ({ ok: false }), false],
  ["a reply without a lease", 200, () => ({ ok: true }), false],
  [
    "a lease of more than a day",
    200,
    (reply) => ({
      ...reply,
      offlineOperations: { ...Object(reply.offlineOperations), expiresAt: Date.now() + LEASE_MS + 120_000 },
    }),
    false,
  ],
])("what %s does to the copy and the identity", async (_case, status, change, stays) => {
  const { engine, read, storedRows } = await openDevice();
  const reply = await read(POSTS);
  await engine.whenReadSaved(POSTS);
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(Response.json(change(reply), { status }));
  await read(POSTS);
  await engine.whenReadSaved(POSTS);
  const hasIdentity = (await storedRows()).some(({ id }) => id === "operation-identity");
  expect([(await engine.snapshots()).length === 1, hasIdentity]).toEqual([stays, stays]);
});

// The reply of `/api/cities` has no lease and no copy of its own to invalidate, so the identity
// stays. The two snapshots at the end are the posts from before `forget` and the tasks read after
// it: the old row was hidden, not deleted.
test("a read that never has a lease leaves the identity alone; forgetting hides the copies until the next lease", async () => {
  const { engine, read, leaveWith, storedRows } = await openDevice();
  await read(POSTS);
  await engine.whenReadSaved(POSTS);
  await read("/api/cities");
  await engine.whenReadSaved("/api/cities");
  expect((await storedRows()).map(({ id }) => id)).toContain("operation-identity");
  await engine.forget();
  expect(await engine.snapshots()).toEqual([]);
  await leaveWith(`/api/tasks?city=${city}`);
  expect(await engine.snapshots()).toHaveLength(2);
});

test("of two overlapping reads the later one is kept, whichever reply comes last", async () => {
  const { server, engine, read, posts } = await openDevice();
  const slow = server.switches.holdReply({ path: "/api/posts", times: 1 });
  const earlier = read(POSTS);
  // The first request must have reached the server before the posts are emptied, so that its held
  // reply still has one item. By the time it is let go, `latestReads` names the second read, so it
  // goes to its caller without being saved.
  await slow.hit;
  posts.length = 0;
  await read(POSTS);
  slow.off();
  expect((await earlier).items).toHaveLength(1);
  await engine.whenReadSaved(POSTS);
  expect((await engine.snapshots())[0]?.value.items).toEqual([]);
});

test("a device without room for what a screen has read still takes a change that stands on it", async () => {
  const { engine, read, editPost, deliver, applied } = await openDevice();
  const { put } = IDBObjectStore.prototype;
  // Rows of screen reads are refused and the rest is stored as usual. It is a `function` because
  // the real `put` needs the store as `this`.
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
    if (row.type === "operation-read") throw new DOMException("full", "QuotaExceededError");
    return put.call(this, row);
  });
  await read(POSTS);
  // False means not on the device; `holdRead` still keeps the row in memory, and the edit finds
  // its source there.
  expect(await engine.whenReadSaved(POSTS)).toBe(false);
  await editPost("а");
  await deliver();
  expect(applied).toEqual(["а"]);
});

test("a draft lives as long as its lease", async () => {
  const { engine } = await openDevice();
  await expect(engine.saveDraft("post", {}, Date.now() - 1)).rejects.toThrow("Срок сохранённого доступа истёк");
  await engine.saveDraft("post", { text: "а" }, Date.now() + 60_000);
  expect(await engine.getDraft("post")).toEqual({ text: "а" });
  // The draft was given 60 seconds and the clock moves 61, so it is gone.
  vi.setSystemTime(Date.now() + 61_000);
  expect(await engine.getDraft("post")).toBeNull();
});

// The stub hands out at most 500 events a page, at offsets 0, 500 and 1000. With 1000 reachable
// the third request throws, so 1000 are loaded and the period is incomplete.
test.each([
  [1200, { loaded: 1200, complete: true, reason: "" }],
  [1000, { loaded: 1000, complete: false, reason: "Подключение прервалось" }],
])("a period of the history with a network for %i events is paged from the device", async (reachable, result) => {
  const { engine, read } = await openDevice();
  const { offlineOperations } = await read(POSTS);
  const all = Array.from({ length: 1200 }, (_unused, id) => ({ id }));
  const line = vi.spyOn(globalThis, "fetch").mockImplementation(async (input) => {
    const offset = Number(new URL(String(input), location.href).searchParams.get("offset"));
    if (offset >= reachable) throw new TypeError("Failed to fetch");
    const events = all.slice(offset, offset + 500);
    return Response.json({
      ok: true,
      offlineOperations,
      events,
      total: 1200,
      boundaryMaxId: 1199,
      nextOffset: offset + events.length,
    });
  });
  expect(await engine.saveAuditPeriod(`/api/audit?city=${city}&limit=50`)).toEqual({ ...result, total: 1200 });
  line.mockRejectedValue(new TypeError("Failed to fetch"));
  // Offset 498 with limit 4 crosses the border between the first two fetched pages, so events 498
  // to 501 must be joined from both.
  expect(await read(`/api/audit?offset=498&limit=4&city=${city}`)).toMatchObject({
    events: all.slice(498, 502),
    nextOffset: 502,
    hasMore: true,
  });
  // The saved period belongs to another city and must not answer for this one.
  await expect(read("/api/audit?city=primorsk")).rejects.toThrow(TypeError);
});
