/*
 * Draws the profile's picture, name and current city in the sidebar from the shared state, then
 * has the profile's cities rendered through `globals`. Nothing here watches the state, so a change
 * shows only after another call.
 */
import { html } from "../../lib/dom/html";
import { paint, paintText } from "../../lib/dom/paint";
import { cityDot } from "../../lib/domain/city";
import { expose, globals } from "../../lib/globals";
import { displayName, paintAvatar, storedPhoto } from "../../lib/screen/own-avatar";
import { currentCity, currentCityTitle } from "../city-shell/current-city";
import { elements, state } from "../state";

export function updateSidebarUser(): void {
  const { profile } = state;
  paintAvatar(profile, elements.sidebarUserAvatar, storedPhoto(profile));
  paintText(elements.sidebarUserName, displayName(profile));
  paint(elements.sidebarUserCity, html`${cityDot(currentCity())}${currentCityTitle()}`);
  globals.renderProfileCities();
}

expose({ updateSidebarUser });
