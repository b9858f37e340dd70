/*
 * Publishes `bindEvents`, which hands the events module the globals it names as required, plus a
 * `contextAction` that calls `add` on the route's screen.
 */
import { forward } from "../lib/bridge";
import { expose, globals } from "../lib/globals";

function contextAction(route: string): void {
  globals.screenOf(route)?.add?.();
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
