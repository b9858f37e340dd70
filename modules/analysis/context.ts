import type { AnalysisInsights } from "../../contracts/analysis";
import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import type { ReadStatus } from "../../lib/screen/read-notice";
import type { MonthSheet } from "./month/sheet";

/** The order of the tab bar. A tab that is not in `tabs.ts` is not offered. */
const TAB_IDS = ["days", "points", "cities", "regional", "insights", "cash-pace", "hiring"] as const;
export type TabId = (typeof TAB_IDS)[number];

/** What every tab is given. Each member answers for the moment of the call. */
export interface Analysis {
  readonly host: Host;
  /** Holds the view bar and every tab's place: bind controls here, with `bindActions`. */
  readonly page: HTMLElement;
  /** "YYYY-MM". The city is the host's. */
  month(): string;
  /** Only ever of the chosen city and month. */
  sheet(): MonthSheet | undefined;
  /** The month before, for comparisons. Nothing until it is read, and after a failure. */
  previousSheet(): MonthSheet | undefined;
  previousStatus(): ReadStatus;
  /** Read again after every change of the sheet, so that both tell of the same day. */
  insights(): AnalysisInsights | undefined;
  insightsStatus(): ReadStatus;
  reloadInsights(): Promise<boolean>;
  /** As if its name in the bar had been pressed. */
  openTab(id: TabId): unknown;
  /** Paints the open tab from what is held now. Cheap when nothing has changed. */
  repaint(): void;
}

/** What the screen asks of a tab. */
export interface Tab {
  readonly id: TabId;
  readonly label: string;
  /** It shows no month, so none is offered to choose. */
  readonly hasNoMonth?: boolean;
  /** On a phone its filters come out by the bar's «…». */
  readonly hasMore?: boolean;
  /** It asks for `previousSheet`. */
  readonly comparesMonths?: boolean;
  /** The city whose changes reload it, empty for the whole network's; the chosen city's unless said. */
  liveCity?(): string;
  /** Asked at every paint, so that a withdrawn right takes the tab away. */
  isAllowed?(): boolean;
  /** A visit begins, or another city or month was chosen. Before anything is painted or read for it. */
  reset?(): void;
  /** Runs while the tab is open. Without a read of its own it is also told that there is no sheet. */
  paint(place: HTMLElement): void;
  /** Only for a tab that does not stand on the month's sheet: a `createRead`, or what does the same. */
  read?: {
    /** For the bar, which says when the tab was last confirmed. */
    readonly status?: ReadStatus;
    load(visit: Visit): Promise<boolean>;
    refresh(context: LiveReloadContext): Promise<boolean>;
  };
}
