/*
 * Lets the writer add mentioned people and CRM cards to the draft, through picker dialogs or by
 * typing "@" and the start of a name. The draft is the only store of what was chosen: toggles
 * write to it, and chips and ticks are drawn from it. Suggestions are worked out anew from the
 * text before the caret at every paint, click and key, so they need no state beyond the dismissed
 * word and a flag for a running read of the members.
 */
import type { ChatCard, ChatCardsReply, ChatReader } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import type { ComposerAddition } from "./additions";
import type { Composer } from "./composer";
import { MOST } from "./entries";
import { showPicker } from "./picker";

const CARD_ICONS: Readonly<Record<ChatCard["type"], string>> = {
  day_plan: "calendar-days",
  employee: "user",
  payout: "wallet",
};

function chosenHtml(act: string, name: string, label: Html): Html {
  return html`<span class="chip" data-key="${act}">${icon(name)}${label}<button type="button" aria-label="Убрать" data-act="${act}">${icon("x")}</button></span>`;
}

/** By the beginning of the first or of a later name. */
function isMeant(name: string, beginning: string): boolean {
  // The space put before both sides ties the match to the start of a word: "ан" finds "Анна" as
  // first or second name, but not "Иван". An empty beginning matches everyone.
  return ` ${name}`.toLocaleLowerCase("ru").includes(` ${beginning.toLocaleLowerCase("ru")}`);
}

