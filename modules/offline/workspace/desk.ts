import type { CityRecord } from "../../../contracts/city";
import type { OperationRead } from "../../../contracts/offline-operations";
import type { ActionsSnapshot } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Reply } from "../../../contracts/reply";
import type { FormDesign, OpenForm } from "./form/design";

/** One saved reply as its domain's forms see it. */
export interface Section {
  domain: string;
  /** With its query, as the read that saved it. */
  path: string;
  value: Reply;
  /** Of the reply's own lease: a city's code, or "personal", "global", "common" or "all". */
  city: string;
  isReadOnly: boolean;
  askedAt: number;
  expiresAt: number;
}

/** The place in the journal that is shown; all sections of one drawing share it. */
export interface JournalPage {
  readonly offset: number;
  readonly limit: number;
  /** Rows met so far, shown or not. */
  index: number;
  /** Rows shown. */
  count: number;
  hasMore: boolean;
}

/** What the open workspace gives to the forms of a domain. */
export interface Desk {
  /** False once it is closed, or somebody else is acting. Ask after every wait, and stop without a trace. */
  current(): boolean;
  writable(): boolean;
  profile(): SignedInProfile;
  /** All saved reads of this person, of every domain. */
  snapshots(): Promise<OperationRead[]>;
  rows(): Promise<ActionsSnapshot>;
  cityTitle(code: string): string;
  /** Empty after a start without a network that knows none. */
  cities(): readonly CityRecord[];
  /** In the city's currency, as far as the device knows it. */
  sumIn(code: string, units: number): string;
  /** Writes the status line. */
  message(text: string): void;
  /** Draws the chosen section again. */
  render(): void;
  /** Draws the queue again. */
  queueChanged(): void;
  /** Closes the workspace when the work answers true, and says `otherwise` when it does not. */
  leaveFor(open: () => unknown, otherwise?: string): Promise<void>;
  /** Ends with the workspace. */
  readonly signal: AbortSignal;

  /** What this drawing has shown. Sections overlap and come newest first, so the newest copy of a record wins. */
  readonly seen: Set<string>;
  readonly journal: JournalPage;
  /** Adds one collapsed form, unless this person may change nothing. Its controls are built when it is first opened. */
  form(place: Element, section: Section, design: FormDesign): void;
  /** Draws one page of the rows, with its controls above and below. */
  pagedRows<Row>(rows: readonly Row[], key: string, place: Element, draw: (row: Row) => void, size?: number): void;
  /** What opens a file registers how to let it go; that happens at the next drawing and at the end. */
  onRelease(release: () => void): void;

  /** The forms on screen whose proposal is queued, by its key. */
  readonly waiting: Map<string, OpenForm>;
  /** Keys of the forms that the person has opened, so that a new drawing shows them open again. */
  readonly opened: Set<string>;
  /** The opened forms of this drawing, which is shown once they are built: nothing jumps under the person's finger. */
  readonly building: Promise<unknown>[];
  /** Why sections have been read anew since the person last asked for it: keys of proposals, and paths. */
  readonly reread: Set<string>;
}

/** Adds what one saved section of its domain shows: a list to read, forms, or both. */
export type SectionForms = (place: HTMLElement, section: Section, desk: Desk) => void | Promise<void>;
