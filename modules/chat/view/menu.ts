import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { bindActions } from "../../../lib/screen/actions";
import type { OpenChat } from "../service/service";

export interface MenuItem {
  label: string;
  icon: string;
  isDanger?: boolean;
  run(): unknown;
}

/** One of a row of signs at the top of the menu. */
type QuickItem = Pick<MenuItem, "label" | "run">;

/** The chat's one menu. It closes by itself at a choice, at Escape and at a tap beside it. */
export interface ChatMenu {
  open(anchor: HTMLElement, items: readonly MenuItem[], quick?: readonly QuickItem[]): void;
  close(): void;
}

const GAP_PX = 8;

/** Over or under the button, wherever there is more room, and always inside the window. */
function placeAt(menu: HTMLElement, anchor: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = menu;
  const fitsBelow = anchor.bottom + GAP_PX + height < innerHeight - GAP_PX;
  const top = fitsBelow ? anchor.bottom + GAP_PX : Math.max(GAP_PX, anchor.top - GAP_PX - height);
  const left = Math.max(GAP_PX, Math.min(anchor.left, innerWidth - width - GAP_PX));
  Object.assign(menu.style, { top: `${top}px`, left: `${left}px` });
}

export function createMenu({ host }: OpenChat, menu: HTMLElement, signal: AbortSignal): ChatMenu {
  let items: readonly QuickItem[] = [];

  function toggle(isOpen: boolean): void {
    menu.hidden = !isOpen;
    // With the chat itself it has left the page already.
    if (menu.isConnected) menu.togglePopover?.(isOpen);
  }
  const close = () => toggle(false);

  function choose(index: string): unknown {
    const item = items[Number(index)];
    close();
    return item?.run();
  }

  function onKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const buttons: (Element | null)[] = [...menu.querySelectorAll("button")];
    const at = buttons.indexOf(document.activeElement);
    if (!step) return;
    event.preventDefault();
    const next = buttons.at((at + step) % buttons.length);
    if (next instanceof HTMLElement) next.focus();
  }

  bindActions(host, menu, { click: { "chat-menu-item": choose } }, signal);
  menu.addEventListener("keydown", onKey, { signal });
  menu.addEventListener("beforetoggle", ({ newState }) => menu.toggleAttribute("hidden", newState === "closed"), {
    signal,
  });
  // To iPhones from before 2023 it is a box like any other, which no tap beside it closes.
  if (!("popover" in HTMLElement.prototype)) {
    const closeBeside = ({ target }: Event) => target instanceof Node && !menu.contains(target) && close();
    document.addEventListener("pointerdown", closeBeside, { signal });
  }
  signal.addEventListener("abort", close);

  return {
    open(anchor, next, quick = []) {
      items = [...next, ...quick];
      const row = quick.map(
        ({ label }, index) =>
          html`<button type="button" role="menuitem" data-chat-menu-item="${next.length + index}">${label}</button>`,
      );
      const list = next.map(
        ({ label, icon: name, isDanger }, index) =>
          html`<button type="button" role="menuitem" class="menu-item${isDanger ? " tone-bad" : ""}" data-chat-menu-item="${index}">${icon(name)}<span>${label}</span></button>`,
      );
      paint(menu, html`${row.length > 0 && html`<div class="tq-quick" data-i18n-skip>${row}</div>`}${list}`);
      toggle(true);
      placeAt(menu, anchor.getBoundingClientRect());
      menu.querySelector("button")?.focus();
    },
    close,
  };
}
