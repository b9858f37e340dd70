import type { StillCurrent } from "./globals/shell";
import type { Host } from "./host";
import type { LiveReloadContext } from "./live";

/** One stay on a route. It ends with the next route change, also one to the same route. */
export interface Visit {
  readonly route: string;
  /** The fragment without "#" and its query. It says more than the route where a screen's views have addresses. */
  readonly name: string;
  /** What follows "?" in the fragment. */
  readonly params: URLSearchParams;
  /** The fragment ended in "-beta": the board opens, whatever presentation is remembered. */
  readonly asksForBoard: boolean;
  /** Listeners, timers and reads end with it. Writes under way and the listeners for their receipts do not. */
  readonly signal: AbortSignal;
  /** Counts a read among the first loads: the live refresh and the restored scroll position wait for them. */
  track<Load>(load: Load): Load;
}

export interface Departure {
  /** Another route, or another city or business date under the same one. */
  reason: "route" | "city" | "date";
  /** False once a newer choice has been made: there is nothing to say to the person then. */
  isWanted: StillCurrent;
}

export interface RevealTarget {
  kind: string;
  id?: string | number;
  [detail: string]: unknown;
}

/** What the router, the live refresh, the city switch and jumps ask of a screen. */
export interface Screen {
  /** Paints what the screen holds and starts its reads. A returned promise is tracked. */
  open(visit: Visit): unknown;
  /** The live refresh's quiet reload; `true` once fresh data is on screen. Without it the screen is not refreshed. */
  reload?(context: LiveReloadContext): unknown;
  /** For a reload that itself keeps what is being typed: nothing holds it, and it is due this often. */
  readonly mergesEveryMs?: number;
  /** The page or the network is back, and the person's rights still hold. */
  resume?(): void;
  /** The page is about to end because the person's rights have changed: what is unsent goes to the device. */
  keepDraft?(): void;
  /** How long it may go without a reload while nothing seems to change, if not the usual 3.5 s. */
  readonly reloadsEveryMs?: number;
  /**
   * The city whose changes matter to the reload; empty for the whole network's. Without it no change is looked for, and the
   * screen is reloaded by the clock alone.
   */
  liveCity?(): string;
  /** Of a screen over several cities: the one before the person's eyes, for which an expense from the «+» is meant. */
  cityInView?(): string | undefined;
  /** Its full read is heavy, and its cursor moves with every check of every city: a move only asks for a probe. */
  readonly isProbed?: true;
  /**
   * The month, tab or filter on display: a reload that began under another one is dropped, and the device neither keeps nor
   * answers a read for it. Only what the person has chosen: what a reply sets, such as the day's id, would disown every
   * read that left beside that one. A record is replaced when it changes, never written into.
   */
  selection?(): unknown;
  /** A selector: a focused field inside it holds the reload. Without it a focused field anywhere does. */
  readonly edits?: string;
  /** Holds the reload for what the focus does not show, such as a field that is still saving. */
  isEditing?(): boolean;
  /** The city was switched under the open screen. Without it the visit ends and `open` runs anew. */
  cityChanged?(visit: Visit): unknown;
  /** The business date was changed under the open screen. Only a screen that has this is asked `mayLeave` for it. */
  dateChanged?(): unknown;
  /** Settles what is pending. A screen that answers false has told the person why. */
  mayLeave?(departure: Departure): boolean | Promise<boolean>;
  /** Shows one record. Asked once the visit's first loads have settled. */
  reveal?(target: RevealTarget): unknown;
  /** Another screen takes over; the visit's signal has fired. */
  close?(): void;
}

export interface Service {
  /** Runs once, after the first screen is drawn. */
  start(): unknown;
}

export type Role = "manager" | "recruiter" | "photographer";

type ResultOf<Name extends keyof Globals> =
  NonNullable<Globals[Name]> extends (...args: never) => infer Result ? [Result] : [never];

type NamesWhere<Verdict extends Record<keyof Globals, boolean>> = {
  [Name in keyof Globals]-?: Verdict[Name] extends true ? Name : never;
}[keyof Globals];

/** A call that may have to wait for its area can promise a value, but never hand one over at once. */
export type NameThatPromises = NamesWhere<{
  [Name in keyof Globals]-?: [Promise<never>] extends ResultOf<Name> ? true : MayAnswerNothing<Name>;
}>;
type MayAnswerNothing<Name extends keyof Globals> = [undefined] extends ResultOf<Name> ? true : false;
export type NameThatMayAnswerUndefined = NamesWhere<{ [Name in keyof Globals]-?: MayAnswerNothing<Name> }>;
export type NameThatPromisesTrue = NamesWhere<{
  [Name in keyof Globals]-?: [Promise<true>] extends ResultOf<Name> ? true : false;
}>;

/**
 * What the page knows of an entry before it is loaded. The build reads these lists from the source, so they are
 * written out as plain strings.
 */
export interface EntryLists<Offered = string, Skipped = string, Settled = string> {
  routes?: readonly string[];
  /**
   * Global names whose call loads the entry and runs then. When it cannot be loaded, they resolve with nothing. So does
   * `open…Dialog` of an entry without routes when the person has gone on to another address by then.
   */
  offers?: readonly Offered[];
  /** As `offers`, for what nobody asked for, such as a celebration after a save: nobody is told of a failed load. */
  offersQuietly?: readonly Offered[];
  /** Global names that only concern a loaded entry (repaint, close, its draft): until then they do nothing. */
  ifLoaded?: readonly Skipped[];
  /** As `ifLoaded`, for a name whose promise is awaited (flush): until then it resolves with true. */
  trueUntilLoaded?: readonly Settled[];
  /** Loaded for these roles after their first screen is drawn; then its `start` runs. */
  startsFor?: readonly Role[];
  /**
   * What the screen asks for as it opens first, whoever opens it: those requests leave together with those for its files. What
   * only some of its routes ask for follows their names: `"leads hiring /api/leads?city={city}"`. The open values are in
   * `app/door/first-reads.ts`.
   */
  firstReads?: readonly string[];
  /** Ids of entries that the screen calls as soon as it is open: their files come beside its own. */
  companions?: readonly string[];
}

/** The default export of `modules/<area>/screen.ts` or of a `<name>.entry.ts`. */
export interface Entry<Mounted = Partial<Screen & Service>> extends EntryLists {
  /** Runs once, when the markup is in the page. It returns the screen's record and the names that it lists. */
  mount(host: Host): Mounted;
}

/** An entry as the build describes it to the page. */
export interface BuiltEntry extends EntryLists {
  id: string;
  area: string;
  /** Part of its area is in the page, so its texts are in the core dictionary and it has none of its own. */
  hasCoreTexts?: boolean;
  /** Its own script is the last; the others hold what it shares with other entries. */
  scripts: readonly string[];
  /** The scripts of what it needs only after its first frame. */
  late?: readonly string[];
  /** Those of the scripts that have a sheet. */
  sheets: readonly string[];
}

declare global {
  interface Globals {
    /** The record of a route's screen, once it is loaded. */
    screenOf(route: string): Screen | undefined;
  }
}
