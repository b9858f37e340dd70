// What every part of the area stands on. The entry sets it once, when it is mounted.
import type { Host, HostCity } from "../../contracts/host";
import type { AppState } from "../../contracts/state";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";

type PresenceHost = Pick<Host, "state" | "transport" | "toast"> & { city: Pick<HostCity, "code" | "select"> };

export let host: PresenceHost;
export let state: AppState;

export function takePage(mountedHost: PresenceHost): void {
  host = mountedHost;
  state = host.state;
}

export function ownId(): string {
  return asText(state.profile?.id);
}

export function routeLabel(route: string): string {
  const entry = Object.entries(globals.ROUTES).find(([key]) => key === route)?.[1];
  return entry?.eyebrow || entry?.title || "";
}
