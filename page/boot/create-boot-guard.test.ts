/*
 * Drives the boot guard with fake timers on a page that holds nothing but an empty splash, and
 * judges it by what a person would see there: the heading, the phase line and the offline button.
 * The phase line exists only on the failure screen, so undefined means that nothing has failed
 * yet.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createBootGuard } from "./create-boot-guard";

const phase = () => document.querySelector("[data-boot-phase]")?.textContent;
const offlineButton = () => document.querySelector<HTMLButtonElement>("#tarkelBootOffline");

beforeEach(() => {
  vi.useFakeTimers();
  // Without this element `fail` returns early and paints nothing.
  document.body.innerHTML = '<div id="bootSplash" aria-hidden="true"></div>';
});
afterEach(() => vi.useRealTimers());

it("fails after 90 s however often the stages restart", () => {
  const guard = createBootGuard(() => {});
  // Two rounds, at 0 and 40 s. The 60 s asked for are cut to 45, and each round lasts 40, so no
  // stage runs out. The last stage starts at 80 s and would end at 100, which leaves only the
  // limit of the whole boot to fire at 90.
  for (let second = 0; second < 80; second += 40) {
    guard.stage("data", 60_000);
    vi.advanceTimersByTime(40_000);
  }
  guard.stage("render");
  expect(phase()).toBeUndefined();
  vi.advanceTimersByTime(10_000);
  expect(phase()).toBe("Открытие интерфейса");
});

it("keeps the reason that it was given, also when its stage's time is up", () => {
  const guard = createBootGuard(() => {});
  guard.stage("data", 12_000);
  guard.fail({ title: "У тебя сейчас нет города", detail: "" });
  vi.runAllTimers();
  expect(document.querySelector("h1")?.textContent).toBe("У тебя сейчас нет города");
});

it("leaves the splash to the caller and never fails once finished", () => {
  const guard = createBootGuard(() => {});
  guard.finish();
  guard.fail();
  vi.runAllTimers();
  expect(document.getElementById("bootSplash")?.childElementCount).toBe(0);
});

it.each([
  [async () => false, "Нет действующего сохранённого доступа. Подключись к интернету и повтори."],
  [async () => "Своя причина", "Своя причина"],
  [() => Promise.reject(new Error()), "Не удалось открыть сохранённую CRM. Подключись к интернету и повтори."],
])("a double click runs the offline handler once and shows its outcome (%#)", async (outcome, text) => {
  const guard = createBootGuard(() => {});
  const handler = vi.fn<() => unknown>(outcome);
  guard.fail();
  expect(offlineButton()?.disabled).toBe(true);
  guard.setOfflineHandler(handler);
  offlineButton()?.click();
  offlineButton()?.click();
  // Moves no time, but lets the handler's promise settle before the result is read.
  await vi.advanceTimersByTimeAsync(0);
  expect([handler.mock.calls.length, phase(), offlineButton()?.disabled]).toEqual([1, text, false]);
});

it.each([
  ["profile", 1],
  ["data", 0],
] as const)("after a failure in stage %s the returning network reloads %i times", (stage, reloads) => {
  const reload = vi.fn();
  const guard = createBootGuard(reload);
  guard.stage(stage);
  // The guard counts a network as returned only after it has seen it go.
  dispatchEvent(new Event("offline"));
  guard.fail();
  dispatchEvent(new Event("online"));
  // The second event must not start another reload.
  dispatchEvent(new Event("online"));
  expect(reload).toHaveBeenCalledTimes(reloads);
});
