// The role and the cities in the head of the profile form.
import type { AppState } from "../../../contracts/state";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { accountRoleOf, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { cityDot, cityFacts } from "../../../lib/domain/city";
import { roleLabelTone } from "../../../lib/domain/people";

export function paintProfileRole(place: HTMLElement, { profile }: AppState): void {
  // Without a profile the chip is still painted, with an empty label.
  const label = profile ? ROLE_LABELS[accountRoleOf(profile)] : "";
  paint(place, html`<span class="chip ${roleLabelTone(label)}">${label}</span>`);
}

/**
 * The right to view everything replaces the list with a single chip. Otherwise there is one chip
 * for each city in the state, in its order, and none when it holds no cities; `paint` gets markup
 * in both cases.
 */
export function renderProfileCities(place: HTMLElement, { profile, cities }: AppState): void {
  const chips = cities.map(
    ({ code }) => html`<span class="chip" data-i18n-skip>${cityDot(code)}${cityFacts(cities, code).title}</span>`,
  );
  paint(place, profile?.can_view_all ? html`<span class="chip">Все города</span>` : html`${chips}`);
}
