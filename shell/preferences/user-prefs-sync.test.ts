/*
 * Plays page starts and changes of preferences by several accounts on one device, and checks what
 * `localStorage` holds and what the last save carried. `start` mocks the read of the account's
 * copy and runs `loadUserPrefs`; saves go through the mocked global `fetch`, `sent`, once the fake
 * timers are moved on. Storage is emptied before each test, but the module under test is imported
 * once for them all, and `sent` keeps its last implementation, so a test that makes it fail has to
 * set it right again.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ACCOUNT_CHANGING, stopOtherTabs } from "../../lib/net/account-change";
import { readStored, writeStored } from "../../lib/storage";
import { fetchWithTimeout } from "../network/requests";
import { state } from "../state";
import { loadUserPrefs } from "./user-prefs-sync";

vi.mock("../network/requests");
const read = vi.mocked(fetchWithTimeout);

const NOTE = "tq:dirnote:2026-07";
const sent = vi.fn<typeof fetch>(async () => Response.json({ ok: true }));

/** The next start of the page, by this account. `prefs` is the account's copy; without it the load fails. */
async function start(account: string, prefs?: Record<string, string>): Promise<void> {
  // One letter makes an account: "a" becomes an id of 32 of them. The profile is a new object at
  // each start, even for the same person.
  state.profile = { role: "manager", accountId: account.repeat(32) };
  read.mockImplementation(async () => Response.json({ ok: Boolean(prefs), prefs }, { status: prefs ? 200 : 503 }));
  await loadUserPrefs();
}

/** The preferences that a change of the layout sends. */
async function sentByChange(): Promise<unknown> {
  // Forgets the earlier calls but keeps the implementation, so the last call below can only come
  // from here on.
  sent.mockClear();
  // A random value, so that each call really changes what is stored.
  writeStored("tq:band", String(Math.random()));
  await vi.advanceTimersByTimeAsync(1000);
  const body = sent.mock.lastCall?.[1]?.body;
  // Undefined if no save went out, which several tests expect. The keys are sorted, so their order
  // in the body does not matter.
  return body && Object.keys(JSON.parse(String(body)).prefs).sort();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", sent);
  localStorage.clear();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("one account's notes neither stay for the next one nor replace theirs when the load fails", async () => {
  await start("a", { [NOTE]: "только для дирекции", "tk:prefs": "{}" });
  // The first start is a change of person, the second a repeat by the same one. In both b's copy
  // is unread, so the note of a must be gone and no save may go out.
  for (const _start of [1, 2]) {
    await start("b");
    expect([localStorage.getItem(NOTE), localStorage.getItem("tk:prefs")]).toEqual([null, "{}"]);
    expect(await sentByChange()).toBeUndefined();
  }
  await start("b", { "tq:staffView": "board" });
  // Once b's copy is read, saves flow again: with b's own view and the look left on the device,
  // but without the note.
  expect(await sentByChange()).toEqual(["tk:prefs", "tq:band", "tq:staffView"]);
});

it("the same person's choices survive a start without a connection, and are sent with the next change", async () => {
  await start("a", { [NOTE]: "моё" });
  // This load fails as well, but the device already holds this account's copy from the start
  // before, so here a change may be sent.
  await start("a");
  expect(await sentByChange()).toEqual(["tq:band", NOTE]);
});

it("a fresh device whose first load fails does not wipe the account's copy", async () => {
  await start("a");
  // The device has nothing of the account yet, so a save now would offer one new key in place of
  // all the account has.
  expect(await sentByChange()).toBeUndefined();
});

it("a page whose account has changed leaves the next person's keys alone", async () => {
  await start("a", {});
  stopOtherTabs();
  // `writeStored` answers whether it wrote: the note is refused, while a key outside the
  // preferences still goes through.
  expect([writeStored(NOTE, "чужое"), writeStored("tarkel:other", "1")]).toEqual([false, true]);
  expect(localStorage.getItem(NOTE)).toBeNull();
});

it("what was changed without a network stands over the account's copy, unless that is newer", async () => {
  const copy = { [NOTE]: "старое", "tq:paid": "ключ", "tq:staffView": "table" };
  await start("a", copy);
  // Every save fails from here until the mock is set back, so the three changes below remain
  // unsent: a text replaced, a key removed, a choice made.
  sent.mockRejectedValue(new TypeError("Failed to fetch"));
  writeStored(NOTE, "сдать кассу");
  writeStored("tq:paid", null);
  writeStored("tq:staffView", "board");
  await vi.advanceTimersByTimeAsync(1000);
  sent.mockResolvedValue(Response.json({ ok: true }));

  // The note and `tq:paid` are as this device last knew them, so its own changes win. "cards" is
  // neither the old "table" nor this device's "board", so it was chosen elsewhere and stands.
  await start("a", { ...copy, "tq:staffView": "cards" });
  const shown = [NOTE, "tq:paid", "tq:staffView"].map((key) => localStorage.getItem(key));
  expect(shown).toEqual(["сдать кассу", null, "cards"]);
  // The removed `tq:paid` shows in the body only by its absence.
  expect(JSON.parse(String(sent.mock.lastCall?.[1]?.body)).prefs).toEqual({
    [NOTE]: "сдать кассу",
    "tq:staffView": "cards",
  });
  // Confirmed by now: the next choice of another device counts.
  await vi.advanceTimersByTimeAsync(1000);
  await start("a", copy);
  expect(localStorage.getItem(NOTE)).toBe("старое");
});

it("what was noted without a network waits for its person while somebody else is at the device", async () => {
  const copy = { [NOTE]: "старое", "tq:staffView": "table" };
  await start("a", copy);
  sent.mockRejectedValue(new TypeError("Failed to fetch"));
  writeStored(NOTE, "сдать кассу");
  await vi.advanceTimersByTimeAsync(1000);
  sent.mockResolvedValue(Response.json({ ok: true }));

  // The load fails for b, and still the note of a must be out of sight.
  await start("b");
  expect(localStorage.getItem(NOTE)).toBeNull();
  // Back at the device but without the account's copy, a may not send anything yet. Only the start
  // with `copy` below brings the note back and sends it.
  await start("a");
  expect(await sentByChange(), "what is left must not replace the account's copy").toBeUndefined();
  await start("b", {});
  expect(localStorage.getItem(NOTE)).toBeNull();
  await start("a", copy);
  expect([localStorage.getItem(NOTE), localStorage.getItem("tq:staffView")]).toEqual(["сдать кассу", "table"]);
  expect(sent.mock.lastCall?.[1]?.body).toContain("сдать кассу");
});

it("on a device that is too full for the account's copy, what only the device has stays for the next start", async () => {
  await start("a", { [NOTE]: "старое" });
  sent.mockRejectedValue(new TypeError("Failed to fetch"));
  writeStored(NOTE, "сдать кассу");
  const { setItem } = Storage.prototype;
  // Only the text "новое" is refused, so the start breaks on that one value of the account's copy.
  // A `function` is needed here, since `this` is the storage being written to.
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    if (text === "новое") throw new DOMException("full", "QuotaExceededError");
    setItem.call(this, key, text);
  });
  await start("a", { "tq:band": "новое", [NOTE]: "старое" });
  full.mockRestore();
  sent.mockResolvedValue(Response.json({ ok: true }));
  // The account still has the old note. If the broken start had lost track of the unsent one, the
  // old text would win here.
  await start("a", { [NOTE]: "старое" });
  expect(localStorage.getItem(NOTE)).toBe("сдать кассу");
});

