// A manager looks at one photographer's cabinet. The way back is a new page.
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { asRecords, asText } from "../../../lib/parse";
import { beginPortalMove } from "../cabinet";
import { askGame } from "../game-feedback";

/** No manager's roster may survive into a cabinet. */
export function forgetRoster(): void {
  // The clear flag is passed on both paths that use this module's roster reset: the way out of a
  // preview calls it just before the page is loaded anew.
  globals.invalidateEmployeeRoster({ clear: true });
}

/**
 * A profile with testWrite gets the bar that says writing is on; without a profile the read-only
 * wording stands.
 */
function showPreviewBar(): void {
  const bar = document.getElementById("portalPreviewBar");
  const mode = globals.state.profile?.testWrite
    ? html`${icon("flask-conical")}<span>ТЕСТ-режим фотографа · запись ВКЛЮЧЕНА</span>`
    : html`${icon("eye")}<span>Просмотр кабинета как фотограф · только чтение</span>`;
  paint(bar, html`${mode}<button class="btn btn-sm" type="button" data-portal-exit>Выйти</button>`);
  bar?.removeAttribute("hidden");
  document.body.classList.add("portal-preview");
}

export function beginPreview(employeeId: string): void {
  const { state } = globals;
  askGame((game) => game.clearGameFeedback?.());
  // Both lists are joined in this order, so an employee found in both is taken from "employees".
  const roster = ["employees", "empDir"].flatMap((list) => asRecords(Reflect.get(state, list)));
  const known = roster.find(({ id }) => asText(id) === employeeId);
  // An id in neither list leaves this undefined, while portalAs below is still set: the preview
  // begins without a name or a city.
  state.portalPreviewEmployee = known && {
    id: employeeId,
    full_name: asText(known.full_name),
    city: asText(known.city),
    has_avatar: known.has_avatar === true,
  };
  // Periods chosen in another cabinet are emptied, so they do not carry over into this one.
  Object.assign(state, {
    portalAs: employeeId,
    portalMonth: "",
    portalDecade: "",
    portalWeek: "",
    portalAvailWeek: "",
  });
  showPreviewBar();
}

export function exitEmployeePortalPreview(): void {
  // Starting a new move makes a tab that is still loading outdated, so it cannot open during the
  // exit.
  beginPortalMove();
  forgetRoster();
  const address = new URL(location.href);
  // With "as" in the address a plain reload would enter the preview again, so the parameter is
  // dropped and the entry replaced, which keeps Back from returning to it.
  if (!address.searchParams.has("as")) return void location.reload();
  address.searchParams.delete("as");
  location.replace(address);
}
