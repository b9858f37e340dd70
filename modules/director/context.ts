import type { DirectorSummary } from "../../contracts/director";
import type { Host } from "../../contracts/host";
import type { DirectorReads } from "./reads";
import type { DirectorView } from "./reads/data";

/** What every part of the board is given. Each member answers for the moment of the call. */
export interface Director {
  readonly host: Host;
  /** Holds the view bar and every view's sections: bind controls here, with `bindActions`. */
  readonly board: HTMLElement;
  readonly reads: DirectorReads;
  isOpen(): boolean;
  view(): DirectorView;
  /** The board is open on this view. */
  shows(view: DirectorView): boolean;
  /** "YYYY-MM" */
  month(): string;
  /** Only ever of the chosen month. Null before it is read and after a denial. */
  summary(): DirectorSummary | null;
  /** The view shows at once; the promise waits for its reads. */
  setDirView(view: DirectorView): Promise<unknown>;
  /** Paints the open view from what is held now. Cheap when nothing has changed. */
  repaint(): void;
}

export interface Painting {
  /** False right after data was admitted: such a paint starts no read whose answer would paint it again. */
  revalidate: boolean;
}

type QuickAddKind = "expense" | "settle";

/** What the board asks of its parts. */
export interface Part {
  readonly views: readonly DirectorView[];
  /**
   * Runs while one of its views is open. When the summary is gone, it runs once on any view: the part then takes its
   * figures off the page.
   */
  paint(painting: Painting): void;
  /** Its views are left, for another view or another screen. */
  leave?(): void;
  /** Holds the live refresh for what the focus does not show. */
  isEditing?(): boolean;
  /** Something is typed that belongs to the month on display, which stays for it. */
  hasText?(): boolean;
  /** A choice of the add menu; «Финансы» is open and painted by then. A part ignores a kind that is not its own. */
  quickAdd?(kind: QuickAddKind): void;
}
