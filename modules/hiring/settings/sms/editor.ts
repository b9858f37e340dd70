// The form: the network's settings together with those of one city, and the preview of what is typed.
import type { HiringSmsCity, SmsTemplates } from "../../../../contracts/hiring-sms";
import type { Host } from "../../../../contracts/host";
import type { Reply } from "../../../../contracts/reply";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { paint, paintText } from "../../../../lib/dom/paint";
import { takeAsDrawn } from "../../../../lib/dom/patch-fields";
import { SMS_MARKERS, smsTemplate, smsTextProblem } from "../../../../lib/domain/sms-text";
import { createCommand } from "../../../../lib/screen/command";
import { type Fields, fieldOf, fieldsOf } from "../../../../lib/screen/form-fields";
import { readPhone } from "../../../../lib/screen/phone-field";
import type { Read } from "../../../../lib/screen/read";
import { createSharedForm } from "../../../../lib/screen/shared-form";
import { fieldCounterHtml, previewHtml } from "./markup";
import { parseSmsSettings, renderSmsText, type SmsSettings } from "./settings";

/**
 * Reads without checking, because the preview also has to show a text that a save would refuse.
 */
function generalTexts(fields: Fields): SmsTemplates {
  return {
    confirmationTemplate: fields.text("confirmationTemplate"),
    reminderTemplate: fields.text("reminderTemplate"),
  };
}

const TEXTS = ["confirmationTemplate", "cityConfirmationTemplate", "reminderTemplate", "cityReminderTemplate"];

/**
 * Checks all four texts but returns only the network's two; the city's own go out through
 * `cityValues`. The name given to `refuse` ties the problem to its field.
 */
function checkedTexts(fields: Fields): SmsTemplates {
  for (const name of TEXTS) {
    const problem = smsTextProblem(fields.text(name));
    if (problem) fields.refuse(problem, name);
  }
  return generalTexts(fields);
}

/**
 * The phone is taken here as typed, which suits the preview; the form's `read` puts the checked
 * one in its place. `valuesOfCity` has this return type, so a value added here must be added
 * there, and needs a form field with the `city` prefix.
 */
function cityValues(fields: Fields) {
  return {
    enabled: fields.checked("cityEnabled"),
    managerName: fields.text("cityManagerName"),
    managerPhone: fields.text("cityManagerPhone"),
    reminderMinutes: Number(fields.text("cityReminderMinutes")),
    confirmationEnabled: fields.checked("cityConfirmationEnabled"),
    reminderEnabled: fields.checked("cityReminderEnabled"),
    confirmationTemplate: fields.text("cityConfirmationTemplate"),
    reminderTemplate: fields.text("cityReminderTemplate"),
  };
}

/**
 * Picks out what the person can edit and leaves the rest of `config` aside. `draw` looks up a
 * field for each key, so a new key needs a form field of the same name.
 */
function networkValues({ config }: SmsSettings) {
  const { enabled, notifyOwner, naming, lowBalanceRub, confirmationTemplate, reminderTemplate } = config;
  return { enabled, notifyOwner, naming, lowBalanceRub, confirmationTemplate, reminderTemplate };
}

/** «managerName» of the city is the field «cityManagerName». */
const cityField = (name: string) => `city${name.charAt(0).toUpperCase()}${name.slice(1)}`;

function valuesOfCity(city: HiringSmsCity): ReturnType<typeof cityValues> {
  const { enabled, managerName, managerPhone, reminderMinutes, confirmationEnabled, reminderEnabled } = city;
  const { confirmationTemplate, reminderTemplate } = city;
  return {
    enabled,
    managerName,
    managerPhone,
    reminderMinutes,
    confirmationEnabled,
    reminderEnabled,
    confirmationTemplate,
    reminderTemplate,
  };
}

interface SmsSource {
  read(): Read<SmsSettings>;
  /** The chosen one. */
  city(settings: SmsSettings): HiringSmsCity | undefined;
  /** The form has a problem in a field of that tab. */
  showTab(tab: string): void;
}

