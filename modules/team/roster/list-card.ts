// The classic list's card.

import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { formatNumber } from "../../../lib/domain/money";
import { compactPersonName } from "../../../lib/domain/people";
import { chipHtml } from "../../../lib/screen/look/controls";
import { levelHtml, personHtml } from "../../../lib/screen/look/person";
import { levelLabel, photoOf, statusLook } from "../format";
import {
  actionHtml,
  autumnChipHtml,
  type CardFacts,
  cardMarks,
  contactsOf,
  editingHtml,
  kindLabel,
  linkMarks,
  openerHtml,
} from "./card-pieces";

/**
 * Shows the hourly takings taken from the employee record, not from the analytics figures that the
 * pass uses.
 */
function hourlyChipHtml({ employee: { rub_per_hour: rate }, currencySign }: CardFacts) {
  // A missing or zero rate fails the first test and a negative one the second, so the chip appears
  // only for a positive rate.
  if (!rate || rate < 0) return undefined;
  return html`<span class="chip" title="Сбор в час за текущий месяц — только смены с проставленными началом и концом">${formatNumber(rate)} <span>${`${currencySign}/час`}</span></span>`;
}

/**
 * The list card writes the channel name beside each icon, so its links need no separate label for
 * screen readers.
 */
function contactsHtml({ employee }: CardFacts): Html {
  const { telegram, whatsapp, max, call } = contactsOf(employee);
  // Returning an empty array from flatMap drops a missing contact, so a person with only a
  // Telegram handle gets one link.
  const links = [
    { contact: telegram, name: "ТГ" },
    { contact: whatsapp, name: "WA" },
    { contact: max, name: "МАКС" },
    { contact: call, name: "Звонок" },
  ].flatMap(({ contact, name }) =>
    contact ? html`<a class="btn btn-sm"${marksHtml(linkMarks(contact))}>${contact.mark}${name}</a>` : [],
  );
  // When no channel is left, a note takes the place of the links, so the row is never blank.
  return html`<div class="team-chips">${links.length ? links : html`<span class="note">Контакты не указаны</span>`}</div>`;
}

/**
 * Every unit is listed here, unlike on the pass, which shortens the list. The default covers a
 * record without the equipment field.
 */
function equipmentHtml({ employee: { equipment = [] } }: CardFacts) {
  // An empty serial makes the && give an empty string, so the tooltip ends after the kind with no
  // dangling separator.
  const units = equipment.map(
    ({ kind, name, serial }) =>
      html`<span class="chip" title="${kindLabel(kind)}${serial && ` · ${serial}`}" data-i18n-skip>${name}</span>`,
  );
  // Comparing with zero yields false for an empty list, rather than the number 0.
  return units.length > 0 && html`<div class="team-chips"><span class="note">Техника на руках</span>${units}</div>`;
}

/**
 * Buttons for missing rights become false entries in the array. The cabinet and the documents are
 * offered to everyone; the documents dialog checks the right to edit itself when it opens. Where a
 * third argument is given, it is a longer tooltip than the label.
 */
function actionsHtml({ may }: CardFacts) {
  return [
    may.analyse && actionHtml("analyze", { label: "Анализ сотрудника", icon: "chart-line" }, "Анализ показателей"),
    may.assign && actionHtml("assign", { label: "Поручить задачу", icon: "clipboard-list" }),
    actionHtml(
      "portal",
      { label: "Открыть кабинет фотографа", icon: "smartphone" },
      "Открыть кабинет фотографа (просмотр)",
    ),
    may.onboard && actionHtml("onboarding", { label: "Онбординг", icon: "list-checks" }, "Онбординг (чеклист новичка)"),
    actionHtml("docs", { label: "Документы", icon: "file-text" }, "Документы (договор ГПХ / акт / разрешение)"),
    may.edit && editingHtml(),
  ];
}

/**
 * Puts together the classic card; its buttons carry only data attributes, and handleTeamAction
 * finds the employee through the id that cardMarks puts on the article.
 */
export function employeeCard(facts: CardFacts): Html {
  const { employee } = facts;
  const { label, tone } = statusLook(employee.status);
  // Without a level code this is an empty string, and the person is drawn without a badge.
  const badge = employee.level_code && levelHtml(levelLabel(employee.level_code));
  return html`<article class="card record-card card-opens team-card" data-key="${employee.id}"${rowName(compactPersonName(employee.full_name))}${marksHtml(cardMarks(facts))}>
    <h3>${openerHtml(facts, personHtml({ name: compactPersonName(employee.full_name), photo: photoOf(employee), badge }))}</h3>
    <div class="team-chips">${chipHtml("Фотограф", "good")}${chipHtml(label, tone)}${autumnChipHtml(facts)}${hourlyChipHtml(facts)}</div>
    ${contactsHtml(facts)}${equipmentHtml(facts)}
    <footer class="pass-foot"><span class="pass-buttons">${actionsHtml(facts)}</span></footer>
  </article>`;
}
