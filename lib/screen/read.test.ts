/*
 * Checks how `createRead` loads, refreshes, pages and amends data, and what it paints and says in
 * its notice. `setUp` gives each test a read over a held host, whose requests stay open until the
 * test answers them, so a test decides which reply comes first. The usual course is to start a
 * read, answer its request through `answered`, and then compare the returned boolean, the painted
 * rows and the notice. Starting a read and answering it are separate steps because much of the
 * behaviour lies between them. Several tests replace the clock or the timers and restore them when
 * they finish.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { peekText } from "../net/reply-text";
import { isDeviceOnly } from "../net/silent-line";
import { asText } from "../parse";
import { heldHost, mountForTest } from "./ground.fixture";
import { createRead, type ReadOptions } from "./read";

interface Page {
  rows: string;
  next: string;
}

/**
 * Options given by a test override the defaults, as they are spread last; a test that passes its
 * own `parse` or `paint` leaves the returned spy or list unused.
 */
function setUp(options: Partial<ReadOptions<Page>> = {}) {
  const line = heldHost();
  const notice = mountForTest("");
  // `url` looks at this object on every call, so a test moves the read to another address by
  // setting `view.month`.
  const view = { month: "05" };
  // Holds one entry for each painting; undefined stands for a painting without data.
  const painted: (string | undefined)[] = [];
  const parse = vi.fn((reply) => ({ rows: asText(reply.rows), next: asText(reply.next) }));
  const read = createRead<Page>(line.host, {
    url: () => `/api/month?m=${view.month}`,
    parse,
    paint: (data) => painted.push(data?.rows),
    notice: () => notice,
    failure: "Сводная недоступна",
    ...options,
  });

  // The reading is started by the caller, as the argument is evaluated first; its request is then
  // taken from the line and answered. A string goes out as the raw body. In an object `ok` follows
  // the status, unless the reply has its own: `{ ok: undefined }` sends none.
  async function answered(reading: Promise<boolean>, reply: object | string, status = 200): Promise<boolean> {
    (await line.next()).answer(typeof reply === "string" ? reply : { ok: status === 200, ...reply }, status);
    return reading;
  }

  return { ...line, read, notice, view, painted, parse, answered };
}

test("loads join, a reload does not, and the overtaken read answers with the newer one", async () => {
  const { read, requests, painted, notice } = setUp();
  const loads = [read.load(), read.load()];
  expect([requests.length, notice.querySelector(".skeleton-wrap")]).toEqual([1, expect.anything()]);
  loads.push(read.reload());
  // The newer request is answered first. The older reply comes too late to be painted, yet its
  // callers get true, because the newer read succeeded for them.
  requests[1]?.answer({ ok: true, rows: "after the write" });
  requests[0]?.answer({ ok: true, rows: "before the write" });
  expect(await Promise.all(loads)).toEqual([true, true, true]);
  expect([painted, notice.hidden, requests[0]?.init.signal?.aborted]).toEqual([["after the write"], true, true]);
});

