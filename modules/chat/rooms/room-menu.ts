/*
 * Draws the heading's three buttons and answers their clicks with a search, the details panel or a
 * menu. The markup carries only data attributes, which the binding matches to handlers. The open
 * room is asked for at the moment of each press, so a handler acts on the room shown then.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { bindActions } from "../../../lib/screen/actions";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import type { SearchFilter } from "../search/explorer";
import type { ChatView } from "../view/context";
import type { MenuItem } from "../view/menu";
import { showFolders } from "./folders";

/** The buttons at the end of the conversation's heading. */
export function roomToolsHtml(hasDetails: boolean): Html {
  const details = { "data-act": "details", "aria-expanded": String(hasDetails) };
  return html`${iconButtonHtml({ label: "Поиск сообщений", icon: "search", kind: "quiet", marks: { "data-act": "search" } })}
    ${iconButtonHtml({ label: "Сведения о переписке", icon: "panel-right", kind: "quiet", marks: details })}
    ${iconButtonHtml({ label: "Действия с перепиской", icon: "ellipsis", kind: "quiet", marks: { "data-room-menu": "", "aria-haspopup": "menu" } })}`;
}

export function bindRoomTools(view: ChatView, search: (filter: Partial<SearchFilter>) => void): void {
  const { chat, signal } = view;
  const { workspace } = chat;

  async function archive(roomId: string, isArchived: boolean): Promise<void> {
    await workspace.change((data) => {
      // The id is taken out in both directions, so archiving twice leaves one entry: ["a", "b"]
      // with "a" archived becomes ["b", "a"]. The edit may run again on a newer document, hence it
      // works by id.
      const others = data.archivedRoomIds.filter((id) => id !== roomId);
      return { ...data, archivedRoomIds: isArchived ? others : [...others, roomId] };
    });
    // Reached only once the change is saved, as a rejection leaves the function before it. The
    // flag is the state from before the change.
    if (!signal.aborted) view.notice(isArchived ? "Переписка возвращена из архива" : "Переписка убрана в архив");
  }

  function ownItems(roomId: string): MenuItem[] {
    // Someone who only reads keeps just the two menu items that write nothing.
    if (chat.isReadOnly()) return [];
    const isArchived = workspace.data.archivedRoomIds.includes(roomId);
    return [
      { label: "Добавить в папку", icon: "folder", run: () => showFolders(view, roomId) },
      {
        label: isArchived ? "Вернуть из архива" : "Убрать в архив",
        icon: "archive",
        run: () => archive(roomId, isArchived),
      },
    ];
  }

  function openMenu(_: string, anchor: HTMLElement): void {
    const roomId = view.stay()?.roomId;
    if (!roomId) return;
    view.menu.open(anchor, [
      { label: "Упоминания", icon: "at-sign", run: () => search({ roomId, type: "mention" }) },
      { label: "Участники и настройки", icon: "users", run: () => view.showDetails("people") },
      ...ownItems(roomId),
    ]);
  }

  function act(name: string): void {
    if (name === "search") search({ roomId: view.stay()?.roomId });
    // The panel's own hidden flag decides, so no second record of its state can disagree with it.
    if (name === "details") view.showDetails(view.place("details").hidden ? "people" : undefined);
  }

  bindActions(chat.host, view.place("heading"), { click: { act, "room-menu": openMenu } }, signal);
}
