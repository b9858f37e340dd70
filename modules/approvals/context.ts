import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import type { Receipts } from "./receipts";

export type ViewName = "expenses" | "approved" | "penalties";

/** What the three views are given. */
export interface Approvals {
  host: Host;
  receipts: Receipts;
  /** Nothing while another route is open. */
  openView(): ViewName | undefined;
  /** Paints the open view. */
  repaint(): void;
}

export interface View {
  paint(): void;
  load(visit: Visit): Promise<boolean>;
  refresh(context?: LiveReloadContext): Promise<boolean>;
  /** Another view or route takes over. */
  leave?(): void;
}
