// «История»: who changed what, when and why, in all cities that the person may see.
import type { AuditEvent } from "../../contracts/history";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch, patchList } from "../../lib/dom/patch";
import { type ShownEvent, shownEvents } from "../../lib/domain/audit/merge";
import { globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { boardHtml } from "../../lib/screen/look/board";
import { buttonHtml, iconButtonHtml } from "../../lib/screen/look/controls";
import { withInspectorHtml } from "../../lib/screen/look/inspector";
import { bindLook } from "../../lib/screen/look/keyboard";
import { emptyHtml } from "../../lib/screen/look/panels";
import { viewBarHtml } from "../../lib/screen/look/view-bar";
import { moreHtml, type ReadStatus, showReadNotice } from "../../lib/screen/read-notice";
import { createEventWrites } from "./control/writes";
import { detailsHtml } from "./details";
import { createFeed, type Feed } from "./feed";
import {
  centreLink,
  filterQuery,
  filtersFrom,
  fragmentOf,
  type HistoryFilters,
  NO_FILTERS,
  periodOf,
  type Range,
  without,
} from "./filters";
import { bindFilterPanel } from "./panel";
import { feedItems } from "./row";
import { createSavedPeriod } from "./saved-period";
import { toolbarHtml } from "./toolbar";
import "./history.css";

/**
 * Each letter restarts this pause, so a word typed without stopping costs one request.
 */
const TYPING_PAUSE_MS = 280;

/** A new shift is no change: the feed shows what was done to shifts that had been entered. */
const isNewShift = ({ action, detail }: AuditEvent) =>
  action === "work_day.shift_edit" && asRecord(detail).new === true;

/**
 * `filters` is what the address, the toolbar and the requests are all made from. A choice passes
 * through `apply`, which stores it, writes the address, paints and loads; replies come back
 * through `onStatus` and end in `paint` as well.
 */
export default defineScreen({
  routes: ["history"],
  mount(host) {
    const elements = findElements({ historyPage: "element", historyBar: "element", historyBoard: "element" });
    let filters: HistoryFilters = NO_FILTERS;
    // An id and not the event itself: a new reply brings new objects, and `itemOf` finds the same
    // change among them. If it is gone from the list, the inspector simply is not drawn.
    let openId: number | undefined;
    let typing = 0;
    // The merged list together with the reply it was made from, which tells `items` when it is out
    // of date.
    let shown: { feed: Feed; items: ShownEvent[] } | undefined;
    /** Of the last reply that brought any, so that the lists keep their choices while another search runs. */
    let facets: Feed["facets"] = {};

    // The filter is passed as a function, so a request takes the filters of its own moment and not
    // those of mounting.
    const feed = createFeed(host, {
      filter: () => filterQuery(filters),
      paint,
      onStatus: showStatus,
    });
    const period = createSavedPeriod(host, { filter: () => filterQuery(filters), paint });

    // Decisions are made in the dialogs of `control/`; here they are only followed.
    const decisions = createEventWrites(host, { settled: () => feed.refresh(), changed: paint });

    // Filters and merges once for each reply and hands out the same objects until `feed.data` is
    // replaced. The row cache in `feedItems` and its comparison with the open item both rest on
    // that identity.
    function items(): ShownEvent[] {
      const { data } = feed;
      if (!data) return [];
      if (shown?.feed !== data) {
        shown = { feed: data, items: shownEvents(data.events.filter((event) => !isNewShift(event))) };
        // Happens before the toolbar is drawn, because `paint` calls `items` first; moved behind
        // it, the lists would lag one paint behind the reply.
        if (Object.keys(data.facets).length) facets = data.facets;
      }
      return shown.items;
    }

    /** Also by a save that was merged into the item. */
    function itemOf(id: number | undefined): ShownEvent | undefined {
      return items().find((item) => item._rawEvents.some((save) => save.id === id));
    }

    /** Only as the last answer allows: an older one may promise what the record no longer bears. */
    function mayUndo({ undo }: ShownEvent): boolean {
      // Data outlives a failed refresh, so a failure switches the undo off even though the old
      // permissions can still be read.
      return feed.data?.capabilities.canUndo === true && !feed.status.failure && undo?.available === true;
    }

    /** What belongs to the whole network has no baseline and is decided online; an archived city's is not decided at all. */
    function mayReview({ id, review, city, _offlineCurrent }: ShownEvent): boolean {
      // A resolved change and one whose decision is still waiting are both closed to another
      // decision.
      const mayDecide = feed.data?.capabilities.canReview === true && !feed.status.failure;
      return mayDecide && !review?.resolved && !decisions.isWaiting(id) && (!city || _offlineCurrent !== undefined);
    }

    // `count` is the number of merged lines on the screen, while the total is taken from the
    // reply. The remark about saved data appears when the status carries `savedAt`.
    function countText(count: number): string {
      const { data, status } = feed;
      if (!data || !count) return "";
      const saved = `Сохранённые данные; выбранный период загружен ${data.hasMore ? "частично" : "полностью"}`;
      return `Показано ${count} из ${data.total}${status.savedAt === undefined ? "" : ` · ${saved}`}`;
    }

    function emptyFeed() {
      // An empty query means that no filter is set, so the text speaks of a log without changes
      // and not of a search without results.
      const isFiltered = filterQuery(filters) !== "";
      return emptyHtml({
        icon: "history",
        title: isFiltered ? "Ничего не найдено" : "Пока нет изменений",
        text: isFiltered
          ? "Измени запрос или сбрось фильтры. Поиск понимает русские названия действий, людей и детали."
          : "Здесь появятся действия пользователей и системы: кто, что, где и когда изменил.",
      });
    }

    // Draws everything from the present state and may be called at any time, also before the first
    // reply. The order matters: `items` refreshes the facets, the board brings the containers, and
    // the rows are filled in last.
    function paint(): void {
      const { cities } = host.state;
      const { data, status } = feed;
      const [list, open, saving] = [items(), itemOf(openId), period.progress()];
      patch(
        elements.historyBar,
        viewBarHtml({
          start: html`<p class="note">Кто, что и когда изменил. Подробности открываются только по запросу.</p>`,
          end: html`${
            globals.canSeeIntegrity() &&
            html`<a id="historyToIntegrity" class="btn btn-quiet" href="${centreLink(filters, location.href)}" data-history-centre>${icon("shield-alert")}К расхождениям</a>`
          }
          ${buttonHtml({ label: saving || "Сохранить период для оффлайн", icon: "cloud-download", kind: "quiet", marks: { "data-history-save": true, disabled: saving !== "" } })}
          ${iconButtonHtml({ label: "Обновить", icon: "refresh-cw", kind: "quiet", marks: { "data-history-refresh": true } })}`,
        }),
      );
      // The notice and the feed are drawn here as bare containers; `patchList` below fills the one
      // and `showStatus` the other.
      const board = boardHtml({
        label: "Изменения",
        filters: toolbarHtml({ filters, cities, facets, today: host.city.today() }),
        rows: html`<div id="historyNotice" hidden></div><div id="historyFeed" class="board-rows"></div>`,
        foot:
          (list.length > 0 || data?.hasMore) &&
          html`<span id="historyCount" role="status">${countText(list.length)}</span>${
            data?.hasMore && moreHtml(status, { "data-history-more": true })
          }`,
      });
      // Stays undefined while nothing is open, and then the board is drawn without an inspector.
      const may = open && {
        mayReview: mayReview(open),
        isWaiting: decisions.isWaiting(open.id),
        mayUndo: mayUndo(open),
      };
      patch(elements.historyBoard, withInspectorHtml(board, open && may && detailsHtml(open, cities, may)));
      // Data that has not arrived yet is not an empty log: until the first reply the feed stays
      // blank and does not claim that nothing was found.
      const isEmpty = data !== undefined && !list.length;
      const rows = isEmpty ? [{ key: "empty", content: emptyFeed() }] : feedItems(list, cities, open);
      // Looked up only now, since the first `patch` of the board is what creates the element.
      patchList(document.getElementById("historyFeed"), rows);
    }

    // Paints first for the same reason: the notice needs its container in the document before it
    // can be shown.
    function showStatus(status: ReadStatus): void {
      paint();
      showReadNotice(document.getElementById("historyNotice"), status, {
        title: status.hasData
          ? "История не обновилась. Показываю последние загруженные данные."
          : "Не удалось загрузить историю",
        lines: 5,
        retry: feed.reload,
      });
    }

    // Cancels a search still waiting, whose text is already in `filters`; otherwise the timer
    // would load the same thing again. The address is replaced, not pushed, so a series of choices
    // leaves one step for the Back button.
    function apply(next: HistoryFilters): void {
      clearTimeout(typing);
      filters = next;
      history.replaceState(history.state, "", fragmentOf(filters));
      paint();
      void feed.load();
    }

    function search(q: string): void {
      // The text is stored at once and only the loading waits. A city picked within the pause
      // therefore takes the typed words along, and any paint meanwhile draws the field with them.
      filters = { ...filters, q };
      clearTimeout(typing);
      typing = window.setTimeout(() => apply(filters), TYPING_PAUSE_MS);
    }

    function openItem(id: number | undefined): void {
      openId = id;
      paint();
    }

    // Marks in the page hold ids as text, hence the `Number`. An id that is no longer in the list
    // does nothing, here as in `undo` and in the review action.
    async function goTo(id: string): Promise<void> {
      const event = itemOf(Number(id));
      if (event) await globals.openAuditSource(event);
    }

    async function undo(id: string): Promise<void> {
      const event = itemOf(Number(id));
      // The feed is read again only after the undo reports success; a refused or cancelled one
      // leaves the list as it is.
      if (event && (await globals.undoAuditChange(event))) await feed.reload();
    }

    // The listeners sit on the page while `paint` patches the bar and the board, so redrawn
    // buttons need no binding of their own. All of them end with the host's signal.
    bindLook(elements.historyPage, host.signal);
    const panel = bindFilterPanel(elements.historyPage, host.signal);
    // `keepFocus` counts on `apply` painting before it returns, which it does: the loading starts
    // afterwards and is not awaited. The range, the reset and the chips all go through `apply`,
    // while opening and closing an item only repaints.
    bindActions(host, elements.historyPage, {
      click: {
        "history-refresh": () => feed.reload(),
        "history-more": feed.more,
        "history-save": period.save,
        "history-range": (range) => apply({ ...filters, ...periodOf(range as Range, host.city.today()) }),
        "history-reset": () => apply(NO_FILTERS),
        "history-done": panel.close,
        "history-drop": (key) => panel.keepFocus(() => apply(without(filters, key))),
        "history-open": (id) => openItem(Number(id)),
        "history-close": () => openItem(undefined),
        "history-goto": goTo,
        "history-centre": (_, link, event) => {
          // With a modifier key the click stays with the browser, which can open the link in a new
          // tab or window.
          if (event.ctrlKey || event.metaKey || event.shiftKey) return undefined;
          // Another query would load the page anew.
          event.preventDefault();
          const { search } = new URL(link.getAttribute("href") ?? "", location.href);
          // Only the query changes and the hash stays, so the filters of the link are already in
          // the address when `navigate` runs.
          history.replaceState(history.state, "", `${location.pathname}${search}${location.hash}`);
          return host.navigate("integrity");
        },
        "history-review": async (id) => {
          // The decision itself is left to the global; the feed learns of it through the callbacks
          // given to `createEventWrites`.
          const event = itemOf(Number(id));
          if (event) await globals.reviewAuditChange(event);
        },
        "history-undo": undo,
        "history-author": (employeeId, { dataset }) =>
          globalThis.TarkelDayPlanBridge?.openEmployeeById({ employeeId, city: dataset.city || host.city.code() }),
      },
      change: { "history-field": (name, { value }) => apply({ ...filters, [name]: value }) },
      input: { "history-search": (_, { value }) => search(value) },
    });

    return {
      open(visit) {
        // The address decides: filters from an earlier visit are replaced, not merged.
        filters = filtersFrom(visit.params);
        // A search still waiting when the visit ends would otherwise rewrite the address of the
        // next screen.
        visit.signal.addEventListener("abort", () => clearTimeout(typing));
        // Shows the new filters and whatever the feed already holds, without waiting for the
        // reply.
        paint();
        return feed.reload(visit);
      },
      reload: feed.refresh,
      liveCity: () => filters.city,
      // The same query string that the requests use, so two filter states that ask for the same
      // thing count as one selection.
      selection: () => filterQuery(filters),
      cityChanged: paint,
    };
  },
});
