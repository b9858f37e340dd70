/** The day list of «Сводка»: which days are open, what their drawers hold, and today's row in sight. */
import type { DirectorDay } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { isRendered } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { cityTitleByCode } from "../../../lib/domain/city";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { enterCity } from "../../../lib/screen/enter-city";
import { hasCards, showDrawer, showRow } from "../../../lib/screen/look/ledger";
import { chooseView } from "../../../lib/screen/remembered-views";
import type { Director, Part } from "../context";
import type { DirectorDayFinanceEntry } from "../reads/data";
import { dirbDrawerHtml, dirbDrawerOborotHtml, dirbDrillSkeletonHtml } from "./drawer";
import { dayListHtml, decadesHtml, shownDays } from "./list";
import { dirbDayCities } from "./money-sheet";
import { networkDay } from "./network-day";
import "./days.css";

export function createDays(director: Director): Part {
  const { host, reads } = director;
  const { dirbList, dirbDecades } = findElements({ dirbList: "element", dirbDecades: "element" });
  const open = new Set<string>();
  const lastRead = new Map<string, { figures: string; entry: DirectorDayFinanceEntry }>();
  const cityTitle = (code: string) => cityTitleByCode(host.state.cities, code);
  let showsEmpty = false;
  let isTodayOwed = true;

  /**
   * Every month read has the open days read anew. Meanwhile a drawer keeps its last answer, but only while its row
   * still has the figures that the answer belonged to.
   */
  function entryOf(day: DirectorDay): DirectorDayFinanceEntry | undefined {
    const figures = JSON.stringify(day);
    const entry = reads.data._dirbDayFin[day.date];
    if (entry && entry.status !== "loading") lastRead.set(day.date, { figures, entry });
    const last = lastRead.get(day.date);
    return last?.figures === figures ? last.entry : undefined;
  }

  function drawerHtml(day: DirectorDay): Html {
    if (!reads.data._dirbDayFin[day.date]) void reads.dirbFetchDayFin(day.date);
    const entry = entryOf(day);
    if (!entry) return dirbDrillSkeletonHtml();
    const network = entry.status === "ok" && networkDay(day, entry.cities, host.state._dirbDrillMetric);
    if (network && network.rows.length > 0) return dirbDrawerHtml(network, host.state.cities);
    return dirbDrawerOborotHtml(dirbDayCities(reads.data.dirMoney?.grid ?? [], day.date), entry.status === "error");
  }

  /** A laptop's list scrolls by itself, so the figures above it stay where they are. */
  function bringTodayIntoSight(): void {
    const row = dirbList.querySelector(".dirb-trow.is-today");
    if (!row || !isRendered(row)) return;
    isTodayOwed = false;
    showRow(row);
  }

  /** An emptied list forgets where it was scrolled to. A phone's page does not. */
  function oweTodayAgain(): void {
    isTodayOwed ||= !hasCards();
  }

  function paint(): void {
    const summary = director.summary();
    const today = host.city.businessDate();
    if (!summary) {
      lastRead.clear();
      oweTodayAgain();
    }
    patch(dirbList, summary ? dayListHtml({ summary, today, showsEmpty, open, cityTitle, drawerHtml }) : html``);
    patch(dirbDecades, summary ? decadesHtml(summary, today) : html``);
    if (summary) void globals.sweepTableColumns();
    if (isTodayOwed) bringTodayIntoSight();
  }

  /** Opening always reads, which is how a failed day is tried again. */
  function openDay(date: string): void {
    open.add(date);
    lastRead.delete(date);
    void reads.dirbFetchDayFin(date);
  }

  function dirbToggleDay(date: string): void {
    if (!open.delete(date)) openDay(date);
    paint();
    showDrawer(dirbList.querySelector(`[data-date="${date}"]`));
  }

  /** Folding takes the hidden days along, so that none comes back open. */
  function toggleAllDays(): void {
    const summary = director.summary();
    const days = summary ? shownDays({ summary, today: host.city.businessDate(), showsEmpty }) : [];
    const closed = days.filter(({ date }) => !open.has(date));
    if (closed.length === 0) open.clear();
    for (const { date } of closed) openDay(date);
    paint();
  }

  reads.on("drawer", () => director.shows("summary") && paint());
  bindActions(host, dirbList, {
    click: {
      "dirb-toggle": dirbToggleDay,
      "dirb-expand-all": toggleAllDays,
      "dirb-toggle-empty"() {
        showsEmpty = !showsEmpty;
        paint();
      },
      "dirb-metric": (metric) => chooseView(host.state, "_dirbDrillMetric", metric) && paint(),
      "dirb-go-day": (city, { dataset }) => enterCity(host, city, "today", dataset.dirbGoDate),
    },
  });

  return {
    views: ["summary"],
    paint,
    leave() {
      isTodayOwed = true;
    },
  };
}