test("the live refresh reads again only what may have changed since its request left", async () => {
  const { read, requests, answered, view } = setUp();
  // Just before the load's request leaves, so a change at this moment is already covered by its
  // reply.
  const before = performance.now() - 1;
  const refresh = (currentSince?: number) => read.refresh({ currentSince });
  // The refresh waits for the load, and has nothing to add.
  const loading = read.load();
  const refreshing = refresh(before);
  await answered(loading, { rows: "1" });
  expect([await refreshing, requests.length]).toEqual([true, 0]);

  // The mark is set a moment ahead and the clock is awaited, so that the data held surely left
  // before the change and the next request surely after it. Hence the first refresh reads and the
  // second, with the same mark, does not.
  const changed = performance.now() + 1;
  await expect.poll(() => performance.now()).toBeGreaterThan(changed);
  expect(await answered(refresh(changed), { rows: "2" })).toBe(true);
  expect([await refresh(changed), requests.length, read.data?.rows]).toEqual([true, 0, "2"]);

  // What is not as the server sent it is read whatever the cursor says.
  read.amend((data) => ({ ...data, rows: "own" }));
  // From here each refresh has the same old mark and would send nothing over confirmed data.
  // `answered` needs a request, so every one of these lines shows that one was sent: after an own
  // change, a failure, a saved copy and a change of month.
  await answered(refresh(changed), { rows: "3" });
  await answered(read.reload(), { error: "no" }, 500);
  await answered(refresh(changed), { rows: "4" });
  // The copy's time lies just ahead of now, so that it is not older than the data held.
  await answered(read.reload(), { rows: "saved", offlineSavedAt: Date.now() + 1 });
  await answered(refresh(changed), { rows: "5" });
  view.month = "06";
  await answered(refresh(changed), { rows: "June" });
  expect(read.data?.rows).toBe("June");
});

test("who comes back to kept data is told of their reading only when it takes long; who asks by hand, at once", async () => {
  const { read, answered, parse } = setUp();
  const loading = read.load();
  expect(read.status.isWaitedFor).toBe(true);
  await answered(loading, { rows: "a" });

  // The rows are kept from the first load, so the read is under way but not yet announced. The
  // poll waits for the delay to run out in real time.
  const again = read.load();
  expect([read.status.loading, read.status.isWaitedFor]).toEqual(["load", false]);
  await expect.poll(() => read.status.isWaitedFor, { timeout: 3000 }).toBe(true);
  await answered(again, { rows: "a" });
  // The second reply has the same text as the first, so `parse` has run once for both.
  expect([read.status.isWaitedFor, parse.mock.calls.length]).toEqual([false, 1]);

  const byHand = read.reload();
  expect(read.status.isWaitedFor).toBe(true);
  await answered(byHand, { error: "no" }, 500);
  // Data is still held here, but the last read failed, and so the load is announced without a
  // delay.
  const afterFailure = read.load();
  expect(read.status.isWaitedFor).toBe(true);
  await answered(afterFailure, { rows: "b" });
});

test("a quiet reload is answered by no request that left before it, nor by a further page", async () => {
  const pages = { next: ({ next }: Page) => next && `/api/month?cursor=${next}`, join: (_: Page, page: Page) => page };
  const { read, answered, requests } = setUp({ pages });
  // Only the load's request is out at first. The refresh cannot make do with its reply, which may
  // be older than the write, and sends its own once the load is answered.
  const [loading, refreshing] = [read.load(), read.refresh()];
  expect(requests.length).toBe(1);
  await answered(loading, { rows: "before the write", next: "2" });
  expect(await answered(refreshing, { rows: "after the write", next: "2" })).toBe(true);
  expect(read.data?.rows).toBe("after the write");

  const overtaken = read.refresh();
  const more = read.more();
  // Throws away the refresh's open request, so that `answered` meets the one for the further page.
  // The refresh then ends with false, although the page succeeded.
  requests.shift();
  expect([await answered(more, { rows: "second page" }), await overtaken]).toEqual([true, false]);
});

test("another month never shows the previous one's rows, late or after a failure", async () => {
  const { read, view, painted, notice, answered, next } = setUp();
  await answered(read.load(), { rows: "May" });
  const late = read.refresh();
  view.month = "06";
  // The data disappears with the change of address alone, before any new read. The late reply for
  // May is then refused, and the failure in June paints undefined instead of bringing May back.
  expect(read.data).toBeUndefined();
  expect(await answered(late, { rows: "May again" })).toBe(false);
  await answered(read.load(), { error: "База занята" }, 500);
  expect([painted, notice.textContent]).toEqual([["May", undefined], expect.stringContaining("База занята")]);

  // The retry button starts a new read, whose promise the test does not hold; hence the poll.
  notice.querySelector("button")?.click();
  (await next()).answer({ ok: true, rows: "June" });
  await expect.poll(() => [read.data?.rows, notice.hidden]).toEqual(["June", true]);
});

