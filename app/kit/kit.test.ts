import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { state } from "../state";
import { arenaReview } from "./arena-review";
import { reportWorkdaySaveError } from "./save-error";

let actor: string;

beforeEach(() => {
  actor = "17";
  vi.stubGlobal("TarkelDayPlanBridge", { getActorKey: () => actor });
  vi.stubGlobal("currentCity", () => state.summaryCity);
});

afterEach(() => vi.useRealTimers());

test("a run of save errors marks the badge each time and toasts once in 8 s", () => {
  vi.useFakeTimers();
  const [badge, toast] = [vi.fn(), vi.fn()];
  vi.stubGlobal("setWorkdaySaveState", badge);
  vi.stubGlobal("showToast", toast);
  for (const message of ["Нет сети", "Опять", ""]) {
    reportWorkdaySaveError(message);
    vi.advanceTimersByTime(4500);
  }
  expect(badge.mock.calls.flat()).toEqual(["error", "error", "error"]);
  expect(toast.mock.calls.map(([message]) => message)).toEqual(["Нет сети", "Не удалось сохранить в базу"]);
});

test.each<[string, () => unknown]>([
  ["the city", () => Object.assign(state, { summaryCity: "primorsk" })],
  ["the date", () => Object.assign(state, { date: "2026-07-15" })],
  ["the viewed employee", () => Object.assign(state, { portalEmployee: { id: 4 } })],
  ["observer mode", () => vi.stubGlobal("TarkelObserverMode", { isReadOnly: () => true })],
])("an arena check ends with a change of %s", (_what, change) => {
  const stillCurrent = arenaReview.captureContext();
  expect(stillCurrent()).toBe(true);
  change();
  expect(stillCurrent()).toBe(false);
});

test.each([
  { button: "Поставить", actorMeanwhile: "17", confirmed: true },
  { button: "Назад", actorMeanwhile: "17", confirmed: false },
  { button: "Поставить", actorMeanwhile: "", confirmed: false },
])(
  "the review answers $confirmed to $button by actor $actorMeanwhile",
  async ({ button, actorMeanwhile, confirmed }) => {
    const answer = arenaReview.confirm({ rows: [["Ставка", "500 ₽"]], action: "Поставить" });
    actor = actorMeanwhile;
    await page.getByRole("button", { name: button }).click();
    expect([await answer, document.querySelector("dialog")]).toEqual([confirmed, null]);
  },
);
