import { expose, globals } from "../lib/globals";
import { forward } from "./blocks/bridge";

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
