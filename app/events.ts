import { expose, globals } from "../lib/globals";
import { forward } from "./blocks/bridge";

/** A screen that is only a frame so far has nothing to add to, and a silent button would look broken. */
function contextAction(route: string): void {
  const screen = globals.screenOf(route);
  if (screen) screen.add?.();
  else if (document.querySelector("[data-route-page]:not([hidden]) .screen-pending")) {
    globals.showToast(`Раздел «${globals.ROUTES[route]?.title}» пока недоступен`, "info");
  } else {
    globals.FAB_ACTIONS[route]?.();
  }
}

function bindEvents(): void {
  const events = globalThis.TarkelAppEvents;
  if (!events) throw new Error("[events] the app events module did not load");
  events.bindEvents({
    ...forward(...events.requiredDependencies),
    contextAction,
  });
}

expose({ bindEvents });
