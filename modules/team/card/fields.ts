// The form's fields, filled and read.

import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import type { EmployeeFields, EmployeePrefill } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { citiesInUse } from "../../../lib/domain/cities-in-use";
import { isLevelUndecided, levelOnShift, statusOptionLabel } from "../../../lib/domain/levels";
import { type Choice, EMP_LEVELS, EMP_STATUSES } from "../../../lib/domain/staff-tables";
import { everyFieldOf } from "../../../lib/every-field";
import { asText } from "../../../lib/parse";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { readPhone } from "../../../lib/screen/phone-field";

/**
 * The two groups are filled differently: a typed field takes its text directly, while a chosen one
 * needs its options painted before a value can hold.
 */
const [TYPED, CHOSEN] = everyFieldOf<EmployeeFields>()([
  ["full_name", "phone", "telegram", "vk_user_id", "hired_at", "birth_date", "doc_expiry"],
  ["level_code", "status", "city"],
]);

/**
 * Also decides which cards may be opened from other screens: completeCard in find.ts refuses a
 * directory entry that lacks one of these fields, city excepted.
 */
export const CARD_FIELDS = [...TYPED, ...CHOSEN];

/** A value that the list lacks is offered as it is: otherwise saving would replace it unnoticed. */
function optionsHtml(choices: readonly Choice[], chosen: string): Html {
  // A card whose city is "" matches no listed code, so an empty option is added and the field
  // shows empty instead of the first city.
  const all = choices.some(({ code }) => code === chosen) ? choices : [...choices, { code: chosen, label: chosen }];
  return html`${all.map(({ code, label }) => html`<option value="${code}">${label}</option>`)}`;
}

export function fillFields(
  form: HTMLFormElement,
  card: EmployeePrefill & { city: string },
  cities: readonly CityRecord[],
  today: string,
): void {
  function choose(name: string, choices: readonly Choice[], chosen: string): void {
    paint(fieldOf(form, name), optionsHtml(choices, chosen));
    // Must follow the painting: a select drops a value that has no matching option. optionsHtml
    // has made sure that there is one.
    fieldOf(form, name).value = chosen;
  }
  const level = card.level_code ?? "";
  // Asks what level a shift worked today would get, with the card's other fields taken into
  // account. The answer changes only a label below, never the value that will be saved.
  const isPastFirstDay = isLevelUndecided(level) && levelOnShift({ ...card, level_code: level }, today) === "N";
  // The empty choice comes first so that a card without a level shows none. Without it somebody
  // could be saved with a level that nobody picked.
  const levels = [{ code: "", label: "" }, ...EMP_LEVELS].map(({ code, label }) => ({
    code,
    // By what their shifts are paid. The card itself stays as it is until somebody chooses.
    label: isPastFirstDay && code === level ? "Н — Новичок, первый день был" : statusOptionLabel(label),
  }));
  choose("level_code", levels, level);
  // An empty status counts as missing too, hence || and not ??.
  choose("status", EMP_STATUSES, card.status || "active");
  // The card's own city is added in case citiesInUse leaves it out, so that it appears under its
  // title and not as the bare code that optionsHtml would fall back to.
  const offered = new Set([...citiesInUse(cities), ...cities.filter(({ code }) => code === card.city)]);
  choose(
    "city",
    [...offered].map(({ code, title }) => ({ code, label: title || code })),
    card.city,
  );
  for (const name of TYPED) fieldOf(form, name).value = asText(card[name]);
}

/** Puts in another version's values wherever nothing was typed over those that the form began with. */
export function fillUntouched(form: HTMLFormElement, shown: EmployeePrefill, card: EmployeePrefill): void {
  for (const name of CARD_FIELDS) {
    const field = fieldOf(form, name);
    // If the form began with phone 1 and the other version has 2, a field still at 1 becomes 2,
    // while one changed to 3 stays 3. Typing the first value back counts as untouched.
    if (field.value === asText(shown[name])) field.value = asText(card[name]);
  }
}

/** Whoever is hired is asked about: without a level their pay would be guessed. */
export function readFields(
  fields: Fields,
  cities: readonly CityRecord[],
  { card, interviewId }: { card: EmployeePrefill; interviewId: string },
): EmployeeFields {
  const full_name = fields.text("full_name", "Укажи имя сотрудника");
  const city = fields.text("city");
  // The city is read before the phone because readPhone needs it, along with the number that the
  // card already had.
  const phone = readPhone(fields, cities, city, { stored: card.phone });
  // The level carries its demand only when interviewId is not empty. An empty vk_user_id goes out
  // as null, whereas the other fields are passed on as they were read.
  return {
    city,
    full_name,
    level_code: fields.text("level_code", interviewId ? "Выбери уровень: по нему считается зарплата" : undefined),
    status: fields.text("status"),
    phone,
    telegram: fields.text("telegram"),
    vk_user_id: fields.text("vk_user_id") || null,
    hired_at: fields.text("hired_at"),
    birth_date: fields.text("birth_date"),
    doc_expiry: fields.text("doc_expiry"),
  };
}
