// The form: the network's settings together with those of one city, and the preview of what is typed.
import type { HiringSmsCity, HiringSmsConfig, SmsTemplates } from "../../../../contracts/hiring-sms";
import type { Host } from "../../../../contracts/host";
import type { Reply } from "../../../../contracts/reply";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { paint, paintText } from "../../../../lib/dom/paint";
import { SMS_MARKERS, smsTemplate } from "../../../../lib/domain/sms-text";
import { createCommand } from "../../../../lib/screen/command";
import { createForm } from "../../../../lib/screen/form";
import { type Fields, fieldOf, fieldsOf } from "../../../../lib/screen/form-fields";
import { fieldCounterHtml, previewHtml } from "./markup";
import { renderSmsText } from "./settings";

function generalTexts(fields: Fields): SmsTemplates {
  return {
    confirmationTemplate: fields.text("confirmationTemplate"),
    reminderTemplate: fields.text("reminderTemplate"),
  };
}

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

function fieldValues(config: HiringSmsConfig, city: HiringSmsCity): Record<string, string | number | boolean> {
  const { enabled, notifyOwner, naming, lowBalanceRub, confirmationTemplate, reminderTemplate } = config;
  return {
    ...{ enabled, notifyOwner, naming, lowBalanceRub, confirmationTemplate, reminderTemplate },
    token: "",
    cityEnabled: city.enabled,
    cityConfirmationEnabled: city.confirmationEnabled,
    cityReminderEnabled: city.reminderEnabled,
    cityManagerName: city.managerName,
    cityManagerPhone: city.managerPhone,
    cityReminderMinutes: city.reminderMinutes,
    cityConfirmationTemplate: city.confirmationTemplate,
    cityReminderTemplate: city.reminderTemplate,
  };
}

export function createSmsEditor(host: Host, saved: (reply: Reply) => void) {
  const { hiringSmsForm: element, ...elements } = findElements({
    hiringSmsForm: "form",
    hiringSmsPreview: "element",
    hiringSmsPreviewKind: "select",
    hiringSmsMarkers: "element",
    hiringSmsSaveState: "element",
  });
  // It sets values, so a repeat is harmless, and the token stays out of any record of keys.
  const save = createCommand(host, { failure: "Не удалось сохранить SMS", keyField: false });
  let city: HiringSmsCity | undefined;
  let isDirty = false;
  /** Counts the keys pressed, to tell whether one came while a save was under way. */
  let edits = 0;

  function renderHiringSmsPreview(): void {
    const fields = fieldsOf(element);
    const own = cityValues(fields);
    const sample = city && {
      title: city.title,
      managerName: own.managerName || city.managerName,
      managerPhone: own.managerPhone || city.managerPhone,
    };
    const kind = elements.hiringSmsPreviewKind.value === "reminder" ? "reminder" : "confirmation";
    const text = renderSmsText(smsTemplate(kind, own, generalTexts(fields)), sample);
    paint(elements.hiringSmsPreview, previewHtml(city?.title || "Город", kind, text));
    for (const area of element.querySelectorAll("textarea")) {
      const general = area.dataset.inherits ? fields.text(area.dataset.inherits) : "";
      paint(area.nextElementSibling, fieldCounterHtml(renderSmsText(area.value.trim() || general, sample)));
    }
  }

  function setHiringSmsDirty(value: boolean): void {
    isDirty = value;
    paintText(elements.hiringSmsSaveState, value ? "Есть несохранённые изменения" : "Все изменения сохранены");
    elements.hiringSmsSaveState.classList.toggle("tone-warn", value);
  }

  function populate(config: HiringSmsConfig, next: HiringSmsCity): void {
    city = next;
    for (const [name, value] of Object.entries(fieldValues(config, next))) {
      const field = fieldOf(element, name);
      if (field instanceof HTMLInputElement && typeof value === "boolean") field.checked = value;
      else field.value = String(value);
    }
    setHiringSmsDirty(false);
    renderHiringSmsPreview();
  }

  createForm(host, element, {
    read: (fields) => ({
      edits,
      body: {
        ...generalTexts(fields),
        enabled: fields.checked("enabled"),
        notifyOwner: fields.checked("notifyOwner"),
        naming: fields.text("naming"),
        lowBalanceRub: fields.money("lowBalanceRub"),
        token: fields.text("token"),
        city: { ...cityValues(fields), code: city?.code ?? fields.refuse("Выбери город") },
      },
    }),
    send: ({ body }) => save.send({ path: "/api/hiring/v2/sms-settings", body }),
    success: "Настройки SMS сохранены",
    done(outcome, { values }) {
      if (values.edits === edits) setHiringSmsDirty(false);
      const token = fieldOf(element, "token");
      if (token.value.trim() === values.body.token) token.value = "";
      if (outcome.kind === "accepted") saved(outcome.reply);
    },
  });

  function onInput({ target }: Event): void {
    if (target instanceof Element && target.matches("[name]:not([name=cityCode])")) {
      edits += 1;
      setHiringSmsDirty(true);
    }
    renderHiringSmsPreview();
  }

  element.addEventListener("input", onInput, { signal: host.signal });
  paint(elements.hiringSmsMarkers, html`${SMS_MARKERS.map((marker) => html`<code class="chip">${marker}</code>`)}`);
  return { populate, isDirty: () => isDirty };
}
