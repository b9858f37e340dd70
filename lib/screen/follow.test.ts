// The shared read, command and follow over the real outbox, engine and server.
import { expect, test, vi } from "vitest";
import { startInProcess } from "../../server/in-process";
import { createOfflineDomain } from "../../server/testing/offline-domain";
import { mountScreen } from "../../tests/support/mount-screen";
import { sleep } from "../async";
import { asRecords } from "../parse";
import { endingOf } from "./answer";
import { createCommand } from "./command";
import { type FollowedWrite, followWrite, followWrites, isJustConfirmed, standingOf } from "./follow";
import { createRead } from "./read";

const CITY = "severogorsk";

/** A screen of one post. A second opening in one test is the same device after a reload. */
async function openPost(domain = createOfflineDomain(), server = startInProcess({ extra: domain.extra })) {
  const mounted = await mountScreen("receipts", "manager", { server });
  const { host } = mounted;
  const post = createRead(host, {
    url: () => `/api/posts?city=${CITY}`,
    parse: (reply) => asRecords(reply.items)[0],
    paint() {},
    failure: "Не загружено",
  });
  const upsert = createCommand(host, { failure: "Не сохранено" });
  const calls: FollowedWrite[][] = [];
  followWrites(host, { entityKey: "7", operation: "posts" }, (writes) => calls.push(writes));

  function save(text: string, current = post.data?._offlineCurrent) {
    const offline = { operation: "posts.upsert", city: CITY, entityKey: "7", current };
    return upsert.send({ path: "/api/posts", body: { id: 7, text }, offline });
  }

  async function queue(text: string, current?: unknown): Promise<string> {
    const outcome = await save(text, current);
    if (outcome.kind !== "queued") throw new Error(JSON.stringify(outcome));
    return outcome.key;
  }

  function follow(key: string): FollowedWrite[] {
    const heard: FollowedWrite[] = [];
    followWrite(host, key, (write) => heard.push(write));
    return heard;
  }

  const standing = () => standingOf(calls.at(-1) ?? []);
  return { ...mounted, domain, post, calls, save, queue, follow, standing, reopen: () => openPost(domain, server) };
}

test("the shared read keeps the lease that a command needs, and the receipt gives the next baseline", async () => {
  const { post, save, queue, follow, domain, calls, standing } = await openPost();
  expect(await save("рано", null)).toMatchObject({ kind: "refused", message: expect.stringContaining("Сначала") });
  await post.load();
  const heard = follow(await queue("второй"));
  const baseline = { id: 7, text: "второй" };
  await expect.poll(() => heard.at(-1)).toMatchObject({ state: "confirmed", id: "7", baseline });

  await queue("третий", baseline);
  await expect.poll(standing).toMatchObject({ state: "confirmed", body: { text: "третий" } });
  expect([domain.applied, calls.flat().filter(isJustConfirmed).length]).toEqual([["второй", "третий"], 2]);
});

test("a write made without a network still waits after a reload, and arrives once although its reply is lost", async () => {
  const first = await openPost();
  await first.post.load();
  first.setOnline(false);
  expect([await first.post.reload(), first.post.status.savedAt]).toEqual([false, expect.any(Number)]);
  const key = await first.queue("без сети");
  await expect.poll(first.standing).toMatchObject({ state: "waiting", key, isNews: true });

  const second = await first.reopen();
  const heard = second.follow(key);
  await expect.poll(second.standing).toMatchObject({ state: "waiting", body: { text: "без сети" }, isNews: false });
  second.server.switches.dropReply({ method: "POST", path: "/api/posts", times: 1 });
  second.setOnline(true);
  await expect.poll(second.standing).toMatchObject({ state: "waiting", delay: expect.stringMatching(/./) });
  vi.setSystemTime(Date.now() + 6000);
  await TarkelPWA?.flushQueue();
  await expect.poll(() => heard.at(-1)).toMatchObject({ state: "confirmed", isNews: true });

  const heardLater = (await second.reopen()).follow(key);
  await expect.poll(() => heardLater).toMatchObject([{ state: "confirmed", id: "7", isNews: false }]);
  expect(first.domain.applied).toEqual(["без сети"]);
});

