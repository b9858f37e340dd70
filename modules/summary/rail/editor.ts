/** «Редактор»: the mode in which blocks are chosen and dragged. The table paints its own half of the popover. */

import type { Html } from "../../../contracts/html";
import { onAttention } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { sortByDragging } from "../../../lib/screen/block-manager";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Summary } from "../context";
import { type Layout, SUMMARY_BLOCK_REGISTRY } from "./layout";

/**
 * Goes through the whole registry and not just the visible blocks, since a hidden one is brought
 * back by its tick here.
 */
function managerHtml(layout: Layout): Html {
  const items = SUMMARY_BLOCK_REGISTRY.map(
    ({ key, label, description }) => html`<li class="blocks-item"><label class="choice">
      <input class="check" type="checkbox" data-block-key="${key}" ${layout.isVisible(key) && "checked"}>
      <span><b>${label}</b><small class="note">${description}</small></span>
    </label></li>`,
  );
  return html`<b>Блоки дашборда</b>
    <p class="note">Галочкой добавляй/убирай. Порядок — перетаскивай блоки прямо в дашборде.</p>
    <ul class="blocks-list">${items}</ul>
    ${buttonHtml({ label: "Сбросить блоки", isSmall: true, marks: { "data-blocks-reset": true } })}`;
}

export function createEditor({ host, repaint }: Summary, layout: Layout, rail: HTMLElement) {
  const { signal } = host;
  const {
    summaryLayoutButton: button,
    summaryBlocksPop: popover,
    summaryBlocksEditor: manager,
  } = findElements({ summaryLayoutButton: "button", summaryBlocksPop: "element", summaryBlocksEditor: "element" });
  // The popover's own `hidden` is the state of the mode; there is no second flag to keep in step
  // with it.
  const isOn = () => !popover.hidden;
  // Read anew at each call, so a change of profile counts from the next paint. Without a profile
  // nothing can be dragged.
  const canReorderBlocks = () => Boolean(host.state.profile?.can_approve);

  // Moves the popover and both marks of the button together. It paints nothing, which is left to
  // the caller.
  function show(isShown: boolean): void {
    popover.hidden = !isShown;
    button.classList.toggle("is-active", isShown);
    button.setAttribute("aria-pressed", String(isShown));
  }

  // The ticks are drawn from `layout`, so the layout has to be changed before this is called.
  function changed(): void {
    patch(manager, managerHtml(layout));
    repaint();
  }

  // `show` goes first, because the repaint asks `mayDrag` whether the blocks are draggable.
  // «Сохранено» writes nothing by itself: each tick and each drag was stored when it was made.
  function toggle(): void {
    show(!isOn());
    changed();
    if (!isOn()) host.toast("Сохранено", "success");
    else if (canReorderBlocks()) host.toast("Редактор: блоки и колонки. Блоки перетаскивай в дашборде");
    else host.toast("Редактор: добавляй/убирай блоки и колонки");
  }

  // The button counts as inside, or its own click could open again what this had just closed. The
  // rail does too, since blocks are dragged there while the mode is on.
  function closeFromOutside(event: Event): void {
    const path = event.composedPath();
    if (isOn() && ![button, popover, rail].some((own) => path.includes(own))) toggle();
  }

  function closeOnEscape({ key }: KeyboardEvent): void {
    if (key !== "Escape" || !isOn()) return;
    toggle();
    // The popover that may have held the focus is hidden by now, so the focus goes back to the
    // button that opened it.
    button.focus();
  }

  button.addEventListener("click", toggle, { signal });
  onAttention(closeFromOutside, { signal });
  document.addEventListener("keydown", closeOnEscape, { signal });
  bindActions(host, manager, {
    click: {
      "blocks-reset"() {
        layout.reset();
        changed();
      },
    },
    change: {
      "block-key"(key, box) {
        layout.show(key, box.matches(":checked"));
        changed();
      },
    },
  });
  // The popover's list does not show the order, so the rail is repainted without redrawing the
  // manager.
  sortByDragging(rail, "data-block", (keys) => {
    layout.saveOrder(keys);
    repaint();
  });

  // `close` hides the popover without a repaint or a toast, unlike `toggle`.
  return { isOn, mayDrag: () => isOn() && canReorderBlocks(), close: () => show(false) };
}
