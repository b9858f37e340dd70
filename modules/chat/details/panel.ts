import type { Html } from "../../../contracts/html";
import { isRendered } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { iconButtonHtml, tabsHtml } from "../../../lib/screen/look/controls";
import { bindLook } from "../../../lib/screen/look/keyboard";
import type { ChatView, DetailsTab, ViewPart } from "../view/context";
import { hasKeyboard } from "../writing/composer";
import "./details.css";

/** One tab of the panel. It paints its own host, which stays in the page while another tab is shown. */
export interface DetailsPage {
  tab: DetailsTab;
  label: string;
  /** Without it the tab is not offered. */
  isOffered?(): boolean;
  paint(host: HTMLElement): void;
  /** It came into sight. */
  shown?(): void;
}

const FOCUSABLE = "button, input, textarea, [tabindex]";

/** What stands beside the conversation; where there is no room beside it, over it, and then it keeps the keyboard. */
export function createDetails(view: ChatView, pages: readonly DetailsPage[]): ViewPart {
  const { chat, root, signal } = view;
  const panel = view.place("details");
  let current: DetailsTab = "people";
  let returnTo: Element | null = null;

  const hostOf = (tab: DetailsTab) => panel.querySelector<HTMLElement>(`[data-details-page=${tab}]`);

  function frameHtml(): Html {
    const offered = pages.filter(({ tab, isOffered }) => tab === current || isOffered?.() !== false);
    return html`<header class="tq-details-head">${tabsHtml({
      label: "Сведения о переписке",
      mark: "data-details-tab",
      chosen: current,
      choices: offered.map(({ tab, label }) => ({ value: tab, label })),
    })}${iconButtonHtml({ label: "Закрыть сведения", icon: "x", kind: "quiet", marks: { "data-details-close": "" } })}</header>
    ${pages.map(({ tab }) => html`<div class="tq-detail-body" data-key="${tab}" data-details-page="${tab}"${tab !== current && html` hidden`}></div>`)}`;
  }

  function paint(): void {
    if (panel.hidden) return;
    patch(panel, frameHtml());
    const host = hostOf(current);
    if (host) pages.find(({ tab }) => tab === current)?.paint(host);
  }

  /** What the conversation has to say, with its button, is shown over the panel. */
  function cover(isOver: boolean): void {
    const others = root.querySelectorAll<HTMLElement>(":scope > .tq-rooms, .tq-conversation > :not(.tq-line)");
    for (const other of others) other.inert = isOver;
    root.toggleAttribute("data-covered", isOver);
  }

  /** Turning a phone can put the panel beside the conversation, or over it. */
  function fit(): void {
    if (panel.hidden) return;
    const isOver = getComputedStyle(panel).position !== "static";
    cover(isOver);
    if (isOver) panel.setAttribute("aria-modal", "true");
    else panel.removeAttribute("aria-modal");
    panel.setAttribute("role", isOver ? "dialog" : "complementary");
    if (isOver && !panel.contains(document.activeElement))
      panel.querySelector<HTMLElement>(FOCUSABLE)?.focus({ preventScroll: true });
  }

  function close(): void {
    if (panel.hidden) return;
    panel.hidden = true;
    root.removeAttribute("data-details");
    cover(false);
    // On a message's «…» the next words typed would choose a reaction.
    const goesOn = current === "discussion" && view.stay() && hasKeyboard();
    const field = goesOn ? view.place("composer").querySelector("textarea") : null;
    const next = field && isRendered(field) ? field : returnTo;
    const hasDialog = root.querySelector("dialog[open]") !== null;
    if (next instanceof HTMLElement && next.isConnected && !hasDialog) next.focus({ preventScroll: true });
    returnTo = null;
  }

  function showDetails(tab: DetailsTab | undefined): void {
    if (!tab) {
      close();
      return;
    }
    if (panel.hidden) returnTo = document.activeElement;
    current = tab;
    panel.hidden = false;
    root.dataset.details = tab;
    paint();
    pages.find((page) => page.tab === tab)?.shown?.();
    requestAnimationFrame(fit);
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key !== "Escape" || event.defaultPrevented) return;
    event.stopPropagation();
    view.showDetails(undefined);
  }

  for (const kind of ["rooms", "personal"] as const) chat.news.on(kind, paint, signal);
  panel.addEventListener("keydown", onKey, { signal });
  bindLook(panel, signal);
  addEventListener("resize", fit, { signal });
  bindActions(
    chat.host,
    panel,
    {
      click: {
        "details-close": () => view.showDetails(undefined),
        "details-tab": (wanted) => view.showDetails(pages.find(({ tab }) => tab === wanted)?.tab),
      },
    },
    signal,
  );
  return {
    paint,
    showDetails,
    // Between the page and the dock, where it lies over the conversation.
    moved: fit,
    enter() {
      if (panel.hidden) return;
      if (getComputedStyle(panel).position !== "static") view.showDetails(undefined);
      else if (current === "discussion") showDetails("people");
    },
  };
}
