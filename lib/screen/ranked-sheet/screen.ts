/**
 * A screen over a month's ranking, as a board or as a table with its rail: the read, the month, the switch.
 *
 *   const screen = createRankingScreen(host, {
 *     route: "points",
 *     path: "/api/points-analysis",
 *     elements: findElements({ … }),
 *     failure: "Не удалось загрузить лист «Анализ Точек».",
 *     refreshFailure: "Не удалось обновить точки — показаны прежние данные",
 *     paint: (ranking, isBoard) => …,
 *   });
 *   return { ...screen.record };
 *
 * A ranking is only ever that of the chosen city and month: under another choice there is none.
 */
import type { Host } from "../../../contracts/host";
import type { Screen, Visit } from "../../../contracts/screen";
import { html } from "../../dom/html";
import { patch } from "../../dom/patch";
import { isMonthIso } from "../../domain/calendar";
import { globals } from "../../globals";
import { withQuery } from "../../net/api";
import { bindActions } from "../actions";
import { bindLook } from "../look/keyboard";
import { createPresentation } from "../look/presentation";
import { monthChoiceHtml } from "../look/view-bar";
import { createRead, type Read } from "../read";
import { freshnessText } from "../read-notice";
import { parseRanking, type Ranking } from "./sheet";

interface RankingElements {
  page: HTMLElement;
  /** In the view bar: the month, the state of the read, the switch. */
  period: HTMLElement;
  status: HTMLElement;
  view: HTMLElement;
  notice: HTMLElement;
  board: HTMLElement;
  /** The `.tk-board` of the table and its rail, and the button of the rail's editor. */
  table: HTMLElement;
  editor: HTMLElement;
}

interface RankingOptions {
  route: "points" | "staff";
  path: string;
  elements: RankingElements;
  failure: string;
  /** While earlier figures of the same city and month stay on screen. */
  refreshFailure: string;
  /** Cheap when nothing has changed. Called with nothing when there is no ranking to show. */
  paint(ranking: Ranking | undefined, isBoard: boolean): void;
  /** A visit begins, or another city or month was chosen. Before anything is painted for it. */
  reset?(change: "visit" | "city" | "month"): void;
}

interface RankingScreen {
  readonly ranking: Ranking | undefined;
  isBoard(): boolean;
  month(): string;
  repaint(): void;
  /** Spread into the screen's own record. */
  record: Required<
    Pick<Screen, "open" | "cityChanged" | "reload" | "reloadsEveryMs" | "liveCity" | "selection" | "edits" | "close">
  >;
}

export function createRankingScreen(host: Host, options: RankingOptions): RankingScreen {
  const { route, path, elements, failure, refreshFailure } = options;
  const { state, city } = host;
  const currentMonth = () => city.businessDate().slice(0, 7);
  // Shared with the analysis. The current month is held as none, so that the screens follow when it turns.
  const month = () => state.analysisMonth || currentMonth();
  const presentation = createPresentation({ screen: route });
  let stay: Visit | undefined;
  let confirmedAt = 0;

  const read: Read<Ranking> = createRead(host, {
    url: () => (state.summaryCity ? withQuery(path, { city: city.code(), month: month() }) : undefined),
    parse: (reply) => parseRanking(reply, { city: city.code(), month: month(), currency: city.currency() }, failure),
    paint: repaint,
    onNews: repaint,
    paintsOnOpening: true,
    notice: () => elements.notice,
    skeletonLines: 8,
    get failure() {
      return read.data ? refreshFailure : failure;
    },
  });

  function paintStatus(): void {
    // On a phone only a failure is worth its line: a quiet one is told nowhere else.
    elements.status.classList.toggle("folds", !read.status.failure);
    patch(elements.status, html`${freshnessText(read.status, confirmedAt, city.timezone())}`);
  }

  function repaint(): void {
    if (!stay) return;
    const { data } = read;
    const isBoard = presentation.isBoard();
    patch(elements.period, monthChoiceHtml(month(), currentMonth()));
    paintStatus();
    patch(elements.view, presentation.html());
    elements.board.toggleAttribute("hidden", !data || !isBoard);
    const isTableShown = Boolean(data) && !isBoard;
    elements.table.toggleAttribute("hidden", !isTableShown);
    elements.editor.toggleAttribute("hidden", !isTableShown);
    options.paint(data, isBoard);
    if (!data || isBoard) return;
    globals.layoutSweep(route);
    void globals.sweepTableColumns();
  }

  async function confirmed(reading: Promise<boolean>): Promise<boolean> {
    const isFresh = await reading;
    if (isFresh) confirmedAt = Date.now();
    if (stay) paintStatus();
    return isFresh;
  }

  function show(visit: Visit, change: "visit" | "city" | "month"): Promise<boolean> {
    stay = visit;
    if (!read.data) confirmedAt = 0;
    options.reset?.(change);
    repaint();
    return confirmed(read.load(visit));
  }

  function chooseMonth(chosen: string): unknown {
    if (!stay || !isMonthIso(chosen) || chosen === month()) return;
    state.analysisMonth = chosen === currentMonth() ? null : chosen;
    return show(stay, "month");
  }

  bindLook(elements.page, host.signal);
  presentation.bind(elements.page, repaint, host.signal);
  bindActions(host, elements.page, {
    click: { month: chooseMonth },
    change: { "month-select": (_, select) => chooseMonth(select.value) },
  });

  return {
    get ranking() {
      return read.data;
    },
    isBoard: presentation.isBoard,
    month,
    repaint,
    record: {
      open(visit) {
        presentation.enter();
        return show(visit, "visit");
      },
      cityChanged: (visit) => show(visit, "city"),
      reload: (context) => confirmed(read.refresh(context)),
      reloadsEveryMs: 60_000,
      liveCity: city.code,
      selection: month,
      // Its other fields only search and sort: new figures may arrive while somebody is in them.
      edits: `#${route}Page textarea`,
      close() {
        stay = undefined;
      },
    },
  };
}
