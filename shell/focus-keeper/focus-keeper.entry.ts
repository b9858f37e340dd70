// Whoever works by keyboard keeps their place when a press takes its own control away: a row that is done, a button that
// waits for the server, what opened a dialog, a whole screen.
import { defineEntry } from "../../lib/define-entry";
import { closest, isRendered } from "../../lib/dom/dom";
import { holdPlace, takesFocus } from "../../lib/dom/hold-place";

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  mount({ signal }) {
    /** By dialog, where the focus was before it opened. */
    const openers = new WeakMap<Element, () => void>();
    let byKeyboard = false;
    let lastLeft: (() => void) | undefined;
    /** Set while the focus is nowhere. */
    let giveBack: (() => void) | undefined;
    const changes = new MutationObserver(settle);

    function forget(): void {
      giveBack = undefined;
      changes.disconnect();
    }

    function settle(): void {
      if (document.activeElement === document.body) giveBack?.();
      if (document.activeElement !== document.body) forget();
    }

    /** The next Tab leads to its first control, and a second Enter does nothing. */
    function enterScreen(): void {
      const screens = [...document.querySelectorAll("main")].find(isRendered);
      if (!screens) return;
      screens.tabIndex = -1;
      screens.focus({ preventScroll: true });
    }

    function wayBackTo(control: Element): () => void {
      const screen = control.closest("[data-route-page], [data-portal-view]");
      const back = holdPlace(control);
      return () => {
        if (!screen || isRendered(screen)) back();
        if (document.activeElement === document.body) enterScreen();
      };
    }

    function rememberOpener(event: FocusEvent): void {
      const { relatedTarget } = event;
      const dialog = closest<HTMLDialogElement>(event, "dialog");
      const from = relatedTarget instanceof Element ? relatedTarget : null;
      const left = from?.closest("dialog");
      // Coming back from one above it that has just closed says nothing of its own opener.
      if (!dialog || left === dialog || (left && !left.open)) return;
      // A button that waits for the dialog's data has lost the focus by then.
      const back = from ? wayBackTo(from) : lastLeft;
      if (back) openers.set(dialog, back);
    }

    function followLoss({ target, relatedTarget }: FocusEvent): void {
      if (relatedTarget || !byKeyboard || !(target instanceof HTMLElement)) return;
      const dialog = target.closest("dialog");
      const isBusy = () => target.matches(":disabled") && isRendered(target);
      const wasBusy = isBusy();
      const back = wayBackTo(target);
      const left = () => isBusy() || back();
      lastLeft = left;
      // The browser tells before the change that takes the control away.
      setTimeout(() => {
        // A control that lost the focus alone was left on purpose.
        if (document.activeElement !== document.body || (takesFocus(target) && !wasBusy)) return;
        giveBack = dialog && !dialog.open ? openers.get(dialog) : left;
        const attributeFilter = ["disabled", "hidden", "open"];
        changes.observe(document.body, { subtree: true, childList: true, attributes: true, attributeFilter });
        settle();
      });
    }

    const early = { signal, capture: true };
    addEventListener("keydown", () => (byKeyboard = true), early);
    addEventListener("pointerdown", () => (byKeyboard = false), early);
    addEventListener("pointerdown", forget, early);
    document.addEventListener("focusin", rememberOpener, early);
    document.addEventListener("focusout", followLoss, early);
    signal.addEventListener("abort", forget);
    return {};
  },
});
