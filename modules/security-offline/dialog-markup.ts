import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
import { asText } from "../../lib/parse";
import { type Choice, FIELD_LABELS, type FieldName } from "./choices";

export const isPassword = (name: FieldName) => /password/i.test(name);

function controlHtml(name: FieldName, value: string): Html {
  if (name === "avatar")
    return html`<input class="input" name="avatar" type="file" accept="image/jpeg,image/png,image/webp">`;
  if (name === "role") {
    const roles = Object.entries(ROLE_LABELS).map(
      ([role, label]) => html`<option value="${role}" ${role === value && "selected"}>${label}</option>`,
    );
    return html`<select class="input" name="role"><option value=""></option>${roles}</select>`;
  }
  if (!isPassword(name)) return html`<input class="input" name="${name}" value="${value}" autocomplete="off">`;
  const purpose = name === "currentPassword" ? "current-password" : "new-password";
  return html`<input class="input" name="${name}" type="password" autocomplete="${purpose}">`;
}

export function fieldsHtml(choice: Choice | undefined): Html {
  const fields = (choice?.fields ?? []).map(
    (name) => html`<label class="field">
      <span class="field-label">${FIELD_LABELS[name]}</span>${controlHtml(name, asText(choice?.defaults?.[name]))}
    </label>`,
  );
  return html`${fields}`;
}

export function dialogHtml(choices: readonly Choice[]): Html {
  return html`<form class="dialog-body" novalidate>
    <h2 class="title" id="securityOfflineTitle">Доступ и безопасность</h2>
    <p class="dialog-text">Предложения сохраняются на устройстве до подтверждения сервера. Пароли хранятся зашифрованными.</p>
    <label class="field">
      <span class="field-label">Действие</span>
      <select class="input" name="choice">${choices.map(({ label }) => html`<option>${label}</option>`)}</select>
    </label>
    <div class="stack" data-fields>${fieldsHtml(choices[0])}</div>
    <button class="btn btn-quiet" type="button" data-passkey-intent>Добавить ключ доступа после подключения</button>
    <p class="dialog-text" role="status"></p>
    <div class="actions">
      <button class="btn" type="button" data-dialog-dismiss>Закрыть</button>
      <button class="btn btn-main" type="submit" ${!choices.length && "disabled"}>Сохранить предложение</button>
    </div>
  </form>`;
}
