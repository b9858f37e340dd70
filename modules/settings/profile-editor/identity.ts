// The role and the cities in the head of the profile form.
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { accountRoleOf, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { cityDot } from "../../../lib/domain/city";
import { roleLabelTone } from "../../../lib/domain/people";
import type { ProfileBridge } from "./bridge";

export function renderProfileChip(bridge: ProfileBridge): void {
  const { profile } = bridge.getState();
  const label = profile ? ROLE_LABELS[accountRoleOf(profile)] : "";
  paint(bridge.getElements().profileRole, html`<span class="chip ${roleLabelTone(label)}">${label}</span>`);
}

export function renderProfileCities(bridge: ProfileBridge): void {
  const { profile, cities } = bridge.getState();
  const chips = cities.map(
    ({ code }) => html`<span class="chip" data-i18n-skip>${cityDot(code)}${bridge.cityTitleOf(code)}</span>`,
  );
  paint(
    bridge.getElements().profileCities,
    profile?.can_view_all ? html`<span class="chip">Все города</span>` : html`${chips}`,
  );
}
