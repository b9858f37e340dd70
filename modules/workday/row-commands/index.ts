import { publish } from "../../../lib/publish";
import type { RowCommands, WorkdayContext } from "../context";
import { createRowDeletion } from "./delete-row";
import { createSaveQueue } from "./save-queue";

/** The only writer of single rows: their saves and their deletion. */
function create(context: WorkdayContext): RowCommands {
  const queue = createSaveQueue(context);
  return Object.freeze({ ...queue, ...createRowDeletion(context, queue) });
}

export const workdayRowCommands = publish("TarkelWorkdayRowCommands", { create });
