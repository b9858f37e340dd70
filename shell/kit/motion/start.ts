import type { MotionRuntime } from "../../../contracts/motion";
import { expose } from "../../../lib/globals";
import { latePage } from "../../../lib/net/late-page";
import { later } from "../../../lib/net/later";
import { ROUTES } from "../../routing/routes";
import { state } from "../../state";

const createMotion = later(() => import("./index"), "createMotion");

let motion: MotionRuntime | undefined;

/** Feedback is decoration: its failure must never stop a save or a navigation. */
function guarded(run: () => void): void {
  try {
    run();
  } catch (error) {
    console.warn("[motion] presentation hook failed", error);
  }
}

export async function startMotion(): Promise<void> {
  await latePage;
  motion = await createMotion({ state, ROUTES });
  // What has opened before this was there is no change.
  if (state.portalMode) motion.onPortalViewSettled(state.portalTab);
  else if (state.route) motion.onRouteSettled(state.route);
}

export function safelyRunTarkelMotion(action: (motion: MotionRuntime) => void): void {
  guarded(() => motion && action(motion));
}

expose({ safelyRunTarkelMotion });
