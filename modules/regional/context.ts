import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { RegionalRecord, RegionalSummary } from "../../contracts/regional";
import type { Visit } from "../../contracts/screen";
import type { Drafts } from "../../lib/screen/drafts";
import type { MonthStatus } from "./month/read";
import type { RegionView, Selection } from "./selection";
import type { ShiftList } from "./workday/shift-list";
import type { ShiftPeople } from "./workday/shift-people";
import type { Staff } from "./workday/staff";

/** What every part of the screen is given. Each member answers for the moment of the call. */
export interface Region {
  readonly host: Host;
  /** Holds the view bar and every view's place: bind controls here, with `bindActions`. */
  readonly root: HTMLElement;
  /** Texts that are typed and not saved yet. They outlive every repaint, read and change of view. */
  readonly drafts: Drafts;
  /** The ledger's days whose drawers are open. */
  readonly openDays: Set<string>;
  /** The shifts of a working date, with those that only this page knows. */
  readonly shifts: ShiftList;
  /** Each city's employees. */
  readonly staff: Staff;
  readonly people: ShiftPeople;
  /** The open shift editors, by the keys of their drafts. */
  readonly openShifts: Set<string>;

  selected(): Readonly<Selection>;
  /** Only ever of the chosen manager and month. Nothing before it is read, and after a denial. */
  month(): RegionalSummary | undefined;
  /** How fresh the month is, and why it is not fresher. */
  status(): MonthStatus;
  /** The workdays on screen are those of this date. */
  holdsWorkdaysOf(date: string): boolean;
  /**
   * Money may be written: the figures on screen are the server's own, read for what is chosen now. Ask before a write,
   * and again after its answer together with a `capture()` taken before it.
   */
  isConfirmed(): boolean;
  /** True while the same person looks at the same manager, view, month and date. */
  capture(): StillCurrent;

  /** Paints the open view from what is held now. Cheap when nothing has changed. */
  repaint(): void;
  /** After a write, for its key figures and marks: no older reply can be shown any more. True once fresh data is. */
  readAgain(): Promise<boolean>;
  /** Shows another view, month, date or manager, and reads what it lacks. */
  choose(change: Partial<Selection>): Promise<boolean>;
}

/** What the screen asks of its parts: one for each view. */
export interface Part {
  readonly view: RegionView;
  /** A visit begins with its view, or its tab was pressed. */
  enter?(): void;
  /** Runs while its view is open. */
  paint(place: HTMLElement, month: RegionalSummary | undefined): void;
  /** The city whose card is before the person's eyes. */
  cityInView?(): string | undefined;
  /** Only for a view with reads of its own. True once fresh data is on screen. */
  read?(options: ReadOptions): Promise<boolean>;
}

export interface ReadOptions extends Pick<Partial<LiveReloadContext>, "currentSince"> {
  /** The live refresh, or a read that follows a click: what is on screen stays until the answer. */
  quiet?: boolean;
  canContinue?: StillCurrent;
  visit?: Visit;
}

export type { RegionalRecord, RegionView, Selection };
