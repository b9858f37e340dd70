/*
 * Follows a run of save errors on a fake clock, with the badge and the toast replaced by spies.
 */
import { afterEach, expect, test, vi } from "vitest";
import { reportWorkdaySaveError } from "./save-error";

afterEach(() => vi.useRealTimers());

test("a run of save errors marks the badge each time and toasts once in 8 s", () => {
  vi.useFakeTimers();
  const [badge, toast] = [vi.fn(), vi.fn()];
  vi.stubGlobal("setWorkdaySaveState", badge);
  vi.stubGlobal("showToast", toast);
  for (const message of ["Нет сети", "Опять", ""]) {
    reportWorkdaySaveError(message);
    // The errors come at 0, 4.5 and 9 s. The second falls within the 8 s after the first toast;
    // the third is past them, and its empty message brings up the default text.
    vi.advanceTimersByTime(4500);
  }
  // Set right by the network, the device's clock goes back.
  vi.setSystemTime(Date.now() - 3_600_000);
  reportWorkdaySaveError("Снова нет сети");
  expect(badge.mock.calls.flat()).toEqual(["error", "error", "error", "error"]);
  expect(toast.mock.calls.map(([message]) => message)).toEqual([
    "Нет сети",
    "Не удалось сохранить в базу",
    "Снова нет сети",
  ]);
});
