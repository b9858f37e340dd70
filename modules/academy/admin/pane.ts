import type { Host } from "../../../contracts/host";
import type { LiveReloadContext } from "../../../contracts/live";

/** What the settings' tab «Академия» asks of one of its two panes. */
export interface AdminPane {
  /** The pane is on screen, perhaps not for the first time: a form that is open must keep its text. */
  open(): unknown;
  /** The live refresh: `true` once fresh data is on screen, nothing where the pane has nothing that moves. */
  refresh?(context: LiveReloadContext): unknown;
}

export type PaneFactory = (host: Host, box: HTMLElement) => AdminPane;
