/*
 * Runs `createCommand` against a held host, where each request waits until the test answers or
 * drops it. The tests compare the keys of successive writes, because the key decides whether a
 * write goes out as a repeat or as a new intent. They also follow what happens after a lost
 * answer: the list is read, the queue takes over, or the write is sent again.
 */
import { expect, test, vi } from "vitest";
import { type Command, createCommand } from "./command";
import { type HeldRequest, heldHost } from "./ground.fixture";
import { fingerprintOf } from "./intent-keys";
import { ABSENT, type Listed, UNKNOWN } from "./unheard";

const TEXTS = { failure: "Не сохранено", unanswered: "Нет ответа" };
const payout = (amount: number) => ({ path: "/api/payouts", body: { amount } });

// The status alone does not decide: 400 with plain text is unanswered, 400 with an `error` member
// is refused. Where the message is undefined, it is left out of the comparison.
test.each([
  [200, { ok: true }, "accepted", undefined],
  [200, { ok: false }, "unanswered", "Нет ответа"],
  [200, "<html>Вход</html>", "unanswered", "Нет ответа"],
  [400, "Bad Request", "unanswered", "Нет ответа"],
  [400, { error: "Укажи сумму" }, "refused", "Укажи сумму"],
  [403, {}, "refused", "Не сохранено"],
  [409, { error: "Уже изменено" }, "conflict", "Уже изменено"],
  [429, { error: "Слишком часто" }, "unanswered", "Слишком часто"],
  [503, { ok: true }, "unanswered", "Нет ответа"],
])("%i %j is %s, and only an unanswered write keeps its key", async (status, reply, kind, message) => {
  const { host, next } = heldHost();
  const command = createCommand(host, TEXTS);
  const sending = command.send(payout(500));
  const first = await next();
  first.answer(reply, status);
  expect(await sending).toMatchObject({ kind, key: first.body.clientKey, ...(message && { message }) });
  // This second write is never answered, as only its key matters: a settled outcome has released
  // the first key, an unanswered one keeps it for the repeat.
  void command.send(payout(500));
  expect((await next()).body.clientKey === first.body.clientKey).toBe(kind === "unanswered");
});

/**
 * Returns the key of a write whose answer is lost. It waits for `sending` because, while that
 * write is in flight, the same command would ignore an equal one.
 */
async function lostKey(command: Command, next: () => Promise<HeldRequest>, amount: number): Promise<unknown> {
  const sending = command.send(payout(amount));
  const request = await next();
  request.drop();
  await sending;
  return request.body.clientKey;
}

test("a key outlives a reload, but not other values, another person or its time", async () => {
  const { host, next } = heldHost();
  const options = { ...TEXTS, keepAs: "tarkel:test-ledger", keyLifeMs: 60_000 };
  // A new command plays the reload: its own maps start empty, so the key has to come back from
  // what is kept under `keepAs`.
  const afterReload = (amount: number) => lostKey(createCommand(host, options), next, amount);
  const first = await afterReload(123456789);
  expect(await afterReload(123456789)).toBe(first);
  expect(sessionStorage.getItem(options.keepAs)).not.toContain("123456789");

  const keys = [first, await afterReload(600), await afterReload(123456789)];
  host.state.profile = { role: "manager", id: 8 };
  keys.push(await afterReload(123456789));
  const clock = vi.spyOn(Date, "now");
  for (const later of [61_000, -3_600_000]) {
    // The mocked time carries over to the second round: first 61 s ahead, past the 60 s life, then
    // 3600 s back from there, about 59 minutes before the real time. Neither reuses the key.
    clock.mockReturnValue(Date.now() + later);
    keys.push(await afterReload(123456789));
  }
  expect(new Set(keys).size).toBe(6);
});

test("what is made one at a time keeps its key when its values are corrected after a lost answer", async () => {
  const { host, next } = heldHost();
  // Without `isOneRecord`, 600 after 500 would get a new key. Here it goes out under the first
  // one, and the 409 then settles that key, so the last write gets another.
  const command = createCommand(host, { ...TEXTS, isOneRecord: true });
  const first = await lostKey(command, next, 500);
  const correcting = command.send(payout(600));
  const correction = await next();
  correction.answer({ error: "Уже записано с другими данными" }, 409);
  await correcting;
  expect([correction.body.clientKey === first, (await lostKey(command, next, 600)) === first]).toEqual([true, false]);
});

test("what was made without an answer and then deleted is made anew, not taken for a repeat", async () => {
  const { host, next } = heldHost();
  const command = createCommand(host, TEXTS);
  const first = await lostKey(command, next, 500);
  const deleting = createCommand(host, TEXTS).send({ path: "/api/payouts/12", method: "DELETE" });
  (await next()).answer({ ok: true });
  await deleting;
  const sending = command.send(payout(500));
  const replies = [12, 13].map((id) => ({ ok: true, payout: { id } }));
  const keys = [];
  // One press makes two requests. The deletion went through another command, but the list of
  // deleted paths is shared by the module, so the reply with id 12 is recognised as gone and the
  // write is sent again under a new key.
  for (const reply of replies) {
    const request = await next();
    keys.push(request.body.clientKey);
    request.answer(reply);
  }
  expect(await sending).toMatchObject({ kind: "accepted", reply: replies[1] });
  expect(keys.map((key) => key === first)).toEqual([true, false]);
});

