/*
 * Opens a small menu above a launcher and passes the choice made there to the `reset` it was
 * given. The element is built at the first showing and reused after that, so its listeners are
 * added once. `owner` is the launcher it stands open for; hiding clears it, and so whatever still
 * needs the launcher must take it first.
 */
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { GAP, place } from "./geometry";

/** The small menu that puts one launcher, or both, back. */
export class PlacementMenu {
  owner: HTMLElement | undefined;
  private element: HTMLElement | undefined;

  constructor(private readonly reset: (id?: string) => void) {}

  show(launcher: HTMLElement): void {
    this.element ??= this.create();
    const menu = this.element;
    this.owner = launcher;
    // Anywhere else it would lie under the open dialog.
    (launcher.closest("dialog[open]") ?? document.body).append(menu);
    // Shown before it is placed, because an element that is not displayed has an `offsetHeight` of
    // 0 and the menu would then cover the button.
    menu.hidden = false;
    const { left, top } = launcher.getBoundingClientRect();
    place(menu, { left, top: top - menu.offsetHeight - GAP });
    menu.querySelector("button")?.focus({ preventScroll: true });
  }

  hide(): void {
    if (this.element && this.owner) this.element.hidden = true;
    this.owner = undefined;
  }

  private create(): HTMLElement {
    const menu = document.createElement("div");
    menu.className = "tarkel-floating-menu";
    menu.setAttribute("role", "group");
    menu.setAttribute("aria-label", "Положение кнопок");
    paint(
      menu,
      html`<p class="note">Перетащи кнопку в удобное место</p>
        <button type="button" data-floating-reset="one">Вернуть эту кнопку</button>
        <button type="button" data-floating-reset="all">Сбросить обе кнопки</button>`,
    );

    menu.addEventListener("click", (event) => {
      const choice = closest(event, "[data-floating-reset]")?.dataset.floatingReset;
      // Taken before the reset, which hides this menu and clears `this.owner`. The focus goes back
      // to the button afterwards.
      const { owner } = this;
      if (!choice || !owner) return;
      this.reset(choice === "one" ? owner.id : undefined);
      owner.focus({ preventScroll: true });
    });
    menu.addEventListener("keydown", (event) => {
      if (event.key !== "Escape") return;
      event.preventDefault();
      // The focus moves first, since `hide` forgets the owner.
      this.owner?.focus({ preventScroll: true });
      this.hide();
    });
    // Listening in the capture phase notices a press even when a handler further down stops the
    // event.
    document.addEventListener(
      "pointerdown",
      (event) => {
        if (!menu.contains(closest(event, "*")) && event.target !== this.owner) this.hide();
      },
      true,
    );
    return menu;
  }
}
