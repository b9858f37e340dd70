// Whoever works by keyboard keeps their place when a press takes its own control away: a row that is done, a button that
// waits for the server, what opened a dialog, a whole screen.
import { defineEntry } from "../../lib/define-entry";
import { closest, isRendered } from "../../lib/dom/dom";
import { focusWhole, holdPlace, takesFocus, WORK_DONE } from "../../lib/dom/hold-place";
import { uncover } from "./uncover";

/** Told whether the dialog in between has done its work. */
type WayBack = (isDone?: boolean) => void;

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  mount({ signal }) {
    /** By dialog, where the focus was before it opened. */
    const openers = new WeakMap<Element, WayBack>();
    let byKeyboard = false;
    /** The page and each dialog by itself: who has typed in a dialog may still have the mouse on the page beneath. */
    const atKeys = new WeakSet<Element>();
    let lastLeft: WayBack | undefined;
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

    function enterScreen(): void {
      const screens = [...document.querySelectorAll("main")].find(isRendered);
      if (screens) focusWhole(screens);
    }

    function wayBackTo(control: Element): WayBack {
      const screen = control.closest("[data-route-page], [data-portal-view]");
      const back = holdPlace(control);
      return (isDone) => {
        if (!screen || isRendered(screen)) back(isDone);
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

    const layerOf = (event: Event) => closest(event, "dialog") ?? document.body;

    /** Under a pointer nothing may move: the next press would meet another row. */
    function showWhole(event: FocusEvent): void {
      if (event.target instanceof Element && atKeys.has(layerOf(event))) uncover(event.target);
    }

    function followLoss({ target, relatedTarget }: FocusEvent): void {
      if (relatedTarget || !byKeyboard || !(target instanceof HTMLElement)) return;
      const dialog = target.closest("dialog");
      const isBusy = () => target.matches(":disabled") && isRendered(target);
      const wasBusy = isBusy();
      const back = wayBackTo(target);
      const left: WayBack = (isDone) => isBusy() || back(isDone);
      lastLeft = left;
      // The browser tells before the change that takes the control away.
      setTimeout(() => {
        // A control that lost the focus alone was left on purpose.
        if (document.activeElement !== document.body || (takesFocus(target) && !wasBusy)) return;
        const isClosed = dialog?.open === false;
        giveBack = isClosed ? () => openers.get(dialog)?.(dialog.returnValue === WORK_DONE) : left;
        const attributeFilter = ["disabled", "hidden", "open"];
        changes.observe(document.body, { subtree: true, childList: true, attributes: true, attributeFilter });
        settle();
      });
    }

    const early = { signal, capture: true };
    addEventListener("keydown", () => (byKeyboard = true), early);
    addEventListener("pointerdown", () => (byKeyboard = false), early);
    addEventListener("pointerdown", forget, early);
    addEventListener("keydown", (event) => void atKeys.add(layerOf(event)), early);
    for (const type of ["pointerdown", "pointermove", "wheel"])
      addEventListener(type, (event) => void atKeys.delete(layerOf(event)), { ...early, passive: true });
    document.addEventListener("focusin", rememberOpener, early);
    document.addEventListener("focusin", showWhole, early);
    document.addEventListener("focusout", followLoss, early);
    signal.addEventListener("abort", forget);
    return {};
  },
});
