import type { ChatCard, ChatCardsReply, ChatReader, ChatRoomReply } from "../../../contracts/chat";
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

/** The people and CRM records that go with a message. */
export function createRecipients(composer: Composer): ComposerAddition {
  const { view, draft, change } = composer;
  const { chat } = view;

  function toggleMention(person: ChatReader): void {
    const { mentions } = draft();
    const others = mentions.filter(({ id }) => id !== person.id);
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

  async function members(): Promise<readonly ChatReader[]> {
    const roomId = composer.place()?.roomId ?? "";
    const held = chat.rooms.of(roomId);
    if (held && held.members.length >= held.memberCount) return held.members;
    const { room } = await chat.request<ChatRoomReply>(`/rooms/${encodeURIComponent(roomId)}`);
    chat.rooms.put(room);
    return room.members;
  }

  function pickPeople(): void {
    showPicker<ChatReader>(view, {
      title: "Кого упомянуть",
      placeholder: "Имя участника",
      async search(query) {
        const people = await members();
        const wanted = query.trim().toLocaleLowerCase("ru");
        return people.filter(({ id, name }) => id !== chat.actor.id && name.toLocaleLowerCase("ru").includes(wanted));
      },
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
      if (isEditing || !(mentions.length + cards.length)) return false;
      return html`<div class="tq-recipients">${mentions.map(({ id, name }) => chosenHtml(`mention ${id}`, "at-sign", typed(name)))}${cards.map(
        ({ ref, type, title }) => chosenHtml(`card ${ref}`, CARD_ICONS[type], typed(title)),
      )}</div>`;
    },
    menu: () => [
      { label: "Упомянуть участника", icon: "at-sign", run: pickPeople },
      // A photographer's cabinet opens no card.
      ...(chat.host.state.profile?.role === "photographer"
        ? []
        : [{ label: "Карточка из CRM", icon: "id-card", run: pickCards }]),
    ],
    act(name) {
      const { mentions, cards } = draft();
      const mention = mentions.find(({ id }) => name === `mention ${id}`);
      const card = cards.find(({ ref }) => name === `card ${ref}`);
      if (mention) toggleMention(mention);
      if (card) toggleCard(card);
    },
  };
}
