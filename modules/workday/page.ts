// What the parts around the engine stand on. The screen sets it once, when it is mounted, before any of them runs.
import type { Host } from "../../contracts/host";
import type { AppState } from "../../contracts/state";
import { findElements } from "../../lib/dom/elements";
import { createEngine } from "./controller/engine";
import { listen } from "./controller/listeners";
import { operationsOf, type WorkdayOperations } from "./controller/operations";
import { WORKDAY_ELEMENTS, type WorkdayElements } from "./elements";
import type { DayView } from "./view/day-view";

export let host: Host;
export let state: AppState;
export let elements: WorkdayElements;
/** The open day: its reads, its edits and their way to the server. */
export let engine: WorkdayOperations;

export function takePage(mountedHost: Host, view: DayView): void {
  host = mountedHost;
  state = host.state;
  elements = findElements(WORKDAY_ELEMENTS);
  const context = createEngine(host, elements, view);
  listen(context);
  engine = operationsOf(context);
}