test("a quiet reload neither decodes the same text nor paints the same data", async () => {
  const { read, painted, parse, answered } = setUp();
  await answered(read.load(), { rows: "a", generatedAt: 1 });
  // Two levels of sameness are tested. An identical text is not even parsed; a text that differs
  // only in `generatedAt` still confirms the data but does not repaint equal rows. A load by hand
  // paints again, which gives the second "b".
  expect(await answered(read.refresh(), { rows: "a", generatedAt: 1 })).toBe(true);
  expect(parse).toHaveBeenCalledTimes(1);
  expect(await answered(read.refresh(), { rows: "a", generatedAt: 2 })).toBe(true);
  await answered(read.refresh(), { rows: "b" });
  await answered(read.load(), { rows: "b" });
  expect(painted).toEqual(["a", "b", "b"]);
});

test("a reply that the layers below have decoded is not decoded again", async () => {
  const { host } = heldHost();
  const response = Response.json({ ok: true, rows: "a" });
  host.transport.request = async () => response;
  // The text is decoded here once, as a lower layer would do. That `bodyUsed` is false afterwards
  // shows that the read took this text and did not consume the response.
  await peekText(response);
  const read = createRead(host, { url: () => "/api/rows", parse: ({ rows }) => rows, failure: "" });
  expect([await read.load(), read.data, response.bodyUsed]).toEqual([true, "a", false]);
});

test("whoever repaints as a whole hears of news, and of a new hour, with which a day may have turned", async () => {
  // Only `Date` is replaced; real timers go on, so the read's own waiting still works.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-16T20:59:00Z") });
  onTestFinished(() => void vi.useRealTimers());
  const onNews = vi.fn();
  const { read, answered } = setUp({ onNews });
  await answered(read.load(), { rows: "a" });
  const told = [];
  // The same rows at 21:00 are news because the hour is another one, at 21:01 they are not, and at
  // 21:02 the rows themselves have changed.
  for (const [time, rows] of [
    ["20:59", "a"],
    ["21:00", "a"],
    ["21:01", "a"],
    ["21:02", "b"],
  ]) {
    // Clears the calls of the first load and of the previous step, so that each number belongs to
    // one refresh.
    onNews.mockClear();
    vi.setSystemTime(`2026-07-16T${time}:00Z`);
    await answered(read.refresh(), { rows });
    told.push(onNews.mock.calls.length);
  }
  expect(told).toEqual([0, 1, 0, 1]);
});

test("a screen that paints on opening hears of a return only when it takes long or brings something new", async () => {
  const onNews = vi.fn();
  const { read, answered } = setUp({ onNews, paintsOnOpening: true });
  // The count is cleared before the answer, so the result tells only of calls made from then on.
  // Calls while the read starts have already happened when this function is entered.
  const newsOf = async (loading: Promise<boolean>, rows: string) => {
    onNews.mockClear();
    await answered(loading, { rows });
    return onNews.mock.calls.length > 0;
  };
  expect(await newsOf(read.load(), "a")).toBe(true);
  expect(await newsOf(read.load(), "a")).toBe(false);
  expect(await newsOf(read.load(), "b")).toBe(true);

  onNews.mockClear();
  // Left unanswered until the delay has passed: the first call announces the waiting. The reply
  // brings the same "b" and must still be news.
  const slow = read.load();
  await expect.poll(() => onNews.mock.calls.length, { timeout: 3000 }).toBe(1);
  // The words that tell of it have to go again.
  expect(await newsOf(slow, "b")).toBe(true);
});

