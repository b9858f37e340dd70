// The week on screen: which view draws it, the selection, and what a press on a chip or a free place does.
import type { Html } from "../../contracts/html";
import type { RevealTarget } from "../../contracts/screen";
import type { ShiftSlot } from "../../contracts/shifts";
import { findElements } from "../../lib/dom/elements";
import { nextPaint } from "../../lib/dom/first-frame";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { mondayOf } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { isIsoDate } from "../../lib/domain/dates";
import { shortNamesAmong } from "../../lib/domain/people";
import { datesOfWeek } from "../../lib/domain/shift-board";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createLongList } from "../../lib/screen/long-list";
import type { Presentation } from "../../lib/screen/look/presentation";
import { revealRow } from "../../lib/screen/reveal";
import { readStored, writeStored } from "../../lib/storage";
import type { Board, WeekView } from "./context";
import { createSlotCommands } from "./slot-commands";
import { createStatusMenu } from "./status-menu";
import { createTiles } from "./tiles";
import { shiftColsInnerHtml, shiftTableInnerHtml } from "./views/classic";
import { sfbColsInnerHtml, sfbFocusHtml } from "./views/day-cards";
import { type Layout, weekBarHtml } from "./views/week-bar";
import { dayEntries } from "./week";

const HIGHLIGHT_MS = 1200;
/** A chip and its gap, at the least. */
const LINE_PX = 58;

type OpenEditor = (date: string, time: string, id?: string, status?: string) => void;

