// Messages to the staff: the composer and what became of the earlier ones, in one dialog of the team's page.

import type { BroadcastTarget, BroadcastTargetsReply } from "../../contracts/broadcasts";
import type { Host } from "../../contracts/host";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { citiesInUse } from "../../lib/domain/cities-in-use";
import { cityTitleByCode } from "../../lib/domain/city";
import { newClientKey } from "../../lib/net/client-key";
import { asRecord, asRecords, asText, errorMessage, parseJson } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { tellEnding } from "../../lib/screen/ending";
import { chooseFiles, type FileLimits, flawOf, MEGABYTE } from "../../lib/screen/files/intake";
import { followWrites } from "../../lib/screen/follow";
import { pillsHtml, segmentsHtml, tabsHtml } from "../../lib/screen/look/controls";
import { bindLook } from "../../lib/screen/look/keyboard";
import { personHtml } from "../../lib/screen/look/person";
import { createModal } from "../../lib/screen/modal";
import { isFailed } from "../../lib/screen/outcome";
import { createRead } from "../../lib/screen/read";
import { askBeforeUnload } from "../../lib/screen/unload";
import { readStored, writeStored } from "../../lib/storage";
import { pluralize } from "../../lib/text";
import { deliver, TARGETS } from "./delivery";
import { type BroadcastDraft, channelNames, channelsOf, draftOf, reachOf, requestOf, selectedCities } from "./draft";
import { parseTargets } from "./replies";
import { createSentMessages } from "./sent";
import { type UnsentMessage, unsentHtml } from "./unsent";
import "./broadcasts.css";

/**
 * The name is used three times: here, as the type that createBroadcasts returns, and in what the
 * entry offers. They have to change together.
 */
declare global {
  interface Globals {
    openBroadcastDialog(): Promise<void>;
  }
}

const POLL_MS = 10_000;
const MOST_FOUND = 8;
/**
 * Names listed in the question before sending; further ones are merely counted.
 */
const MOST_NAMED = 6;
/**
 * A File cannot be written into the JSON of the draft, so a restored draft remembers just that
 * there was a picture.
 */
const PICTURE_LOST = "Текст на месте, а изображение выбери заново";
/**
 * Used when a refused message could not be taken out of the queue and when the server reports the
 * key as already used. In both cases a blind repeat could send the text twice.
 */
const MAY_HAVE_GONE = "Сообщение могло уже уйти. Проверь «Рассылки» перед повтором";
const MEDIA_HINT = "JPG, PNG или WebP · до 8 МБ";
const MEDIA_LIMITS: FileLimits = {
  types: [["image/jpeg", "image/png", "image/webp"], "Можно прикрепить JPG, PNG или WebP"],
  size: [8 * MEGABYTE, "Изображение больше 8 МБ"],
  count: [1, ""],
};

/**
 * Runs once per mount and keeps the state of the composer in its closure; the function it returns
 * opens the dialog. Handlers change the variables and then call paintComposer, which redraws from
 * them and ends in paintReach, where the draft is saved and the send button set. Text and
 * checkboxes live in the elements themselves and are read by draft().
 */