test("a quiet reload that an edit interrupts leaves the change for the next one", async () => {
  const { read, painted, answered } = setUp();
  await answered(read.load(), { rows: "a" });
  let untouched = true;
  // `canContinue` is true when the request leaves and false when the reply arrives, so it has to
  // be asked again before painting.
  const interrupted = read.refresh({ canContinue: () => untouched });
  untouched = false;
  expect(await answered(interrupted, { rows: "b" })).toBe(false);
  expect(painted).toEqual(["a"]);
  // The same reply comes once more and is painted now. Had the interrupted one been remembered as
  // seen, "b" would be taken for unchanged and never shown.
  await answered(read.refresh(), { rows: "b" });
  expect(painted).toEqual(["a", "b"]);
});

test("a failure keeps the data, is silent when quiet, and a withdrawn right takes the data away", async () => {
  const { read, notice, answered } = setUp();
  await answered(read.load(), { rows: "a" });
  // A page of HTML with status 200 is a failure too, but a quiet one leaves the rows and the
  // hidden notice as they are.
  expect(await answered(read.refresh(), "<html>Вход</html>")).toBe(false);
  expect([read.data?.rows, notice.hidden]).toEqual(["a", true]);
  await answered(read.load(), {}, 500);
  // A failed load has put up the notice with its button; a quiet failure after it must not take
  // them away. Only a success does, even with unchanged rows.
  await answered(read.refresh(), {}, 500);
  expect([read.data?.rows, notice.querySelector("button")?.textContent]).toEqual(["a", "Повторить"]);
  await answered(read.refresh(), { rows: "a" });
  expect(notice.hidden).toBe(true);
  // Unlike other failures, a 403 is told even by a quiet read, and the rows it no longer allows
  // are dropped.
  await answered(read.refresh(), { error: "Нет доступа" }, 403);
  expect([read.data, notice.textContent]).toEqual([undefined, expect.stringContaining("Нет доступа")]);
});

test("a reply without `ok` counts only where it may come so, and unless it says what went wrong", async () => {
  // The explicit undefined replaces the `ok` that `answered` would add. By default such a reply
  // fails; with `bare` it is accepted, unless it carries an `error`, and then the earlier rows
  // stay.
  const confirmed = setUp();
  expect(await confirmed.answered(confirmed.read.load(), { ok: undefined, rows: "a" })).toBe(false);
  const { read, notice, answered } = setUp({ bare: true });
  expect(await answered(read.load(), { ok: undefined, rows: "a" })).toBe(true);
  expect(await answered(read.load(), { ok: undefined, error: "База занята" })).toBe(false);
  expect([read.data?.rows, notice.textContent]).toEqual(["a", expect.stringContaining("База занята")]);
});

test("a saved copy is shown as such, acknowledges nothing and reverts nothing", async () => {
  const { read, notice, answered } = setUp();
  const copy = { rows: "yesterday", offlineSavedAt: Date.now() - 60_000 };
  // A copy is painted, but the read answers false, because the server has confirmed nothing.
  expect(await answered(read.load(), copy)).toBe(false);
  expect(await answered(read.refresh(), copy)).toBe(false);
  expect([read.data?.rows, notice.textContent]).toEqual(["yesterday", expect.stringContaining("Сохранённые данные")]);
  await answered(read.refresh(), { rows: "today" });
  expect([read.status.savedAt, notice.hidden]).toEqual([undefined, true]);
  // The copy is older than what the server has sent since, so "today" stays and only the notice
  // tells that the line is away. The same reply from the server hides it again.
  await answered(read.refresh(), copy);
  expect([read.data?.rows, notice.hidden]).toEqual(["today", false]);
  expect([await answered(read.refresh(), { rows: "today" }), notice.hidden]).toEqual([true, true]);
});

