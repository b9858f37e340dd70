import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { Visit } from "../../contracts/screen";
import type { RosterEmployee } from "../../contracts/team";
import { type Page, pagerHtml } from "../../lib/screen/look/pager";

/** What every part of the screen is given. Each member answers for the moment of the call. */
export interface Team {
  readonly host: Host;
  /** Bind controls here, with `bindActions`. */
  readonly page: HTMLElement;
  /** The stay on the route, to end reads with. */
  visit(): Visit | undefined;
  /** The current city's, in the server's order; none until it is read. */
  employees(): readonly RosterEmployee[];
  /** The open page of a list. Another filter, search, sort, mode or city starts at the first. */
  pageWindow<Item>(items: readonly Item[]): Page<Item>;
  /** Cheap when nothing has changed. */
  repaint(): void;
}

export interface Narrowing {
  query: string;
  /** A query, a status or a level is chosen. */
  hasFilters: boolean;
}

/** The board's mode «Рейтинг». */
export interface RankView {
  /** Asked at each paint in this mode, with the people that the filters leave. It sorts them, and starts its own read. */
  html(visible: readonly RosterEmployee[], narrowing: Narrowing): Html;
  /** Its metric and month: when they change, the first page shows. */
  selection(): unknown;
}

export function teamPagerHtml(page: Page<unknown>, hasPodium = false): Html {
  return pagerHtml(page, "Страницы сотрудников", { mark: "data-team-page", prefix: hasPodium ? "После топ-3: " : "" });
}