test("a reading that began before a write was stored does not show it as removed", async () => {
  const { post, calls, queue, follow, setOnline } = await openPost();
  await post.load();
  await expect.poll(() => calls.length).toBe(1);
  setOnline(false);
  const { TarkelPWA: outbox } = globalThis;
  if (!outbox) throw new Error("The page has no outbox");
  let hasRead = false;
  let finish = () => {};
  const mayFinish = new Promise<void>((resolve) => {
    finish = resolve;
  });
  async function queuedEntries() {
    const entries = await outbox?.queuedEntries();
    hasRead = true;
    await mayFinish;
    return entries;
  }
  vi.stubGlobal("TarkelPWA", { ...outbox, queuedEntries });
  dispatchEvent(new CustomEvent("tarkel:pwa-outbox-changed"));
  await expect.poll(() => hasRead).toBe(true);

  const heard = follow(await queue("второй"));
  finish();
  await expect.poll(() => heard).toMatchObject([{ state: "waiting" }]);
});

test("a write that has arrived does not pass for a waiting one on a phone that tells late", async () => {
  const { host, post, queue, domain } = await openPost();
  await post.load();
  const { TarkelPWA: outbox } = globalThis;
  if (!outbox) throw new Error("The page has no outbox");
  async function actionsSnapshot() {
    const found = await outbox?.actionsSnapshot();
    await sleep(500);
    return found;
  }
  const key = await queue("второй");
  await expect.poll(() => domain.applied).toEqual(["второй"]);
  vi.stubGlobal("TarkelPWA", { ...outbox, actionsSnapshot });
  expect(await endingOf(host, key, 300)).toMatchObject({ state: "confirmed" });
});

test("a refusal keeps the server's text over a reload, and its removal takes the chained write along", async () => {
  const first = await openPost();
  await first.post.load();
  first.setOnline(false);
  const [key, chainedKey] = [await first.queue("моё"), await first.queue("моё ещё раз")];
  Object.assign(first.domain.posts[0] ?? {}, { text: "коллеги" });
  first.setOnline(true);
  await expect.poll(first.standing).toMatchObject({ state: "refused", key });

  const second = await first.reopen();
  const chained = second.follow(chainedKey);
  await expect
    .poll(second.standing)
    .toMatchObject({ state: "refused", entry: { conflict: { code: "ITEM_CONFLICT" } } });
  const refused = second.standing();
  if (refused?.state !== "refused") throw new Error("The write is not refused");
  expect(refused.message).toMatch(/измен/i);
  await TarkelPWA?.discardWithFollowers(refused.entry);
  await expect.poll(() => second.calls.at(-1)?.map(({ state }) => state)).toEqual(["removed", "removed"]);
  await expect.poll(() => chained.map(({ state }) => state)).toEqual(["waiting", "removed"]);

  const heardLater = (await second.reopen()).follow(key);
  await expect.poll(() => heardLater).toMatchObject([{ state: "removed" }]);
  expect(first.domain.applied).toEqual([]);
});

test("a write that goes through another enqueue is followed by the key that the outbox gave it", async () => {
  const { host, follow, domain } = await openPost();
  const note = { city: CITY, date: "2026-07-16", note: "Дождь", expectedNote: null };
  const outcome = await createCommand(host, { failure: "Не сохранено" }).send({
    path: "/api/summary-notes",
    body: note,
    enqueue: async (_body, clientKey) => TarkelPWA?.enqueueSummaryNote({ ...note, clientKey }),
  });
  if (outcome.kind !== "queued") throw new Error(JSON.stringify(outcome));
  const heard = follow(outcome.key);
  await expect.poll(() => heard.at(-1)).toMatchObject({ state: "confirmed", reply: { note: "Дождь" } });
  expect(domain.applied).toEqual(["note"]);
});
