// «Дни»: what the month has brought, day by day.
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintAround } from "../../../lib/dom/paint-around";
import { type ListItem, patch, patchList } from "../../../lib/dom/patch";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { forTheSame } from "../../../lib/once";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { centreRow } from "../../../lib/screen/look/ledger";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { checkWarningHtml } from "../checks/warning";
import type { Analysis, Tab } from "../context";
import { createDossier } from "../dossier";
import type { MonthSheet } from "../month/sheet";
import { calendarOf, statsOf } from "../month/stats";
import { attentionHtml } from "./attention";
import { dayCardHtml } from "./day-card";
import { DAY_MODES, type DayMode, type DaysFilter, NO_FILTER, selectDays } from "./filter";
import { fullSheetHtml, journalHtml } from "./journal";
import { nameOfScope, peopleHtml } from "./people";
import { decadesHtml, pulseHtml } from "./pulse";
import { registerAnalysisRail } from "./rail";
import { bindScrub } from "./scrub";
import { signalsHtml, signalsOf } from "./signals";
import { heroHtml, stripOfMonthHtml } from "./summary";
import type { DaysView } from "./view";
import { moneyText } from "./words";

/**
 * Milliseconds for which a journal row stays marked after a jump to it.
 */
const FLASH_MS = 1200;
/** One for all visits: whoever comes back finds the journal standing, and nothing is written anew. */
const NONE_UNFOLDED: DaysView["unfolded"] = new Set();

/**
 * Element ids with their button labels. The ids must match those in the painted markup, or the
 * button does nothing.
 */
const SECTIONS = [
  ["analysisPulse", "Динамика"],
  ["analysisPeople", "Точки и люди"],
  ["analysisSheet", "Полный лист"],
  ["analysisJournal", "Журнал"],
] as const;

/**
 * Narrows the text of a pressed mark to a known mode; the click handler ignores any other.
 */
function isMode(value: string): value is DayMode {
  return DAY_MODES.some(([mode]) => mode === value);
}

/**
 * The scope's button removes only the scope, while the reset clears the mode too. With a mode and
 * a scope both set, both buttons are shown.
 */
function filterBarHtml(view: Pick<DaysView, "sheet" | "filter">): Html {
  const { mode, scope } = view.filter;
  const choices = DAY_MODES.map(([value, label]) => ({ value, label }));
  return html`<div class="analysis-filter">
    ${pillsHtml({ label: "Дни", mark: "data-day-mode", chosen: mode, choices })}
    ${scope && html`<button class="btn btn-sm" type="button" data-scope-clear title="Убрать отбор">${typed(nameOfScope(view))} ✕</button>`}
    ${(mode !== "all" || scope) && buttonHtml({ label: "Сбросить", kind: "quiet", isSmall: true, marks: { "data-filter-reset": true } })}
    <nav aria-label="Разделы анализа">${SECTIONS.map(([id, label]) =>
      buttonHtml({ label, kind: "quiet", isSmall: true, marks: { "data-section": id } }),
    )}</nav>
  </div>`;
}

/**
 * The tab's state lives in the variables here. A handler changes them and asks for a repaint, and
 * paint builds everything again from them and the sheet of the moment; the remembered functions
 * below spare the work whose inputs are unchanged.
 */
