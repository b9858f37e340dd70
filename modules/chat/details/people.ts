/*
 * Paints the members of the room in view and this person's own settings for it. Where the members
 * are absent, painting itself starts a load, and the end of that load asks for another repaint.
 * Showing the tab, the retry button and news of a change to the room lead to the same load. The
 * settings are read from the preferences at each paint and written straight back to them.
 */
import type { ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { pluralize } from "../../../lib/text";
import { personHtml } from "../rooms/people";
import { roomAvatarHtml } from "../view/avatar";
import type { ChatView } from "../view/context";
import { createSettingsAdditions } from "./additions";
import type { DetailsPage } from "./panel";

/** Who is in the room, and what it means to this person: pinned, muted. */
export function createPeoplePage(view: ChatView): DetailsPage {
  const { chat, signal } = view;
  const { preferences } = chat;
  const additions = createSettingsAdditions(view);
  // Ends the circle of paint, failed load and repaint: `paint` starts no load for the room named
  // here, and only another trigger, such as the retry button, tries again. The id keeps a failure
  // in one room from holding back another.
  let failed = { roomId: "", text: "" };
  let loading = "";

  /** The list of rooms comes without members. */
  async function load(): Promise<void> {
    const room = view.room();
    // A paint during the wait finds the members still empty and calls this again; the repeated
    // call for the same room is dropped here.
    if (!room || loading === room.id) return;
    loading = room.id;
    try {
      await chat.readRoom(room.id);
      failed = { roomId: "", text: "" };
    } catch (error) {
      failed = { roomId: room.id, text: errorMessage(error) };
    }
    loading = "";
    if (!signal.aborted) view.repaint();
  }

  // The mark is also the name of the preference: "muted" comes back in the change handler as the
  // key that is written, so the two must agree.
  function choiceHtml(mark: string, label: string, note: string, isOn: boolean): Html {
    return html`<label class="tq-setting"><span><b>${label}</b><span class="note">${note}</span></span><input class="switch" type="checkbox" data-room-choice="${mark}"${isOn && html` checked`}></label>`;
  }

  function settingsHtml(room: ChatRoom): Html | false {
    if (chat.isReadOnly()) return false;
    return html`<section class="tq-settings">
      ${choiceHtml("pinned", "Закрепить", "Переписка стоит первой в списке", preferences.isPinned(room.id))}
      ${choiceHtml("muted", "Без уведомлений", "Новые сообщения не всплывают", preferences.isMuted(room.id))}
      ${additions.map((addition) => addition.html(room))}
    </section>`;
  }

  function membersHtml({ id, members, memberCount }: ChatRoom): Html {
    const count = `${memberCount} ${pluralize(memberCount, "участник", "участника", "участников")}`;
    // A failed refresh does not hide members already loaded; the error takes the place of the list
    // only where there is none.
    if (failed.roomId === id && !members.length)
      return html`<p class="tone-bad">${failed.text}</p><button class="btn btn-sm" type="button" data-members-retry>Повторить</button>`;
    return html`<h3 class="caption">${count}</h3>${
      members.length
        ? members.map(
            (person) =>
              html`<button class="menu-item" type="button" data-record data-key="${person.id}" data-profile="${person.id}">${personHtml(person)}</button>`,
          )
        : html`<p class="note">Загружаю…</p>`
    }`;
  }

  function shown(): void {
    const { members = [], memberCount = 0 } = view.room() ?? {};
    // A list shorter than the count, say 3 of 5, is asked for again when the tab is shown, while
    // `paint` asks only for an empty one. Without a room 0 is compared with 0 and nothing is
    // loaded.
    if (members.length < memberCount) void load();
  }

  bindActions(
    chat.host,
    view.place("details"),
    {
      click: { "members-retry": load },
      change: {
        "room-choice": (choice, field) => {
          const roomId = view.stay()?.roomId;
          if (roomId && field instanceof HTMLInputElement) preferences.change(roomId, { [choice]: field.checked });
        },
      },
    },
    signal,
  );
  // Title or members were changed by somebody.
  chat.news.on(
    "event",
    ({ kind, roomId }) => kind === "room" && roomId === view.stay()?.roomId && view.room()?.members.length && load(),
    signal,
  );

  return {
    tab: "people",
    label: "Участники",
    shown,
    paint(host) {
      const room = view.room();
      // Clears what the previous room left in the host.
      if (!room) return void patch(host, html``);
      patch(
        host,
        html`<section class="tq-about">${roomAvatarHtml(room)}<h2 class="title" data-i18n-skip>${room.title}</h2></section>
          ${settingsHtml(room)}<section class="tq-members">${membersHtml(room)}</section>`,
      );
      if (!room.members.length && failed.roomId !== room.id) void load();
    },
  };
}
