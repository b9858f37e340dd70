// «Доступ по городам»: the same switch for every city, in the settings' list of cities.
import { defineEntry } from "../../../lib/define-entry";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { brWhen } from "../../../lib/domain/moments";
import { bindActions } from "../../../lib/screen/actions";
import { chipHtml } from "../../../lib/screen/look/controls";
import { type CityAccess, createAccess } from "./access";
import "./city-access.css";

declare global {
  interface Globals {
    /** Reads the cities' access anew and shows it in `#inventoryAccessSettings`, which the settings place. */
    loadInventoryAccessStatus(): Promise<unknown>;
  }
}

export default defineEntry({
  offers: ["loadInventoryAccessStatus"],
  // Nothing is read or drawn at mounting. The first call of `loadInventoryAccessStatus` finds the
  // section, and from then on every change in the access comes back through `paint`.
  mount(host) {
    const access = createAccess(host, { paint });
    let section: HTMLElement | null = null;

    function cityHtml({ code, title, open, updated_by: by, updated_at: at }: CityAccess) {
      // Without a name of who changed it the city is shown as being at its default, and the time
      // is left out even if there is one.
      const change = by ? [typed(by), at && brWhen(at)] : ["по умолчанию"];
      const state = open ? chipHtml("Открыто", "good", "lock-open") : chipHtml("Закрыто", "warn", "lock");
      return html`<label class="inv-access-city" data-key="${code}">
        <span><b>${typed(title)}</b><small class="note">${dotted([typed(code), ...change.filter(Boolean)])}</small></span>
        ${state}<input class="switch" type="checkbox" data-inventory-access-city="${code}" data-open="${String(!open)}" ${open && "checked"} ${access.isSwitching() && "disabled"}>
      </label>`;
    }

    function paint(): void {
      // News may come before the section has been found.
      if (!section) return;
      const cities = access.cities();
      // `cities` is undefined both for a person who may not switch and after a failed read, so
      // either hides the block and empties it. An empty list is still a list and keeps it visible.
      section.hidden = !cities;
      const opened = cities?.filter(({ open }) => open).length ?? 0;
      patch(
        section,
        cities
          ? html`<details class="panel">
              <summary class="panel-head"><h3><span>Инвентаризация</span> · <span>Доступ по городам</span></h3>
                <span class="note">${opened} <span>открыто</span> · ${cities.length - opened} <span>закрыто</span></span>${icon("chevron-down", "fold-mark")}</summary>
              <div class="inv-access">
                <p class="note">Закрытый город не даёт менять склад, выдачу и списание. Перевести технику в ремонт можно всегда.</p>
                <div class="inv-access-cities">${cities.map(cityHtml)}</div>
              </div>
            </details>`
          : html``,
      );
    }

    // Actions are bound to the element itself, so a section that was built anew needs its own
    // binding.
    function take(found: HTMLElement): void {
      section = found;
      bindActions(host, found, {
        change: {
          async "inventory-access-city"(code, control) {
            // The switch shows the server's state, not the wish.
            await access.toggle(code);
            // A cancelled question repaints nothing, while the browser has already flipped the
            // checkbox. Without this step it would go on showing the wish.
            showDrawnValue(control);
          },
        },
      });
    }

    return {
      loadInventoryAccessStatus() {
        const found = document.getElementById("inventoryAccessSettings");
        // The comparison keeps repeated loads from binding the same section twice. Taking it comes
        // before the reload, so the paint that follows has a place to draw in.
        if (found && found !== section) take(found);
        return access.read.reload();
      },
    };
  },
});
