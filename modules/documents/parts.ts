import { createCommands } from "./commands";
import { createRoad } from "./commands/road";
import type { Drive, Part } from "./context";
import { createFiles } from "./files";
import { createQuickLinks } from "./links";

/** What the screen holds beside its listing; each part brings its own actions. */
export function createParts(drive: Drive): readonly Part[] {
  const road = createRoad(drive);
  return [...createCommands(drive, road), ...createFiles(drive, road), createQuickLinks(drive)];
}