test("a change that is shown ahead drops the older reply, and the next read corrects it", async () => {
  const { read, painted, answered } = setUp();
  await answered(read.load(), { rows: "unsent" });
  // This request left before the change, so its "unsent" would undo what the user already sees.
  const older = read.refresh();
  read.amend((page) => ({ ...page, rows: "sent" }));
  await answered(older, { rows: "unsent" });
  expect(read.data?.rows).toBe("sent");
  // Equal to the first reply in every letter, and painted all the same: the comparison has to be
  // with the amended data, not with the last text.
  await answered(read.refresh(), { rows: "unsent" });
  expect(painted).toEqual(["unsent", "sent", "unsent"]);
});

test("further pages are added once and outlive an unchanged quiet reload", async () => {
  const { read, answered, requests } = setUp({
    pages: {
      next: ({ next }) => (next ? `/api/month?cursor=${next}` : undefined),
      // The page is spread first, so its `next` replaces the old cursor, while the rows are put
      // one after the other: "a" and "b" give "ab".
      join: (held, page) => ({ ...page, rows: held.rows + page.rows }),
    },
  });
  await answered(read.load(), { rows: "a", next: "2", serverTime: 1 });
  await answered(read.more(), {}, 500);
  // A quiet read has nothing to say of the next page.
  await answered(read.refresh(), { rows: "a", next: "2", serverTime: 1 });
  expect([read.status.pageFailure, read.status.failure]).toEqual(["Сводная недоступна", undefined]);
  // The second call joins the first, so one request goes out and "b" is added once.
  const [more] = [read.more(), read.more()];
  expect(requests.map(({ url }) => url)).toEqual(["/api/month?cursor=2"]);
  await answered(more, { rows: "b" });
  // `serverTime` makes the text another one, but the first page is the same. It must neither cut
  // "ab" back to "a" nor bring back the cursor that has been used up.
  await answered(read.refresh(), { rows: "a", next: "2", serverTime: 2 });
  expect([read.data?.rows, read.hasMore]).toEqual(["ab", false]);
});

test("the deadline fails a silent read; the visit's end stops one without a word", async () => {
  const slow = setUp({ limitMs: 10, timeoutText: "Месяц не ответил" });
  // Nobody answers here; the limit of 10 ms ends the read with `timeoutText`.
  await slow.read.load();
  expect(slow.read.status.failure?.message).toBe("Месяц не ответил");

  const { read, requests } = setUp();
  const visit = new AbortController();
  const loading = read.load(visit);
  visit.abort();
  // One request in all: the reload after the abort sends nothing. Both reads answer false, and no
  // failure is recorded.
  expect([await loading, await read.reload(), requests.length, read.status.failure]).toEqual([
    false,
    false,
    1,
    undefined,
  ]);
});

test("on a silent line the device's copy is shown, until the answer comes or after none has", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { host, read, notice, view, requests, painted } = setUp();
  const { request } = host.transport;
  // Requests marked as device-only get a saved copy at once; the others still go to the held line,
  // where the server's silence is acted out.
  host.transport.request = async (input, init) =>
    isDeviceOnly(init?.signal)
      ? Response.json({ ok: true, rows: "yesterday", offlineSavedAt: Date.now() - 60_000 })
      : request(input, init);

  // The elements are evaluated in order, so the load starts before its five seconds pass. The load
  // then ends with the copy while the server's request stays open, and its late answer replaces
  // the copy.
  const [loading] = [read.load(), await vi.advanceTimersByTimeAsync(5000)];
  expect([await loading, read.data?.rows, notice.textContent]).toEqual([
    false,
    "yesterday",
    expect.stringContaining("Сохранённые данные"),
  ]);
  requests[0]?.answer({ ok: true, rows: "today" });
  await vi.waitUntil(() => notice.hidden);
  expect(painted).toEqual(["yesterday", "today"]);

  view.month = "06";
  const silent = read.load();
  await vi.advanceTimersByTimeAsync(5000);
  await silent;
  // Long enough for the unanswered request to be given up. The copy stays, and neither a loading
  // state nor a failure is left behind.
  await vi.advanceTimersByTimeAsync(20_000);
  // Also when the screen is opened again over the copy.
  const again = read.load();
  await vi.advanceTimersByTimeAsync(20_000);
  await again;
  expect([read.data?.rows, read.status.loading, read.status.failure]).toEqual(["yesterday", undefined, undefined]);
});

