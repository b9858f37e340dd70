/*
 * Creates the motion runtime and publishes a guarded way to run actions on it. Until `startMotion`
 * has succeeded, `motion` is undefined and `safelyRunTarkelMotion` skips its action without a
 * word. An error thrown on either path is logged and goes no further.
 */
import type { MotionRuntime } from "../../contracts/motion";
import { expose, globals } from "../../lib/globals";
import { motionRuntime } from "../../modules/kit/motion";
import { state } from "../state";

let motion: MotionRuntime | undefined;

/** Feedback is decoration: its failure must never stop a save or a navigation. */
function guarded(run: () => void): void {
  try {
    run();
  } catch (error) {
    console.warn("[motion] presentation hook failed", error);
  }
}

export function startMotion(): void {
  guarded(() => {
    motion = motionRuntime.create({ state, ROUTES: globals.ROUTES });
    expose({ TARKEL_MOTION_RUNTIME: motion });
  });
}

expose({ safelyRunTarkelMotion: (action) => guarded(() => motion && action(motion)) });
