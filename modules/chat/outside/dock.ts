import type { Host } from "../../../contracts/host";
import { closest, isNarrowScreen, isRendered, NARROW_SCREEN } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { findAroundScreens, findInSight } from "../../../lib/dom/in-sight";
import { paint } from "../../../lib/dom/paint";
import { errorMessage } from "../../../lib/parse";
import type { ChatSurface } from "../service/surface";
import { COVERS } from "../view/covers";
import { openChatPage } from "./page";
import "./dock.css";

const PAGE_PLACES = "#teamChatRoot, #portalTeamChatRoot";

interface ChatDock {
  /** Puts the launcher and the open dock where they belong now. */
  sync(): void;
  /** Shows the chat over the present screen, unless its own page shows it already. */
  open(): Promise<boolean>;
  close(options?: { focus?: boolean }): void;
  /** Goes under the dialog that was just opened out of the chat: beside it the dock would cover its buttons. */
  giveWay(): void;
}

/** The chat beside whatever one works on. It is the same chat as on its page: what is typed there goes on here. */
export function createDock(host: Host, surface: ChatSurface): ChatDock {
  const { signal } = host;
  const launcher = document.createElement("button");
  const panel = document.createElement("aside");
  let opener: Element | null = null;
  /** The dialog under which the dock stays, until that closes. */
  let below: HTMLElement | undefined;

  launcher.id = "teamChatDockLauncher";
  launcher.type = "button";
  launcher.className = "tq-dock-launch btn btn-quiet btn-icon";
  launcher.hidden = true;
  launcher.title = "Открыть мини-чат";
  launcher.setAttribute("aria-expanded", "false");
  launcher.setAttribute("aria-controls", "teamChatDock");
  launcher.dataset.chatDock = "toggle";
  panel.id = "teamChatDock";
  panel.className = "tq-dock";
  panel.hidden = true;
  panel.setAttribute("role", "dialog");
  panel.setAttribute("aria-label", "Мини-чат");
  paint(
    launcher,
    html`${icon("message-circle")}<span class="sr-only">Чат</span><span class="count" data-chat-unread hidden></span>`,
  );
  paint(
    panel,
    html`<header class="tq-dock-bar"><b>Переписка</b>
        <button class="btn btn-quiet btn-sm" type="button" data-chat-dock="expand">${icon("maximize-2")}Развернуть</button>
        <button class="btn btn-quiet btn-icon" type="button" aria-label="Закрыть мини-чат" data-chat-dock="close">${icon("x")}</button>
      </header><div class="tq-dock-host"></div>`,
  );
  const place = panel.querySelector<HTMLElement>(".tq-dock-host") ?? panel;

  const isOpen = () => !panel.hidden;
  const isOnPage = () => surface.place?.matches(PAGE_PLACES) === true && isRendered(surface.place);

  /** A modal dialog makes everything beside it dead, so the chat goes into it. */
  function parent(): HTMLElement {
    return (
      findInSight("dialog[open]")
        .filter((dialog) => !panel.contains(dialog))
        .at(-1) ?? document.body
    );
  }

  /** On a phone the launcher is one of the top bar's buttons: over the page it would cover figures. */
  function launcherPlace(): HTMLElement {
    const bars = isNarrowScreen() ? findAroundScreens(".topbar-actions, .portal-mobile-bar") : [];
    const bar = bars.find((one) => isRendered(one.closest("header, .portal-mobile-bar")));
    return bar || parent();
  }

  /** The open dock goes into whichever dialog opens, so that it can still be used there. */
  function follow(): void {
    const home = parent();
    if (home !== below) below = undefined;
    if (!isOpen() || panel.parentElement === home || below) return;
    // On a phone it covers the screen, and a dialog that opens over it was asked for in the chat.
    if (!isNarrowScreen() || !isRendered(panel)) moveInto(home);
  }

  function giveWay(): void {
    const dialog = panel.parentElement;
    if (!isOpen() || !dialog || dialog === document.body || isNarrowScreen()) return;
    below = dialog;
    moveInto(document.body);
  }

  function sync(): void {
    const isAvailable = surface.service.isWanted() && surface.service.chat !== undefined;
    if (isOpen() && !surface.service.isWanted()) close({ focus: false });
    // The page or the cabinet's tab has taken the chat over.
    if (isOpen() && surface.place !== place) shut();
    launcher.hidden = !isAvailable || isOpen() || isOnPage();
    if (!isAvailable) return;
    const home = launcherPlace();
    if (launcher.parentElement !== home) {
      // Before a phone's other buttons: it comes late, and would push them from under a finger.
      const first = home.querySelector(":scope > :is(#cmdkTrigger, [data-bug-report])");
      if (first) first.before(launcher);
      else home.append(launcher);
    }
    follow();
  }

  function moveInto(home: HTMLElement): void {
    surface.moving();
    home.append(panel);
    surface.show(place, { isDocked: true });
    surface.moved();
  }

  function shut(): void {
    panel.hidden = true;
    document.body.classList.remove("tarkel-team-chat-docked");
    launcher.setAttribute("aria-expanded", "false");
  }

  async function open(): Promise<boolean> {
    if (!surface.service.isWanted()) return false;
    if (isOpen() || isOnPage()) return true;
    opener = document.activeElement;
    panel.hidden = false;
    document.body.classList.add("tarkel-team-chat-docked");
    launcher.setAttribute("aria-expanded", "true");
    moveInto(parent());
    sync();
    panel.querySelector<HTMLElement>("[data-chat-dock=close]")?.focus({ preventScroll: true });
    return true;
  }

  function close({ focus = true } = {}): void {
    if (!isOpen()) return;
    shut();
    surface.hide(place);
    if (focus && opener instanceof HTMLElement && isRendered(opener)) opener.focus();
    opener = null;
    sync();
  }

  async function expand(): Promise<void> {
    close({ focus: false });
    await openChatPage(host, surface);
  }

  const actions: Readonly<Record<string, () => unknown>> = {
    toggle: () => (isOpen() ? close() : open()),
    close,
    expand,
  };

  async function onClick(event: MouseEvent): Promise<void> {
    const control = closest(event, "[data-chat-dock]");
    try {
      await actions[control?.dataset.chatDock ?? ""]?.();
    } catch (error) {
      host.toast(errorMessage(error, "Не удалось открыть мини-чат"), "error");
    }
  }

  function onKey(event: KeyboardEvent): void {
    // By its position, so that it works on a Russian keyboard too.
    if (event.altKey && event.shiftKey && event.code === "KeyM" && surface.service.isWanted()) {
      event.preventDefault();
      void actions.toggle?.();
    }
  }

  panel.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.defaultPrevented || panel.querySelector(COVERS)) return;
    event.preventDefault();
    event.stopPropagation();
    close();
  });
  document.addEventListener("click", onClick, { signal });
  document.addEventListener("keydown", onKey, { signal });
  addEventListener("hashchange", () => setTimeout(sync), { signal });
  matchMedia(NARROW_SCREEN).addEventListener("change", sync, { signal });
  const dialogs = new MutationObserver(sync);
  dialogs.observe(document.body, { subtree: true, attributeFilter: ["open"] });
  signal.addEventListener("abort", () => {
    dialogs.disconnect();
    launcher.remove();
    panel.remove();
  });
  return { sync, open, close, giveWay };
}
