// Everything that changes the drive but the uploads.
import { chipHtml } from "../../../lib/screen/look/controls";
import type { Drive, Part } from "../context";
import { createMetadata } from "./metadata";
import { createMoving } from "./move";
import { createNotes } from "./note";
import { createRemoval } from "./removal";
import type { Road } from "./road";
import "./commands.css";

/**
 * Builds the four command parts from one drive and one road, and adds a part that marks waiting
 * records. That part gets a bare id, so it asks the road under both the document's key and the
 * folder's.
 */
export function createCommands(drive: Drive, road: Road): readonly Part[] {
  const isWaiting = (id: string) => road.waiting(`document:${id}`).length + road.waiting(`folder:${id}`).length > 0;
  return [
    ...[createMetadata, createRemoval, createMoving, createNotes].map((create) => create(drive, road)),
    { chipsOf: (id) => isWaiting(id) && chipHtml("Ждёт отправки", "local", "clock") },
  ];
}