test("after no answer the list tells whether the new record is there, and again before a repeat", async () => {
  const { host, next } = heldHost();
  const command = createCommand(host, TEXTS);
  const listOf = (...ids: number[]) => ({ ok: true, items: ids.map((id) => ({ id, amount: 500 })) });
  // There is no `equals` here, so the first press posts without reading the list; only a repeat
  // after a lost answer starts with GET.
  const listed: Listed = {
    path: "/api/payouts?month=07",
    shown: listOf(1),
    isSame: () => true,
  };
  /** What each request of one press gets: a reply, or none. */
  async function press(...replies: (object | undefined)[]) {
    const sending = command.send({ ...payout(500), listed });
    const methods = [];
    for (const reply of replies) {
      const request = await next();
      methods.push(request.init.method ?? "GET");
      if (reply) request.answer(reply);
      else request.drop();
    }
    const outcome = await sending;
    return [...methods, "message" in outcome ? outcome.message : "found" in outcome && outcome.found];
  }
  expect(await press(undefined, undefined)).toEqual(["POST", "GET", UNKNOWN]);
  expect(await press(listOf(1), undefined, listOf(1))).toEqual(["GET", "POST", "GET", ABSENT]);
  const refusal = { ok: false, error: "Месяц закрыт" };
  // The closing GET shows that this reply counts as unanswered, yet its own message is kept where
  // a dropped request gave `ABSENT`.
  expect(await press(listOf(1), refusal, listOf(1))).toEqual(["GET", "POST", "GET", "Месяц закрыт"]);
  // One of both arrived late: nothing is sent again.
  expect(await press(listOf(1, 2))).toEqual(["GET", "2"]);
  // The record found by the last press released the key, so this one starts with POST again. Ids 2
  // and 3 are both missing from `shown`; the first is reported.
  expect(await press(undefined, listOf(1, 2, 3))).toEqual(["POST", "GET", "2"]);
  // The same two losses gave `UNKNOWN` while online; offline, the plain unanswered text stays.
  const line = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  expect(await press(undefined, undefined)).toEqual(["POST", "GET", TEXTS.unanswered]);
  line.mockRestore();
});

test("a second press does nothing; other values wait their turn, other records do not", async () => {
  const { host, requests, next } = heldHost();
  const command = createCommand(host, TEXTS);
  const plan = (amount: number, about = 1) => command.send({ ...payout(amount), about });
  // The second 50 equals the latest write of its slot and is ignored. The third is compared with
  // 60, so it waits and is sent; 70 has a slot of its own.
  const sendings = [plan(50), plan(50), plan(60), plan(50), plan(70, 2)];
  expect(requests.map(({ body }) => body.amount)).toEqual([50, 70]);
  const sent: unknown[] = [];
  while (sent.length < 4) {
    const request = await next();
    sent.push(request.body.amount);
    request.answer({ ok: true });
  }
  const kinds = (await Promise.all(sendings)).map(({ kind }) => kind);
  expect(kinds).toEqual(["accepted", "ignored", "accepted", "accepted", "accepted"]);
  expect([sent, command.isSending()]).toEqual([[50, 70, 60, 50], false]);
});

test("a success without its proof goes into the queue under the same key, unless the queue refuses", async () => {
  const { host, next } = heldHost();
  const command = createCommand(host, { ...TEXTS, keyField: "client_key" });
  const enqueueUnanswered = vi.fn().mockRejectedValueOnce(new Error("Память заполнена")).mockResolvedValue(undefined);
  const kinds = [];
  const keys = new Set();
  for (const _attempt of [1, 2]) {
    const sending = command.send({ ...payout(500), proves: ({ durable }) => durable === true, enqueueUnanswered });
    const request = await next();
    request.answer({ ok: true });
    kinds.push((await sending).kind);
    // The sent and the enqueued key of both attempts go into one set, so size 1 means that the
    // failed enqueue did not cost the write its key.
    keys.add(request.body.client_key).add(enqueueUnanswered.mock.lastCall?.[0].client_key);
  }
  expect([kinds, keys.size]).toEqual([["unanswered", "queued"], 1]);
});

test("the fingerprint ignores the order of members and tells files apart", () => {
  expect(fingerprintOf({})).toBe("fnv1a-5465b825-2");
  expect(fingerprintOf({ a: 1, b: 2 })).toBe(fingerprintOf({ b: 2, a: 1 }));
  expect(fingerprintOf([new File(["1"], "a.png")])).not.toBe(fingerprintOf([new File(["1"], "b.png")]));
});
