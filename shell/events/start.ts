/*
 * Hands the app events module a bridge with the functions it names, and throws if the module is
 * absent.
 */
import { forward } from "../../lib/bridge";
import { expose } from "../../lib/globals";

function bindEvents(): void {
  const events = globalThis.TarkelAppEvents;
  if (!events) throw new Error("[events] the app events module did not load");
  events.bindEvents(forward(...events.requiredDependencies));
}

expose({ bindEvents });
