import { expose, globals } from "../lib/globals";
import { forward } from "./blocks/bridge";

function bindEvents(): void {
  const events = globalThis.TarkelAppEvents;
  if (!events) throw new Error("[events] the app events module did not load");
  events.bindEvents({
    ...forward(...events.requiredDependencies),
    contextAction: (route) => globals.FAB_ACTIONS[route]?.(),
  });
}

expose({ bindEvents });
