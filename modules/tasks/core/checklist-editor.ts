/*
 * Keeps a form's checklist as an array of keyed items and draws its rows from that array. Adding
 * and removing go through change, which swaps the array, redraws and then notifies the form;
 * typing writes straight into the item and notifies without a redraw. Loading through set redraws
 * but does not notify, so filling a form does not count as an edit. checklistPart wraps the same
 * editor as plain text, one item per line.
 */
import type { Host } from "../../../contracts/host";
import type { TaskCheck } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import type { Part } from "../../../lib/screen/shared-fields";
import { CHECK_TEXT_LIMIT, CHECKLIST_LIMIT } from "./rules";
import "./checklist-editor.css";

/**
 * The key ties a row to its item whatever its place or text, so two items with equal text stay
 * distinct.
 */
interface Item extends TaskCheck {
  key: number;
}

interface ChecklistEditorOptions {
  changed?(): unknown;
  /** While true, nothing is added, removed or drawn anew. */
  isLocked?(): boolean;
}

/**
 * The checklist as a form edits it, in an element of its own:
 *
 *   const checklist = createChecklistEditor(host, elements.taskChecks, { changed: saveDraft });
 *   checklist.set(task.checklist);                 // copies: neither the task nor its ticks move
 *   const body = { checklist: checklist.items() }; // without blank ones
 */
export function createChecklistEditor(host: Host, root: HTMLElement, options: ChecklistEditorOptions = {}) {
  let items: Item[] = [];
  let lastKey = 0;

  // Keys only grow and are not reused, not even after set, so a new row cannot be taken for a
  // removed one.
  const itemOf = (text: string, done: 0 | 1 = 0): Item => ({ key: ++lastKey, text, done });

  function render(focused?: Item): void {
    const rows = items.map(
      ({ key, text }, place) => html`<li data-key="${key}">
        <input class="input tsk-cl-input" type="text" value="${text}" maxlength="${CHECK_TEXT_LIMIT}" placeholder="Пункт чек-листа…"
          autocomplete="off" enterkeyhint="next" aria-label="Пункт ${place + 1}" data-tsk-cl-text="${key}">
        ${iconButtonHtml({ label: "Убрать пункт", icon: "x", kind: "quiet", marks: { "data-tsk-cl-del": key } })}
      </li>`,
    );
    patch(
      root,
      html`${items.length > 0 && html`<ul class="tsk-cl">${rows}</ul>`}
        <button class="btn" type="button" data-key="add" data-tsk-cl-add>${icon("plus")}Добавить пункт</button>`,
    );
    // Has to follow the patch, because the field of a newly added item does not exist before it.
    if (focused) root.querySelector<HTMLElement>(`[data-tsk-cl-text="${focused.key}"]`)?.focus();
  }

  // The array is replaced before changed is called, so a listener that reads items() gets the new
  // state.
  function change(next: Item[], focused?: Item): void {
    if (options.isLocked?.()) return;
    items = next;
    render(focused);
    options.changed?.();
  }

  // Without an argument the item goes to the end; with after = 0 it lands at place 1, right below
  // the first. Blank rows count towards the limit although items() leaves them out.
  function tskClAdd(after = items.length - 1): void {
    const added = itemOf("");
    if (items.length >= CHECKLIST_LIMIT) host.toast(`Максимум ${CHECKLIST_LIMIT} пунктов`, "warn");
    else change(items.toSpliced(after + 1, 0, added), added);
  }

  // Marks come back from the page as strings, hence the String around the numeric key.
  const placeOf = (key: string | undefined) => items.findIndex((item) => String(item.key) === key);

  bindActions(host, root, {
    click: {
      "tsk-cl-add": () => tskClAdd(),
      "tsk-cl-del": (key) => change(items.toSpliced(placeOf(key), 1)),
    },
    input: {
      "tsk-cl-text"(key, field) {
        const item = items[placeOf(key)];
        if (item) item.text = field.value;
        options.changed?.();
      },
    },
  });
  root.addEventListener(
    "keydown",
    (event) => {
      const { target, key, isComposing } = event;
      if (key !== "Enter" || isComposing || !(target instanceof HTMLInputElement)) return;
      // Not the form's submit.
      event.preventDefault();
      // The new row goes below the field in which Enter was pressed, not to the end.
      tskClAdd(placeOf(target.dataset.tskClText));
    },
    { signal: host.signal },
  );
  render();

  return {
    // Plain strings come in unticked, a truthy done becomes 1, and what exceeds CHECKLIST_LIMIT is
    // dropped from the end.
    set(given: readonly (string | { text: string; done?: unknown })[]): void {
      const copies = given.map((item) =>
        typeof item === "string" ? itemOf(item) : itemOf(item.text, item.done ? 1 : 0),
      );
      items = copies.slice(0, CHECKLIST_LIMIT);
      render();
    },
    // Trimmed before the filter, so a row of spaces counts as blank too; keys stay inside.
    items: (): TaskCheck[] =>
      items.map(({ text, done }) => ({ text: text.trim(), done })).filter(({ text }) => text !== ""),
  };
}

/** For a form on which a colleague may have changed the points meanwhile. Ticks are nobody's text. */
export function checklistPart(root: Element, { set, items }: ReturnType<typeof createChecklistEditor>): Part {
  return {
    place: root.closest(".field") ?? root,
    text: () =>
      items()
        .map(({ text }) => text)
        .join("\n"),
    // The filter matters for empty text: splitting "" gives one empty string, which would
    // otherwise become a blank row. Ticks are not part of the text, so the items set here are
    // unticked.
    put: (text) => set(text.split("\n").filter(Boolean)),
    say: (text) => typed(text.split("\n").join(" · ")),
  };
}
