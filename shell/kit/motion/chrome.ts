/*
 * Keeps the classes of badges, dialogs, sidebar and context button in step with the document, and
 * announces what opens. Observed elements share one observer, whose records go to the callback
 * given at construction; `attributeChanged` expects to be handed the attribute records from there.
 * The sync methods read the present state of the document, so they can be repeated.
 */
import { isNarrowScreen } from "../../../lib/dom/dom";
import { EFFECTS } from "./effects";
import { announce, isVisible, type Stage } from "./stage";
import { BADGE, HIDDEN, LIMITS, MODAL, MODAL_HOST } from "./vocabulary";

/** A dialog that opens this soon after a press of the context button was opened by it. */
const OPENED_BY_PRESS_MS = 480;
/**
 * With seven marked notifications waiting, four pulse; the other three keep their mark.
 */
const NOTIFICATIONS_PER_OPENING = 4;

function watching(...attributes: string[]): MutationObserverInit {
  return { attributeFilter: ["hidden", "aria-hidden", ...attributes], attributeOldValue: true };
}

/**
 * The first matching entry wins, so an element that fits several selectors is watched by the
 * earliest one's rules.
 */
const WATCHES: readonly [selector: string, changes: MutationObserverInit][] = [
  [BADGE, { ...watching(), childList: true, characterData: true, subtree: true }],
  [MODAL, watching("open")],
  ["#contextFab, #notifPanel", watching("aria-expanded")],
  ["#notifList", { childList: true, subtree: true }],
];

function markSidebarItem(item: Element | null, active: boolean): void {
  item?.classList.toggle("motion-sidebar-active", active);
  item?.querySelector(":scope > span:not(.nav-badge)")?.classList.toggle("motion-sidebar-name", active);
  item?.closest(".nav-group")?.classList.toggle("motion-sidebar-group", active);
}

/** The shell around the page: badges, dialogs, the sidebar, the context button and the bell. */
export class Chrome {
  private readonly observed = new Set<Element>();
  /**
   * Hiding or showing a host changes whether the dialogs inside it are seen, though their own
   * attributes stay the same. The weak keys let removed hosts go.
   */
  private readonly hostedModals = new WeakMap<Element, Set<Element>>();
  private observer: MutationObserver | undefined;
  private sidebarItem: Element | null = null;
  /**
   * Starts infinitely long ago, so that no dialog counts as opened by a press before the first
   * one.
   */
  private contextButtonPressedAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly stage: Stage,
    private readonly onChanges: MutationCallback,
  ) {}

  /**
   * Does nothing more for an element already observed or beyond the limit, because `watch` answers
   * false for both.
   */
  observe(element: Element): void {
    const [selector, changes] = WATCHES.find(([kind]) => element.matches(kind)) ?? [];
    if (!changes || !this.watch(element, changes) || selector !== MODAL) return;
    const { parentElement } = element;
    // Without a marked host, an ordinary element falls back on its parent, while a `dialog` goes
    // without.
    const host = parentElement?.closest(MODAL_HOST) ?? (element.matches("dialog") ? null : parentElement);
    if (!host) return;
    this.hostedModals.set(host, (this.hostedModals.get(host) ?? new Set<Element>()).add(element));
    this.watch(host, watching());
  }

  /**
   * Emptying the set lets `observe` take up the same elements again afterwards; the observer
   * itself is kept for reuse.
   */
  disconnect(): void {
    this.observer?.disconnect();
    this.observed.clear();
  }

  attributeChanged({ attributeName, oldValue }: MutationRecord, target: Element): void {
    for (const modal of this.hostedModals.get(target) ?? []) this.syncModal(modal, true);
    if (target.matches(MODAL)) this.syncModal(target, true);
    if (target.id === "contextFab") this.syncContextButton(true);
    if (target.matches("#notifPanel:not([hidden])")) {
      const waiting = [...target.querySelectorAll(".motion-notification-new")];
      for (const item of waiting.slice(0, NOTIFICATIONS_PER_OPENING)) this.stage.pulse(item, EFFECTS.notification);
    }
    // The old value is null when `hidden` has just been put on, so a badge pulses on being shown
    // and not on being hidden.
    if (attributeName === "hidden" && oldValue !== null && target.matches(BADGE)) {
      this.stage.pulse(target, EFFECTS.badge, { visible: true });
    }
  }

  syncSidebar(animate: boolean): void {
    const { route } = this.stage;
    // The old item must be cleared before the new one is marked: both may lie in one group, and
    // the other order would strip the group's class again.
    markSidebarItem(this.sidebarItem, false);
    this.sidebarItem = document.querySelector(`.sidebar-nav .nav-item[data-route="${CSS.escape(route)}"]`);
    markSidebarItem(this.sidebarItem, true);
    if (this.sidebarItem && animate) announce(this.sidebarItem, "tarkel:sidebar-motion", { route });
  }

  syncContextButton(animate: boolean): void {
    const button = document.getElementById("contextFab");
    if (!button) return;
    const visible = !button.matches(HIDDEN);
    button.classList.toggle("motion-fab-open", visible);
    // Hiding also removes the class of a press still running and the mark of an open dialog.
    if (!visible) button.classList.remove("motion-fab-action", "is-context-open");
    else if (animate) announce(button, "tarkel:fab-motion", { open: true, route: this.stage.route });
  }

  /**
   * Notes the time for `syncModal`: a dialog synced 300 ms after the press marks the button as
   * open, one synced after 600 ms does not.
   */
  contextButtonPressed(button: Element): void {
    this.contextButtonPressedAt = performance.now();
    this.stage.pulse(button, EFFECTS.contextButton, { route: this.stage.route });
  }

  syncModal(modal: Element, animate: boolean): void {
    // A chat sheet places itself by transforms, which an entrance would overwrite.
    if (modal.matches(".tq-dialog")) {
      modal.classList.remove("motion-modal-open", "motion-modal-mobile");
      return;
    }
    const open = modal instanceof HTMLDialogElement ? modal.open && !modal.closest(HIDDEN) : isVisible(modal);
    // Depends on `open`, so closing takes both classes away, whatever the screen.
    const mobile = open && (isNarrowScreen() || matchMedia("(pointer: coarse)").matches);
    modal.classList.toggle("motion-modal-open", open);
    modal.classList.toggle("motion-modal-mobile", mobile);
    const button = document.getElementById("contextFab");
    if (open && animate) {
      announce(modal, "tarkel:modal-motion", { mobile });
      if (performance.now() - this.contextButtonPressedAt <= OPENED_BY_PRESS_MS)
        button?.classList.add("is-context-open");
    } else if (!open && !document.querySelector("dialog[open].motion-modal-open")) {
      // Reached when no other marked dialog is still open. The toggle above has already unmarked
      // this one, so it does not find itself.
      button?.classList.remove("is-context-open");
    }
  }

  private watch(element: Element, changes: MutationObserverInit): boolean {
    // A repainted badge must not hold its place in the limit for good.
    for (const old of this.observed) if (!old.isConnected) this.observed.delete(old);
    // False tells `observe` to skip its further steps, which keeps a dialog from being registered
    // with its host twice.
    if (this.observed.has(element) || this.observed.size >= LIMITS.shellElements) return false;
    this.observed.add(element);
    this.observer ??= new MutationObserver(this.onChanges);
    this.observer.observe(element, changes);
    return true;
  }
}
