// The strip of the week's figures, and the named list behind each.

import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import type { ShiftSlot } from "../../contracts/shifts";
import { findElements } from "../../lib/dom/elements";
import { type HtmlValue, html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { rowName } from "../../lib/dom/row-name";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../lib/domain/calendar";
import { formatShortDate } from "../../lib/domain/dates";
import { telHref } from "../../lib/domain/phone";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { iconButtonHtml } from "../../lib/screen/look/controls";
import { tileHtml } from "../../lib/screen/look/figures";
import type { Tone } from "../../lib/screen/look/tone";
import { createModal } from "../../lib/screen/modal";
import { readStored, writeStored } from "../../lib/storage";
import { pluralize } from "../../lib/text";
import type { Board, WeekView } from "./context";
import { type ShiftWeekSummary, summarize } from "./summary";
import { faceHtml, SFB_STATUS_SHORT } from "./views/chips";

/**
 * The flag idleKnown is left out because it is no list. A list added to the summary becomes a
 * possible key here, but gets no tile until TILES names it.
 */
type TileKey = Exclude<keyof ShiftWeekSummary, "idleKnown">;

const OPEN_KEY = "tq:sfbStripOpen";

/**
 * The key has three uses: it picks the list in the summary, names the rail's block and comes back
 * from a press as data-sfb-tile. The order here is the order in which the blocks are handed to the
 * rail.
 */
const TILES: readonly { key: TileKey; title: string; icon: string; tone: Tone }[] = [
  { key: "total", title: "Все смены", icon: "calendar-days", tone: "muted" },
  { key: "requests", title: "Заявки", icon: "user-round-plus", tone: "info" },
  { key: "confirmed", title: "Подтвердили", icon: "circle-check", tone: "good" },
  { key: "risk", title: "Под риском", icon: "triangle-alert", tone: "bad" },
  { key: "holes", title: "Дыры недели", icon: "calendar-x", tone: "bad" },
  { key: "idle", title: "Без смен", icon: "user-x", tone: "warn" },
  { key: "promo", title: "Промо", icon: "megaphone", tone: "violet" },
  { key: "top", title: "Топ-нагрузка", icon: "flame", tone: "muted" },
];

/**
 * A dash means unknown, 0 means known and empty. The top tile is the exception to showing a
 * length: for two people with 4 and 2 shifts it shows 4, the highest load, not 2.
 */
function figureOf(summary: ShiftWeekSummary | undefined, key: TileKey): HtmlValue {
  if (!summary || (key === "idle" && !summary.idleKnown)) return "—";
  return key === "top" ? (summary.top[0]?.count ?? 0) : summary[key].length;
}

const SFB_STRIP_BLOCKS = TILES.map(
  ({ key, title, ...look }): RailBlock<ShiftWeekSummary | undefined> => ({
    key,
    title,
    render: (summary) =>
      tileHtml({
        ...look,
        caption: title,
        figure: figureOf(summary, key),
        change: key === "top" && html`<span class="caption" data-i18n-skip>${summary?.top[0]?.name}</span>`,
        press: { "data-sfb-tile": key },
      }),
  }),
);

function callHtml(phone: string): Html {
  if (!phone) return html`<span class="note">нет тел.</span>`;
  return html`<a class="btn btn-quiet btn-icon" href="${telHref(phone)}" title="Позвонить" aria-label="Позвонить">${icon("phone")}</a>`;
}

function momentHtml({ slot_date, slot_time }: ShiftSlot): Html {
  return html`<span>${WEEKDAYS_SHORT[weekdayIndex(slot_date)]}</span> <span>${formatShortDate(slot_date)}</span> · <time>${slot_time}</time>`;
}

/**
 * Date and time travel with the id, since the list also holds requests from other weeks, which the
 * shown week's slots don't contain.
 */
function openHtml({ id, phone, slot_date, slot_time }: ShiftSlot): Html {
  const marks = { "data-sfb-request": id, "data-date": slot_date, "data-time": slot_time };
  return html`${callHtml(phone)}${iconButtonHtml({ label: "Открыть заявку", icon: "arrow-right", kind: "quiet", marks })}`;
}

/**
 * Builds the rows behind one tile. Four keys have their own form; the rest, total, confirmed, risk
 * and promo, are plain lists of slots and share entry. The checks have to come before
 * summary[key].map(entry), because they narrow the key to those lists of slots.
 */
function detailRows(view: WeekView, summary: ShiftWeekSummary, key: TileKey): Html[] {
  const person = (name: string, note: HtmlValue, end?: Html) =>
    html`<li>${faceHtml(view, name)}<b data-i18n-skip>${name || "—"}</b><span class="note">${note}</span>${end}</li>`;
  const entry = ({ name, phone, status, slot_date }: ShiftSlot) => {
    // The risk list mixes several statuses, so each row names its own; one without a short label
    // shows its raw code.
    const reason = key === "risk" && html`<span>${SFB_STATUS_SHORT[status] ?? status}</span> · `;
    return person(name, html`${reason}<span>${formatShortDate(slot_date)}</span>`, callHtml(phone));
  };
  if (key === "top")
    return summary.top.map(({ name, count }) => person(name, `${count} ${pluralize(count, "смена", "смены", "смен")}`));
  if (key === "idle")
    return summary.idle.map(({ full_name, phone }) => person(full_name, "нет смен на неделе", callHtml(phone)));
  if (key === "requests") return summary.requests.map((slot) => person(slot.name, momentHtml(slot), openHtml(slot)));
  if (key !== "holes") return summary[key].map(entry);
  return summary.holes.map(
    ({ date, isPast }) =>
      html`<li><b><span>${WEEKDAYS_SHORT[weekdayIndex(date)]}</span> · <span>${formatShortDate(date)}</span></b><span class="note">${isPast && "прошёл"}</span>
        <span${rowName(formatShortDate(date))}>${iconButtonHtml({ label: "К дню", icon: "arrow-right", kind: "quiet", marks: { "data-sfb-jump": date } })}</span></li>`,
  );
}

/**
 * What the tiles ask of the board around them once a list has been left.
 */
interface Ways {
  jumpToDay(date: string): void;
  openRequest(id: string, date: string, time: string): unknown;
}

/**
 * Links the strip, its open or collapsed state and the dialog of details. The returned paint sets
 * the data; a press on a tile then reads what was painted last.
 */
export function createTiles({ host, roster }: Board, { jumpToDay, openRequest }: Ways) {
  const elements = findElements({
    shiftsBetaBoard: "element",
    sfbStripPop: "element",
    sfbStripToggle: "button",
    sfbStripToggleLabel: "element",
    sfbTileDialog: "dialog",
    sfbTileTitle: "element",
    sfbTileRows: "element",
  });
  const modal = createModal(host, elements.sfbTileDialog);
  // Undefined until a week has been painted. View and summary are replaced together, so a list
  // that is opened matches the figures on the strip.
  let shown: { view: WeekView; summary: ShiftWeekSummary } | undefined;
  const rail = globals.makeBlockRail({
    railSel: "#sfbStrip",
    btnSel: "#sfbStripBtn",
    popSel: "#sfbStripPop",
    persistKey: "tq:rail:sfbstrip",
    title: "Плитки смен",
    blocks: SFB_STRIP_BLOCKS,
  });

  /** The list is that of this moment: later reads leave an open one as it is. */
  function openSfbTileDetail(key: string): void {
    const tile = TILES.find((each) => each.key === key);
    // While the strip's popup is open, a press on a tile opens no list.
    if (!tile || !shown || !elements.sfbStripPop.hidden) return;
    const rows = detailRows(shown.view, shown.summary, tile.key);
    // Counts the rows, so the top list is headed by the number of people, although its tile shows
    // a number of shifts.
    paint(elements.sfbTileTitle, html`<span>${tile.title}</span> · ${rows.length}`);
    paint(
      elements.sfbTileRows,
      rows.length ? html`<ul class="list sfb-detail">${rows}</ul>` : html`<p class="empty">Никого</p>`,
    );
    modal.open();
  }

  // Changes the page only; storing the choice is left to toggle, so the start can call this
  // without writing anything.
  function expand(isOpen: boolean): void {
    elements.shiftsBetaBoard.classList.toggle("sfb-collapsed", !isOpen);
    elements.sfbStripToggle.ariaExpanded = String(isOpen);
    paintText(elements.sfbStripToggleLabel, isOpen ? "Скрыть сводку" : "Сводка недели");
  }

  function toggle(): void {
    // The attribute is the state itself, which expand keeps in step with the class and the label.
    const opens = elements.sfbStripToggle.ariaExpanded !== "true";
    writeStored(OPEN_KEY, opens ? "1" : "0");
    expand(opens);
  }

  function leaveForDay(date: string): void {
    // The dialog closes first, as the day to jump to lies on the board behind it.
    modal.close();
    jumpToDay(date);
  }

  // The button carries the date and time that openHtml has put on it; a missing one is passed on
  // as an empty string.
  function leaveForRequest(id: string, { dataset }: HTMLElement): unknown {
    modal.close();
    return openRequest(id, dataset.date ?? "", dataset.time ?? "");
  }

  // With nothing stored, the strip starts collapsed. This also sets the attribute that toggle
  // reads.
  expand(readStored(OPEN_KEY) === "1");
  rail.setup();
  bindActions(host, elements.shiftsBetaBoard, { click: { "sfb-tile": openSfbTileDetail, "strip-toggle": toggle } });
  bindActions(host, elements.sfbTileDialog, {
    click: { "sfb-jump": leaveForDay, "sfb-request": leaveForRequest },
  });

  return {
    paint(view: WeekView | undefined): void {
      // The roster is asked for at each paint, so one that arrives later counts from the next
      // paint on. Without a view the figures turn to dashes and a press opens nothing.
      shown = view && { view, summary: summarize(view, roster()) };
      rail.render(shown?.summary);
    },
    close: modal.close,
  };
}
