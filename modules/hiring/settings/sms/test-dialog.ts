/*
 * Lets a person send one sample SMS of a chosen city and kind to a phone number, after seeing its
 * text and length. The caller opens the dialog with a subject, which holds the settings and the
 * city to start from. The preview and the request both take their text from the same function, so
 * what is shown is what is sent. Changes inside the dialog redraw the preview, and after the send
 * the caller's callback runs.
 */
import type { Host } from "../../../../contracts/host";
import { findElements } from "../../../../lib/dom/elements";
import { paint, paintText } from "../../../../lib/dom/paint";
import { smsTemplate } from "../../../../lib/domain/sms-text";
import { createCommand } from "../../../../lib/screen/command";
import { createFormDialog } from "../../../../lib/screen/form-dialog";
import { readPhone } from "../../../../lib/screen/phone-field";
import { cityOptionsHtml, lengthOf } from "./markup";
import { renderSmsText, type SmsSettings } from "./settings";

interface Subject {
  /** The test tries the saved texts, which are what candidates get. */
  settings: SmsSettings;
  /**
   * The code of the city to preselect; the person may pick another in the dialog.
   */
  city: string;
}

/**
 * It fills the name in the text and also travels as candidateName, so the two agree.
 */
const SAMPLE_NAME = "Тест";

export function createSmsTestDialog(host: Host, sent: () => unknown) {
  const elements = findElements({
    hiringSmsTestDialog: "dialog",
    hiringSmsTestCity: "select",
    hiringSmsTestKind: "select",
    hiringSmsTestText: "element",
    hiringSmsTestCount: "element",
  });
  const test = createCommand(host, { failure: "Тестовая SMS не отправлена" });

  // The choice is read from the two selects at the moment of the call. Any kind but "reminder"
  // counts as a confirmation. When no city matches, cityCode is undefined and the text is filled
  // with the sample city's values.
  function chosenMessage({ config, cities }: SmsSettings) {
    const city = cities.find(({ code }) => code === elements.hiringSmsTestCity.value);
    const kind = elements.hiringSmsTestKind.value === "reminder" ? "reminder" : "confirmation";
    return { cityCode: city?.code, kind, message: renderSmsText(smsTemplate(kind, city, config), city, SAMPLE_NAME) };
  }

  function updateHiringSmsTestPreview({ settings }: Subject): void {
    const { message } = chosenMessage(settings);
    paintText(elements.hiringSmsTestText, message);
    paintText(elements.hiringSmsTestCount, lengthOf(message));
  }

  const dialog = createFormDialog(host, elements.hiringSmsTestDialog, {
    guard: false,
    fill(subject: Subject) {
      // The options must be in place before the preview is drawn, because the preview reads the
      // city from this select.
      paint(elements.hiringSmsTestCity, cityOptionsHtml(subject.settings.cities, subject.city));
      updateHiringSmsTestPreview(subject);
    },
    read(fields, { settings }) {
      const message = chosenMessage(settings);
      fields.text("phone", "Укажи номер получателя");
      const phone = readPhone(fields, host.state.cities, message.cityCode ?? "");
      return { ...message, phone, candidateName: SAMPLE_NAME };
    },
    send: (body) => test.send({ path: "/api/hiring/v2/sms-test", body }),
    success: false,
    // A reply marked as a duplicate gets its own wording, so the person does not wait for a second
    // message. In both cases the caller's callback runs and its result is returned.
    done(outcome) {
      const isRepeat = outcome.kind === "accepted" && outcome.reply.duplicate === true;
      host.toast(isRepeat ? "Этот тест уже принят МТС" : "Тест принят МТС · дождись статуса «Доставлено»", "success");
      return sent();
    },
  });

  // The change event bubbles, so one listener on the dialog serves both selects. While the dialog
  // has no subject there is nothing to preview.
  const onChange = () => dialog.subject && updateHiringSmsTestPreview(dialog.subject);
  elements.hiringSmsTestDialog.addEventListener("change", onChange, { signal: host.signal });
  return dialog;
}
