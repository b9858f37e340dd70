import type { HomeDashboardCity, HomeDashboardReply, MyDayReply } from "../../contracts/home";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { LiveBoardReply } from "../../contracts/live-board";
import type { Read } from "../../lib/screen/read";

/** What every part of Home is given. Each member answers for the moment of the call. */
export interface Home {
  readonly host: Host;
  /** Bind controls inside it, with `bindActions`. */
  readonly page: HTMLElement;
  /** Their data is only ever of `date()`: there is none while another date's reply is awaited. */
  readonly dashboard: Read<HomeDashboardReply>;
  readonly myDay: Read<MyDayReply>;
  /** Never asked for by those who may not see it. */
  readonly liveBoard: Read<LiveBoardReply>;
  /** Home is open in this presentation. */
  shows(presentation: Presentation): boolean;
  /** The date that the person picked, else the current city's operational day. */
  date(): string;
  /** Otherwise every city shows its own running day, and `date()` is that of the current one. */
  isPicked(): boolean;
  /** Paints the active board from what is held now. Cheap when nothing has changed. */
  paintHome(): void;
  /**
   * Switches the city, then opens its workday: of the given date, else of the picked one, else the city's own running
   * day, which begins hours earlier further east. A refused switch stays on Home.
   */
  openHomeCityWorkday(city: string, date?: string): Promise<void>;
}

export type Presentation = "board" | "classic";

/** What Home asks of its parts, and only while their presentation shows. */
export interface Part {
  readonly presentation: Presentation;
  /** Its presentation has come on screen. The signal fires when it goes: pass it to the part's own reads. */
  open?(stay: { signal: AbortSignal }): void;
  /**
   * From what is held now: on opening, and whenever a read starts, ends or loses its data. The live refresh of the
   * dashboard and of My Day repaints the board only; the classic blocks keep the figures of the last manual read.
   */
  paint?(): void;
  /** The live board's data or status has changed. */
  paintLive?(): void;
  /** A manual read of the dashboard has left. What needs nothing of it travels beside it. */
  loadBeside?(force: boolean): void;
  /** A manual read has brought the dashboard, also a saved one. What follows it starts here; Home does not wait. */
  dashboardLoaded?(force: boolean): void;
  /** The live refresh has brought other figures. */
  figuresChanged?(): void;
  /** The pace strip of a city's card on the board. */
  cityPaceHtml?(city: HomeDashboardCity): Html | undefined;
}

declare global {
  interface Globals {
    /** The date that the person has picked on Home, if any. */
    homePickedDate(): string | undefined;
    /** On Home the city's workday, anywhere else the card of its day. */
    openHomebCityDrill(city: string): Promise<void>;
  }
}
