import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import type { PlaceName } from "./context";

/** A phone and the dock show one pane at a time, `data-pane`; wider frames show the rooms beside the conversation. */
const FRAME = html`
  <aside class="tq-rooms" aria-label="Переписки">
    <div class="tq-room-tools" data-chat-place="roomTools"></div>
    <div class="tq-room-list" data-chat-place="rooms"></div>
  </aside>
  <section class="tq-conversation" aria-label="Переписка">
    <header class="tq-heading" data-chat-place="heading"></header>
    <div class="tq-pins" data-chat-place="pins"></div>
    <div class="tq-feed" data-chat-place="feed" tabindex="0" role="log" aria-label="Сообщения"></div>
    <div class="tq-navigation" data-chat-place="navigation"></div>
    <div class="tq-line" data-chat-place="status" role="status"></div>
    <div class="tq-selection" data-chat-place="selection"></div>
    <div class="tq-composer" data-chat-place="composer" data-requires-write></div>
  </section>
  <aside class="tq-details" data-chat-place="details" aria-label="Сведения о переписке" hidden></aside>
  <dialog class="dialog tq-dialog"></dialog>
  <div class="menu tq-menu" role="menu" popover hidden></div>`;

/** Puts the empty frame into the root and answers where its places are. */
export function createFrame(root: HTMLElement): (name: PlaceName) => HTMLElement {
  // Of the earlier view only the pane counts that was open: neither its panel nor its ticks are there any more.
  for (const mark of ["data-details", "data-covered"]) root.removeAttribute(mark);
  root.classList.remove("tq-selecting");
  paint(root, html``);
  paint(root, FRAME);
  return (name) => {
    const place = root.querySelector<HTMLElement>(`[data-chat-place=${name}]`);
    if (!place) throw new Error(`chat: the frame has no place "${name}"`);
    return place;
  };
}
