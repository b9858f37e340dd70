/*
 * Tests the saved reads from the outside, by what a page gets once its network fails. The device
 * is emptied before each test; after that every `signedInTab()` acts as one more tab or a later
 * page load over the same storage, and `coldTab()` as a page before sign-in. `read` sends a reply
 * through the engine and waits for the outcome of saving, while `offline` asks with a failing
 * network and gives "fails" when no copy may be shown. Replies held back with `heldReply` let a
 * test put events between a request and its answer.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { AppState } from "../../../contracts/state";
import { sleep } from "../../../lib/async";
import { ACCOUNT_CHANGING, stopOtherTabs } from "../../../lib/net/account-change";
import { coldTab, emptyDevice, heldReply, MANAGER, noNetwork, signedInTab } from "./reads.fixture";
import { rowsToEvict } from "./save";
import { TTL } from "./time";

const TASKS = "/api/tasks?city=c1&status=open";
const tasks = (title = "Позвонить") => ({ ok: true, tasks: [{ id: 1, title }] });

beforeEach(emptyDevice);

describe("a read", () => {
  test("comes back whole and marked when the network fails, also on the next page load", async () => {
    expect(await signedInTab().read(TASKS, tasks())).toBe(true);
    const { reads } = signedInTab();
    // The parameters stand in another order than in TASKS, and the tab is a new one: the copy is
    // found by what is asked, not by its spelling or by memory.
    const copy = await reads.request("/api/tasks?status=open&city=c1", {}, noNetwork);
    expect([copy.status, copy.headers.get("X-Tarkel-Offline"), reads.cachedReadGeneration()]).toEqual([
      200,
      "saved",
      1,
    ]);
    expect(await copy.json()).toEqual({ ...tasks(), offlineSavedAt: expect.any(Number) });
    // The two ways out differ. A request gets the payload whole, with its `id`, plus the time of
    // saving; `getSaved` gives a reduced form in which the `id` is gone.
    expect(await reads.getSaved(TASKS)).toEqual({ ok: true, tasks: [{ title: "Позвонить" }] });
  });

  test("that only repeats the copy is not stored again, until it is due, waited for, or the copy is gone", async () => {
    const { reads, read } = signedInTab();
    // `syncedAt` differs from poll to poll, yet such replies must still count as repeats;
    // otherwise the copy would already be renewed at three seconds.
    const reply = (title?: string) => ({ ...tasks(title), syncedAt: new Date().toISOString() });
    const poll = (title?: string) => reads.request(TASKS, {}, async () => Response.json(reply(title)));
    // Another tab looks, for this one's own look would hurry the save.
    const { offline: onDevice } = signedInTab();
    const start = Date.now();
    // The date is set by hand, while `sleep` below still waits in real time.
    vi.setSystemTime(start);
    await read(TASKS, reply());

    vi.setSystemTime(start + 3000);
    await poll();
    await sleep(500);
    // Half a second after a repeat, the copy still bears the first time. Waiting for the save is
    // what then brings it to start + 3000.
    expect(await onDevice(TASKS)).toMatchObject({ offlineSavedAt: start });
    expect(await reads.whenReadSaved(TASKS)).toBe(true);
    expect(await onDevice(TASKS)).toMatchObject({ offlineSavedAt: start + 3000 });

    // This is 37 seconds after the last save. Now a mere repeat is stored with nobody waiting for
    // it.
    vi.setSystemTime(start + 40_000);
    await poll();
    await expect.poll(() => onDevice(TASKS)).toMatchObject({ offlineSavedAt: start + 40_000 });
    // The clock has not moved since the last save, so only the changed title can be the reason for
    // storing this one.
    await poll("Написать");
    await expect.poll(() => onDevice(TASKS)).toMatchObject(tasks("Написать"));

    // The next reply repeats the last one and comes one second later, so it would not be due. It
    // must be stored all the same, because the wipe took the copy it repeats.
    await reads.forget();
    vi.setSystemTime(start + 41_000);
    await poll("Написать");
    await expect.poll(() => signedInTab().offline(TASKS)).toMatchObject(tasks("Написать"));
  });

  test("gets no copy for a server's error, an abort, a time-out or after 24 hours", async () => {
    const { reads, read, offline } = signedInTab();
    await read(TASKS, tasks());
    expect((await reads.request(TASKS, {}, async () => new Response("", { status: 503 }))).status).toBe(503);
    await expect(reads.request(TASKS, { signal: AbortSignal.abort() }, noNetwork)).rejects.toThrow();
    await expect(
      reads.request(TASKS, {}, () => Promise.reject(new DOMException("", "TimeoutError"))),
    ).rejects.toThrow();
    // The copy was there all along, so the three results above are refusals to use it and not a
    // lack of one.
    expect(await offline(TASKS)).toMatchObject(tasks());
    vi.setSystemTime(Date.now() + TTL + 1000);
    expect(await offline(TASKS)).toBe("fails");
  });

  // Each row is kept off the device for a reason of its own. The long title shows that size
  // matters: 300,000 Cyrillic letters take 600,000 bytes in UTF-8. The last address is refused to
  // a manager only; a later test stores it for an employee.
  test.each<[string, string, object]>([
    ["a refusal", TASKS, { ok: false, tasks: [] }],
    ["a copy", TASKS, { ...tasks(), offlineSavedAt: 1 }],
    ["a page", TASKS, new Response(JSON.stringify(tasks()), { headers: { "Content-Type": "text/html" } })],
    ["too much", TASKS, tasks("я".repeat(300_000))],
    ["another city's", "/api/tasks?city=c2", tasks()],
    ["a photographer's own", "/api/my/tasks", tasks()],
  ])("is not stored when it is %s", async (_kind, address, reply) => {
    const { read, offline } = signedInTab();
    expect([await read(address, reply), await offline(address)]).toEqual([false, "fails"]);
  });

  test("is answered before the storage is touched, and unharmed when that fails", async () => {
    const { reads } = signedInTab();
    // The failing write must surface nowhere but in `whenReadSaved`, which answers false instead
    // of rejecting, and it is tried just once.
    const put = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
      throw new DOMException("", "QuotaExceededError");
    });
    const opened = vi.spyOn(indexedDB, "open");
    const reply = await reads.request(TASKS, {}, async () => Response.json(tasks()));
    // This has to be checked before `whenReadSaved` is called, since waiting for the save opens
    // the database.
    expect(opened).not.toHaveBeenCalled();
    expect(await reply.json()).toEqual(tasks());
    expect([await reads.whenReadSaved(TASKS), put.mock.calls.length]).toEqual([false, 1]);
  });

  test("is stored although its own reply moves the screen on, but not when the screen moved before", async () => {
    const { reads, state, read, offline } = signedInTab();
    await reads.request(TASKS, {}, async () => Response.json(tasks()));
    // The reply has already arrived, so a change of date now is taken as its consequence and the
    // save goes on.
    state.date = "2025-01-02";
    expect(await reads.whenReadSaved(TASKS)).toBe(true);
    const late = heldReply();
    const reading = read(TASKS, late.reply);
    // Here the screen changes while the reply is still held back, so the reply is dropped and the
    // copy from the first half stays.
    state.route = "elsewhere";
    late.answer(tasks("Поздно"));
    await reading;
    expect(await offline(TASKS)).toMatchObject(tasks());
  });

  test.each(["this tab", "another tab"])("that started earlier never replaces a later one of %s", async (where) => {
    const first = signedInTab();
    const second = where === "this tab" ? first : signedInTab();
    const slow = heldReply();
    // The older read starts first and is answered last. Its own result depends on the tab, true in
    // the same one and false across two, but the copy left behind is the later one either way.
    const older = first.read(TASKS, slow.reply);
    await second.read(TASKS, tasks("новая"));
    slow.answer(tasks("старая"));
    expect(await older).toBe(where === "this tab");
    expect(await first.offline(TASKS)).toMatchObject(tasks("новая"));
  });

  test("gives way to a later answer, not to a later request: the copy is what was seen last, as old as that", async () => {
    const { reads, read, offline } = signedInTab();
    await read(TASKS, tasks("старая"));
    const seenAt = Date.now();
    // With the clock held, the reply is seen at seenAt and its save is not waited for. The look
    // five seconds later must find the new title with offlineSavedAt equal to seenAt, not seenAt +
    // 5000.
    vi.setSystemTime(seenAt);
    await reads.request(TASKS, {}, async () => Response.json(tasks("новая")));
    vi.setSystemTime(seenAt + 5000);
    expect(await offline(TASKS)).toEqual({ ...tasks("новая"), offlineSavedAt: seenAt });

    const slow = heldReply();
    const slowRead = read(TASKS, slow.reply);
    // This request starts after the slow read but brings nothing from the network, so it must not
    // outrank the slow read's answer.
    await offline(TASKS);
    slow.answer(tasks("новейшая"));
    await slowRead;
    expect(await offline(TASKS)).toMatchObject(tasks("новейшая"));
  });

  test("is neither saved nor served while offline access is off, and nothing is deleted", async () => {
    const { read, offline } = signedInTab();
    await read(TASKS, tasks());
    // `capture` hands out a check that says no. Once the stub is gone the first copy shows again,
    // which proves that the refused read neither replaced nor deleted it.
    vi.stubGlobal("TarkelOfflineAccess", { capture: () => () => false });
    expect([await read(TASKS, tasks("другая")), await offline(TASKS)]).toEqual([false, "fails"]);
    vi.unstubAllGlobals();
    expect(await offline(TASKS)).toMatchObject(tasks());
  });

  test("pushes out the oldest of 80", async () => {
    // Runs idle work at once, so that 81 saves in a row do not wait for a quiet moment each.
    vi.stubGlobal("requestIdleCallback", (run: () => void) => run());
    const { reads, read } = signedInTab();
    // Counts from 0 to 80 inclusive, which makes 81 addresses, one more than may stay.
    for (let query = 0; query <= 80; query++) await read(`/api/tasks?q=${query}`, tasks());
    const kept = (await reads.savedEntries()).map(({ path }) => path);
    expect([kept.length, kept.includes("/api/tasks?q=0")]).toEqual([80, false]);
  }, 60_000);

  test("pushes out what is expired or does not fit, and keeps a small old row", () => {
    const line = (id: string, megabytes: number, age = 1) => ({
      id,
      bytes: megabytes * 2 ** 20,
      savedAt: Date.now() - age,
      startedAt: 0,
    });
    // The lines go from new to old. "a" stays with 4 MB; "b" would make 6 MB and goes; "c" brings
    // the total to 5 MB and stays, so a row that does not fit does not condemn the older ones. "d"
    // weighs nothing and goes for its age alone.
    expect(rowsToEvict([line("a", 4), line("b", 2), line("c", 1), line("d", 0, TTL + 5)], 100)).toEqual(["b", "d"]);
  });
});

describe("forgetting", () => {
  // The last column says whether the copies must be gone. The profile read again is a new object
  // with the same rights, so comparing by identity would forget for no reason.
  test.each<[string, Partial<AppState>, boolean]>([
    ["a new right", { profile: { ...MANAGER, can_approve: true } }, true],
    ["a new city", { cities: [{ code: "c1" }, { code: "c2" }] }, true],
    [
      "the same profile read again",
      { profile: { can_approve: false, cities: ["c1"], role: "manager", uid: "7", full_name: "Оля" } },
      false,
    ],
    ["a preview", { portalAs: "15", portalMode: true }, false],
  ])("after %s", async (_change, change, forgets) => {
    const { reads, state, read } = signedInTab();
    await read(TASKS, tasks());
    // The state is changed in place without telling the engine. The next call on it has to notice,
    // which is why `savedEntries` runs before the check.
    Object.assign(state, change);
    await reads.savedEntries();
    // A fresh tab with the original state looks, so the count tells what the device holds and not
    // what the changed tab is allowed to see.
    expect(await signedInTab().reads.savedEntries()).toHaveLength(forgets ? 0 : 1);
  });

  test("follows a denial of the present person only", async () => {
    const { reads, state, read, offline } = signedInTab();
    await read(TASKS, tasks());
    // A 401 from another origin says nothing about this person's access.
    await read("https://example.org/api/x", new Response("", { status: 401 }));
    const late = heldReply();
    const asked = read("/api/presence", late.reply);
    // The profile is replaced while the request is under way. Its 401 then belongs to the earlier
    // sign-in, although both profiles hold the same values.
    state.profile = { ...MANAGER };
    late.answer({}, 401);
    await asked;
    expect(await offline(TASKS)).toMatchObject(tasks());
    // Who may set the network's operations is told by this answer alone.
    await read("/api/ops-settings", new Response("", { status: 403 }));
    expect(await offline(TASKS)).toMatchObject(tasks());
    await read("/api/presence", new Response("", { status: 403 }));
    // A generation of 1 also proves that none of the denials before this one counted.
    expect([reads.accessGeneration(), await offline(TASKS)]).toEqual([1, "fails"]);
  });

  test("is none of a page's business once the device's account is changing, and neither is keeping", async () => {
    const { read } = signedInTab();
    await read(TASKS, tasks());
    stopOtherTabs();
    await read("/api/presence", new Response("", { status: 403 }));
    expect(await read(TASKS, tasks("Чужая"))).toBe(false);
    // Clearing the mark ends the account change. The first copy is still there: neither the denial
    // wiped it nor the later read replaced it.
    localStorage.removeItem(ACCOUNT_CHANGING);
    expect(await signedInTab().offline(TASKS)).toMatchObject(tasks());
  });

  test("in one tab reaches the other, whose read under way is not stored even without local storage", async () => {
    // With local storage refusing writes, word of the forgetting has to reach the other tab by
    // another way.
    vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
      throw new Error("full");
    });
    const [one, other] = [signedInTab(), signedInTab()];
    const late = heldReply();
    const reading = other.read(TASKS, late.reply);
    await one.reads.forget();
    late.answer(tasks());
    // Refused whether or not the other tab has heard yet; its generation is only polled for
    // afterwards. Once it has moved on, new reads are stored again.
    expect(await reading).toBe(false);
    await expect.poll(other.reads.accessGeneration).toBe(1);
    expect(await other.read(TASKS, tasks())).toBe(true);
  });

  test("hides everything even when the wipe fails", async () => {
    const { reads, read } = signedInTab();
    await read(TASKS, tasks());
    await reads.rememberIdentity();
    vi.spyOn(IDBObjectStore.prototype, "clear").mockImplementation(() => {
      throw new Error("broken");
    });
    await reads.forget();
    // Both are new tabs, so the refusal cannot rest on the memory of the tab that forgot.
    expect([await coldTab().restoreStartup(), await signedInTab().offline(TASKS)]).toEqual([null, "fails"]);
  });
});

describe("the saved start-up", () => {
  test("lasts 24 hours from the real sign-in, however late it was written", async () => {
    // Signed in one minute short of the limit. The start-up written now keeps that time as
    // `savedAt`, so it has 60 seconds left and is refused 61 seconds later.
    const authenticatedProfileAt = Date.now() - TTL + 60_000;
    await signedInTab({ authenticatedProfileAt }).reads.rememberIdentity();
    const startup = await coldTab().restoreStartup();
    expect(startup).toEqual({
      profile: MANAGER,
      cities: [{ code: "c1" }],
      city: "c1",
      portalMode: false,
      savedAt: authenticatedProfileAt,
    });
    // A page that itself began from the saved start-up may not write it again, or the copy could
    // prolong its own life.
    expect(await signedInTab({ offlineStartup: startup }).reads.rememberIdentity()).toBe(false);
    vi.setSystemTime(Date.now() + 61_000);
    expect(await coldTab().restoreStartup()).toBeNull();
  });

  test("is not handed to a signed-in page, nor once somebody else has saved", async () => {
    const { reads } = signedInTab();
    await reads.rememberIdentity();
    expect(await reads.restoreStartup()).toBeNull();
    // The second person only reads and never calls `rememberIdentity`; a single saved read is
    // enough to withdraw the first one's start-up.
    await signedInTab({ profile: { ...MANAGER, uid: "8" } }).read(TASKS, tasks());
    expect(await coldTab().restoreStartup()).toBeNull();
  });

  test("is refused when its profile was given a right on the device", async () => {
    // Taken before the spy is installed, so that the mock can still reach the real `put`, which
    // needs the store as its `this`. Only the start-up record is altered on its way in.
    const { put } = IDBObjectStore.prototype;
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, record) {
      return put.call(this, record.id === "startup" ? { ...record, profile: { ...MANAGER, is_owner: true } } : record);
    });
    expect(await signedInTab().reads.rememberIdentity()).toBe(true);
    expect(await coldTab().restoreStartup()).toBeNull();
  });

  test("has earlier reads read again, except lessons", async () => {
    const profile = { uid: "9", role: "employee", employee_id: 15, city: "c1" };
    const before = signedInTab({ profile, portalMode: true });
    await before.read("/api/my/tasks", tasks());
    await before.read("/api/academy/overview", { ok: true, modules: [] });
    // The fresh sign-in time makes the two copies above earlier reads, which are then due to be
    // read again.
    const { reads } = signedInTab({ profile, portalMode: true, authenticatedProfileAt: Date.now() });
    const network = vi.fn(async () => Response.json(tasks("свежая")));
    // Reading again goes through the global `fetch`, so it is led back into the engine; otherwise
    // the fresh reply would never be saved.
    vi.stubGlobal("fetch", (input: string, init: RequestInit) => reads.request(input, init, network));
    await reads.rememberIdentity();
    await expect.poll(() => reads.getSaved("/api/my/tasks")).toMatchObject({ tasks: [{ title: "свежая" }] });
    // Two addresses were stored but the network is asked once: the lesson overview is left alone.
    expect(network).toHaveBeenCalledOnce();
  });
});

describe("the chat", () => {
  const ROOMS = "/api/team-chat/rooms";
  const page = (room: string) => `${ROOMS}/${room}/messages?limit=50`;
  const messages = { ok: true, items: [{ body: "Привет" }] };
  const rooms = (...ids: string[]) => ({
    ok: true,
    items: ids.map((id) => ({ id })),
    actor: { id: "t:7" },
    coldTextProtocol: 1,
    sessionPrincipal: "tg:7",
  });

  test("keeps pages of listed rooms only; a refresh disturbs no other tab, a lost room does", async () => {
    const [here, there] = [signedInTab(), signedInTab()];
    // No list of rooms has been saved yet, so even a good page has nothing to vouch for it.
    expect(await here.read(page("a"), messages)).toBe(false);
    await here.read(ROOMS, rooms("a", "b"));
    expect([
      await here.read(page("a"), messages),
      await here.read(page("b"), messages),
      await here.read(page("c"), messages),
    ]).toEqual([true, true, false]);
    await here.read(ROOMS, rooms("a", "b", "c"));
    // The list has grown by "c" and the other tab still reads "b" at generation 0. Dropping "b"
    // afterwards raises it to 1.
    await expect.poll(() => there.reads.getSaved(page("b"))).toEqual(messages);
    expect(there.reads.accessGeneration()).toBe(0);

    await here.read(ROOMS, rooms("a"));
    await expect.poll(there.reads.accessGeneration).toBe(1);
    await here.read(ROOMS, rooms("a", "b"));
    // Listing "b" again does not bring back the page that went when the room was lost.
    expect([await here.reads.getSaved(page("a")), await here.reads.getSaved(page("b"))]).toEqual([messages, null]);
  });

  test("drops the pages of a room in which something was taken back or changed, and no other's", async () => {
    const { reads, read } = signedInTab();
    // Both rooms get the first count as `lastEventId`. From (4, 9) to (5, 9) it moves for "b" too,
    // while only "a" has a new `textChanges`; so a new event alone must not cost a room its pages.
    const changed = (...counts: number[]) => ({
      ...rooms(),
      items: counts.map((textChanges, place) => ({ id: "ab"[place], textChanges, lastEventId: counts[0] })),
    });
    await read(ROOMS, changed(4, 9));
    for (const room of ["a", "b"]) await read(page(room), messages);
    await read(`${ROOMS}?includeMembers=1`, changed(4, 9));
    await read(ROOMS, changed(5, 9));
    const kept = (await reads.savedEntries()).map(({ path }) => path);
    expect(kept.sort()).toEqual([ROOMS, page("b")]);
  });

  test.each([
    ["a malformed list", rooms("a", "x/y")],
    ["another chat identity", { ...rooms("a"), actor: { id: "t:8" } }],
  ])("loses its history with %s", async (_kind, reply) => {
    const { reads, read } = signedInTab();
    await read(ROOMS, rooms("a"));
    await read(page("a"), messages);
    await read(ROOMS, reply);
    expect(await reads.getSaved(page("a"))).toBeNull();
  });

  test("does not keep a page that was on its way while the rooms were listed", async () => {
    const { read } = signedInTab();
    await read(ROOMS, rooms("a"));
    const slow = heldReply();
    const reading = read(page("a"), slow.reply);
    // The second list is the same as the first, yet the page asked for before it is refused, since
    // it may show what the list has already overtaken.
    await read(ROOMS, rooms("a"));
    slow.answer(messages);
    expect(await reading).toBe(false);
  });

  test("names its rooms before sign-in, to their owner only", async () => {
    await signedInTab().read(ROOMS, rooms("a"));
    const cold = coldTab();
    const catalogue = await cold.getChatCatalog(MANAGER);
    // The saved reply held ids only, so the title is a general one.
    expect(catalogue).toMatchObject({ actorId: "t:7", rooms: [{ id: "a", title: "Переписка" }] });
    expect(await cold.getChatCatalog({ ...MANAGER, can_approve: true })).toBeNull();
    await cold.forget();
    // The catalogue was handed out before the wipe, so its holder has to ask `valid()` again
    // before using it.
    expect(catalogue?.valid()).toBe(false);
  });
});
