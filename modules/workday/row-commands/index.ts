import type { WorkdayContext } from "../context";
import { createRowDeletion } from "./delete-row";
import { createSaveQueue } from "./save-queue";

/** The only writer of single rows: their saves and their deletion. */
export function createRowCommands(context: WorkdayContext) {
  const queue = createSaveQueue(context);
  return { ...queue, ...createRowDeletion(context, queue) };
}
