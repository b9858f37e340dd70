/*
 * Mounts the director's board on the dir route and ties its reads, its parts and its controls
 * together. The chosen month and view are kept in the choice of the reads; a switch changes that
 * choice first, so that the painting and the load that follow both work for the new one. Fresh
 * data comes back through the board event, which runs the same painting as a switch does. Painting
 * picks the parts that list the current view and does nothing while the screen is closed. The
 * returned object gives the shell its opening, periodic reload and closing.
 */
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { addMonthsIso, monthLabelRu } from "../../lib/domain/calendar";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { closeViewMore } from "../../lib/screen/look/view-bar";
import { createRunningMonth } from "../../lib/screen/running-month";
import type { Director, Painting } from "./context";
import { createAddMenu } from "./frame/add-menu";
import { createChangeMarker } from "./frame/changed-values";
import { applyViewLayout, paintViewTabs, persistDirView, storedDirView } from "./frame/views";
import { createParts } from "./parts";
import { createDirectorReads } from "./reads";
import { type DirectorView, normalizeDirView } from "./reads/data";
import { bindReadStatus } from "./reads/status-view";

// The fields of «Планы» only choose what is read.
const EDITS =
  "#dirPage :is(input:not([type=checkbox], [type=search]), textarea:not(.dash-note), select):not(.network *)";

export default defineScreen({
  routes: ["dir"],
  mount(host) {
    const elements = findElements({ dirBetaBoard: "element", dirbViews: "element", dirbMonthTitle: "element" });
    const board = elements.dirBetaBoard;
    const reads = createDirectorReads(host);
    const { choice } = reads;
    const markingChanges = createChangeMarker(board);
    let isOpen = false;
    // Whether the last painting had a summary. Comparing it with the present one shows the moment
    // at which the figures were lost.
    let holdsFigures = false;
    const running = createRunningMonth(host);

    // Parts receive this object before the list of parts exists, so its members are functions that
    // look up the present state when called. A copied isOpen or summary would stay as it was at
    // mounting.
    const director: Director = {
      host,
      board,
      reads,
      isOpen: () => isOpen,
      view: reads.view,
      shows: (view) => isOpen && reads.view() === view,
      month: reads.month,
      summary: () => reads.data.dirSummary,
      setDirView,
      // Paints from what is held: with revalidate off, a part such as the transfers does not start
      // a read of its own.
      repaint: () => paintDirector({ revalidate: false }),
    };
    const parts = createParts(director);
    const dirbAddMenu = createAddMenu(director, parts);
    const isEditing = () => parts.some((part) => part.isEditing?.());
    const hasText = () => parts.some((part) => part.hasText?.());
    const partsOf = (view: DirectorView) => parts.filter(({ views }) => views.includes(view));

    // Reads can finish after the screen is closed, and their board event then ends at the first
    // line here.
    function paintDirector(painting: Painting = { revalidate: true }): void {
      if (!isOpen) return;
      const view = reads.view();
      paintViewTabs(elements.dirbViews, view);
      patch(elements.dirbMonthTitle, html`${monthLabelRu(reads.month())}`);
      applyViewLayout(board, view);
      reads.syncDirReadStatus();
      // A denial leaves no figure behind, in a hidden view either.
      const hasLostFigures = holdsFigures && !director.summary();
      // Must follow the comparison above. When a held summary goes, one painting covers all the
      // parts; the next finds false here and returns to those of the current view.
      holdsFigures = director.summary() !== null;
      markingChanges(reads.data._directorDataRevision, () => {
        for (const part of hasLostFigures ? parts : partsOf(view)) part.paint(painting);
      });
    }

    // Choosing the current view again skips the painting but still asks for its data, so a second
    // press can repeat a failed read. On a real switch, only parts that the new view does not
    // share are told to leave, and the choice is already changed when they are.
    function setDirView(view: DirectorView): Promise<unknown> {
      const left = reads.view();
      if (view !== left) {
        choice.view = view;
        persistDirView(view);
        closeViewMore(board);
        for (const part of partsOf(left)) if (!part.views.includes(view)) part.leave?.();
        paintDirector();
      }
      return reads.loadDirViewData();
    }

    // The load is started before the painting, so whatever state it sets at once is already in the
    // first picture of the new month. The promise is handed back without waiting.
    function showMonth(month: string): Promise<unknown> {
      choice.month = month;
      const load = reads.loadDir(true);
      paintDirector();
      return load;
    }

    /** A lost or regained network moves no cursor: left to the live refresh, the board would tell of it a minute later. */
    function followConnection(): void {
      // Asked again while the read goes on, not just at its start: a field focused or a dialog
      // opened meanwhile withdraws the permission to continue.
      const isAtWork = () => isEditing() || document.querySelector(`${EDITS}:focus, dialog[open]`) !== null;
      void reads.loadDir(true, { quiet: true, canContinue: () => isOpen && !isAtWork() });
    }

    for (const change of ["offline", "online"]) addEventListener(change, followConnection, { signal: host.signal });
    reads.on("board", paintDirector);
    bindReadStatus(reads, host, board);
    bindLook(board, host.signal);
    bindActions(host, board, {
      click: {
        "ddbt-view": (view) => setDirView(normalizeDirView(view)),
        "dirb-prev": () => showMonth(addMonthsIso(reads.month(), -1)),
        "dirb-next": () => showMonth(addMonthsIso(reads.month(), 1)),
        "dirb-retry": () => reads.loadDir(true),
        "dirb-add-open": dirbAddMenu,
      },
    });

    return {
      open({ params }) {
        isOpen = true;
        const asked = params.get("tab");
        if (asked) {
          const view = normalizeDirView(asked);
          choice.view = view;
          persistDirView(view);
          // It would undo the next choice at a reload.
          history.replaceState(history.state, "", "#dir");
        }
        // A view from the address or an earlier opening wins; the stored one is taken only when
        // none is chosen yet.
        choice.view ??= storedDirView();
        choice.month = running.follow(choice.month, hasText());
        paintDirector();
        return reads.loadDir();
      },
      reload(context) {
        const month = running.follow(choice.month, hasText() || undefined);
        // If the month to follow has changed, the reload becomes a full switch of month. Otherwise
        // the view of today refreshes the network's plans and the other views refresh the board's
        // own reads.
        if (month !== choice.month) return showMonth(month);
        return reads.view() === "today"
          ? globals.refreshNetworkPlans("director", context)
          : reads.refreshDirLive(context);
      },
      reloadsEveryMs: 60_000,
      isProbed: true,
      liveCity: () => "",
      selection: () => [reads.month(), reads.view()],
      edits: EDITS,
      isEditing,
      close() {
        // Cleared first, so that a repaint asked for while the parts leave draws nothing.
        isOpen = false;
        for (const part of partsOf(reads.view())) part.leave?.();
        reads.leave();
      },
    };
  },
});
