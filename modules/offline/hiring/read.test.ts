/*
 * Checks that reloading an unchanged leads list costs no write to IndexedDB, and that the list is
 * written again once the device's copies are gone. The counter wraps `IDBObjectStore.put`, lets
 * each write through and starts from zero after every call, so the order of the assertions
 * matters: one write on mounting, none on a reload, one after the copies were dropped.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { forgetCopiesOfOthers } from "../../../lib/device-copies";
import { mountScreen } from "../../../tests/support/mount-screen";
import { savedHiring } from "./read";

const PATH = "/api/leads?city=severogorsk";

/** How often a whole list was written to the device since the last call. */
function countListsWritten(): () => number {
  let written = 0;
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row, key) {
    if (typeof row.id === "string" && row.id.endsWith(`|${PATH}`) && "payload" in row) written++;
    return key === undefined ? put.call(this, row) : put.call(this, row, key);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  return () => {
    const count = written;
    written = 0;
    return count;
  };
}

test("a list that repeats itself is not written again, unless the device no longer holds it", async () => {
  const listsWritten = countListsWritten();
  const { reload } = await mountScreen("leads", "manager");
  expect(listsWritten()).toBe(1);
  expect([await reload(), listsWritten()]).toEqual([true, 0]);

  // As another tab does when somebody else signs in there.
  await forgetCopiesOfOthers([]);
  expect(await savedHiring(PATH)).toBeUndefined();
  // The reload finishes before the count is taken, and each retry sees only the writes since the
  // previous one.
  await expect.poll(async () => [await reload(), listsWritten()]).toEqual([true, 1]);
});
