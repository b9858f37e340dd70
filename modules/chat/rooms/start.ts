/*
 * Shows the dialog for beginning a conversation, with a search field, the people found and a way
 * to the group editor. The dialog opens before the people are read. Loading, typing and a failed
 * attempt each change the shared variables and then ask for a repaint, which builds the content
 * from them again.
 */
import type { ChatActor } from "../../../contracts/chat";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { errorMessage } from "../../../lib/parse";
import type { ChatView } from "../view/context";
import type { Groups } from "./groups";
import { foundPeopleHtml, openDirect, personHtml } from "./people";

/** Everybody to whom one can write, and the way to a new group. */
export function showPeople(view: ChatView, groups: Groups): void {
  let people: readonly ChatActor[] | undefined;
  let query = "";
  let failure = "";

  async function load(): Promise<void> {
    try {
      people = await view.chat.people();
    } catch (error) {
      failure = errorMessage(error);
    }
    view.dialog.repaint();
  }

  async function write(peerId: string): Promise<void> {
    try {
      await openDirect(view, peerId);
    } catch (error) {
      // The dialog stays open and shows the reason, so another person can be chosen.
      failure = errorMessage(error);
      view.dialog.repaint();
    }
  }

  function listHtml() {
    // After a failed load the error stands alone, without a loading note that would never end.
    if (!people) return !failure && html`<p class="note">Загружаю…</p>`;
    return foundPeopleHtml(
      people,
      query,
      (person) =>
        html`<button class="menu-item" type="button" data-key="${person.id}" data-dm="${person.id}" data-requires-write>${personHtml(person)}</button>`,
    );
  }

  const dialog = view.dialog.show({
    title: "Новая переписка",
    content:
      () => html`<input class="input" type="search" placeholder="Имя сотрудника" aria-label="Имя сотрудника" data-people-query>
      <button class="btn tq-new-group" type="button" data-new-group>${icon("users")}Новая группа</button>
      <p class="field-error" role="alert">${failure}</p><div class="tq-picks">${listHtml()}</div>`,
    actions: {
      click: { dm: write, "new-group": () => groups.edit() },
      input: {
        "people-query": (_, { value }) => {
          query = value;
          view.dialog.repaint();
        },
      },
    },
  });
  dialog.querySelector("input")?.focus();
  // Whatever is typed before the people arrive is kept in the query and applies to the list once
  // they do.
  void load();
}
