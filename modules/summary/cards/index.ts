/** The month as cards: tiles, the race of the cities, days that open, and the decades. */

import type { Html } from "../../../contracts/html";
import type { Visit } from "../../../contracts/screen";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paintAttribute } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { cityFacts } from "../../../lib/domain/city";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { centreRow, hasCards, showDrawer } from "../../../lib/screen/look/ledger";
import { closeViewMore } from "../../../lib/screen/look/view-bar";
import type { Part, Summary } from "../context";
import { type Day, hasRegionalDirector, type Month } from "../month/model";
import type { Cells } from "../table/columns";
import { createCellSum } from "./cell-sum";
import { dayRowsHtml } from "./day-rows";
import { decadesHtml } from "./decades";
import { createDrawers } from "./drawers";
import { SUMB_STRIP_BLOCKS, stripDataOf } from "./month-tiles";
import { RACE_METRICS, type RaceMetric, raceHtml } from "./race";
import "./cards.css";

export function createCards(summary: Summary, { notes, marks, targets }: Cells): Part {
  const { host, page } = summary;
  const elements = findElements({
    sumBetaBoard: "element",
    sumbRace: "element",
    sumbList: "element",
    sumbDecades: "element",
    sumbSumBar: "element",
    sumbSumBtn: "button",
    sumbExpandAll: "button",
  });
  const strip = globals.makeBlockRail({
    railSel: "#sumbStrip",
    btnSel: "#sumbStripBtn",
    popSel: "#sumbStripPop",
    blocks: SUMB_STRIP_BLOCKS,
    persistKey: "tq:rail:sumbstrip",
    title: "Плитки месяца",
  });
  const drawers = createDrawers(summary, paint, (date) =>
    showDrawer(elements.sumbList.querySelector(`.sumb-trow[data-date="${date}"]`)),
  );
  const cellSum = createCellSum(elements.sumbList, paint, host.signal);
  let metric: RaceMetric = "sum";
  let showsFuture = false;
  let wasShown = false;
  let entry: { visit: Visit; isCentred: boolean } | undefined;

  /** Nothing while the marks are unread: money that was sent must never look unsent. */
  function unsentDays({ days, todayDate }: Month): Day[] | undefined {
    const due = days.filter(({ date, transfer }) => transfer > 0 && (!todayDate || date <= todayDate));
    if (due.some(({ date }) => marks.isSent(date) === undefined)) return undefined;
    return due.filter(({ date }) => !marks.isSent(date));
  }

  function cityRaceHtml(): Html {
    // An archived city, which is listed until its people are let go, races only while it is on screen.
    const cities = host.state.cities.filter((city) => city.is_active !== false || city.code === host.city.code());
    if (cities.length < 2) return html``;
    return raceHtml({
      runners: cities.map(({ code }) => ({
        code,
        ...cityFacts(cities, code),
        value: summary.dataOf(code)?.totals.total[metric],
      })),
      current: { code: host.city.code(), currency: host.city.currency() },
      metric,
      month: summary.month(),
      isHistorical: !summary.isCurrentMonth(),
    });
  }

  function paintMonth(month: Month): void {
    const regionalDirectorEnabled = hasRegionalDirector(month, host.state.cities);
    const unsent = unsentDays(month);
    strip.render(stripDataOf(month, targets.target(), { regionalDirectorEnabled, unsent }));
    patch(elements.sumbRace, cityRaceHtml());
    patch(
      elements.sumbList,
      dayRowsHtml({
        month,
        marks,
        notes,
        hasRegionalDirector: regionalDirectorEnabled,
        unsent: unsent ?? [],
        showsFuture,
        isSelected: cellSum.has,
        drawerHtml: drawers.html,
      }),
    );
    patch(elements.sumbDecades, decadesHtml(month, targets));
    patch(elements.sumbSumBar, cellSum.barHtml(month));
  }

  function paintNothing(): void {
    const { sumbRace, sumbList, sumbDecades, sumbSumBar } = elements;
    strip.render(undefined);
    for (const part of [sumbRace, sumbList, sumbDecades, sumbSumBar]) patch(part, html``);
  }

  function paintTools(): void {
    const [iconName, label] = drawers.areAllOpen()
      ? ["chevrons-up", "Свернуть все"]
      : ["chevrons-down", "Развернуть все"];
    patch(elements.sumbExpandAll, html`<span data-key="${iconName}">${icon(iconName)}</span>${label}`);
    paintAttribute(elements.sumbSumBtn, "aria-pressed", String(cellSum.isOn()));
    elements.sumBetaBoard.classList.toggle("sum-mode", cellSum.isOn());
    // On a phone whoever picks sums sees the way out of it.
    elements.sumbSumBtn.parentElement?.classList.toggle("folds", !cellSum.isOn());
  }

  /** The page moves only where a visit begins with the cards: later it would move from under the pointer. */
  function centreToday(cameIntoSight: boolean): void {
    const isOpening = entry?.isCentred === false;
    if (entry) entry.isCentred = true;
    if (!isOpening && !cameIntoSight) return;
    const today = elements.sumbList.querySelector(".sumb-trow.is-today");
    // A laptop's list scrolls by itself, and is shown whole so that its head stays in sight.
    centreRow(today);
    if (!isOpening) return;
    if (hasCards()) today?.scrollIntoView({ block: "center" });
    else if (today) elements.sumbList.scrollIntoView({ block: "nearest" });
  }

  function paint(): void {
    if (!summary.isOpen()) return;
    const month = summary.data();
    const cameIntoSight = summary.isCards() && !wasShown;
    wasShown = summary.isCards();
    if (month && summary.isCards()) paintMonth(month);
    else paintNothing();
    paintTools();
    if (month) centreToday(cameIntoSight);
    if (cameIntoSight) void drawers.load();
  }

  async function openWorkday(date: string): Promise<void> {
    if (await globals.openBusinessDate(date)) await host.navigate("today");
  }

  /** The card tells of the running day. In a past month the race itself asks for the city's month. */
  function openRunner(city: string): unknown {
    return summary.isCurrentMonth() ? globals.openHomebCityDrill(city) : host.city.select(city);
  }

  strip.setup();
  bindActions(host, page, {
    click: {
      "sumb-sum": cellSum.toggleMode,
      "sumb-sumclear": cellSum.clear,
      "sumb-expand-all"() {
        // On a phone the open bar would stay over half of the days.
        closeViewMore(page);
        return drawers.toggleAll();
      },
      "sumb-toggle": drawers.toggle,
      "sumb-goto": openWorkday,
      "sumb-race-city": openRunner,
      "sumb-race-metric"(chosen) {
        metric = RACE_METRICS.find(({ value }) => value === chosen)?.value ?? metric;
        paint();
      },
      "sumb-future"() {
        showsFuture = !showsFuture;
        paint();
      },
    },
  });

  return {
    reset(visit) {
      drawers.reset(visit);
      cellSum.clear();
      if (entry?.visit !== visit) entry = { visit, isCentred: false };
    },
    load: drawers.renew,
    refresh: drawers.renew,
    paint,
  };
}
