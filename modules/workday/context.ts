import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import type { AppState } from "../../contracts/state";
import type { createChecksRead } from "./checks-read";
import type { createDayCommands } from "./commands";
import type { DayGate } from "./controller/gate";
import type { Device } from "./device";
import type { createDraftsAndPlan } from "./drafts";
import type { createEditor } from "./editor";
import type { WorkdayElements } from "./elements";
import type { createInitialLoad } from "./initial-load";
import type { createManualChecks } from "./manual-check";
import type { createMerge } from "./merge";
import type { createOptionalReads } from "./optional-reads";
import type { createRowCodec } from "./row-codec";
import type { createRowCommands } from "./row-commands";
import type { createSettlement } from "./settlement";
import type { DayView } from "./view/day-view";

export type Timer = ReturnType<typeof setTimeout>;

export interface JsonAnswer {
  response: Response;
  data: Reply;
}

/**
 * What the controller hands each part. A part's `create…(context)` only keeps it: it starts nothing, and it
 * reaches a sibling through `context.parts` at the moment of a call, so the order of creation never matters.
 */
export interface WorkdayContext extends Device, DayGate {
  readonly host: Host;
  readonly state: AppState;
  readonly elements: Partial<WorkdayElements>;
  readonly view: DayView;
  readonly parts: WorkdayParts;
}

export interface WorkdayParts {
  readonly codec: ReturnType<typeof createRowCodec>;
  readonly drafts: ReturnType<typeof createDraftsAndPlan>;
  readonly rowCommands: ReturnType<typeof createRowCommands>;
  readonly commands: ReturnType<typeof createDayCommands>;
  readonly merge: ReturnType<typeof createMerge>;
  readonly settlement: ReturnType<typeof createSettlement>;
  readonly initialLoad: ReturnType<typeof createInitialLoad>;
  readonly editor: ReturnType<typeof createEditor>;
  readonly checks: ReturnType<typeof createChecksRead>;
  readonly manualChecks: ReturnType<typeof createManualChecks>;
  readonly reads: ReturnType<typeof createOptionalReads>;
}