test("a load that a renewed profile made stale is made again instead of leaving the skeleton", async () => {
  const { read, answered, changeView, next, painted } = setUp();
  const loading = read.load();
  changeView();
  // This reply was asked for before `changeView`, so it is dropped, and the read sends a second
  // request by itself. The first promise stays open and ends with the fresh rows.
  (await next()).answer({ ok: true, rows: "stale" });
  expect([await answered(loading, { rows: "fresh" }), painted]).toEqual([true, ["fresh"]]);
});

test("what belongs to a reply is shown with it or not at all, and its change alone repaints", async () => {
  // `complete` reads this at each reply, so the test changes the added part without changing the
  // reply. An empty value makes it throw: "newer" is then not shown without its addition, and the
  // error's own message becomes the failure.
  let extra = "paid";
  const { read, answered, painted } = setUp({
    async complete(reply) {
      if (!extra) throw new Error("Не удалось сверить");
      return { ...reply, rows: `${reply.rows} ${extra}` };
    },
  });
  await answered(read.load(), { rows: "may" });
  extra = "unpaid";
  await answered(read.refresh(), { rows: "may" });
  extra = "";
  expect(await answered(read.refresh(), { rows: "newer" })).toBe(false);
  expect([painted, read.status.failure?.message]).toEqual([["may paid", "may unpaid"], "Не удалось сверить"]);
});

test("a reply that only came later is not parsed, and still confirms what is shown", async () => {
  let parsed = 0;
  const { read, answered, painted } = setUp({
    ignoresSyncTime: true,
    // Counts its own calls, as it stands in for the spy from `setUp`. A new `syncedAt` alone
    // leaves the count at 1; new rows raise it to 2, though the time is the same as before.
    parse(reply) {
      parsed++;
      return { rows: String(reply.rows), next: "" };
    },
  });
  await answered(read.load(), { rows: "may", syncedAt: "2026-07-14T09:05:00Z" });
  expect(await answered(read.refresh(), { rows: "may", syncedAt: "2026-07-14T09:06:00Z" })).toBe(true);
  expect([parsed, painted]).toEqual([1, ["may"]]);
  await answered(read.refresh(), { rows: "june", syncedAt: "2026-07-14T09:06:00Z" });
  expect([parsed, painted]).toEqual([2, ["may", "june"]]);
});

test("what was read ahead is shown while its address is read", async () => {
  const { read, answered, painted } = setUp({ readAhead: () => ({ rows: "ahead", next: "" }) });
  // Not awaited yet: the rows read ahead must be there as soon as `load` returns.
  const loading = read.load();
  expect(read.data?.rows).toBe("ahead");
  await answered(loading, { rows: "fresh" });
  expect(painted).toEqual(["ahead", "fresh"]);
});

test("a painting that failed is told in the read's own words, and not forgotten with the next quiet reload", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  // There is no `people` in the data, so reading its length throws a TypeError inside the
  // painting.
  const paint = (data: Page | undefined) => void Reflect.get(data ?? {}, "people").length;
  const { read, notice, answered } = setUp({ paint });
  await answered(read.load(), { rows: "a" });
  expect([notice.textContent, logged.mock.calls.length]).toEqual([expect.stringMatching(/Сводная недоступна/), 1]);
  // Four Latin letters in a row would mean that the text of the exception has reached the user.
  expect(notice.textContent).not.toMatch(/[a-z]{4}/);
  // The text is the same as before, but it was never painted successfully, so it may not pass for
  // unchanged and confirmed.
  expect(await answered(read.refresh(), { rows: "a" })).toBe(false);
  expect(notice.textContent).toContain("Сводная недоступна");
});
