/*
 * Keeps the pinned messages of the current room and shows one of them at a time as a button. The
 * list has two sources, the request in `enter` and the `messages` events, and both pass through
 * `mergePins`. `shown` is the index of the pin on the button: a successful jump moves it on, and
 * `paint` brings it back to the start after the last one.
 */
import type { ChatMessage, ChatPinsReply } from "../../../contracts/chat";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { currentMessage } from "../service/deletions";
import type { ChatView, RoomStay, ViewPart } from "../view/context";
import { previewHtml } from "../view/words";
import type { MessageTarget } from "./messages";

/** The newest pin first. A message that was just pinned is the newest, whatever its age. */
export function mergePins(pins: readonly ChatMessage[], changed: readonly ChatMessage[]): readonly ChatMessage[] {
  // Nothing is copied before something changes. If nothing did, the same array comes back, and
  // `onMessages` compares by identity to skip the painting.
  let merged = pins;
  for (const message of changed) {
    const known = merged.find(({ id }) => id === message.id);
    const current = currentMessage(known, message);
    const isPinned = current.pinned && !current.deletedAt;
    // New pins are put in front one after another, so of a batch 7, 8 the message 8 ends up first.
    // A known pin is replaced where it stands or, when unpinned or deleted, dropped by the empty
    // array.
    if (!known && isPinned) merged = [current, ...merged];
    else if (known && known !== current)
      merged = merged.flatMap((pin) => (pin !== known ? pin : isPinned ? current : []));
  }
  return merged;
}

/** A strip under the heading. Each tap goes to the pin that it shows, and then shows the next. */
export function createPins(view: ChatView, jump: (target: MessageTarget) => unknown): ViewPart {
  const { chat, signal } = view;
  const place = view.place("pins");
  let pins: readonly ChatMessage[] = [];
  let shown = 0;

  function paint(): void {
    // The index may be past the end after the last pin was visited or after pins were removed.
    // With three pins, 3 becomes 0.
    if (shown >= pins.length) shown = 0;
    const pin = pins[shown];
    const title = pins.length > 1 ? `Закреплено: ${shown + 1} из ${pins.length}` : "Закреплено";
    patch(
      place,
      html`${pin && html`<button class="tq-pin" type="button" data-act="pins">${icon("pin")}<span><b>${title}</b>${previewHtml(pin)}</span></button>`}`,
    );
  }

  async function goToPin(): Promise<void> {
    const pin = pins[shown];
    // If the jump does not succeed, the same pin stays on the button for another try.
    if (!pin || !(await jump(pin))) return;
    shown++;
    paint();
  }

  function leave(): void {
    // Empties the state without painting.
    [pins, shown] = [[], 0];
  }

  async function enter({ roomId, signal: own }: RoomStay): Promise<void> {
    // What is pinned while the answer travels is told by an event, and belongs to the list too.
    const reply = await chat
      .request<ChatPinsReply>(`/rooms/${encodeURIComponent(roomId)}/pins`, undefined, { signal: own })
      .catch(() => undefined);
    // After a failed request the pins gathered from events stay. An answer for a stay that has
    // ended must not get into the list of the next room.
    if (!reply || own.aborted) return;
    pins = mergePins(reply.items, pins);
    paint();
  }

  function onMessages(messages: readonly ChatMessage[]): void {
    const roomId = view.stay()?.roomId;
    const next = mergePins(
      pins,
      messages.filter((message) => message.roomId === roomId),
    );
    if (next === pins) return;
    pins = next;
    paint();
  }

  chat.news.on("messages", onMessages, signal);
  bindActions(chat.host, place, { click: { act: (name) => name === "pins" && goToPin() } }, signal);
  return { paint, enter, leave };
}
