import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import type { ObzvonProgress } from "../../contracts/summary";
import type { ReadStatus } from "../../lib/screen/read-notice";
import type { Month } from "./month/model";

/** What every part of the screen is given. Each member answers for the moment of the call. */
export interface Summary {
  readonly host: Host;
  readonly page: HTMLElement;
  isOpen(): boolean;
  /** The cards are shown in place of the table and its rail. */
  isCards(): boolean;

  /** The chosen month, "YYYY-MM". The city is the host's. */
  month(): string;
  /** The city's business day lies in the chosen month. */
  isCurrentMonth(): boolean;
  /** Only ever of the chosen city and month. It stays the same object until its figures change. */
  data(): Month | undefined;
  /** The chosen month of any city, as far as it has been read. */
  dataOf(city: string): Month | undefined;
  /** What was read of another city is out of date. */
  forget(city: string): void;
  /** Read for the current month only. */
  obzvon(): ObzvonProgress | undefined;
  status(): ReadStatus;
  /** Ends with the month's read that is under way. */
  whenRead(): Promise<unknown>;
  /** The figures are the device's copy: for display only, whatever the person's rights. */
  isSaved(): boolean;

  /** Paints all parts from what they hold now. Cheap when nothing has changed. */
  repaint(): void;
  /** `repaint` for what a read has brought: one paint shows whatever else comes in that moment. */
  repaintSoon(): void;
  /** Reads the month and the parts again, without a loading look or a toast. */
  refresh(): Promise<boolean>;
}

/** What the screen asks of its parts. */
export interface Part {
  /** A visit begins, or another city or month was chosen. Before anything is painted or read for it. */
  reset?(visit: Visit): void;
  /** A person asked for a month: reads that need nothing of it travel beside it. */
  loadBeside?(visit: Visit): unknown;
  /** That month is on screen: the part starts its other reads. */
  load?(visit: Visit): unknown;
  /** The month was read again quietly, changed or not. */
  refresh?(context?: Partial<LiveReloadContext>): unknown;
  /** Also called while the part's view is hidden. */
  paint?(): void;
  /** A field is being saved: the live refresh waits. */
  isEditing?(): boolean;
}
