import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WorkdaySaveStatus } from "../contracts/workday-view";
import { blankRow } from "../lib/domain/workday-row";
import { expose, globals } from "../lib/globals";
import { elements, state } from "./state";
import "./save-badge";

expose({ safelyRunTarkelMotion: () => {} });

beforeEach(() => {
  vi.useFakeTimers();
  state.rows = [];
  elements.saveState = document.createElement("div");
  elements.saveState.append(document.createElement("span"));
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

/** A number is a pause in milliseconds. */
function badgeAfter(steps: readonly (WorkdaySaveStatus | number)[]): unknown[] {
  for (const step of steps) {
    if (typeof step === "number") vi.advanceTimersByTime(step);
    else globals.setWorkdaySaveState(step);
  }
  return [elements.saveState?.textContent, elements.saveState?.className];
}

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
