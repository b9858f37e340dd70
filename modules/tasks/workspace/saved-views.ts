/** A queue, city and search under a name of the person's own, on this device. */
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { principalOf } from "../../../lib/domain/identity";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import type { Workspace } from "./context";
import { asQueue, type Queue } from "./queue";

/**
 * Every field but the filter is plain text, and an empty city or q narrows nothing down by itself.
 * The id ties an entry to its option in the list and to view.savedView.
 */
interface SavedView {
  id: string;
  name: string;
  filter: Queue;
  city: string;
  q: string;
}

/**
 * Cut both on reading and on keeping. A new view goes in front, so the thirteenth pushes out the
 * last one in the list.
 */
const MOST = 12;
const NAME_LENGTH = 48;

export function createSavedViews(workspace: Workspace): { html(): Html | undefined } {
  const { host, page, view, mayManage, repaint } = workspace;
  const { taskSavedViewDialog } = findElements({ taskSavedViewDialog: "dialog" });
  /** Also when the device could not store them: then they last as long as the page. */
  let held: { key: string; views: readonly SavedView[] } | undefined;

  // Falls back from uid to principalOf and then to "manager", so that people who share a device
  // keep separate lists. A changed key is also how views() notices another person.
  function storageKey(): string {
    const { profile } = host.state;
    return `tarkel:tasks:saved-views:${profile?.uid || (profile && principalOf(profile)) || "manager"}`;
  }

  // Reads the storage once per key and answers from held after that. When the key changes, the
  // chosen id belonged to the former person's list, so it is cleared before the new list is read.
  function views(): readonly SavedView[] {
    const key = storageKey();
    if (held?.key === key) return held.views;
    if (held) view.savedView = "";
    // What the device stored has no certain shape, so each field is parsed anew. Entries without
    // an id or a name are dropped before the cut to twelve and take up no place.
    const stored = asRecords(readStoredJson(key)).map(({ id, name, filter, city, q }) => ({
      id: asText(id),
      name: asText(name),
      filter: asQueue(filter),
      city: asText(city),
      q: asText(q),
    }));
    held = { key, views: stored.filter(({ id, name }) => id && name).slice(0, MOST) };
    return held.views;
  }

  function keep(next: readonly SavedView[], chosen: string): void {
    held = { key: storageKey(), views: next.slice(0, MOST) };
    writeStoredJson(held.key, held.views);
    view.savedView = chosen;
    repaint();
  }

  // An empty or unknown id clears the choice and leaves the current queue, city and search as they
  // are. A known one also returns to the queue mode and closes the selected task.
  function apply(id: string): void {
    const found = views().find((each) => each.id === id);
    view.savedView = found?.id ?? "";
    if (found) {
      const { filter, city, q } = found;
      Object.assign(view, { mode: "queue", selected: "", filter, city, q });
    }
    repaint();
  }

  const dialog = createFormDialog(host, taskSavedViewDialog, {
    read: (fields) => fields.text("name", "Назови фильтр").slice(0, NAME_LENGTH),
    async send(name: string) {
      // The random tail keeps two views saved within the same millisecond apart.
      const id = `${Date.now()}-${Math.random().toString(36).slice(2, 7)}`;
      const { filter, city, q } = view;
      keep([{ id, name, filter, city, q }, ...views()], id);
      return { kind: "accepted", key: id, reply: {} };
    },
    success: false,
    guard: false,
  });

  bindActions(host, page, {
    click: {
      "tbx-save-view": () => dialog.open(),
      "tbx-delete-view": () =>
        keep(
          views().filter(({ id }) => id !== view.savedView),
          "",
        ),
    },
    change: { "tbx-saved-views": (_, field) => apply(field.value) },
  });

  return {
    html() {
      // Has to come before view.savedView is read below, because views() may clear it after a
      // change of person.
      const known = views();
      if (view.mode !== "queue" || !mayManage()) return undefined;
      const { savedView } = view;
      const options = known.map(
        ({ id, name }) =>
          html`<option data-i18n-skip${marksHtml({ value: id, selected: id === savedView })}>${name}</option>`,
      );
      const remove = { label: "Удалить сохранённый фильтр", icon: "trash-2", kind: "quiet" } as const;
      const save = { label: "Сохранить фильтр", icon: "bookmark-plus", kind: "quiet" } as const;
      return html`<div class="task-saved" data-key="saved">
        ${known.length > 0 && html`<select class="input" aria-label="Сохранённые фильтры" data-tbx-saved-views><option value="">Сохранённые фильтры</option>${options}</select>`}
        ${savedView ? iconButtonHtml({ ...remove, marks: { "data-key": "delete", "data-tbx-delete-view": true } }) : iconButtonHtml({ ...save, marks: { "data-key": "save", "data-tbx-save-view": true } })}
      </div>`;
    },
  };
}
