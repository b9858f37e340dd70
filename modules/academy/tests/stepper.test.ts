/*
 * Checks how the stepper moves between questions, on a fake clock and without any markup. `begin`
 * makes a fresh state with a single, a multiple and another single choice, and the tests then
 * press marks and let time pass. What they compare is the step and the answers left in that shared
 * state.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { AcademyTestRead } from "../../../contracts/academy";
import type { LearnerState } from "../frame/state";
import { createStepper } from "./stepper";

const question = (id: string, qtype: "single" | "multi") => ({ id, qtype, text: id, options: ["а", "б", "в"] });

function begin() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const questions = [question("a", "single"), question("b", "multi"), question("c", "single")];
  const state: LearnerState = { tab: "path", view: "test", test: { questions } as AcademyTestRead };
  const changed = vi.fn();
  const stepper = createStepper({ state }, changed);
  function hand(type: "pointerdown" | "click"): MouseEvent {
    const event = new MouseEvent(type);
    // An event's own time stamp does not follow the fake clock. Without this it could not be
    // compared with the moment at which the stepper moved on.
    Object.defineProperty(event, "timeStamp", { value: performance.now() });
    dispatchEvent(event);
    return event;
  }
  const press = (mark: string, value: string) => stepper.click[mark]?.(value, document.body, hand("click"));
  return { state, changed, stepper, press, comeDown: () => hand("pointerdown") };
}

test("a single choice leads on by itself, and the second half of a double tap does not answer the next question", () => {
  const { state, press } = begin();
  press("acad-pick", "0");
  press("acad-pick", "2");
  // The second pick restarts the 600 ms, so at 599 nothing has moved yet. One more millisecond
  // moves the test on, and the pick right after that is dropped.
  vi.advanceTimersByTime(599);
  expect([state.testStep, state.testAnswers]).toEqual([undefined, { a: [2] }]);
  vi.advanceTimersByTime(1);
  press("acad-pick", "1");
  expect([state.testStep, state.testAnswers]).toEqual([1, { a: [2] }]);
  vi.advanceTimersByTime(400);
  // Ticks 1, ticks 0, then unticks 1, which leaves `[0]`. A multiple choice never moves on by
  // itself.
  for (const option of ["1", "0", "1"]) press("acad-pick", option);
  vi.advanceTimersByTime(5000);
  expect([state.testStep, state.testAnswers]).toEqual([1, { a: [2], b: [0] }]);
});

test.each(["next", "prev"])(
  "a finger that comes down just before the test moves on steps over no question (%s)",
  (way) => {
    const { state, press, comeDown } = begin();
    press("acad-pick", "0");
    vi.advanceTimersByTime(550);
    // The finger comes down at 550 ms, the test moves on at 600 and the click arrives at 650. Had
    // it counted, the step would be 2 or 0 instead of 1.
    comeDown();
    vi.advanceTimersByTime(100);
    press("acad-step", way);
    expect(state.testStep).toBe(1);
    vi.advanceTimersByTime(400);
    press("acad-step", "next");
    expect(state.testStep).toBe(2);
  },
);

test("steps stay among the questions, and a test that was left does not move on", () => {
  const { state, press, changed } = begin();
  press("acad-step", "prev");
  expect(state.testStep).toBe(0);
  press("acad-pick", "0");
  // The timer still runs out here, but `advance` sees another view and does nothing.
  state.view = "map";
  vi.advanceTimersByTime(5000);
  expect(state.testStep).toBe(0);
  state.view = "test";
  for (const way of ["next", "next", "next"]) press("acad-step", way);
  press("acad-pick", "1");
  vi.advanceTimersByTime(5000);
  expect([state.testStep, state.testAnswers]).toEqual([2, { a: [0], c: [1] }]);
  press("acad-goto-q", "1");
  // Seven changes: one step back, two picks, three steps forward and one jump. A step held at the
  // edge still counts, the advance on the map does not.
  expect([state.testStep, changed.mock.calls.length]).toEqual([1, 7]);
});