export function createDays(analysis: Analysis): Tab {
  const { host, page } = analysis;
  let filter: DaysFilter = NO_FILTER;
  let openDay: string | undefined;
  let unfolded = NONE_UNFOLDED;
  let showsAllSignals = false;
  let ownPlace: HTMLElement | undefined;
  // The rail's engine writes into its own elements, so they are never painted over.
  const { analysisDayBoard: board, analysisDayTable: table } = findElements({
    analysisDayBoard: "element",
    analysisDayTable: "element",
  });
  // Made once and kept for the life of the tab; the first paint puts it in the page.
  const parts = Object.assign(document.createElement("div"), { className: "stack" });
  let swept: MonthSheet | undefined;
  // The function itself is handed over, not its result, so the sheet can be asked for anew.
  registerAnalysisRail(analysis.sheet);

  // The screen repaints with every read that begins or ends; the month's fifteen hundred exits are counted once.
  const selectionOf = forTheSame((sheet: MonthSheet, filter: DaysFilter, currency: string) => {
    const selection = selectDays(sheet, filter);
    // Needs the selection first: the excluded dates must not be taken for idle or unknown ones.
    const calendar = calendarOf(sheet, selection.days, selection.excluded);
    return {
      ...selection,
      analysis,
      sheet,
      filter,
      currency,
      calendar,
      stats: statsOf(selection.days, sheet.todayDate),
    };
  });
  // Kept apart from the selection, so that opening a day or unfolding a row does not count the
  // month again.
  const viewOf = forTheSame(
    (
      selection: ReturnType<typeof selectionOf>,
      openDay: string | undefined,
      unfolded: DaysView["unfolded"],
    ): DaysView => {
      // A day that the filter excludes has no card, but the tab's own openDay is kept, so the card
      // comes back when the filter is lifted.
      const isShown = selection.calendar.some(({ date, state }) => date === openDay && state !== "excluded");
      return { ...selection, openDay: isShown ? openDay : undefined, unfolded };
    },
  );
  const signalsIn = forTheSame(signalsOf);
  // These depend on the view alone and can be remembered. The attention panel also reads the
  // insights, which arrive without a change of view, so it is drawn at each paint.
  const [people, fullSheet, journal] = [forTheSame(peopleHtml), forTheSame(fullSheetHtml), forTheSame(journalHtml)];

  function emptyMonthHtml({ month }: MonthSheet): Html {
    // Comparing by identity is enough, because choose turns every empty filter back into
    // NO_FILTER.
    const isFiltered = filter !== NO_FILTER;
    return emptyHtml({
      icon: "calendar-off",
      title: isFiltered ? "Нет данных по выбранным фильтрам" : `За ${monthLabelRu(month)} данных нет`,
      text: isFiltered
        ? "Сбрось фильтр или выбери другой период. Остальные разделы доступны."
        : "Выбери другой месяц или город.",
    });
  }

  /** Each is one element, and is parsed again only when its own markup has changed. */
  function partsOf(sheet: MonthSheet): Record<string, Html | false> {
    const view = viewOf(selectionOf(sheet, filter, host.city.currency()), openDay, unfolded);
    const above = {
      hero: heroHtml(view),
      strip: stripOfMonthHtml(view),
      checks: checkWarningHtml(analysis.insights()?.checks.consistency, moneyText),
    };
    if (view.days.length === 0) {
      return {
        // The filter stays where it was pressed.
        ...(filter !== NO_FILTER && above),
        filter: filterBarHtml(view),
        empty: html`<div class="panel">${emptyMonthHtml(sheet)}</div>`,
      };
    }
    return {
      ...above,
      filter: filterBarHtml(view),
      pulse: html`<div id="analysisPulse" class="stack">${panelGridHtml([
        pulseHtml(view),
        html`<div class="stack">${attentionHtml(view)}${decadesHtml(view)}</div>`,
      ])}${view.openDay && dayCardHtml(view, view.openDay)}</div>`,
      people: people(view),
      signals: signalsHtml(signalsIn(sheet, analysis.previousSheet()?.pointShifts), showsAllSignals),
      sheet: fullSheet(view),
    };
  }

  /** The journal with the blocks beside it. */
  function paintDayBoard(sheet: MonthSheet | undefined): void {
    // The same arguments as in partsOf, so both halves of the tab stand on one remembered view.
    const view = sheet && viewOf(selectionOf(sheet, filter, host.city.currency()), openDay, unfolded);
    board.hidden = !view?.days.length;
    patch(table, view?.days.length ? journal(view) : html``);
    // Once for each new sheet and after the journal has been patched, not at every repaint. Losing
    // the sheet clears the mark, so the next one is swept again.
    if (sheet && sheet !== swept) globals.layoutSweep("analysis");
    swept = sheet;
  }

  function choose(change: Partial<DaysFilter>): void {
    // A key given as undefined still overwrites, which is how a scope is removed while the mode
    // stays.
    const next = { ...filter, ...change };
    filter = next.mode === "all" && !next.scope ? NO_FILTER : next;
    analysis.repaint();
  }

  /** A second press on the chosen point takes the choice back. */
  function choosePoint(key: string, control: HTMLElement): void {
    // The kind is compared too, since a person is also held by a key.
    const isChosen = filter.scope?.kind === "point" && filter.scope.key === key;
    paintAround(control, () => choose({ scope: isChosen ? undefined : { kind: "point", key } }));
  }

  function choosePerson(key: string): void {
    choose({ scope: { kind: "person", key } });
    // The dossier opens from every tab.
    if (ownPlace?.hidden !== false) analysis.openTab("days");
    ownPlace?.scrollIntoView({ behavior: "smooth", block: "start" });
  }

  function showDay(date: string | undefined): void {
    openDay = date;
    // Painted before the search, because a newly opened card does not exist until then. With no
    // day there is no card, and nothing scrolls.
    analysis.repaint();
    page.querySelector("[data-day-card]")?.scrollIntoView({ behavior: "smooth", block: "nearest" });
  }

  function stepDay(step: string): void {
    const next = openDay && addDaysIso(openDay, Number(step));
    // A step out of the month is dropped: from 2024-05-31 one day on is 2024-06-01, which does not
    // start with "2024-05".
    if (next?.startsWith(analysis.month())) showDay(next);
  }

  function toggleRow(date: string): void {
    // A new set each time: the view is remembered by its arguments, so a set changed in place
    // would pass for the old one, and NONE_UNFOLDED is shared between visits.
    const next = new Set(unfolded);
    // delete answers false when the date was not there, and then the row is to be unfolded.
    if (!next.delete(date)) next.add(date);
    unfolded = next;
    analysis.repaint();
  }

  function showInJournal(date: string): void {
    // The row may be absent, and then none of the steps below does anything.
    const row = page.querySelector<HTMLElement>(`#analysisJournal tr[data-unfold="${date}"]`);
    row?.scrollIntoView({ behavior: "smooth", block: "center" });
    centreRow(row);
    row?.classList.add("is-flashed");
    setTimeout(() => row?.classList.remove("is-flashed"), FLASH_MS);
  }

  function showSection(id: string): void {
    const section = document.getElementById(id);
    // Opened before the scroll, so that the content is unfolded when its place is measured.
    if (section instanceof HTMLDetailsElement) section.open = true;
    section?.scrollIntoView({ behavior: "smooth", block: "start" });
  }

  const isScrubClick = bindScrub(page, host.signal, showDay);
  // Each name answers a data mark in the painted markup, such as data-day-mode for "day-mode".
  // Bound once to the page, the handlers outlive every repaint.
  bindActions(host, page, {
    click: {
      "day-mode": (mode) => isMode(mode) && choose({ mode }),
      "scope-clear": () => choose({ scope: undefined }),
      "filter-reset": () => choose(NO_FILTER),
      point: choosePoint,
      dossier: createDossier(analysis, choosePerson),
      "signals-more"() {
        showsAllSignals = !showsAllSignals;
        analysis.repaint();
      },
      // A click that the scrub claims is passed over. Otherwise a press on the open day closes it.
      day: (date) => isScrubClick() || showDay(date === openDay ? undefined : date),
      "day-step": stepDay,
      "day-close": () => showDay(undefined),
      unfold: toggleRow,
      "journal-day": showInJournal,
      section: showSection,
      "sources-retry": analysis.reloadInsights,
    },
  });

  return {
    id: "days",
    label: "Дни",
    comparesMonths: true,
    // Only clears the state; the painting that follows shows it.
    reset() {
      filter = NO_FILTER;
      openDay = undefined;
      unfolded = NONE_UNFOLDED;
      // Meanwhile the blocks' editor was closed, or the window has another width.
      swept = undefined;
    },
    paint(place) {
      ownPlace = place;
      // Attached only once, with the board after the parts; later paints patch what stands there.
      if (!parts.isConnected) place.append(parts, board);
      const sheet = analysis.sheet();
      // Without a sheet the list is empty, which clears the parts of the previous one.
      const contents = Object.entries(sheet ? partsOf(sheet) : {});
      patchList(
        parts,
        contents.flatMap(([key, content]): ListItem[] => (content ? [{ key, content }] : [])),
      );
      paintDayBoard(sheet);
    },
  };
}
