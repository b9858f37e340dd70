// A photographer's own tasks: the block on the cabinet's first tab, and the sheet with all of them as cards.
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { bindPastedPictures } from "../../../lib/screen/files/intake";
import { createModal } from "../../../lib/screen/modal";
import { revealRow } from "../../../lib/screen/reveal";
import { tasksOf } from "../core";
import { bindCards } from "../core/card-actions";
import { taskPendingMarker } from "../core/queue";
import { isClosed, isSameId } from "../core/rules";
import { blockHtml, sheetHtml } from "./markup";

const REFRESH_MS = 15_000;
const FAILURE = "Не удалось загрузить мои задачи";

export default defineEntry({
  offers: ["openMyTasksDialog"],
  offersQuietly: ["loadMyTasksBlock"],
  mount(host) {
    const { state } = host;
    const tasks = tasksOf(host);
    const { myTasksDialog, myTasksList, myTasksQueue } = findElements({
      myTasksDialog: "dialog",
      myTasksList: "element",
      myTasksQueue: "element",
    });
    // The id of the one unfolded card as text; empty when all are folded.
    let expandedId = "";
    let isProofFetched = false;
    let timer: ReturnType<typeof setInterval> | undefined;
    const modal = createModal(host, myTasksDialog, { closed: () => clearInterval(timer) });

    /** The block belongs to the cabinet's tab, which may be there or not. */
    function renderMyTasksBlock(): void {
      const block = document.getElementById("todayTasks");
      // Before the first read there is no list, which counts as no open tasks: the block is
      // emptied and hidden.
      const open = tasks.shown(tasks.own)?.filter((task) => !isClosed(task)) ?? [];
      patch(block, open.length ? blockHtml(open) : html``);
      block?.toggleAttribute("hidden", !open.length);
    }

    function renderMyTasksDialog(): void {
      // A closed sheet is not painted; `openMyTasksDialog` paints it when it opens.
      if (modal.isOpen()) patch(myTasksList, sheetHtml(tasks, expandedId));
    }

    // Serves as the offer, as the block's button and as the sheet's retry, so it must cope with a
    // sheet that is already open. An empty id leaves the unfolded card as it was.
    async function openMyTasksDialog(id: string | number = ""): Promise<boolean> {
      if (id) expandedId = String(id);
      // The timer starts only together with the modal. A second call on an open sheet would
      // otherwise start another one, and `closed` could stop only the last.
      if (!modal.isOpen()) {
        modal.open();
        // A page in the background skips its turn, and the next one after it comes back reads
        // again.
        timer = setInterval(() => document.hidden || tasks.own.refresh(), REFRESH_MS);
      }
      void taskPendingMarker(myTasksQueue);
      // The read is started, then what is known is painted, and only then is the read awaited, so
      // the sheet does not stay blank on a slow network.
      const reading = tasks.own.load();
      renderMyTasksDialog();
      const isRead = await reading;
      // Comes after the read, since the card may only have arrived with it.
      if (id) revealRow(myTasksList.querySelector(`[data-tsk-id="${CSS.escape(String(id))}"]`));
      if (!isRead && tasks.own.status.failure) host.toast(FAILURE, "error");
      return isRead;
    }

    function toggle(id: string): void {
      // With card 7 unfolded, a press on 7 folds it, and a press on 9 unfolds 9 in its place.
      expandedId = isSameId(expandedId, id) ? "" : id;
      // Nothing is retried for a card that has just been folded.
      const task = expandedId && tasks.find(id);
      if (task) void tasks.timelines.retry(task);
      renderMyTasksDialog();
    }

    /** Ahead of its use: where the photo is taken there is often no network. */
    function fetchProofDialog(): void {
      // Goes by what the server sent. Closed tasks do not count, as no photo will be handed in for
      // them.
      const isAsked = tasks.own.sent?.some((task) => task.need_photo && !isClosed(task));
      if (!isAsked || isProofFetched || !navigator.onLine) return;
      // Set only once the device is online, so a change heard without a network leaves the fetch
      // to a later one.
      isProofFetched = true;
      void host.load("tasks.proof");
    }

    tasks.onChange(renderMyTasksBlock);
    tasks.onChange(fetchProofDialog);
    tasks.onChange(renderMyTasksDialog);
    // The listeners sit on the dialog and not on the cards, so they outlive each repaint of the
    // list.
    bindCards(tasks, myTasksDialog, { click: { "tsk-toggle": toggle, "tsk-my-open": openMyTasksDialog } });
    bindPastedPictures(host, myTasksDialog, {
      places: ".tsk-card",
      alone: ".tsk-card.is-open",
      take: (pictures, { dataset }) => tasks.files.tskAttachFilesToTask(dataset.tskId ?? "", pictures),
    });
    const block = document.getElementById("todayTasks");
    if (block) bindActions(host, block, { click: { "tsk-my-open": openMyTasksDialog } });

    return {
      openMyTasksDialog,
      // Outside the cabinet nothing is read.
      loadMyTasksBlock: () => (state.portalMode ? tasks.own.refresh() : undefined),
    };
  },
});
