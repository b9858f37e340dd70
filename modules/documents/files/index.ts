// Copies on the device, and what is done with many files at once.
import type { Road } from "../commands/road";
import type { Drive, Part } from "../context";
import { createBulkRemoval } from "./bulk-removal";
import { createCopies } from "./copies";
import { createSelection } from "./selection";
import { createWorks } from "./works";
import "./files.css";

export function createFiles(drive: Drive, road: Road): readonly Part[] {
  const works = createWorks(drive);
  return [createCopies(drive, works), createSelection(drive, works), createBulkRemoval(drive, works, road)];
}
