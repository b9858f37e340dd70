// «Задачи»: a manager assigns work, follows it and accepts it. The list and its writes are the area's core.
import type { RevealTarget, Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { closest, isEntryField, whileDisabled } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { cityTitleByCode } from "../../lib/domain/city";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { bindPastedPictures } from "../../lib/screen/files/intake";
import { bindFoldMenus } from "../../lib/screen/look/fold-menu";
import { bindLook } from "../../lib/screen/look/keyboard";
import { revealRow } from "../../lib/screen/reveal";
import { tasksOf } from "./core";
import { cardActions, sendComment } from "./core/card-actions";
import { taskPendingMarker } from "./core/queue";
import { canManageTasks, todayIso } from "./core/rules";
import { createBulk } from "./workspace/bulk";
import type { Mode, View, Workspace } from "./workspace/context";
import { createFrame } from "./workspace/frame";
import { selectedTasks } from "./workspace/inspector";
import { asQueue, inQueue, inScope } from "./workspace/queue";
import { createRules } from "./workspace/rules";
import { createSavedViews } from "./workspace/saved-views";

declare global {
  interface Globals {
    /** After several tasks were given to somebody else. */
    clearTaskBulk(): unknown;
  }
}

const MODES: readonly Mode[] = ["queue", "team", "recurring"];

/**
 * One mutable view object drives the whole screen. Clicks, typing and keys change it, then repaint
 * derives the list and the inspector from it and from the tasks the core holds. The workspace
 * built here is what the bulk, rules, saved views and frame parts share, so a change made by one
 * of them shows in the others at the next paint. Between visits nothing is painted, but the view,
 * the ticks and the listeners bound to the host's signal stay.
 */
export default defineScreen({
  routes: ["tasks"],
  ifLoaded: ["clearTaskBulk"],
  companions: ["offline.resources"],
  mount(host) {
    const tasks = tasksOf(host);
    const elements = findElements({ tasksPage: "element", tbxPending: "element" });
    const page = elements.tasksPage;
    // Change its fields, never replace it: bulk and frame take this very object out of the
    // workspace when they are created and would go on reading the old one.
    const view: View = { mode: "queue", filter: "my_day", city: "", q: "", selected: "", savedView: "" };
    // Set from open to close. While it is empty, repaint does nothing, so changes to tasks that
    // come between visits are drawn by the next open.
    let stay: Visit | undefined;

    const workspace: Workspace = {
      host,
      tasks,
      page,
      view,
      scoped() {
        const all = tasks.shown();
        // One that was taken away, or that a saved view still names, could not be deselected.
        const city = host.state.cities.some(({ code }) => code === view.city) ? view.city : "";
        // Before the first read the answer is undefined, not an empty list, and the frame relies
        // on that difference to show a placeholder instead of an empty queue. An unknown city is
        // passed over here without being erased from the view, so it counts again once the list of
        // cities has it.
        return all && inScope(all, { q: view.q, city }, workspace.cityTitle);
      },
      queued: () => workspace.scoped()?.filter((task) => inQueue(view.filter, task, todayIso())) ?? [],
      // A code that the list of cities does not know is shown as it is, and an empty code gets the
      // label for no city.
      cityTitle: (code) => (code ? cityTitleByCode(host.state.cities, code) || code : "Без города"),
      mayManage: () => canManageTasks(host),
      choose(change) {
        // The change comes last, so it wins over the two resets. Choosing a city empties the
        // selection and the saved view but keeps queue and search, while reveal can pass a
        // selection of its own and have it survive.
        Object.assign(view, { selected: "", savedView: "" }, change);
        frame.letGo();
        repaint();
      },
      repaint,
    };
    // The order matters: the parts take repaint and others out of the workspace as they are
    // created, and the frame needs bulk and rules ready. The workspace may mention frame earlier
    // because choose runs only after mount has got past this point.
    const bulk = createBulk(workspace);
    const rules = createRules(workspace);
    const frame = createFrame(workspace, {
      bulk,
      rules,
      savedViews: createSavedViews(workspace),
    });

    function repaint(): void {
      if (!stay) return;
      const scoped = workspace.scoped();
      // The check goes by city and search, not by the queue. A task that is finished and so leaves
      // the queue stays open in the inspector, while one that the search no longer matches is
      // deselected. Before the first read nothing can be checked, so the selection is left alone.
      if (scoped && !selectedTasks(scoped, view.selected).length) view.selected = "";
      frame.paint();
    }

    // An empty key closes the inspector. Unlike choose, this leaves the saved view in force, since
    // looking at a task does not alter what is listed.
    function select(key: string): void {
      view.selected = key;
      repaint();
    }

    function show(mode: string): void {
      // The mode comes from a mark in the page as plain text, so a value outside the known three
      // falls back to the queue.
      view.mode = MODES.find((known) => known === mode) ?? "queue";
      // Rules are read when their tab is first opened. The load is not awaited: select paints the
      // tab at once, without the data.
      if (view.mode === "recurring" && !rules.read.data) void rules.read.load();
      select("");
    }

    function refresh(button: Element): Promise<unknown> {
      frame.letGo();
      // The button stays disabled until both reads end. Outside the recurring mode the second
      // entry is just false, which Promise.all passes through.
      return whileDisabled([button], () =>
        Promise.all([tasks.list.load(), view.mode === "recurring" && rules.read.reload()]),
      );
    }

    /** Whatever hid it is reset. */
    function reveal(id: string, groupKey = ""): boolean {
      // Looked up first because the group's key may be needed below when the caller gave none.
      const found = tasks.find(id);
      workspace.choose({ mode: "queue", filter: "all", city: "", q: "", selected: groupKey ? `g:${groupKey}` : id });
      // A task can stand in a row of its own or be folded into its group's row. Its own id is
      // tried first: for task 42 in group 7 that is "42", then "g:7".
      const keys = [id, `g:${groupKey || found?.group_key}`];
      // This works because choose has already repainted, so the row is looked for in the fresh
      // list. CSS.escape keeps a quote or backslash in a key from breaking the selector.
      const row = keys
        .map((key) => page.querySelector(`.board-open[data-tbx-select="${CSS.escape(key)}"]`))
        .find(Boolean);
      revealRow(row?.closest(".board-row"));
      return Boolean(row);
    }

    async function revealTarget({ id }: RevealTarget): Promise<boolean> {
      // A target may carry a prefix: "task:42" and "42" both lead to task 42.
      const wanted = asText(id).replace(/^task:/, "");
      // The list is read again only if the task is not known yet. If it is still missing after
      // that, the answer is false and the manager's filters stay as they were, because reveal is
      // not called.
      if (!tasks.find(wanted)) await tasks.list.refresh();
      return Boolean(tasks.find(wanted)) && reveal(wanted);
    }

    function onSubmit(event: SubmitEvent): void {
      const form = closest(event, "[data-tbx-comment-form]");
      const field = form?.querySelector("input");
      const id = form?.dataset.tbxCommentForm;
      // A submit from some other form on the page is left alone, its default action included.
      if (!field || !id) return;
      event.preventDefault();
      const button = form.querySelector<HTMLButtonElement>("[type=submit]");
      // The button is disabled while a comment is on its way, so a second submit in that time is
      // swallowed instead of sending the same text twice.
      if (button?.disabled) return;
      void whileDisabled([button], () => sendComment(tasks, id, field));
    }

    /** Only while the screen is open, and never under a dialog. */
    function onKey(event: KeyboardEvent): void {
      const { key, target, ctrlKey, metaKey, altKey, defaultPrevented } = event;
      if (defaultPrevented || ctrlKey || metaKey || altKey || document.querySelector("dialog[open]")) return;
      // In an entry field the slash is just typed. Elsewhere its default is prevented, or the
      // character would land in the search field that has just got the focus. Escape has no such
      // check and closes the inspector from the comment field, too.
      if (key === "/" && !isEntryField(target)) {
        event.preventDefault();
        page.querySelector<HTMLElement>("[data-tbx-search]")?.focus();
      } else if (key === "Escape") page.querySelector<HTMLElement>("[data-tbx-close]")?.click();
    }

    bindLook(page, host.signal);
    bindFoldMenus(page, host.signal);
    // The frame draws its markup anew, so handlers are bound to the page by mark names and not to
    // single buttons. The card's own click actions are spread first, so an entry below with the
    // same name would replace one of them.
    bindActions(host, page, {
      click: {
        ...cardActions(tasks).click,
        "tbx-mode": show,
        "tbx-queue": (queue) => workspace.choose({ mode: "queue", filter: asQueue(queue) }),
        "tbx-create": () => globals.openTaskDialog("workspace"),
        "tbx-refresh": (_, button) => refresh(button),
        "tbx-select": select,
        "tbx-close": () => select(""),
        "tbx-action": (action, { dataset }, event) => tasks.press(dataset.tbxId ?? "", action, event),
        "tbx-events"(id) {
          // The task may have gone between the paint and the click. Then there is nothing to
          // retry.
          const task = tasks.find(id);
          return task && tasks.timelines.retry(task);
        },
      },
      change: {
        "tbx-city": (_, { value }) => workspace.choose({ city: value }),
        "tbx-check": (id, { dataset }) => tasks.toggleCheck(id, Number(dataset.tbxCheckIndex)),
      },
      input: {
        "tbx-search": (_, { value }) => workspace.choose({ q: value }),
        "tbx-comment": (id, { value }) => tasks.comments.keep(id, value),
      },
    });
    page.addEventListener("submit", onSubmit, { signal: host.signal });
    bindPastedPictures(host, page, {
      places: "[data-tsk-id]",
      alone: "[data-tsk-id]",
      take: (pictures, { dataset }) => tasks.files.tskAttachFilesToTask(dataset.tskId ?? "", pictures),
    });
    tasks.onChange(repaint);
    tasks.onCreated(({ ids: [first = ""], groupKey }) => {
      // Nobody's typing is interrupted for it.
      if (stay && !(isEntryField(document.activeElement) && page.contains(document.activeElement)))
        reveal(first, groupKey);
    });

    return {
      open(visit) {
        // Must come before the repaint below, which returns at once without a visit. That paint
        // shows what is already known while the reads are still running.
        stay = visit;
        // Tied to the visit's signal, not the host's: the keys stop working when the visit ends,
        // while the listeners on the page stay.
        document.addEventListener("keydown", onKey, { signal: visit.signal });
        void taskPendingMarker(elements.tbxPending);
        repaint();
        // Also so that the device holds it when a task is made without a network.
        if (workspace.mayManage()) void tasks.assignees.load();
        return Promise.all([tasks.list.load(), view.mode === "recurring" && rules.read.load()]);
      },
      async reload(context) {
        // Not awaited, so the result tells how the task list fared and says nothing of the rules.
        if (view.mode === "recurring") void rules.read.refresh(context);
        return tasks.list.refresh(context);
      },
      // A repaint keeps the focus and what is typed, so a colleague's step shows while a comment is being written.
      mergesEveryMs: 3500,
      liveCity: () => "",
      cityChanged: () => tasks.list.load(),
      reveal: revealTarget,
      close() {
        stay = undefined;
      },
      clearTaskBulk: bulk.clear,
    };
  },
});