/** The people and CRM records that go with a message. */
export function createRecipients(composer: Composer): ComposerAddition {
  const { view, draft, change } = composer;
  const { chat } = view;
  let isAsking = false;
  /** The word for which nobody was meant. */
  let dismissed = "";

  function toggleMention(person: ChatReader): void {
    const { mentions } = draft();
    const others = mentions.filter(({ id }) => id !== person.id);
    // A shorter list means that the person was in it, so this is a removal. It is tested before
    // the limit, so that someone can still be taken out of a full list.
    if (others.length < mentions.length) change({ mentions: others });
    else if (mentions.length < MOST.mentions) change({ mentions: [...mentions, { id: person.id, name: person.name }] });
    else chat.host.toast(`Можно упомянуть не больше ${MOST.mentions} человек`, "warn");
  }

  function toggleCard(card: ChatCard): void {
    const { cards } = draft();
    const others = cards.filter(({ ref }) => ref !== card.ref);
    if (others.length < cards.length) change({ cards: others });
    else if (cards.length < MOST.cards) change({ cards: [...cards, card] });
    else chat.host.toast(`Можно прикрепить не больше ${MOST.cards} карточек`, "warn");
  }

  /** The other members, as far as they are known. */
  function known(): { people: readonly ChatReader[]; isWhole: boolean } {
    // An unknown room gives no members and a count of 0. The minimum of 1 below then keeps the
    // empty list from passing as whole.
    const { members = [], memberCount = 0 } = chat.rooms.of(composer.place()?.roomId ?? "") ?? {};
    return {
      people: members.filter(({ id }) => id !== chat.actor.id),
      isWhole: members.length >= Math.max(1, memberCount),
    };
  }

  async function members(): Promise<readonly ChatReader[]> {
    // The room is read only while its list is incomplete; the people are then taken from the rooms
    // again.
    if (!known().isWhole) await chat.readRoom(composer.place()?.roomId ?? "");
    return known().people;
  }

  /** The people whom a word such as "@ан" before the caret may mean. */
  function suggested(): { word: string; people: readonly ChatReader[] } {
    // The "@" must open the text or follow whitespace, so one inside an address does not count.
    // Only letters and hyphens may follow up to the caret. A lone "@" is a word too and suggests
    // the first five people.
    const [, word = ""] = /(?:^|\s)(@[\p{L}-]*)$/u.exec(composer.beforeCaret()) ?? [];
    if (!word || word === dismissed) return { word, people: [] };
    const { people, isWhole } = known();
    if (!isWhole && !isAsking) {
      // This runs while painting, and its end paints again. The flag is lowered only after that
      // paint has been called, so a list that is still incomplete does not start the next read
      // from there. A failed read is silent, and a later call tries again.
      isAsking = true;
      members()
        .then(composer.paint, () => undefined)
        .finally(() => {
          isAsking = false;
        });
    }
    // The "@" is cut off before matching. People known so far are offered even while the rest are
    // being read.
    return { word, people: people.filter(({ name }) => isMeant(name, word.slice(1))).slice(0, 5) };
  }

  function complete(person: ChatReader): void {
    const { word } = suggested();
    if (!composer.insert(`${person.name} `, word.length)) return;
    // toggleMention would remove a person who is already mentioned, hence the check.
    if (!draft().mentions.some(({ id }) => id === person.id)) toggleMention(person);
  }

  function suggestionsHtml(): Html | false {
    const { people } = suggested();
    return (
      people.length > 0 &&
      html`<div class="tq-suggestions" role="group" aria-label="Упомянуть участника">${people.map(
        ({ id, name }) =>
          html`<button class="btn btn-sm" type="button" data-key="${id}" data-act="complete ${id}">${typed(name)}</button>`,
      )}</div>`
    );
  }

  function pickPeople(): void {
    showPicker<ChatReader>(view, {
      title: "Кого упомянуть",
      placeholder: "Имя участника",
      // Names are matched on the device; the server is asked only while the member list is
      // incomplete.
      search: async (query) => (await members()).filter(({ name }) => isMeant(name, query.trim())),
      keyOf: ({ id }) => id,
      label: ({ name }) => typed(name),
      isChosen: (person) => draft().mentions.some(({ id }) => id === person.id),
      toggle: toggleMention,
    });
  }

  function pickCards(): void {
    showPicker<ChatCard>(view, {
      title: "Карточка из CRM",
      placeholder: "Сотрудник, день или выплата",
      async search(query) {
        // Unlike people, cards are searched by the server, within the city that is currently
        // chosen. URLSearchParams escapes the typed text.
        const parameters = new URLSearchParams({ city: chat.host.city.code(), q: query });
        return (await chat.request<ChatCardsReply>(`/cards?${parameters}`)).items;
      },
      keyOf: ({ ref }) => ref,
      label: ({ type, title, note }) =>
        html`${icon(CARD_ICONS[type])}<span>${type === "day_plan" ? title : typed(title)} <small class="note">${typed(note)}</small></span>`,
      isChosen: (card) => draft().cards.some(({ ref }) => ref === card.ref),
      toggle: toggleCard,
    });
  }

  return {
    strip({ draft: { mentions, cards }, isEditing }) {
      // Neither suggestions nor chips are shown while a sent message is being edited.
      if (isEditing) return false;
      const suggestions = suggestionsHtml();
      if (!(mentions.length + cards.length)) return suggestions;
      return html`${suggestions}<div class="tq-recipients">${mentions.map(({ id, name }) => chosenHtml(`mention ${id}`, "at-sign", typed(name)))}${cards.map(
        ({ ref, type, title }) => chosenHtml(`card ${ref}`, CARD_ICONS[type], typed(title)),
      )}</div>`;
    },
    menu: () => [
      { label: "Упомянуть участника", icon: "at-sign", run: pickPeople },
      // A photographer's cabinet opens no card.
      ...(chat.host.state.profile?.role === "employee"
        ? []
        : [{ label: "Карточка из CRM", icon: "id-card", run: pickCards }]),
    ],
    act(name) {
      const { mentions, cards } = draft();
      // The whole action name is compared, not split, so an id may hold any characters. A name
      // that matches nothing does nothing.
      const mention = mentions.find(({ id }) => name === `mention ${id}`);
      const card = cards.find(({ ref }) => name === `card ${ref}`);
      if (mention) toggleMention(mention);
      if (card) toggleCard(card);
      const person = suggested().people.find(({ id }) => name === `complete ${id}`);
      if (person) complete(person);
    },
    key({ key }) {
      const { word, people } = suggested();
      const [first] = people;
      // False leaves the key to others; without a suggestion, Enter, Tab and Escape are not
      // claimed here.
      if (!first || !["Enter", "Tab", "Escape"].includes(key)) return false;
      if (key === "Escape") {
        // Only the word is remembered. The text stays as typed, and the paint removes the buttons.
        dismissed = word;
        composer.paint();
      } else {
        complete(first);
      }
      return true;
    },
  };
}
