/*
 * Lets a person put a group together and follows it until the server confirms or refuses it. The
 * dialog sends the command, and `follow` receives the stored writes, rebuilds the list of waiting
 * groups and deals with each answer. Both sides share `awaited`, the key of the write the open
 * dialog waits for, and `refuse`, which that dialog replaces with its own handler. A confirmed
 * group opens at once if its dialog still waits, and is otherwise only announced.
 */
import type { ChatActor, ChatGroupBody, ChatRoomReply } from "../../../contracts/chat";
import type { OutboxEntry } from "../../../contracts/outbox";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { asRecord, asText, asTexts, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { type FollowedWrite, followWrites, isJustConfirmed } from "../../../lib/screen/follow";
import { isFailed } from "../../../lib/screen/outcome";
import { CHAT_API } from "../service/requests";
import type { ChatView } from "../view/context";
import { beginWriting, foundPeopleHtml, personHtml } from "./people";

const OPERATION = "chat.room.create";

/** A group that the server has not confirmed yet, or has refused. */
export interface WaitingGroup extends ChatGroupBody {
  key: string;
  /** Why it was refused; empty while it waits. */
  error: string;
  /**
   * Comes only with a refusal; `discard` needs it to drop the refused write.
   */
  entry?: OutboxEntry;
}

export interface Groups {
  waiting(): readonly WaitingGroup[];
  /** A new one, or one that was refused, with what was typed. */
  edit(refused?: WaitingGroup): void;
}

/**
 * Gives a list of one or none, so that `flatMap` leaves out writes in any other state.
 */
function groupOf(write: FollowedWrite): WaitingGroup[] {
  const { state, key, body } = write;
  if (state !== "waiting" && state !== "refused") return [];
  // For a waiting write this is `false`, and spreading it adds nothing, so `error` stays empty. A
  // refusal without a message gets a default text, because an empty `error` would make it look as
  // if it still waited.
  const refusal = state === "refused" && { error: write.message || "Сервер не принял группу", entry: write.entry };
  return [{ key, title: asText(body.title), memberIds: asTexts(body.memberIds), error: "", ...refusal }];
}

/** New groups always wait for the server's receipt on the device, so they outlive the page that made them. */
export function createGroups(view: ChatView, changed: () => void): Groups {
  const { chat, signal } = view;
  const { host, actor } = chat;
  const command = createCommand(host, { failure: "Не удалось создать группу" });
  let groups: readonly WaitingGroup[] = [];
  /** The one whose dialog is open. */
  let awaited = "";
  let refuse: (group: WaitingGroup) => void = () => undefined;

  // Puts the room from the reply into the list, or reloads the list when there is none. The room's
  // id then comes from the write itself if it was confirmed.
  async function confirmed({ key, ...write }: FollowedWrite): Promise<void> {
    const { room }: Partial<ChatRoomReply> = write.state === "confirmed" ? asRecord(write.reply) : {};
    if (room?.id) chat.rooms.put(room);
    else await chat.refreshRooms();
    const roomId = room?.id ?? (write.state === "confirmed" ? write.id : "");
    // Compared after the reload, since closing the dialog meanwhile clears `awaited` and the
    // person then gets the notice.
    if (key === awaited) await beginWriting(view, roomId);
    // Whoever went on working is not taken away from it.
    else view.notice("Группа создана", false, { label: "Открыть", run: () => view.open(roomId) });
  }

  function follow(writes: readonly FollowedWrite[]): void {
    // A stored body without a title gives no row.
    groups = writes.flatMap(groupOf).filter(({ title }) => title);
    for (const write of writes.filter(isJustConfirmed)) void confirmed(write);
    const refused = groups.find(({ key, error }) => error && key === awaited);
    if (refused) refuse(refused);
    changed();
  }

  // Writes made under another account on the same device are left out by the actor's id, which
  // `create` puts into the body.
  followWrites(host, { operation: OPERATION, where: (body) => body.expectedActorId === actor.id }, follow, signal);

  function edit(refused?: WaitingGroup): void {
    let old = refused;
    let title = old?.title ?? "";
    let members = new Set(old?.memberIds);
    /** They come first, or a long list would hide them. As of the last search: no row moves at a press. */
    let leading = members;
    let people: readonly ChatActor[] | undefined;
    let query = "";
    let failure = old?.error ?? "";
    let isWaiting = false;

    function show(text: string): void {
      // Ends the wait and makes the form editable again. With `awaited` empty, a later
      // confirmation brings a notice and does not open the room.
      [failure, isWaiting, awaited] = [text, false, ""];
      view.dialog.repaint();
    }

    // Keeps the refused group as `old`, so that the next attempt first discards its entry.
    refuse = (group) => {
      old = group;
      show(group.error);
    };

    async function load(): Promise<void> {
      try {
        people = await chat.people();
      } catch (error) {
        failure = errorMessage(error);
      }
      view.dialog.repaint();
    }

    function toggle(id: string): void {
      // A new set at each press, because `leading` may still hold the old one and must not change
      // with it.
      members = new Set(members);
      if (!members.delete(id)) members.add(id);
      view.dialog.repaint();
    }

    // Takes the refused write off before a new attempt or when the person gives up. Clearing `old`
    // keeps it from being discarded twice.
    async function discard(): Promise<void> {
      if (old?.entry) await globalThis.TarkelPWA?.discardRejected(old.entry);
      old = undefined;
    }

    async function create(): Promise<void> {
      if (isWaiting) return;
      if (!title.trim()) return show("Укажи название группы");
      if (!members.size) return show("Выбери участников группы");
      // Set before the first `await`, so a second press ends at the check above and sends nothing.
      [failure, isWaiting] = ["", true];
      view.dialog.repaint();
      await discard();
      const body = { title: title.trim(), memberIds: [...members], expectedActorId: actor.id };
      const outcome = await command.send({
        path: `${CHAT_API}/groups`,
        body,
        offline: {
          domain: "chat",
          operation: OPERATION,
          city: "personal",
          current: null,
          entityKey: `chat-groups:${actor.id}`,
          title: "Новая группа",
        },
      });
      if (isFailed(outcome)) return show(outcome.message);
      // By this key `follow` tells the dialog's own write from those of other groups.
      if (outcome.kind === "queued" && isWaiting) awaited = outcome.key;
    }

    async function forget(): Promise<void> {
      await discard();
      view.dialog.close();
    }

    function listHtml() {
      // No list yet means that it is loading or has failed; in the second case `endHtml` shows the
      // reason.
      if (!people) return !failure && html`<p class="note">Загружаю…</p>`;
      // The sort is stable: A, B, C with C chosen become C, A, B. It works on a copy, as sorting
      // changes the array in place. The order matters because `foundPeopleHtml` draws only the
      // first of a long list.
      const ordered = [...people].sort((one, other) => Number(leading.has(other.id)) - Number(leading.has(one.id)));
      return foundPeopleHtml(ordered, query, (person) => {
        const isChosen = members.has(person.id);
        return html`<button class="menu-item" type="button" data-key="${person.id}" data-group-member="${person.id}" aria-pressed="${String(isChosen)}">${personHtml(person)}${isChosen && html`<span class="menu-check">${icon("check")}</span>`}</button>`;
      });
    }

    function endHtml() {
      if (isWaiting)
        return html`<p class="note" role="status">${icon("clock")} <span>Группа сохранена на устройстве и откроется, когда её подтвердит сервер.</span></p>
          <div class="actions"><button class="btn" type="button" data-dialog-dismiss>Закрыть</button></div>`;
      return html`<p class="field-error" role="alert">${failure}</p><div class="actions">${
        old
          ? html`<button class="btn" type="button" data-group-forget>Не создавать</button>`
          : html`<button class="btn" type="button" data-dialog-dismiss>Отмена</button>`
      }<button class="btn btn-main" type="button" data-group-create data-requires-write>Создать группу</button></div>`;
    }

    const dialog = view.dialog.show({
      title: "Новая группа",
      // Only a new form with a title or a chosen member counts as unsaved; one that waits or shows
      // a refused group does not.
      isDirty: () => !isWaiting && !old && (title.trim() !== "" || members.size > 0),
      // A later confirmation then gives a notice, and a refusal no longer reaches a dialog that is
      // gone.
      closed: () => {
        awaited = "";
        refuse = () => undefined;
      },
      content:
        () => html`<label class="field"><span class="field-label">Название</span><input class="input" maxlength="100" value="${title}" data-group-title${isWaiting && html` disabled`}></label>
        ${
          isWaiting
            ? html`<p class="dialog-text">${typed([...members].map((id) => people?.find((person) => person.id === id)?.name ?? "").join(", "))}</p>`
            : html`<label class="field"><span class="field-label">Участники · ${members.size}</span><input class="input" type="search" placeholder="Имя участника" data-group-query></label>
        <div class="tq-picks">${listHtml()}</div>`
        }${endHtml()}`,
      actions: {
        click: { "group-member": toggle, "group-create": create, "group-forget": forget },
        input: {
          "group-title": (_, { value }) => {
            // Needs no repaint, since the field already shows what was typed.
            title = value;
          },
          "group-query": (_, { value }) => {
            query = value;
            leading = members;
            view.dialog.repaint();
          },
        },
      },
    });
    dialog.querySelector("input")?.focus();
    void load();
  }

  return { waiting: () => groups, edit };
}
