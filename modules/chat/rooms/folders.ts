/*
 * Shows a dialog in which one room is put into the person's folders or taken out, and folders are
 * made and deleted. Each edit goes through `change`, which hands the workspace a function from the
 * old folders to the new ones, keeps the text of a failure and repaints. The typed name and the
 * failure live as long as the dialog, while the folders are read from the workspace at each paint.
 */
import type { ChatFolder, ChatWorkspace } from "../../../contracts/chat";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import type { ChatView } from "../view/context";

const LONGEST_NAME = 100;

/** In which of the person's own folders the room stands. */
export function showFolders(view: ChatView, roomId: string): void {
  const { workspace } = view.chat;
  let name = "";
  let failure = "";

  // Tells whether the edit was saved, because `add` empties the name only then.
  async function change(edit: (folders: ChatFolder[]) => ChatFolder[]): Promise<boolean> {
    try {
      await workspace.change((data: ChatWorkspace) => ({ ...data, folders: edit(data.folders) }));
      failure = "";
    } catch (error) {
      failure = errorMessage(error);
    }
    view.dialog.repaint();
    return !failure;
  }

  function toggle(id: string): Promise<boolean> {
    // Decided once at the press and not inside the edit, so the edit does what the person saw,
    // whatever data it is given.
    const isIn = workspace.data.folders.some((folder) => folder.id === id && folder.roomIds.includes(roomId));
    return change((folders) =>
      folders.map((folder) => {
        // The room is taken out even when it is to be added, so its id cannot stand in a folder
        // twice.
        const others = folder.roomIds.filter((other) => other !== roomId);
        return folder.id === id ? { ...folder, roomIds: isIn ? others : [...others, roomId] } : folder;
      }),
    );
  }

  async function add(): Promise<void> {
    const folder = { id: newClientKey(), name: name.trim(), roomIds: [roomId] };
    if (!folder.name) failure = "Укажи название папки";
    else if (await change((folders) => [...folders.filter(({ id }) => id !== folder.id), folder])) name = "";
    // The markup gives the field no value, so it is set here: empty after a success, the typed
    // name after a failure.
    const field = dialog.querySelector<HTMLInputElement>("[data-folder-name]");
    if (field) field.value = name;
    // A missing name never reaches `change`, so its message needs this repaint.
    view.dialog.repaint();
  }

  async function remove(id: string): Promise<void> {
    const folder = workspace.data.folders.find((known) => known.id === id);
    const isSure = await view.chat.host.confirm(`Удалить папку «${folder?.name ?? ""}»? Переписки останутся в списке.`);
    if (isSure) await change((folders) => folders.filter((known) => known.id !== id));
  }

  function folderHtml({ id, name: title, roomIds }: ChatFolder) {
    const isIn = roomIds.includes(roomId);
    return html`<div class="tq-folder" data-key="${id}"><button class="menu-item" type="button" data-folder-toggle="${id}" aria-pressed="${String(isIn)}">${icon("folder")}${typed(title)}${
      isIn && html`<span class="menu-check">${icon("check")}</span>`
    }</button>${iconButtonHtml({ label: "Удалить папку", icon: "trash", kind: "quiet", marks: { "data-folder-drop": id } })}</div>`;
  }

  const dialog = view.dialog.show({
    title: "Добавить в папку",
    content: () => html`<div class="tq-picks">${workspace.data.folders.map(folderHtml)}</div>
      <label class="field"><span class="field-label">Новая папка</span><span class="tq-find"><input class="input" maxlength="${LONGEST_NAME}" data-folder-name><button class="btn" type="button" data-folder-add>Создать</button></span></label>
      <p class="field-error" role="alert">${failure}</p>
      <div class="actions"><button class="btn btn-main" type="button" data-dialog-dismiss>Готово</button></div>`,
    actions: {
      click: { "folder-toggle": toggle, "folder-add": add, "folder-drop": remove },
      input: {
        "folder-name": (_, { value }) => {
          name = value;
        },
      },
    },
  });
}
