/*
 * Checks when the board is repainted: with a live tick, one frame after a keystroke, or at a pause
 * in typing. A spy takes the painter's place and is registered anew for each test. Timers are
 * faked but animation frames are real, so the tests advance both in turn.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import {
  leaveToTick,
  noteRepaint,
  paintedOnce,
  repaintAfterKeystrokes,
  repaintIsComing,
  typingPause,
} from "./keystroke";

const paint = vi.fn();

beforeEach(() => {
  const listening = new AbortController();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // The id matters: only inputs inside `#betaBoard` count as typing.
  document.body.innerHTML = '<div id="betaBoard"><input><button></button></div>';
  paint.mockReset();
  repaintAfterKeystrokes(paint, listening.signal);
  onTestFinished(() => {
    // Pending pauses and ticks live in module variables, so they are run out while the timers are
    // still fake; otherwise they would leak into the next test.
    vi.runAllTimers();
    vi.useRealTimers();
    listening.abort();
  });
});

test("the new checks of a tick are painted with its day, or by themselves when the day leaves them out or hangs", async () => {
  // `noteRepaint` clears the debt that `leaveToTick` has just made, so the end of the tick paints
  // nothing.
  await paintedOnce(async () => leaveToTick() && noteRepaint());
  expect(paint).not.toHaveBeenCalled();
  await paintedOnce(async () => leaveToTick());
  expect(paint).toHaveBeenCalledTimes(1);

  // This read never settles, so only the patience timer can end the tick.
  void paintedOnce(() => new Promise(() => leaveToTick()));
  vi.advanceTimersByTime(1000);
  expect(paint).toHaveBeenCalledTimes(2);
  expect(leaveToTick()).toBe(false);
});

test("a tick that is overtaken leaves its debt to the next, for which the same checks are nothing new", async () => {
  void paintedOnce(() => new Promise(() => leaveToTick()));
  // The second read brings nothing itself, but it has inherited the debt and paints it on ending.
  await paintedOnce(async () => {});
  expect(paint).toHaveBeenCalledTimes(1);
});

test("the figures follow once the key is let go of, and do not wait for one that is held down", async () => {
  const field = document.querySelector("input");
  const send = (...types: string[]) => {
    for (const type of types) field?.dispatchEvent(new Event(type, { bubbles: true }));
  };
  // Mirrors `afterNextFrame`: a real frame, then the zero timer set within it.
  const frame = async () => {
    await new Promise(requestAnimationFrame);
    await vi.advanceTimersByTimeAsync(0);
  };
  send("keydown", "input");
  await frame();
  expect(paint).not.toHaveBeenCalled();
  send("keyup");
  await frame();
  expect(paint).toHaveBeenCalledTimes(1);

  send("keydown", "input");
  await frame();
  // 200 ms is the longest wait for a release, and still short of the 500 ms pause, whose own
  // repaint would blur the count.
  await vi.advanceTimersByTimeAsync(200);
  await frame();
  expect(paint).toHaveBeenCalledTimes(2);
});

test("news waits for a pause in typing, a press ends it, and nobody types so long that no news comes", async () => {
  const [field, button] = document.querySelectorAll<HTMLElement>("input, button");
  const type = () => field?.dispatchEvent(new Event("focusin", { bubbles: true }));
  expect([repaintIsComing(), typingPause()]).toEqual([false, undefined]);

  type();
  const pause = typingPause();
  expect(repaintIsComing()).toBe(true);
  // A click outside a text field cuts the pause to a zero timer.
  button?.click();
  vi.advanceTimersByTime(0);
  await pause;
  expect([repaintIsComing(), paint.mock.calls.length]).toEqual([false, 1]);

  type();
  const endless = typingPause();
  // Eight steps of 200 ms make 1600, past the 1500 ms limit, while each event restarts the pause
  // before it can end.
  for (let key = 0; key < 8; key++) {
    vi.advanceTimersByTime(200);
    type();
  }
  await endless;
  expect(repaintIsComing()).toBe(true);
});