function createBroadcasts(host: Host): Globals["openBroadcastDialog"] {
  const elements = findElements({
    broadcastDialog: "dialog",
    brViews: "element",
    brViewCompose: "element",
    brViewHistory: "element",
    brUnsent: "element",
    brModes: "element",
    brText: "element",
    brTextCount: "element",
    brWorkOptions: "element",
    brChannelTg: "input",
    brChannelVk: "input",
    brMentionAll: "input",
    brPin: "input",
    brMediaName: "element",
    brMediaClear: "button",
    brScopes: "element",
    brCityChips: "element",
    brPeopleBox: "element",
    brPeopleSearch: "input",
    brPeopleSug: "element",
    brPeopleChips: "element",
    brReach: "element",
    brSendBtn: "button",
    brNotice: "element",
    brList: "element",
  });
  const dialog = elements.broadcastDialog;
  const text = elements.brText as HTMLTextAreaElement;
  const cityTitle = (code: string) => cityTitleByCode(host.state.cities, code) || code;

  let view: "compose" | "history" = "compose";
  let mode: BroadcastDraft["mode"] = "personal";
  let scope: BroadcastDraft["scope"] = "all";
  const cities = new Set<string>();
  // Whole records and not bare ids, so that chips can be drawn before the list of targets has
  // arrived.
  const people = new Map<string, BroadcastTarget>();
  let media: File | undefined;
  let isSending = false;
  /** Of the message that is being written. */
  let creationKey = newClientKey();
  /** The draft on the device, as this window has last seen it. */
  let kept: string | null = null;
  // Refused messages. followWrites replaces the list as a whole, and release takes single ones out
  // in between.
  let unsent: readonly UnsentMessage[] = [];
  /** The key of the one that stands in the form again. */
  let taken: string | undefined;
  let poll: ReturnType<typeof setInterval> | undefined;

  // The message itself is asked to be kept on the device, the upload of the picture is not.
  const commands = {
    broadcast: createCommand(host, {
      failure: "Не удалось сохранить рассылку",
      keepAs: "tarkel:broadcast",
      keepOnDevice: true,
    }),
    picture: createCommand(host, { failure: "Не удалось загрузить изображение" }),
  };
  const sent = createSentMessages(host, elements.brList, elements.brNotice);
  // However the dialog is closed, the polling of the history ends with it.
  const modal = createModal(host, dialog, { closed: () => clearInterval(poll) });

  const targets = createRead<BroadcastTargetsReply>(host, {
    url: () => TARGETS,
    parse: parseTargets,
    paint(data) {
      // People are renewed before painting, so that the chips and the reach already leave out
      // those who have gone.
      if (data) renewPeople(data.targets);
      paintComposer();
    },
    failure: "Ошибка загрузки получателей",
    // The list may fail after the dialog was closed, and then nobody needs to be told.
    onStatus: ({ failure }) => failure && modal.isOpen() && host.toast(failure.message, "error"),
  });

  // The cities are copied into a new set, but people is the live map itself: what is picked or
  // cleared later shows in a draft taken earlier.
  function draft(): BroadcastDraft {
    const { brChannelTg, brChannelVk, brPin, brMentionAll } = elements;
    const boxes = {
      telegram: brChannelTg.checked,
      vk: brChannelVk.checked,
      pin: brPin.checked,
      mentionAll: brMentionAll.checked,
    };
    // A city that was archived or taken from this person since it was chosen has no chip to take it off by.
    const chosen = citiesInUse(host.state.cities).flatMap(({ code }) => (cities.has(code) ? code : []));
    return { text: text.value, mode, scope, cities: new Set(chosen), people, media, ...boxes };
  }

  // Worked out on each call, so the drafts of two people acting on one device stay apart.
  const draftKey = () => `tarkel:broadcast-draft:${globalThis.TarkelPWA?.actingRef() ?? ""}`;

  /**
   * A phone may end the page in the background. Only the picture has to be chosen anew. A window in which nothing was
   * changed leaves alone what another has kept since.
   */
  function keepDraft(): void {
    // A picture counts for work chats; one left over from that mode is not noted for personal
    // messages.
    const picture = mode === "workchats" && media !== undefined;
    // The key is kept with the text, so a message restored after a reload is sent under the same
    // key and can be recognised as the same one.
    const form = { ...requestOf(draft()), people: [...people.values()], picture, taken, key: creationKey };
    // The text decides whether there is a draft at all. Chosen cities or people without text are
    // not kept.
    const next = text.value ? JSON.stringify(form) : null;
    if (next === kept) return;
    // New text overwrites what is stored. An emptied form clears it just when the store still
    // holds what this window last saw, so it does not erase the draft of another window.
    if (next || readStored(draftKey()) === kept) writeStored(draftKey(), next);
    kept = next;
  }

  /** With whom it is for, or the text would go to everybody. The list of all people may come later. */
  function restoreDraft(): void {
    // Text already in the form is newer than the stored draft and must not be replaced on
    // reopening.
    if (text.value) return;
    // Set before the checks below, so that keepDraft compares with what is really stored even if
    // nothing is restored.
    kept = readStored(draftKey());
    const form = asRecord(parseJson(kept));
    if (!form.text) return;
    fill(draftOf(form, asRecords(form.people) as unknown as BroadcastTarget[]));
    taken = asText(form.taken) || undefined;
    creationKey = asText(form.key) || creationKey;
    if (form.picture) host.toast(PICTURE_LOST, "warn");
  }

  /** Whoever has left since they were picked gets no message, and is not to be counted. */
  function renewPeople(known: readonly BroadcastTarget[]): void {
    // Deleting the current key while walking a Map is allowed, and setting an existing key keeps
    // its place, so the chips do not change order.
    for (const id of people.keys()) {
      const person = known.find((each) => each.id === id);
      if (person) people.set(id, person);
      else people.delete(id);
    }
  }

  function paintReach(): void {
    // Painting also happens while the dialog is closed, for instance when the queue reports
    // something, and the draft is then left alone.
    if (modal.isOpen()) keepDraft();
    const reach = reachOf(draft(), targets.data?.targets, citiesInUse(host.state.cities));
    patch(
      elements.brReach,
      html`${reach.text}${reach.unreachable > 0 && html` <span class="tone-warn">· без Telegram: ${reach.unreachable}</span>`}`,
    );
    // send() reads this flag back as its own check, so each condition for sending has to end up
    // here.
    elements.brSendBtn.disabled = isSending || !reach.canSend;
    paintText(elements.brTextCount, `${text.value.length} / 2000`);
    // A warning ahead of the limit: 1900 characters are still plain, 1901 turn the counter red.
    elements.brTextCount.classList.toggle("tone-bad", text.value.length > 1900);
  }

  // Undefined means that nothing is searched for and hides the suggestions; an empty list means
  // that nobody fits and shows a note.
  function found(): BroadcastTarget[] | undefined {
    const wanted = elements.brPeopleSearch.value.trim().toLowerCase();
    if (!wanted) return undefined;
    // People already picked are left out, so nobody is suggested twice. The title of a city finds
    // its people too.
    const fits = ({ id, name, city }: BroadcastTarget) =>
      !people.has(id) && [name, cityTitle(city)].some((each) => each.toLowerCase().includes(wanted));
    return (targets.data?.targets ?? []).filter(fits).slice(0, MOST_FOUND);
  }

  const withoutTelegram = ({ tg }: BroadcastTarget) =>
    !tg && html`<span class="chip tone-warn" title="Нет Telegram-привязки — сообщение не дойдёт">без ТГ</span>`;

  function paintPeople(): void {
    const matches = found();
    elements.brPeopleSug.hidden = !matches;
    patch(
      elements.brPeopleSug,
      matches?.length === 0
        ? html`<p class="note">Никого не нашлось</p>`
        : html`${matches?.map(
            (person) =>
              html`<button type="button" data-key="${person.id}" data-br-pick="${person.id}">${personHtml({ ...person, size: "sm", badge: withoutTelegram(person), note: cityTitle(person.city) })}</button>`,
          )}`,
    );
    patch(
      elements.brPeopleChips,
      html`${[...people.values()].map(
        (person) =>
          html`<span class="panel broadcast-person" data-key="${person.id}">${personHtml({ ...person, size: "sm", badge: withoutTelegram(person) })}<button class="btn btn-quiet btn-icon btn-sm" type="button" aria-label="Убрать" title="Убрать" data-br-drop="${person.id}">${icon("x")}</button></span>`,
      )}`,
    );
  }

  function paintComposer(): void {
    // The message standing in the form is left out, or it would be offered for taking back a
    // second time.
    patch(elements.brUnsent, unsentHtml(unsent.filter(({ key }) => key !== taken)));
    const isForChats = mode === "workchats";
    patch(
      elements.brModes,
      segmentsHtml({
        label: "Куда отправить",
        mark: "data-br-mode",
        chosen: mode,
        choices: [
          { value: "personal", label: "Личные сообщения" },
          { value: "workchats", label: "Рабочие чаты" },
        ],
      }),
    );
    // People must stay last: work chats cut the list to its first two entries.
    const scopes = [
      { value: "all", label: "Все" },
      { value: "cities", label: "Города" },
      { value: "people", label: "Люди", marks: { "data-br-people-scope": "" } },
    ];
    patch(
      elements.brScopes,
      segmentsHtml({
        label: "Кому",
        mark: "data-br-scope",
        chosen: scope,
        choices: isForChats ? scopes.slice(0, 2) : scopes,
      }),
    );
    const known = targets.data?.targets ?? [];
    patch(
      elements.brCityChips,
      pillsHtml({
        label: "Города",
        mark: "data-br-city",
        chosen: [...cities],
        choices: citiesInUse(host.state.cities).map(({ code, title }) => ({
          value: code,
          label: title ?? code,
          count: html`${known.filter(({ city }) => city === code).length}`,
        })),
      }),
    );
    elements.brWorkOptions.hidden = !isForChats;
    elements.brCityChips.hidden = scope !== "cities";
    elements.brPeopleBox.hidden = isForChats || scope !== "people";
    text.placeholder = isForChats
      ? "Текст объявления для рабочих чатов Telegram и VK"
      : "Текст сообщения — уйдёт сотрудникам в личку от Зенток-бота";
    // Rounded to whole kilobytes but at least 1, so a file of 300 bytes does not read as empty.
    const size = media && `${media.name} · ${Math.max(1, Math.round(media.size / 1024))} КБ`;
    paintText(elements.brMediaName, size ?? MEDIA_HINT);
    elements.brMediaClear.hidden = !media;
    paintPeople();
    // Goes last because it saves the draft and sets the button from the state painted above.
    paintReach();
  }

  function switchView(next: typeof view): void {
    view = next;
    patch(
      elements.brViews,
      tabsHtml({
        label: "Рассылки",
        mark: "data-br-view",
        chosen: view,
        choices: [
          { value: "compose", label: "Новое" },
          { value: "history", label: "Рассылки" },
        ],
      }),
    );
    elements.brViewCompose.hidden = view !== "compose";
    elements.brViewHistory.hidden = view !== "history";
    // Read anew whenever the tab is opened; the refreshes in between come from the timer.
    if (view === "history") void sent.load();
  }

  /** They may still be those of the message before this one. */
  function recipientsOf(message: BroadcastDraft): string {
    // Without Telegram a picked person gets no message, so the question does not name them.
    const reached = [...message.people.values()].filter(({ tg }) => tg).map(({ name }) => name);
    const names = message.scope === "people" ? reached : [...message.cities].map(cityTitle);
    // Nine names give six and «и ещё 3»; with six or fewer the number is not positive and the list
    // stands alone.
    const others = names.length - MOST_NAMED;
    const listed = names.slice(0, MOST_NAMED).join(", ");
    return others > 0 ? `${listed} и ещё ${others}` : listed;
  }

  function question(message: BroadcastDraft): string {
    const to = message.scope === "all" ? "Кому: все" : `Кому: ${recipientsOf(message)}`;
    if (message.mode === "workchats") {
      // Work chats are counted by city and personal messages by person, hence the two wordings.
      const count = selectedCities(message, citiesInUse(host.state.cities)).length;
      const chats = pluralize(count, "рабочий чат", "рабочих чата", "рабочих чатов");
      return `Отправить в ${count} ${chats} через ${channelNames(channelsOf(message))}? ${to}`;
    }
    const { count } = reachOf(message, targets.data?.targets, citiesInUse(host.state.cities));
    return `Отправить сообщение? Получат ${count} ${pluralize(count, "человек", "человека", "человек")}. ${to}`;
  }

  /** What was typed or picked while it was being sent is the next message. */
  function clearMessage(message: BroadcastDraft): void {
    // Compared with what was sent: text typed in the meantime differs and stays in the field.
    if (text.value === message.text) text.value = "";
    if (media === message.media) media = undefined;
    // Without a new key the next message would go out as a repeat of this one.
    creationKey = newClientKey();
    // Called directly because painting saves the draft just while the dialog is open, and it may
    // have been closed during the sending. The sent text would otherwise come back on the next
    // visit.
    keepDraft();
    paintComposer();
  }

  // Expects a message with collections of its own. One made by draft() shares the people map,
  // which is emptied here before it is copied.
  function fill(message: BroadcastDraft): void {
    ({ mode, scope, media } = message);
    text.value = message.text;
    cities.clear();
    people.clear();
    for (const code of message.cities) cities.add(code);
    for (const [id, person] of message.people) people.set(id, person);
    elements.brChannelTg.checked = message.telegram;
    elements.brChannelVk.checked = message.vk;
    elements.brPin.checked = message.pin;
    elements.brMentionAll.checked = message.mentionAll;
  }

  async function takeBack(key: string): Promise<void> {
    const message = unsent.find((each) => each.key === key);
    // Text made of spaces alone is replaced without asking.
    const isFree = !text.value.trim() || (await host.confirm("Заменить набранный текст?"));
    if (!message || !isFree) return;
    // Noted before painting, so the message leaves the list of unsent ones. It stays in the queue
    // until send() releases it.
    taken = key;
    fill(draftOf(message.body, targets.data?.targets ?? []));
    paintComposer();
  }

  // If the queue does not let the entry go, release leaves the list as it is and the message stays
  // visible.
  async function forget(key: string): Promise<void> {
    const message = unsent.find((each) => each.key === key);
    if (!message || !(await host.confirm("Убрать сообщение? Его текст не сохранится."))) return;
    await release(key);
    paintComposer();
  }

  /** It leaves the list at once, not with the next reading of the outbox: else it could be taken back after it was sent. */
  async function release(key: string): Promise<boolean | undefined> {
    // The queue is read afresh, since the entry may have changed since it was painted. Without the
    // queue or the entry the result is undefined, which callers treat as not released.
    const entry = (await globalThis.TarkelPWA?.queuedEntries())?.find(({ body }) => body.clientKey === key);
    const isGone = entry && (await globalThis.TarkelPWA?.discardRejected(entry));
    if (isGone) unsent = unsent.filter((message) => message.key !== key);
    return isGone;
  }

  async function send(): Promise<void> {
    // Taken before the question, so that what is confirmed and what is delivered are one message.
    const message = draft();
    // Its only city may have been archived since the button was painted.
    paintComposer();
    if (elements.brSendBtn.disabled || !(await host.confirm(question(message), { okLabel: "Отправить" }))) return;
    // Disables the button through paintReach and makes leaving the page ask first, until the
    // finally block resets it.
    isSending = true;
    paintReach();
    try {
      const former = taken;
      // Cleared before the release is tried. If that fails, the text stays in the form, and
      // pressing again after the warning sends it as a message of its own.
      taken = undefined;
      // Sent again from the queue, it may have reached the people by now.
      if (former && !(await release(former))) throw new Error(MAY_HAVE_GONE);
      // The key stays the same after a failure that is no conflict, so a retry can be recognised
      // as the same message.
      const outcome = await deliver(message, commands, targets.data, creationKey);
      if (isFailed(outcome)) {
        const hasGone = outcome.code === "IDEMPOTENCY_KEY_REUSED";
        // What is sent after that is meant as another one.
        if (outcome.kind === "conflict") creationKey = newClientKey();
        throw new Error(hasGone ? MAY_HAVE_GONE : outcome.message);
      }
      // Waiting on the device is not a success yet: the toast says so, and tellEnding reports the
      // outcome later. The form is emptied, but the picked people and the view stay.
      if (outcome.kind === "queued") {
        const waits = "Рассылка сохранена на устройстве · ожидает проверки сервера. Доставка ещё не выполнена.";
        void tellEnding(host, outcome.key, { done: "Рассылка создана", waits });
        clearMessage(message);
      } else if (outcome.kind === "accepted") {
        const { id, queued, blocked } = outcome.reply;
        const subject = message.mode === "workchats" ? "Рассылка по чатам" : "Рассылка";
        // A missing number becomes NaN, which is not above zero, so nothing is said about people
        // without Telegram.
        const lost = Number(blocked) > 0 ? ` · без Telegram: ${blocked}` : "";
        host.toast(`${subject} создана: ${queued} в очереди${lost}`, "success");
        // Goes before clearMessage, so that the next draft is saved and painted without these
        // people. It empties message.people as well, which is the same map.
        people.clear();
        clearMessage(message);
        // The card is marked as open before the history is shown and loaded.
        sent.expand(Number(id));
        switchView("history");
      }
    } catch (error) {
      host.toast(errorMessage(error, "Ошибка отправки"), "error");
    } finally {
      isSending = false;
      // Comes after isSending is reset, or the button would stay disabled.
      paintReach();
    }
  }

  async function pickMedia(): Promise<void> {
    const [file] = await chooseFiles(MEDIA_LIMITS, dialog);
    // Closing the file chooser without a choice keeps the present picture, while an unsuitable
    // file removes it.
    if (!file) return;
    const flaw = flawOf(file, MEDIA_LIMITS);
    if (flaw) host.toast(flaw, "warn");
    media = flaw ? undefined : file;
    paintComposer();
  }

  followWrites(
    host,
    { operation: "broadcast.create" },
    (writes) => {
      // News that has stopped waiting. Old entries and those still in the queue cause neither a
      // toast nor a new read.
      const ended = writes.filter(({ isNews, state }) => isNews && state !== "waiting");
      for (const write of ended) if (write.state === "refused") host.toast(write.message, "error");
      unsent = writes.filter((write) => write.state === "refused");
      paintComposer();
      if (ended.length > 0 && modal.isOpen()) void sent.refresh();
    },
    host.signal,
  );

  // Text survives in the stored draft, a chosen picture does not, so leaving with one is worth a
  // question.
  askBeforeUnload(host, () => isSending || media !== undefined);
  bindLook(dialog, host.signal);
  bindActions(host, dialog, {
    click: {
      "br-view": (next) => switchView(next === "history" ? "history" : "compose"),
      "br-mode"(next) {
        mode = next === "workchats" ? "workchats" : "personal";
        // Work chats do not offer single people, so that choice falls back to all. Switching back
        // does not restore it, though the picked people are kept.
        if (mode === "workchats" && scope === "people") scope = "all";
        paintComposer();
      },
      "br-scope"(next) {
        scope = next === "cities" || next === "people" ? next : "all";
        paintComposer();
      },
      "br-city"(code) {
        // delete returns false when the city was not chosen, so one call both tests and takes off.
        if (!cities.delete(code)) cities.add(code);
        paintComposer();
      },
      "br-pick"(id) {
        // Looked up in the present list, so a button painted before a reload cannot add somebody
        // who has gone.
        const person = targets.data?.targets.find((target) => target.id === id);
        if (!person) return;
        people.set(id, person);
        elements.brPeopleSearch.value = "";
        // Keeps the cursor in the search, so several people can be picked in a row.
        elements.brPeopleSearch.focus();
        paintComposer();
      },
      "br-drop"(id) {
        people.delete(id);
        paintComposer();
      },
      "br-media": pickMedia,
      "br-media-clear"() {
        media = undefined;
        paintComposer();
      },
      "br-send": send,
      "br-take": takeBack,
      "br-forget": forget,
      "br-card": (id) => sent.toggle(Number(id)),
    },
    change: { "br-box": paintReach },
    input: { "br-text": paintReach, "br-search": paintPeople },
  });

  // The draft is restored before the first painting, which would otherwise show an empty form. The
  // dialog opens without waiting for the targets, but the promise settles after they have loaded.
  return async () => {
    restoreDraft();
    switchView("compose");
    modal.open();
    paintComposer();
    // Opening again without a close in between would otherwise leave two timers running.
    clearInterval(poll);
    // The timer runs in both views but asks the server just while the history is shown.
    poll = setInterval(() => view === "history" && void sent.refresh(), POLL_MS);
    await targets.load();
  };
}

export default defineEntry({
  offers: ["openBroadcastDialog"],
  // The state and the listeners are made here once, so each call of the offered function opens the
  // same composer.
  mount: (host) => ({ openBroadcastDialog: createBroadcasts(host) }),
});
