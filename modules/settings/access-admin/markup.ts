/*
 * Builds the HTML of the account list and of the city filter's options from plain data, without
 * touching the page or keeping state. `listHtml` turns accounts into rows, and a row joins the
 * person, the role, the cities and either an edit button or a lock. The row's `data-key` and the
 * button's `data-access-edit` are the contract with the pane, whose click handler climbs from the
 * button to the row to learn the account.
 */
import type { AccountAccess } from "../../../contracts/account-access";
import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { ROLE_LABELS } from "../../../lib/domain/account-roles";
import { cityDot } from "../../../lib/domain/city";
import { roleLabelTone } from "../../../lib/domain/people";
import { avatarHtml } from "../../../lib/screen/look/person";

/**
 * A city that is missing from `cities` or has an empty title is shown by its code.
 */
export function cityTitle(cities: readonly CityRecord[], code: string): string {
  return cities.find((city) => city.code === code)?.title || code;
}

export function personHtml({ full_name, login }: AccountAccess): Html {
  return html`<span class="access-person" data-i18n-skip>
    ${avatarHtml({ name: full_name })}
    <span><strong>${full_name}</strong><span class="note">@${login}</span></span>
  </span>`;
}

function cityChips(account: AccountAccess, cities: readonly CityRecord[]): Html {
  // The order matters: a closed account shows this chip alone, even if it still has cities or all
  // of them.
  if (account.isClosed) return html`<span class="chip">Вход закрыт</span>`;
  if (account.allCities) return html`<span class="chip">Все города</span>`;
  const chips = account.cities.map(
    (code) => html`<span class="chip" data-i18n-skip>${cityDot(code)}${cityTitle(cities, code)}</span>`,
  );
  // With two listed cities and `otherCities` 3, this gives two chips and then «Других городов: 3».
  // At 0 the note is not built.
  return html`${chips}${account.otherCities > 0 && html`<span class="note">Других городов: ${account.otherCities}</span>`}`;
}

function control(account: AccountAccess): Html {
  // A protected account gets no button, so a click in its row cannot start an edit.
  if (!account.protected) {
    return html`<button class="btn btn-sm" type="button" data-access-edit data-requires-write aria-label="Изменить доступ: ${account.full_name}">Изменить</button>`;
  }
  const reason =
    account.role === "photographer" ? "Город фотографа задаёт его карточка" : "Этот доступ тебе менять нельзя";
  return html`<span class="access-locked" role="img" title="${reason}" aria-label="${reason}">${icon("lock")}</span>`;
}

function row(account: AccountAccess, cities: readonly CityRecord[]): Html {
  const role = ROLE_LABELS[account.role];
  // `tabindex="-1"` lets a script put the focus on the row without adding a stop for the Tab key.
  return html`<li class="access-row" data-record data-key="${account.accountKey}" tabindex="-1">
    ${personHtml(account)}
    <span class="access-role"><span class="chip ${roleLabelTone(role)}">${role}</span></span>
    <span class="access-cities">${cityChips(account, cities)}</span>
    <span class="access-control">${control(account)}</span>
  </li>`;
}

export function listHtml(accounts: readonly AccountAccess[], cities: readonly CityRecord[]): Html {
  if (accounts.length) return html`<ul class="list">${accounts.map((account) => row(account, cities))}</ul>`;
  return html`<div class="empty">${icon("search-x")}<strong>Никого не нашлось</strong><p>Измени запрос или выбери другой город.</p></div>`;
}

export function cityOptions(cities: readonly CityRecord[]): Html {
  const options = cities.map(
    ({ code, title }) => html`<option value="${code}" data-i18n-skip>${title || code}</option>`,
  );
  // The empty value means no narrowing by city, and the pane then falls back to the current city
  // for appointments.
  return html`<option value="">Все города</option>${options}`;
}
