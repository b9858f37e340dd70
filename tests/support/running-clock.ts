import { vi } from "vitest";

/**
 * Until the test ends `Date` tells a time of the test's own, which runs like the machine's and can be set with
 * `vi.setSystemTime`. `vi`'s own running clock moves in steps of 20 ms and falls behind on a busy machine: what is saved one
 * after the other would then have no order, and a real timer would fire before its time has come by `Date`.
 */
export function startClock(now: number): void {
  vi.useFakeTimers({ toFake: ["Date"], now });
  let [moment, since] = [now, performance.now()];
  Object.defineProperty(Reflect.get(Date, "clock"), "now", {
    get: () => moment + Math.trunc(performance.now() - since),
    set(next: number) {
      [moment, since] = [next, performance.now()];
    },
  });
}