it("also on a full device a note waits for its person, and never becomes that of whoever was there last", async () => {
  // Another than above, whose last save may still be on its way.
  const note = "tq:dirnote:2026-08";
  await start("a", {});
  sent.mockRejectedValue(new TypeError("Failed to fetch"));
  writeStored(note, "сдать кассу ".repeat(100));
  await vi.advanceTimersByTimeAsync(1000);
  sent.mockResolvedValue(Response.json({ ok: true }));
  const { setItem } = Storage.prototype;
  // Counts the characters of all keys and values, as a measure of how full the storage is.
  const taken = () => Object.entries(localStorage).flat().join("").length;
  // The note has 12 × 100 = 1200 characters, so with 200 to spare a second copy of it can never
  // fit beside the first.
  const room = taken() + 200;
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    // What the write adds: for an existing key the difference of the texts, for a new one text and
    // key together. A text of 5 under a new key of 10 gives 5 - (-10) = 15.
    const more = text.length - (this.getItem(key)?.length ?? -key.length);
    if (taken() + more > room) throw new DOMException("full", "QuotaExceededError");
    setItem.call(this, key, text);
  });
  // 5000 characters, far more than the room left, so each start with this copy runs into the
  // limit.
  const tooLong = { "tq:band": "новое".repeat(1000) };
  await start("a", tooLong);
  await start("a");
  expect(await sentByChange(), "half a copy must not replace the whole one").toBeUndefined();
  // The change of person happens while the device is full, so the note has to be put aside without
  // two copies existing at once.
  await start("b", {});
  await start("a", tooLong);
  full.mockRestore();
  await start("b", {});
  expect(localStorage.getItem(note)).toBeNull();
  await start("a", {});
  expect(localStorage.getItem(note)).toContain("сдать кассу");
});

it("what is noted before the account's copy could be read outlives the next start, and stays its own person's", async () => {
  // Another than above, whose last save may still be on its way.
  const note = "tq:dirnote:2026-09";
  await start("a");
  writeStored(note, "сдать кассу");
  await start("b");
  expect(localStorage.getItem(note)).toBeNull();
  // Now b has an unsent note under the same key. It must not turn up as that of a at the next
  // start.
  writeStored(note, "чужое");
  await start("a", { "tq:staffView": "table" });
  expect([localStorage.getItem(note), localStorage.getItem("tq:staffView")]).toEqual(["сдать кассу", "table"]);
  expect(sent.mock.lastCall?.[1]?.body).toContain("сдать кассу");
});

