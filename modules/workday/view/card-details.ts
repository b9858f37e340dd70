import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { isNarrowScreen } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { cityFacts } from "../../../lib/domain/city";
import { cityCountryProfile } from "../../../lib/domain/countries";
import { netOf } from "../../../lib/domain/day-money";
import { STATUS_CODES, statusOptionLabel } from "../../../lib/domain/levels";
import { isMoneyText, sumOf } from "../../../lib/domain/money";
import { maxHref, telHref, validatePhone } from "../../../lib/domain/phone";
import { employeesCalled } from "../../../lib/domain/roster";
import { globals } from "../../../lib/globals";
import { addonShiftData, addonWorkdaySectionHtml } from "../addons/addon-section";
import { betaCheckRowHtml, dayCheckItemsForRow, dayChecksInfoForRow, missingChecksText } from "../checks";
import { isAskedFor, isLacking } from "../closing/lacks";
import { state } from "../page";
import { canWriteWorkday, mayEdit } from "../write-right";
import { mobileSelectField, mobileTextField } from "./detail-fields";
import { moneyOf } from "./figures";
import { planColumnHtml } from "./plan-bars";
import { DASH } from "./reads";
import { referralHtml } from "./referral";
import { routeTimelineHtml } from "./route";

/** What a refused closing waits for. */
const lackMark = (row: WorkdayRow, field: string) => isLacking(row, field) && html`aria-invalid="true"`;

function timeField(label: string, field: "startedAt" | "endedAt", row: WorkdayRow): Html {
  // The browser's own time field follows the device's locale and may ask for AM or PM.
  const attributes = html`type="text" data-time24 maxlength="5" inputmode="numeric" enterkeyhint="done" placeholder="чч:мм" ${lackMark(row, field)}`;
  return mobileTextField(label, field, row[field], attributes, false);
}

const SUGGESTIONS = { trainee: "traineeNamesList", location: "pointNamesList", camera: "cameraOptionsList" };

function suggestingField(label: string, field: keyof typeof SUGGESTIONS, row: WorkdayRow, hint: string): Html {
  const attributes = html`type="text" list="${SUGGESTIONS[field]}" autocomplete="off" spellcheck="false" placeholder="${hint}" ${lackMark(row, field)}`;
  return mobileTextField(label, field, row[field], attributes);
}

function shootingHtml(row: WorkdayRow): Html {
  return html`<section class="beta-sect workday-sect-shooting" data-key="shooting">
    <h4><span>Съёмка</span>${isAskedFor(row) && html`<span class="workday-whose" data-uncovered data-i18n-skip> · ${row.employee}</span>`}</h4>
    ${timeField("Начало", "startedAt", row)}${timeField("Конец", "endedAt", row)}
    ${suggestingField("Точка", "location", row, "Выбрать или ввести")}
    <div class="wide">${mobileSelectField("Уровень", "status", row.status, STATUS_CODES, statusOptionLabel)}</div>
    ${suggestingField("Камера", "camera", row, "Выбрать или ввести")}${mobileTextField("Оборудование", "category", row.category, html`type="text"`)}
    ${routeTimelineHtml(row)}
  </section>`;
}

function linkHtml(href: string, label: string, picture: Html): Html {
  const external = href.startsWith("https:") && html`target="_blank" rel="noopener noreferrer"`;
  return html`<a class="btn btn-quiet btn-sm btn-icon" href="${href}" ${external} title="${label}" aria-label="${label}">${picture}</a>`;
}

/** Whom half a name may mean. Paid under it, nobody would get the money. */
function personsMeant({ _personBefore: sought }: WorkdayRow, name: string): EmployeeRosterEntry[] {
  const isOpen = mayEdit() && !sought && !globals.findEmployeeByName(name);
  return isOpen ? employeesCalled(state.empDir, name) : [];
}

function photographerHtml(row: WorkdayRow): Html {
  const { employee, employee_id, _unknownName: unknown } = row;
  const isUnknown = unknown !== undefined;
  const meant = isUnknown || !employee_id ? personsMeant(row, unknown ?? employee) : [];
  return html`<label class="field mobile-field wide"><span class="field-label">Сотрудник</span><input class="input"
      type="text" list="employeeNamesList" autocomplete="off" data-field="employee" value="${unknown ?? employee}"
      placeholder="ФИО, @ник, телефон" ${isUnknown ? html`aria-invalid="true"` : lackMark(row, "employee")}></label>
    ${
      meant.length > 0 &&
      html`<div class="workday-unknown-name wide" data-key="who" role="status"><span>Кто это?</span>${meant.map(
        ({ id, full_name: name }) =>
          html`<button class="btn btn-sm" type="button" data-key="${id}" data-workday-person="${name}" data-i18n-skip>${name}</button>`,
      )}</div>`
    }${
      isUnknown &&
      html`<div class="workday-unknown-name wide" role="status"><span class="field-error">${!meant.length && html`<span>Такого сотрудника нет в списке.</span> `}<span>Выход остался за прежним:</span>
        <b data-i18n-skip>${employee || DASH}</b></span>
        <button class="btn btn-sm" type="button" data-drop-unknown-name="${row.id}">Вернуть имя</button></div>`
    }`;
}

