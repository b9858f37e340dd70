/*
 * Joins the door to the running page: it makes the host from the shell's dialogs, requests and
 * routing, and the door from the build's entries. Host and door need each other, as an area may
 * ask the host to load another. `openDoor` then puts the door's names among the globals, and until
 * it is called they are not exposed from here.
 */
import { expose } from "../../lib/globals";
import { readJsonSafe } from "../../lib/net/api";
import { endTyping } from "../../lib/screen/free-hands";
import { mayChangeCity } from "../../lib/screen/kept-dialogs";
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
  // "home" and "#home" both become "#home".
  const address = fragment.replace(/^#?/, "#");
  const isNew = location.hash !== address;
  // An assigned address is told of only later. The router opens it by this event, as dialogs, menus and the running day do.
  if (isNew) history.pushState(null, "", address);
  // `pushState` fires no `hashchange`, so it is sent by hand. With the same address, or before
  // there is a route, the router is run directly; its failure is swallowed because the answer
  // comes from the wait below.
  if (isNew && state.route) dispatchEvent(new HashChangeEvent("hashchange"));
  else applyRoute().catch(() => undefined);
  // False also when another route has won in the meantime.
  return (await waitForLatestRoute()) === true && state.route === routeNamedBy(fragment);
}

async function selectCity(code: string): Promise<boolean> {
  // The city stays the same, so typing is not ended and nothing is asked.
  if (code === state.summaryCity) return setCurrentCity(code);
  // Whoever taps a notification types no more, and waits for what a half-filled form asks.
  endTyping();
  return (await mayChangeCity()) && setCurrentCity(code);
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
  selectCity,
  navigate,
  reveal: async (route, target) => (await navigate(route)) && visits.reveal(target),
  // `door` is declared further down, so it may be read only when called, not while the host is
  // being made.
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