it.each(["before it reads the preferences", "while it reads them"])(
  "a page that is still starting when the account changes, %s, takes nobody's notes",
  async (moment) => {
    const note = "tq:dirnote:2026-10";
    const copy = { [note]: "старое" };
    await start("a", copy);
    sent.mockRejectedValue(new TypeError("Failed to fetch"));
    writeStored(note, "сдать кассу");
    const { TarkelAccountStamp } = globalThis;
    // Gives the page the stamp now in storage, as if it had started after the change of account.
    const noteStamp = () => Object.assign(globalThis, { TarkelAccountStamp: readStored(ACCOUNT_CHANGING) });
    // Plays another tab in which b signs in and writes a note. Putting the former stamp back at
    // the end makes the code after it run as the old page again.
    async function changeAccount(): Promise<void> {
      stopOtherTabs();
      noteStamp();
      await start("b", {});
      writeStored(note, "позвонить");
      Object.assign(globalThis, { TarkelAccountStamp });
    }

    if (moment.startsWith("before")) {
      await changeAccount();
      await start("a", copy);
    } else {
      // The account changes in the middle of the read. `start` inside replaces this mock, so it
      // happens only once.
      read.mockImplementation(async () => {
        await changeAccount();
        return Response.json({ ok: true, prefs: copy });
      });
      // Called directly, since `start` would put its own answer in place of the mock above.
      await loadUserPrefs();
    }

    noteStamp();
    const notes: unknown[] = [];
    // All three loads fail, so each note can only come from what the device has kept for that
    // person.
    for (const account of ["b", "a", "b"]) {
      await start(account);
      notes.push(localStorage.getItem(note));
    }
    // Set back before the check, so that a failure here does not leave the next tests with saves
    // that fail.
    sent.mockResolvedValue(Response.json({ ok: true }));
    expect(notes).toEqual(["позвонить", "сдать кассу", "позвонить"]);
  },
);

it("the cabinet's tabs are remembered by the account when the person leaves, not at every step", async () => {
  await start("a", {});
  sent.mockClear();
  for (const tab of ["checks", "stats", "duels"]) writeStored("tq:portal:last-tab:1", tab);
  // Five times the second after which other changes are sent in these tests.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent).not.toHaveBeenCalled();
  dispatchEvent(new Event("pagehide"));
  expect(sent.mock.lastCall?.[1]?.body).toContain("duels");
});

it("what is changed while a save is on its way goes out after it: the older one cannot arrive last and stand", async () => {
  await start("a", {});
  // Lets a save that is still pending go out first, so that it is not counted below.
  await vi.advanceTimersByTimeAsync(1000);
  sent.mockClear();
  let answer = (_reply: Response) => {};
  // The promise runs its function at once, so `answer` can settle the first save before that save
  // is even made.
  sent.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  // The first text is sent and stays without an answer; the second is written while that save is
  // open and has to wait.
  for (const note of ["сдать", "сдать кассу"]) {
    writeStored(NOTE, note);
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(sent).toHaveBeenCalledOnce();
  answer(Response.json({ ok: true }));
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveBeenCalledTimes(2);
  expect(sent.mock.lastCall?.[1]?.body).toContain("сдать кассу");
});

it.each([
  ["while both are open", true],
  ["found at the next start", false],
])("what another device has noted and chosen, %s, is joined by this one's", async (_moment, isOpen) => {
  const note = "tq:dirnote:2026-11";
  const look = (record: object) => JSON.stringify(record);
  const copy = { [note]: "касса", "tk:prefs": look({ theme: "dark", density: "cosy" }) };
  const theirs = { [note]: "касса\nзвонок", "tk:prefs": look({ theme: "light", density: "cosy" }) };
  await start("a", copy);
  sent.mockClear();
  // The two ways to learn of the other device: its texts come as `newer` in the answer to a save,
  // or the save fails and they are found in the account's copy at the next start.
  if (isOpen) sent.mockImplementationOnce(async () => Response.json({ ok: true, newer: theirs }));
  else sent.mockRejectedValue(new TypeError("Failed to fetch"));
  writeStored(note, "касса\nбумага");
  writeStored("tk:prefs", look({ theme: "dark", density: "compact" }));
  await vi.advanceTimersByTimeAsync(1000);
  sent.mockImplementation(async () => Response.json({ ok: true }));
  if (isOpen) await vi.advanceTimersByTimeAsync(2000);
  else await start("a", theirs);
  // The theme was not touched here, so the other's "light" stands; the density was, so "compact"
  // does. In the note the other's new line comes after this device's own.
  const both = { [note]: "касса\nбумага\nзвонок", "tk:prefs": look({ theme: "light", density: "compact" }) };
  expect(JSON.parse(String(sent.mock.lastCall?.[1]?.body)).prefs).toMatchObject(both);
  expect(localStorage.getItem(note)).toBe(both[note]);
});
