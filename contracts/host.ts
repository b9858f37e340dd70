import type { ConfirmOptions, DangerDecision, DangerOptions, PromptOptions } from "./dialogs";
import type { StillCurrent, ToastKind } from "./globals/shell";
import type { Reply } from "./reply";
import type { RevealTarget } from "./screen";
import type { AppState } from "./state";

/** The current city. Every member answers for the moment of the call. */
export interface HostCity {
  code(): string;
  title(): string;
  timezone(): string;
  currency(): string;
  locale(): string;
  /** The city's calendar date, never the device's. */
  today(): string;
  /** Until 08:00 it is still yesterday. */
  businessDate(): string;
  /** False when the open screen refused the switch or a newer choice took over. */
  select(code: string): Promise<boolean>;
}

/** All that an area knows of the application around it. Pure helpers are imports, other areas' names are `globals`. */
export interface Host {
  readonly state: AppState;
  readonly city: HostCity;
  /** Through the whole request chain: the offline engine, which keeps the leases, session guard, saved reads, edge route. */
  readonly transport: {
    request(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
    readJsonSafe(response: Response): Promise<Reply>;
  };
  /** For listeners that outlive a visit. It never fires in the app; a module test ends the area with it. */
  readonly signal: AbortSignal;

  toast(message: string, kind?: ToastKind): void;
  /** The text up to the first question mark is the title. */
  confirm(message?: string, options?: ConfirmOptions): Promise<boolean>;
  /** Null when cancelled; a submitted empty field is the empty text. */
  prompt(options?: PromptOptions): Promise<string | null>;
  /** Asks for the reason of a protected change. Null means: leave everything as it is. */
  danger(options?: DangerOptions): Promise<DangerDecision | null>;

  /**
   * Taken before a read or a write: true while the same person with the same rights stays on the same visit, city and date.
   * Another month or tab does not end it, so that whoever has a save under way still hears how it ended.
   */
  capture(): StillCurrent;
  /** Opens a route ("analysis", "analysis?tab=hiring") and answers whether it is on screen now. */
  navigate(fragment: string): Promise<boolean>;
  /** Opens the route and has its screen show one record. */
  reveal(route: string, target: RevealTarget): Promise<boolean>;
  /** Loads and mounts an entry ("receipts", "portal.galleries"). False when it did not come; the person was told. */
  load(entry: string): Promise<boolean>;
}