export function createGrid(board: Board, presentation: Presentation, openEditor: OpenEditor) {
  const { host, page } = board;
  const elements = findElements({
    shiftGrid: "element",
    shiftWeeks: "element",
    shiftSwitch: "element",
    shiftSelectedCount: "element",
    shiftSelectButton: "button",
    shiftCancelSelectButton: "button",
    shiftClearWeekButton: "button",
    shiftDeleteSelectedButton: "button",
  });
  const commands = createSlotCommands(board);
  const menu = createStatusMenu(board.slotById, chooseStatus);
  const tiles = createTiles(board, { jumpToDay, openRequest });
  /** Each presentation remembers its own layout, also where the device stores nothing. */
  const layouts = new Map<string, string | null>();
  const layoutKey = () => (presentation.isBoard() ? "tq:sfbView" : "tq:shiftView");
  const layout = (): Layout => ((layouts.get(layoutKey()) ?? readStored(layoutKey())) === "grid" ? "grid" : "cols");
  /**
   * Of each day, in lines across the week: as many as fill the window. The days begin well below its top, so their end stays
   * away from it by more than `ahead`, and the rest waits until somebody scrolls.
   */
  const portions = { first: Math.ceil(innerHeight / LINE_PX), step: Number.POSITIVE_INFINITY, ahead: 0.2 };
  const lines = createLongList(page, board.repaint, host.signal, portions);
  let selected: Set<string> | undefined;
  let scrolledFor = "";
  let shownWeek = "";

  /** It would stand in line behind a refused edit, so it joins that one in the editor. */
  function chooseStatus({ id, slot_date, slot_time }: ShiftSlot, status: string): unknown {
    if (board.writes.refusedEditOf(id)) return openEditor(slot_date, slot_time, id, status);
    return commands.quickSetSlotStatus(id, status);
  }

  function viewOf(): WeekView | undefined {
    const week = board.week();
    if (!week) return undefined;
    const people = new Map(board.roster().map((employee) => [nameKey(employee.full_name), employee]));
    return {
      monday: week.monday,
      today: host.city.today(),
      slots: week.slots.map(commands.withProposedStatus),
      requestsElsewhere: week.requestsElsewhere,
      selected,
      waiting: board.writes.waitingSlotIds(),
      shown: lines.shown,
      employeeOf: (name) => people.get(nameKey(name)),
      shortName: shortNamesAmong([
        ...week.slots.map(({ name }) => name),
        ...board.roster().map((each) => each.full_name),
      ]),
    };
  }

  function contentHtml(view: WeekView): Html {
    const columns = presentation.isBoard() ? sfbColsInnerHtml : shiftColsInnerHtml;
    const days = layout() === "grid" ? shiftTableInnerHtml(view) : columns(view);
    return html`${presentation.isBoard() && sfbFocusHtml(view)}${days}`;
  }

  /** The rest of the longer days waits until one of them is scrolled near its end. */
  function followDays(view: WeekView | undefined): void {
    const isInColumns = view && layout() === "cols";
    const days = isInColumns
      ? datesOfWeek(view.monday).map((date) => ({ date, entries: dayEntries(view.slots, date) }))
      : [];
    const longest = Math.max(0, ...days.map(({ entries }) => entries.length));
    const across = Array.from({ length: longest }, (_unused, line) =>
      days.flatMap(({ entries }) => entries[line]?.name ?? []),
    );
    const cut = days.filter(({ entries }) => lines.shown(entries).length < entries.length);
    const ends = cut.map(({ date }) =>
      elements.shiftGrid.querySelector(`.shift-day[data-key="${date}"] > .shift-day-body > :last-child`),
    );
    lines.follow(across, (names) => names.join(" · "), ...ends);
  }

  /** Once per city, week and view. After that the scroll is the person's. */
  function scrollToToday({ monday }: WeekView): void {
    const key = [host.city.code(), monday, layoutKey(), layout()].join("|");
    if (key === scrolledFor) return;
    scrolledFor = key;
    requestAnimationFrame(() => {
      const scroller = elements.shiftGrid.querySelector(".shift-days, .shift-table");
      const today = scroller?.querySelector(".is-today")?.getBoundingClientRect();
      if (!scroller) return;
      const { left, width } = scroller.getBoundingClientRect();
      const centred = today && scroller.scrollLeft + today.left - left - Math.max(0, (width - today.width) / 2);
      scroller.scrollTo({ left: Math.max(0, centred ?? 0), behavior: "smooth" });
    });
  }

  function jumpToDay(date: string): void {
    const card = elements.shiftGrid.querySelector(`[data-sfb-day="${date}"]`);
    card?.scrollIntoView({ behavior: "smooth", block: "nearest", inline: "center" });
    card?.classList.add("is-highlighted");
    setTimeout(() => card?.classList.remove("is-highlighted"), HIGHLIGHT_MS);
  }

  /** In its own week, where a colleague or its photographer may have been faster. */
  async function openRequest(id: string, date: string, time: string): Promise<void> {
    const monday = mondayOf(date);
    if (monday !== board.week()?.monday && !(await board.showWeek(monday))) return;
    if (board.slotById(id)) openEditor(date, time, id);
    else host.toast("Этой заявки уже нет");
  }

  /** The day in its own week, and the editor of the booking if it still stands there. */
  async function reveal({ id, date }: RevealTarget): Promise<boolean> {
    const day = asText(date);
    if (!isIsoDate(day)) return false;
    const monday = mondayOf(day);
    if (monday !== board.week()?.monday && !(await board.showWeek(monday))) return false;
    // A week that has just been drawn scrolls to its beginning first.
    await nextPaint();
    revealRow(elements.shiftGrid.querySelector(`.shift-day[data-key="${day}"]`));
    const slot = board.slotById(asText(id));
    if (slot) openEditor(slot.slot_date, slot.slot_time, slot.id);
    return true;
  }

  function paint(monday: string): void {
    const week = `${host.city.code()}|${monday}`;
    if (week !== shownWeek) lines.restart();
    shownWeek = week;
    for (const id of selected ?? []) if (!board.slotById(id)) selected?.delete(id);
    const view = viewOf();
    const isTiles = presentation.isBoard();
    page.classList.toggle("sfb-on", isTiles);
    page.classList.toggle("is-selecting", Boolean(selected));
    elements.shiftSelectButton.toggleAttribute("disabled", !view);
    elements.shiftClearWeekButton.toggleAttribute("disabled", !view);
    elements.shiftDeleteSelectedButton.toggleAttribute("disabled", !selected?.size);
    patch(elements.shiftSelectedCount, html`${selected?.size ?? 0}`);
    patch(elements.shiftSwitch, presentation.html());
    patch(elements.shiftWeeks, weekBarHtml({ monday, today: host.city.today(), isTiles, layout: layout() }));
    patch(elements.shiftGrid, view ? contentHtml(view) : html``);
    followDays(view);
    if (isTiles) tiles.paint(view);
    else globals.layoutSweep("shifts");
    if (view) scrollToToday(view);
    menu.follow();
  }

  /** The button that was pressed gives way to its opposite. */
  function setShiftSelectMode(isOn: boolean): void {
    selected = isOn ? new Set() : undefined;
    board.repaint();
    (isOn ? elements.shiftCancelSelectButton : elements.shiftSelectButton).focus({ preventScroll: true });
  }

  /** Hears of it with the server's receipt: whoever has chosen other chips meanwhile, or begun anew, goes on with that. */
  function deleteSelected(): unknown {
    const chosen = selected;
    const ids = [...(chosen ?? [])];
    return commands.deleteSelectedShiftSlots(ids, () => {
      if (!chosen || chosen !== selected || [...chosen].some((id) => !ids.includes(id))) return;
      selected = undefined;
      board.repaint();
    });
  }

  function pressChip(id: string, { dataset }: HTMLElement): void {
    if (!selected) openEditor(dataset.date ?? "", dataset.time ?? "", id);
    else if (!selected.delete(id)) selected.add(id);
    board.repaint();
  }

  function chooseLayout(chosen: string): void {
    layouts.set(layoutKey(), chosen);
    writeStored(layoutKey(), chosen);
    board.repaint();
  }

  bindActions(host, page, {
    click: {
      chip: pressChip,
      "chip-open": (_, name) => name.closest<HTMLElement>("[data-chip]")?.click(),
      add: (_, { dataset }) => openEditor(dataset.date ?? "", dataset.time ?? ""),
      "status-caret": (_, caret) => menu.toggle(caret),
      "sfb-jump": jumpToDay,
      shiftview: chooseLayout,
      "select-mode": (mode) => setShiftSelectMode(mode === "on"),
      "delete-selected": deleteSelected,
      "clear-week": commands.clearShiftWeek,
    },
  });
  host.signal.addEventListener("abort", menu.close);

  return {
    paint,
    reveal,
    /** Another week, city or screen is coming: nothing that pointed at this one stays. */
    reset(): void {
      selected = undefined;
      menu.close();
      tiles.close();
    },
  };
}
