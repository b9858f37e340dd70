// What the two dialogs of an interview ask alike.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { isCalendarDate } from "../../../lib/domain/dates";
import { AGES } from "../../../lib/domain/hiring-fields";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { readPhone } from "../../../lib/screen/phone-field";
import type { InterviewFields, Meeting, SmsChoice } from "../writes/fields";

/**
 * Supplies the shared inputs of the booking and edit dialogs and the helpers that fill and read
 * them. Values go in by input name and come back as typed fields, with a refusal tied to the input
 * where a check fails. The input names and two markers in the markup are what connects the halves,
 * so they have to change together.
 */
export const USUAL_TIME = "16:00";
export const INVALID_DATE = "Некорректная дата собеседования";

/**
 * `data-hire-attribution` is left empty for the attribution block, and `fillSms` finds its section
 * by the class `hire-sms-attempt-form`. The edit dialog's status and correction reason are not
 * here.
 */
export function interviewFieldsHtml(): Html {
  return html`<label class="field"><span class="field-label">Имя кандидата</span><input class="input" name="name" maxlength="120" autofocus></label>
    <div class="hire-field-pair">
      <label class="field"><span class="field-label">Дата</span><input class="input" type="date" name="scheduledDate"></label>
      <label class="field"><span class="field-label">Время</span><input class="input" type="time" name="time"></label>
    </div>
    <div class="iv-contact-fields">
      <label class="field"><span class="field-label">Телефон</span><input class="input" type="tel" name="phone" maxlength="40"></label>
      <label class="field"><span class="field-label">Telegram</span><input class="input" name="telegram" maxlength="79" autocapitalize="off" spellcheck="false"></label>
      <label class="field"><span class="field-label">Возраст</span><input class="input" name="age" inputmode="numeric" maxlength="3"></label>
    </div>
    <div data-hire-attribution></div>
    <label class="field"><span class="field-label">Комментарий</span><textarea class="input" name="comment" rows="2" maxlength="500"></textarea></label>
    <div class="hire-sms-attempt-form">
      <label class="choice"><input class="check" type="checkbox" name="smsEnabledOverride">Отправлять кандидату SMS</label>
      <label class="choice"><input class="check" type="checkbox" name="smsConsentConfirmed">Кандидат согласился получать SMS</label>
    </div>`;
}

/**
 * Touches only the names it is given, so it can be called twice on one form. Null becomes an empty
 * input, while 0 stays "0".
 */
export function fillFields(form: HTMLFormElement, values: Record<string, string | number | null>): void {
  for (const [name, value] of Object.entries(values)) fieldOf(form, name).value = String(value ?? "");
}

/** Without a choice the boxes are empty and cannot be ticked. */
export function fillSms(form: HTMLFormElement, choice: SmsChoice | undefined, isHidden: boolean): void {
  // A new booking passes only `smsEnabledOverride: true`: the first box is ticked, the consent
  // stays unticked, and both can be changed.
  for (const name of ["smsEnabledOverride", "smsConsentConfirmed"] as const)
    Object.assign(fieldOf(form, name), { checked: choice?.[name] ?? false, disabled: !choice });
  // Hiding does not disable the boxes, so callers also pass `withSms` as false when these must not
  // be read.
  form.querySelector(".hire-sms-attempt-form")?.toggleAttribute("hidden", isHidden);
}

/**
 * The date is checked before the time is read, so with both wrong the date is the one reported
 * first.
 */
export function readMeeting(fields: Fields): Meeting {
  const scheduledDate = fields.text("scheduledDate");
  if (!isCalendarDate(scheduledDate)) fields.refuse(INVALID_DATE, "scheduledDate");
  return { scheduledDate, time: fields.text("time", "Укажи время собеседования") };
}

/** Checked here as the server does: a queued write that it refuses would fail when nobody is looking. */
function readAge(fields: Fields): number | null {
  // An empty age is allowed and means unknown; it has to be caught first, since `Number("")` would
  // give 0.
  if (!fields.text("age")) return null;
  const age = Number(fields.text("age"));
  // "25.5" fails as a fraction and "abc" as NaN, while both limits themselves are accepted.
  if (Number.isInteger(age) && age >= AGES.least && age <= AGES.most) return age;
  return fields.refuse(`Возраст: целое число от ${AGES.least} до ${AGES.most}`, "age");
}

/**
 * Builds the full set of fields for either dialog. The city is needed for reading the phone,
 * together with the list of cities.
 */
export function readInterview(
  fields: Fields,
  { state }: Pick<Host, "state">,
  city: string,
  withSms: boolean,
): InterviewFields {
  const name = fields.text("name", "Укажи имя кандидата");
  const phone = readPhone(fields, state.cities, city);
  // When SMS is not asked for, this is `false`, and spreading it below adds nothing: the two keys
  // are then absent, which differs from being sent as unticked.
  const sms = withSms && {
    smsEnabledOverride: fields.checked("smsEnabledOverride"),
    smsConsentConfirmed: fields.checked("smsConsentConfirmed"),
  };
  const contacts = { name, phone, telegram: fields.text("telegram"), comment: fields.text("comment") };
  return { ...contacts, ...readMeeting(fields), age: readAge(fields), ...sms };
}
