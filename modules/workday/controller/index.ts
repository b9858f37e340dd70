// The workday screen: one city's business day, kept between the operator's hands, the device and the server.
// It does nothing until the shell binds it; `engine.ts` puts the owners together.
import { publish, requireBridge } from "../../../lib/publish";
import type { WorkdayBridge } from "../context";
import { createEngine } from "./engine";
import { listen } from "./listeners";
import { operationsOf, type WorkdayOperations } from "./operations";

let bound: { bridge: WorkdayBridge; operations: WorkdayOperations } | undefined;

function bind(bridge: WorkdayBridge): WorkdayOperations {
  requireBridge("TarkelWorkdayScreen", bridge);
  if (bound && bound.bridge !== bridge) throw new Error("TarkelWorkdayScreen is already bound to another bridge");
  if (!bound) {
    const context = createEngine(bridge);
    listen(context);
    bound = { bridge, operations: Object.freeze(operationsOf(context)) };
  }
  return bound.operations;
}

/** Asked before the page may reload itself, perhaps long before the screen is bound. */
function hasPendingWrites(): boolean {
  return bound?.operations.hasPendingWrites() ?? false;
}

export const workdayScreen = publish("TarkelWorkdayScreen", {
  bind,
  hasPendingWrites,
  hasPendingWorkdayWrites: hasPendingWrites,
});

declare global {
  var TarkelWorkdayScreen: typeof workdayScreen | undefined;
}
