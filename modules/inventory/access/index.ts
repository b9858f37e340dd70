// The button that closes the open city's inventory, or opens it again.
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Inventory, Part } from "../context";
import type { InventoryAccess } from "./access";
import "./button.css";

/**
 * Draws into the `invAccess` element and shares the access state it is given, so a change made
 * elsewhere through that state shows at the next paint.
 */
export function createAccessButton({ host }: Inventory, access: InventoryAccess): Part {
  const { invAccess } = findElements({ invAccess: "element" });

  function buttonOf() {
    const city = access.cities()?.find(({ code }) => code === host.city.code());
    // No entry means no right to switch, a failed read or a city that is closed down; the place is
    // then left empty.
    if (!city) return html``;
    const { title, open, updated_by: by } = city;
    const effect = open
      ? `Закрыть инвентаризацию города ${title}. Ремонт останется доступен`
      : `Открыть инвентаризацию города ${title}`;
    // Label and icon name what a click will do, not the present state: an open city shows a closed
    // lock.
    const label = open ? "Закрыть город" : "Открыть город";
    const hint = by ? `${effect} · Последнее изменение: ${by}` : effect;
    const marks = { "data-inv-access": true, "aria-label": label, title: hint, disabled: access.isSwitching() };
    return buttonHtml({ label, icon: open ? "lock" : "lock-open", kind: open ? "quiet" : undefined, marks });
  }

  function paint(): void {
    patch(invAccess, buttonOf());
  }

  // Bound once to the lasting container, so the button inside can be redrawn. The city is read at
  // the click.
  bindActions(host, invAccess, { click: { "inv-access": () => access.toggle(host.city.code()) } });

  return {
    paint,
    open: (visit) => access.read.load(visit),
    /** Its failure only hides the button, and is none of the screen's. */
    async refresh(context) {
      await access.read.refresh(context);
    },
  };
}