export function createSmsEditor(host: Host, source: SmsSource) {
  const { hiringSmsForm: element, ...elements } = findElements({
    hiringSmsForm: "form",
    hiringSmsPreview: "element",
    hiringSmsPreviewKind: "select",
    hiringSmsMarkers: "element",
    hiringSmsSaveState: "element",
  });
  // It sets values, so a repeat is harmless, and the token stays out of any record of keys.
  const save = createCommand(host, { failure: "Не удалось сохранить SMS", keyField: false });
  const token = fieldOf(element, "token");
  // The token as it was when the last save left, for comparison once the answer is there.
  let sentToken = "";
  let city: HiringSmsCity | undefined;

  // Runs at each input and after each drawing. The name and phone being typed go before the saved
  // ones, so the sample shows what a save would give; without a city there is no sample.
  function renderHiringSmsPreview(): void {
    const fields = fieldsOf(element);
    const own = cityValues(fields);
    const sample = city && {
      title: city.title,
      managerName: own.managerName || city.managerName,
      managerPhone: own.managerPhone || city.managerPhone,
    };
    // Whatever else the select holds counts as a confirmation.
    const kind = elements.hiringSmsPreviewKind.value === "reminder" ? "reminder" : "confirmation";
    const text = renderSmsText(smsTemplate(kind, own, generalTexts(fields)), sample);
    paint(elements.hiringSmsPreview, previewHtml(city?.title || "Город", kind, text));
    // `data-inherits` names the general field behind a city's text. While the city's own is blank,
    // its counter measures the general text that would be sent instead.
    for (const area of element.querySelectorAll("textarea")) {
      const general = area.dataset.inherits ? fields.text(area.dataset.inherits) : "";
      const counter = area.parentElement?.querySelector(".note");
      paint(counter, fieldCounterHtml(renderSmsText(area.value.trim() || general, sample)));
    }
    const isDirty = form.isDirty();
    paintText(elements.hiringSmsSaveState, isDirty ? "Есть несохранённые изменения" : "Все изменения сохранены");
    elements.hiringSmsSaveState.classList.toggle("tone-warn", isDirty);
  }

  // A checkbox takes the boolean itself; other fields take text, so a limit of 500 becomes "500".
  function drawField(name: string, value: string | number | boolean): void {
    const field = fieldOf(element, name);
    if (field instanceof HTMLInputElement && typeof value === "boolean") field.checked = value;
    else field.value = String(value);
    takeAsDrawn(field);
  }

  const form = createSharedForm<SmsSettings>(host, element, {
    source: source.read,
    // A reply without `config` yields no settings at all, rather than half-empty ones.
    parse: (reply: Reply) => (reply.config ? parseSmsSettings(reply) : undefined),
    draw(settings) {
      // Set before the preview runs, which takes its title and sample from here. If no city is
      // found, the city's fields are left as they are.
      city = source.city(settings);
      for (const [name, value] of Object.entries(networkValues(settings))) drawField(name, value);
      for (const [name, value] of Object.entries(city ? valuesOfCity(city) : {})) drawField(cityField(name), value);
    },
    // Order matters within `city`: `managerPhone` comes after the spread, so the checked number
    // replaces the raw one. Without a chosen city the save is refused.
    read: (fields) => ({
      ...checkedTexts(fields),
      enabled: fields.checked("enabled"),
      notifyOwner: fields.checked("notifyOwner"),
      naming: fields.text("naming"),
      lowBalanceRub: fields.money("lowBalanceRub"),
      token: fields.text("token"),
      city: {
        ...cityValues(fields),
        managerPhone: readPhone(fields, host.state.cities, city?.code ?? "", "cityManagerPhone"),
        code: city?.code ?? fields.refuse("Выбери город"),
      },
    }),
    // Takes the city from the settings it is given, because `city` only changes when the form is
    // drawn. The token is absent, as the settings do not bring it.
    valuesOf(settings) {
      const shown = source.city(settings);
      return { ...networkValues(settings), city: shown && valuesOfCity(shown) };
    },
    shown: renderHiringSmsPreview,
    send(body) {
      // Remembered before the request leaves, so that a token typed while the save is under way
      // differs from it and is not wiped by `saved`.
      sentToken = token.value;
      return save.send({ path: "/api/hiring/v2/sms-settings", body });
    },
    success: "Настройки SMS сохранены",
    saved: () => token.value === sentToken && forgetToken(),
  });

  /** It is never sent back. Saved twice, it would count as a new one, which has to be tested first. */
  function forgetToken(): void {
    // Asked before the field is emptied, as emptying it changes the form too. If nothing else was
    // unsaved the form is marked clean again; otherwise the other edits go on counting as unsaved.
    // Setting `value` fires no `input` event, hence the explicit preview.
    const isDirty = form.isDirty();
    token.value = "";
    if (!isDirty) form.markClean();
    renderHiringSmsPreview();
  }

  /** What was typed and not saved stays, unless `anew`. */
  function show(settings: SmsSettings, anew = false): void {
    // The token is emptied before `begin`, so that the form starts afresh without it.
    if (anew) {
      token.value = "";
      form.begin();
    }
    form.show(settings);
    renderHiringSmsPreview();
  }

  element.addEventListener("input", renderHiringSmsPreview, { signal: host.signal });
  const showField = ({ target }: Event) =>
    target instanceof Element &&
    source.showTab(target.closest<HTMLElement>("[data-sms-panel]")?.dataset.smsPanel ?? "");
  // `invalid` does not bubble, so the form only hears of it while capturing. The panel has to be
  // on view, since a browser cannot focus a hidden field.
  element.addEventListener("invalid", showField, { signal: host.signal, capture: true });
  paint(elements.hiringSmsMarkers, html`${SMS_MARKERS.map((marker) => html`<code class="chip">${marker}</code>`)}`);
  return { show, isDirty: form.isDirty };
}
