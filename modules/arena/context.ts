import type { Host } from "../../contracts/host";
import type { ArenaChoices, ArenaModel } from "./model";
import type { ArenaReads } from "./reads";

/** What the screen hands each of its parts. */
export interface Arena {
  readonly host: Host;
  readonly page: HTMLElement;
  readonly reads: ArenaReads;
  /** What is on screen. Taken before a dialog, it is what the person decided on, whatever is read meanwhile. */
  model(): ArenaModel;
  /** Remembers the choices, repaints and starts the reads that the section lacks. */
  choose(change: Partial<ArenaChoices>): Promise<unknown>;
  repaint(): void;
}
