/*
 * Drives the save badge through sequences of states and pauses, and compares its words and classes
 * with what a manager should read. Every test gets a new badge element, but the module under test
 * keeps its timers, its postponed state and the time of its last toast from one test to the next.
 * Time is faked, so pauses are exact to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WorkdaySaveStatus } from "../../contracts/workday-view";
import { blankRow } from "../../lib/domain/workday-row";
import { expose } from "../../lib/globals";
import { elements, state } from "../../shell/state";
import { reportSaveError, setWorkdaySaveState } from "./save-badge";

// "saved" and "draft-saved" call this on the globals, so it has to exist before the first state is
// set.
expose({ safelyRunTarkelMotion: () => {} });

beforeEach(() => {
  vi.useFakeTimers();
  state.rows = [];
  elements.saveState = document.createElement("div");
  elements.saveState.append(document.createElement("span"));
});
afterEach(() => {
  // A "saved" still in its two seconds would postpone the reads of the next test, so its timer
  // must run out before the fake clock goes.
  vi.runAllTimers();
  vi.useRealTimers();
});

/** A number is a pause in milliseconds. */
function badgeAfter(steps: readonly (WorkdaySaveStatus | number)[]): unknown[] {
  for (const step of steps) {
    if (typeof step === "number") vi.advanceTimersByTime(step);
    else setWorkdaySaveState(step);
  }
  return [elements.saveState?.textContent, elements.saveState?.className];
}

// A read that comes within 2000 ms of "saved" waits: at 1999 the confirmation still stands, at
// 2000 the read's words replace it. An error in between drops the waiting read for good.
test.each<[(WorkdaySaveStatus | number)[], string, string]>([
  [["saving", "loading"], "Сохраняю…", "dirty"],
  [["saving", "pending"], "Сохраняю…", "on-device"],
  [["saving", "error", "read-loaded"], "⚠ НЕ сохранено в базу", "dirty save-error"],
  [["saving", "error", "stale"], "Нет связи — данные могли устареть", "dirty stale"],
  [["error", "saved", "read-loaded", "loaded", 1999], "Сохранено · видно всем", ""],
  [["saved", "read-loaded", 2000], "Загружено из базы", ""],
  [["saved", "read-error"], "Не удалось загрузить рабочий день", ""],
  [["saved", "loaded", "error", 5000], "⚠ НЕ сохранено в базу", "save-error"],
])("after %j the badge says «%s»", (steps, text, classes) => {
  expect(badgeAfter(steps)).toEqual([text, classes]);
});

test.each(["error", "draft-saved"] as const)("after %s the day does not pass for saved", (status) => {
  const day = Object.assign(document.createElement("span"), { id: "dayStatus" });
  document.body.append(day);
  badgeAfter([status]);
  expect(day.className).toBe("is-outdated");
  badgeAfter(["saved"]);
  expect(day.className).toBe("");
  day.remove();
});

test("a read does not hide a row that is only on the device", () => {
  state.rows = [{ ...blankRow("a", ""), _unsynced: true }];
  expect(badgeAfter(["draft-saved", "read-loaded"])).toEqual(["Черновик сохранён", "on-device"]);
});

test("a run of save errors marks the badge each time and toasts once in 8 s", () => {
  const toast = vi.fn();
  const badges = ["Нет сети", "Опять", ""].map((message) => {
    badgeAfter(["saved"]);
    reportSaveError({ toast }, message);
    // The errors come at 0, 4500 and 9000 ms. The second falls within the 8 s and stays silent;
    // the third toasts, with the default words because its message is empty.
    vi.advanceTimersByTime(4500);
    return elements.saveState?.className;
  });
  // Set right by the network, the device's clock goes back.
  vi.setSystemTime(Date.now() - 3_600_000);
  reportSaveError({ toast }, "Снова нет сети");
  expect(badges).toEqual(["save-error", "save-error", "save-error"]);
  expect(toast.mock.calls.map(([message]) => message)).toEqual([
    "Нет сети",
    "Не удалось сохранить в базу",
    "Снова нет сети",
  ]);
});
