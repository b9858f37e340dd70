/*
 * Builds the markup of the security dialog: the frame with its list of actions, and the fields of
 * whichever action is chosen. dialogHtml is rendered once when the dialog opens; fieldsHtml is
 * rendered anew into the data-fields area at each choice. The dialog code finds its parts by the
 * name, role and data attributes written here, so these must change together with it.
 */
import type { Html } from "../../contracts/html";
import { actingProfile } from "../../lib/acting-profile";
import { html } from "../../lib/dom/html";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { cityChoices } from "../../lib/screen/look/city-choices";
import { type Choice, FIELD_LABELS, type FieldName } from "./choices";

/**
 * Ignores case so that currentPassword and passwordRepeat match as well as password.
 */
export const isPassword = (name: FieldName) => /password/i.test(name);

/**
 * Builds the input for one field. The value is used for roles and plain text only: password and
 * file inputs start empty whatever the defaults hold.
 */
function controlHtml(name: FieldName, value: string, roles: Choice["roles"] = []): Html {
  if (name === "avatar")
    return html`<input class="input" name="avatar" type="file" accept="image/jpeg,image/png,image/webp">`;
  if (name === "role") {
    const options = roles.map(
      (role) => html`<option value="${role}" ${role === value && "selected"}>${ROLE_LABELS[role]}</option>`,
    );
    // When the present role is not among those offered, an empty option comes first. Without it
    // the browser would show the first role as if it had been picked.
    const isOffered = roles.some((role) => role === value);
    return html`<select class="input" name="role">${!isOffered && html`<option value=""></option>`}${options}</select>`;
  }
  if (!isPassword(name)) return html`<input class="input" name="${name}" value="${value}" autocomplete="off">`;
  // Tells the browser's password manager whether to fill in the saved password or treat the input
  // as a new one.
  const purpose = name === "currentPassword" ? "current-password" : "new-password";
  return html`<input class="input" name="${name}" type="password" autocomplete="${purpose}">`;
}

function fieldHtml(name: FieldName, { defaults, roles }: Choice): Html {
  const label = html`<span class="field-label">${FIELD_LABELS[name]}</span>`;
  const value = defaults?.[name];
  // A label can wrap one control only, so the cities, a set of several boxes, get a named group
  // instead.
  if (name !== "cities") return html`<label class="field">${label}${controlHtml(name, asText(value), roles)}</label>`;
  const boxes = cityChoices(globals.state.cities, [value ?? []].flat().map(asText));
  return html`<div class="field" role="group" aria-label="${FIELD_LABELS.cities}">${label}<div class="city-choices">${boxes}</div></div>`;
}

/**
 * No choice, or one that only sends fixed values such as removing the avatar, leaves the area
 * without fields.
 */
export function fieldsHtml(choice: Choice | undefined): Html {
  return html`${choice?.fields?.map((name) => fieldHtml(name, choice))}`;
}

/** Passkeys are added in the settings, which neither a photographer nor a recruiter has. */
function offersPasskey(): boolean {
  const profile = actingProfile();
  return profile?.role !== "employee" && !isHiringOnly(profile);
}

/**
 * The options carry no id: the dialog finds the choice by its position, one less than the option's
 * because of the empty first one. The options must therefore keep the order of the choices. With
 * nothing to choose the submit button is disabled.
 */
export function dialogHtml(choices: readonly Choice[]): Html {
  return html`<form class="dialog-body" novalidate>
    <h2 class="title" id="securityOfflineTitle">Доступ и безопасность</h2>
    <p class="dialog-text">Предложения сохраняются на устройстве до подтверждения сервера. Пароли хранятся зашифрованными.</p>
    <label class="field">
      <span class="field-label">Действие</span>
      <select class="input" name="choice"><option value="">Выбери действие</option>${choices.map(({ label }) => html`<option>${label}</option>`)}</select>
    </label>
    <div class="stack" data-fields></div>
    ${offersPasskey() && html`<button class="btn btn-quiet" type="button" data-passkey-intent>Добавить ключ доступа после подключения</button>`}
    <p class="dialog-text" role="status"></p>
    <div class="actions">
      <button class="btn" type="button" data-dialog-dismiss>Закрыть</button>
      <button class="btn btn-main" type="submit" ${!choices.length && "disabled"}>Сохранить предложение</button>
    </div>
  </form>`;
}
