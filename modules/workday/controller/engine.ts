/*
 * Builds the shared context for one workday and the parts that work through it. Each factory
 * receives the same context, so all of them see one state, one open scope and one acknowledgement
 * counter. Control passes between parts through `context.parts`, which is filled last.
 */
import type { Host } from "../../../contracts/host";
import { createChecksRead } from "../checks-read";
import { createDayCommands } from "../commands";
import type { WorkdayContext, WorkdayParts } from "../context";
import { type Device, thisDevice } from "../device";
import { createDraftsAndPlan } from "../drafts";
import { createEditor } from "../editor";
import type { WorkdayElements } from "../elements";
import { createInitialLoad } from "../initial-load";
import { createManualChecks } from "../manual-check";
import { createMerge } from "../merge";
import { createOptionalReads } from "../optional-reads";
import { createRowCodec } from "../row-codec";
import { createRowCommands } from "../row-commands";
import { createSettlement } from "../settlement";
import type { DayView } from "../view/day-view";
import { createDayGate } from "./gate";

/** One workday runtime: the parts, and the facts that all of them compare against. It starts nothing. */
export function createEngine(
  host: Host,
  elements: Partial<WorkdayElements>,
  view: DayView,
  device: Device = thisDevice(),
): WorkdayContext {
  // A part keeps the record and looks a sibling up only when it calls it.
  const parts: WorkdayParts = Object.create(null);
  // Run the gate once per engine: its scope and counter live in closures, and a second gate would
  // count apart from this one.
  const context = { ...device, ...createDayGate(host), host, state: host.state, elements, view, parts };
  // The literal is evaluated before the assignment, so `parts` is still empty while the factories
  // run. It is filled in place because the context already holds this very object.
  Object.assign(parts, {
    codec: createRowCodec(context),
    drafts: createDraftsAndPlan(context),
    rowCommands: createRowCommands(context),
    commands: createDayCommands(context),
    merge: createMerge(context),
    checks: createChecksRead(context),
    reads: createOptionalReads(context),
    editor: createEditor(context),
    manualChecks: createManualChecks(context),
    initialLoad: createInitialLoad(context),
    settlement: createSettlement(context),
  } satisfies WorkdayParts);
  return context;
}
