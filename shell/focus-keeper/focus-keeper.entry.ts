// Keeps the place of whoever works by keyboard. Anna approves an expense with Enter, and its row goes with the button that had
// the focus. Without this, the next Tab would begin at the top of the page. The same holds for a button that is disabled until
// the server answers, for a dialog that closes, and for a screen that changes.
import { defineEntry } from "../../lib/define-entry";
import { closest, isRendered } from "../../lib/dom/dom";
import { focusWhole, holdPlace, takesFocus, WORK_DONE } from "../../lib/dom/hold-place";
import { uncover } from "./uncover";

/** Gives the focus back. `isDone`: the dialog that was open in between has done its work (`holdPlace`). */
type WayBack = (isDone?: boolean) => void;

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  mount({ signal }) {
    /** By dialog, where the focus was before it opened. */
    const openers = new WeakMap<Element, WayBack>();
    let byKeyboard = false;
    /** Where the keyboard was used last: the page, or a dialog. The mouse may rest on the page under a dialog in which one types. */
    const atKeys = new WeakSet<Element>();
    let lastLeft: WayBack | undefined;
    /** Set while no control has the focus. */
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
      // The focus comes back from another dialog that has just closed: that one has not opened this.
      if (!dialog || left === dialog || (left && !left.open)) return;
      // A button that was disabled until the dialog's data came has lost the focus already.
      const back = from ? wayBackTo(from) : lastLeft;
      if (back) openers.set(dialog, back);
    }

    const layerOf = (event: Event) => closest(event, "dialog") ?? document.body;

    /** Only for the keyboard: under a mouse nothing may scroll, or the next click would meet another row. */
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
      // `focusout` comes before the control is removed or disabled.
      setTimeout(() => {
        // The control is still there and enabled: the person has left it on purpose.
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
