/*
 * Checks that records written to both local storage and a database survive the loss of either
 * copy. Each write reports two things: `stored`, for local storage at once, and `kept`, a promise
 * for the database. The tests break one side, by a browser killed early, a failing transaction or
 * a full storage, then restore and read back.
 */
import { expect, test, vi } from "vitest";
import { durableKeys, durableStorage, readDurable, restoreDurable, writeDurable } from "./durable-storage";

/**
 * Random, so that no test meets another's records in the shared stores.
 */
const freshPrefix = () => `tarkel:test:${crypto.randomUUID()}:`;

/** Returns the kill: local storage falls back to what the browser had written to disk by now. */
function flushToDisk(): () => void {
  // A copy taken now, so later writes are missing from what the kill puts back.
  const disk = Object.entries(localStorage);
  return () => {
    localStorage.clear();
    for (const [key, text] of disk) localStorage.setItem(key, text);
  };
}

test("a change, a new record and a removal that never reached local storage's file are restored", async () => {
  const prefix = freshPrefix();
  // Awaited, so that both stores hold the old values before the copy is taken.
  await Promise.all(["changed", "removed"].map((name) => writeDurable(prefix + name, "1000").kept));
  const kill = flushToDisk();
  // The clock being set back must not make the later write look older.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() - 3_600_000);
  writeDurable(`${prefix}changed`, "777");
  writeDurable(`${prefix}changed`, "7777");
  writeDurable(`${prefix}new`, "5");
  // Only this last promise is awaited, after which the earlier writes must be in the database too.
  // The removal has to leave a trace there, or the "1000" put back by the kill would stand.
  expect(await writeDurable(`${prefix}removed`, null).kept).toBe(true);
  kill();
  await restoreDurable(prefix);
  const restored = ["changed", "new", "removed"].map((name) => localStorage.getItem(prefix + name));
  expect(restored).toEqual(["7777", "5", null]);
});

test.each(["7777", null])(
  "%s that never reached the database stands, and is safe after the next start",
  async (text) => {
    const prefix = freshPrefix();
    await writeDurable(`${prefix}draft`, "1000").kept;
    const kill = flushToDisk();
    // Fails once: the database keeps "1000" while local storage has the newer text, and the
    // restores can use transactions again.
    vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementationOnce(() => {
      throw new DOMException("closing", "InvalidStateError");
    });
    const { stored, kept } = writeDurable(`${prefix}draft`, text);
    expect([stored, await kept]).toEqual([true, false]);
    // This restore must not bring the older "1000" back, and must also carry the newer state into
    // the database: the kill that follows returns local storage to "1000".
    await restoreDurable(prefix);
    expect(readDurable(`${prefix}draft`)).toBe(text);
    kill();
    await restoreDurable(prefix);
    expect(readDurable(`${prefix}draft`)).toBe(text);
  },
);

test("a full local storage loses nothing", async () => {
  const prefix = freshPrefix();
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  const { stored, kept } = writeDurable(`${prefix}draft`, "7777");
  expect([stored, await kept]).toEqual([false, true]);
  // With local storage refusing every write, the key must still be listed and read in the same
  // session.
  expect(durableKeys(prefix).map(readDurable)).toEqual(["7777"]);
});

test("a clean-up leaves what another tab, for want of room, has in the database alone", async () => {
  const prefix = freshPrefix();
  const key = `${prefix}draft`;
  // Dates the first write a second back, so the other tab's is clearly the later one.
  vi.spyOn(Date, "now").mockReturnValueOnce(Date.now() - 1000);
  await writeDurable(key, "1000").kept;
  // The query makes it a different module address, so it loads as a second instance with its own
  // memory but the same stores.
  const file = "durable-storage.ts?another-tab";
  const otherTab = await import(/* @vite-ignore */ `/lib/${file}`);
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  expect(await otherTab.writeDurable(key, "7777").kept).toBe(true);
  // Room returns only after the other tab's write, whose text is therefore in the database alone.
  full.mockRestore();

  const { storage, whenKept } = durableStorage(prefix);
  storage.removeItem(key);
  await whenKept();
  // This tab knew of "1000" and removed that. The unseen "7777" must outlive the removal and
  // appear here after a restore.
  expect([readDurable(key), otherTab.readDurable(key)]).toEqual([null, "7777"]);
  await restoreDurable(prefix);
  expect(readDurable(key)).toBe("7777");
});
