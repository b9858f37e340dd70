import { expose } from "../../lib/globals";
import { readJsonSafe } from "../../lib/net/api";
import { setCurrentCity } from "../../shell/city-shell/city-change";
import { safelyRunTarkelMotion } from "../../shell/kit/motion/start";
import { askConfirm } from "../../shell/kit/safety-dialogs/confirm";
import { askDangerAction } from "../../shell/kit/safety-dialogs/danger";
import { askPrompt } from "../../shell/kit/safety-dialogs/prompt";
import { fetchScoped } from "../../shell/network/requests";
import { captureStay } from "../../shell/on-screen";
import { routeNamedBy } from "../../shell/routing/route-choice";
import { applyRoute, waitForLatestRoute } from "../../shell/routing/router";
import { visits } from "../../shell/routing/visits";
import { elements, state } from "../../shell/state";
import { showToast } from "../../shell/toast/toast";
import { createDoor } from "./door";
import { fetchEntry } from "./fetch-entry";
import { createHost } from "./host";

/** What the build found. A module test has no build. */
declare const __ENTRIES__: string | undefined;

async function navigate(fragment: string): Promise<boolean> {
  const address = fragment.replace(/^#?/, "#");
  // Pushed, not assigned: the route is applied here, once, and not again by the fragment's listener.
  if (location.hash !== address) history.pushState(null, "", address);
  applyRoute().catch(() => undefined);
  return (await waitForLatestRoute()) === true && state.route === routeNamedBy(fragment);
}

const host = createHost({
  state,
  transport: { request: fetchScoped, readJsonSafe },
  signal: new AbortController().signal,
  toast: showToast,
  confirm: askConfirm,
  prompt: askPrompt,
  danger: askDangerAction,
  capture: captureStay,
  selectCity: setCurrentCity,
  navigate,
  reveal: async (route, target) => (await navigate(route)) && visits.reveal(target),
  load: (id): Promise<boolean> => door.load(id),
});

export const door = createDoor({
  entries: typeof __ENTRIES__ === "string" ? JSON.parse(__ENTRIES__) : [],
  fetchEntry,
  host,
  elements,
  onMounted() {
    safelyRunTarkelMotion((motion) => motion.onMarkupMounted());
  },
});

export function openDoor(): void {
  expose({ ...door.names, screenOf: door.screenOf });
}