function contactsHtml(row: WorkdayRow): Html {
  const { country } = cityFacts(state.cities, globals.currentCity());
  const phone = validatePhone(row.phone, country).value;
  const [call, messenger] = [telHref(phone), maxHref(phone)];
  const handle = /^@*(\w{3,})$/.exec(row.telegram.trim())?.[1];
  return html`<section class="beta-sect workday-sect-contacts" data-key="contacts">
    <h4>Контакты</h4>
    ${photographerHtml(row)}
    <div class="workday-contact wide">
      ${mobileTextField("Телефон", "phone", row.phone, html`type="tel" inputmode="tel" placeholder="${cityCountryProfile(country).phone}"`)}
      <span class="workday-contact-links">${messenger && linkHtml(messenger, "Написать в MAX", icon("message-circle"))}${call && linkHtml(call, "Позвонить", icon("phone"))}</span>
    </div>
    <div class="workday-contact wide">
      ${mobileTextField("Telegram", "telegram", row.telegram, html`type="text" placeholder="@ник"`)}
      <span class="workday-contact-links">${handle && linkHtml(`https://t.me/${handle}`, "Написать в Telegram", icon("send"))}</span>
    </div>
    ${suggestingField("Стажировщик", "trainee", row, "Кто обучает")}
    ${referralHtml(row)}
  </section>`;
}

function moneyHtml(row: WorkdayRow): Html {
  return html`<section class="beta-sect workday-sect-money" data-key="money">
    <h4>Деньги</h4>
    <label class="field mobile-field"><span class="field-label">План на выход</span>${planColumnHtml(row)}</label>
    <label class="field mobile-field"><span class="field-label">Бонус</span><input class="input money-input" type="text"
      data-field="bonus" inputmode="decimal" autocomplete="off" value="${row.bonus}" placeholder="0"
      ${!isMoneyText(row.bonus) && html`aria-invalid="true"`}></label>
  </section>`;
}

/** The list and the totals come from one read but need not arrive together; the heading shows the larger. */
function checkLog(row: WorkdayRow): { heading: string; lines: Html[]; note: string } {
  const items = dayCheckItemsForRow(row);
  const active = items.filter((item) => !item.voided);
  const totals = dayChecksInfoForRow(row);
  const count = Math.max(active.length, totals?.count ?? 0);
  const listed = sumOf(active, (item) => Math.max(0, Math.round(item.amount)));
  const amount = Math.max(listed, totals?.amount ?? 0);
  return {
    heading: `Чеки · ${count} · ${globals.formatMoney(amount)}`,
    lines: items.map((item) => betaCheckRowHtml(item, false)),
    note:
      count || amount ? "Детали чеков синхронизируются, итог уже виден в строке." : "Пока нет чеков по этому выходу.",
  };
}

function checksHtml(row: WorkdayRow, checksShown: boolean): Html {
  const { heading, lines, note } = checksShown ? checkLog(row) : { heading: "Чеки · —", lines: [], note: DASH };
  const missing = checksShown ? missingChecksText() : "";
  return html`<section class="beta-sect beta-sect-checks" data-key="checks">
    <h4>${heading}</h4>
    <div class="beta-checklog">${lines}${(missing || !lines.length) && html`<p class="beta-checklog-empty">${missing || note}</p>`}</div>
  </section>`;
}

function statHtml(label: string, key: string, amount: number): Html {
  return html`<div class="beta-stat" data-key="${key}"><small>${label}</small><b data-computed="${key}">${globals.formatMoney(amount)}</b></div>`;
}

/** No button: the card can be read where the fieldset around it is disabled. */
const empCardHtml = ({ id }: WorkdayRow) =>
  html`<a class="btn btn-quiet btn-sm beta-empcard" role="button" tabindex="0" data-beta-empcard="${id}">${icon("contact")}Карточка</a>`;

function footHtml(row: WorkdayRow): Html {
  const money = moneyOf([row], addonShiftData(row).totals);
  const { sum, photoSalary, traineeSalary, referralBonus } = money;
  return html`<footer class="beta-details-foot">
    ${statHtml("Оборот", "turnover", sum)}
    ${statHtml("ЗП", "totalSalary", photoSalary + referralBonus)}
    ${referralBonus > 0 && statHtml("Из них рефереру", "referralBonus", referralBonus)}
    ${traineeSalary > 0 && statHtml("Стажировщику", "traineeSalary", traineeSalary)}
    ${statHtml("Чистыми", "net", netOf({ ...money, expense: 0 }))}
    ${empCardHtml(row)}
    ${
      mayEdit() &&
      html`<button class="btn btn-quiet btn-sm workday-delete" type="button" data-delete-row="${row.id}" data-requires-write>${icon("trash-2")}Удалить выход</button>`
    }
  </footer>`;
}

/** On a closed day the fields stay live: the first keystroke is taken back and answered with the reason. */
export function cardDetailsHtml(row: WorkdayRow, who: string, checksShown: boolean): Html {
  // In a phone's one column the name comes first: a new card starts there, and its required fields must follow it.
  const sections = [shootingHtml(row), contactsHtml(row)];
  return html`<fieldset class="beta-details" aria-label="${who}" ${!canWriteWorkday() && "disabled"}>
    ${isNarrowScreen() ? sections.reverse() : sections}
    <div class="beta-moneybox">${moneyHtml(row)}${checksHtml(row, checksShown)}</div>
    ${addonWorkdaySectionHtml(row)}${footHtml(row)}
  </fieldset>`;
}
