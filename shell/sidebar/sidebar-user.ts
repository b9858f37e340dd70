import { html } from "../../lib/dom/html";
import { paint, paintText } from "../../lib/dom/paint";
import { cityDot } from "../../lib/domain/city";
import { expose, globals } from "../../lib/globals";
import { displayName, paintAvatar, storedPhoto } from "../../lib/screen/own-avatar";
import { elements, state } from "../state";

function updateSidebarUser(): void {
  const { profile } = state;
  paintAvatar(profile, elements.sidebarUserAvatar, storedPhoto(profile));
  paintText(elements.sidebarUserName, displayName(profile));
  paint(elements.sidebarUserCity, html`${cityDot(globals.currentCity())}${globals.currentCityTitle()}`);
  globals.renderProfileCities();
}

expose({ updateSidebarUser });
