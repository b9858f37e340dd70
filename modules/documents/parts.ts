import { createCommands } from "./commands";
import type { Drive, Part } from "./context";
import { createQuickLinks } from "./links";

/** What the screen holds beside its listing; each part brings its own actions. */
export function createParts(drive: Drive): readonly Part[] {
  return [...createCommands(drive), createQuickLinks(drive)];
}
