// A manager writes down a person's plans for the autumn.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { RosterEmployee, SeasonalAnswer } from "../../../contracts/team";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { WEEKDAYS_SHORT } from "../../../lib/domain/calendar";
import { AUTUMN_DAYS, AUTUMN_STATUS_LABELS } from "../../../lib/domain/employees";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { parseSeasonalAnswer } from "../replies";
import type { TeamReads } from "./reads";
import "../form.css";

/**
 * What the dialog is open for. The answer is kept beside the employee because its revision goes
 * back with the save.
 */
interface Subject {
  employee: RosterEmployee;
  answer: SeasonalAnswer;
}

/**
 * The marks carry the input's name, and that name is what fill and readAnswer use to find the
 * field.
 */
function fieldHtml(label: string, marks: Record<string, string>): Html {
  return html`<label class="field"><span class="field-label">${label}</span><input class="input"${marksHtml(marks)}></label>`;
}

/**
 * The name attributes here must match the names in fill and readAnswer; renaming one means
 * changing all three places.
 */
function fieldsHtml(): Html {
  const statuses = Object.entries(AUTUMN_STATUS_LABELS).map(
    ([value, label]) => html`<option value="${value}">${label}</option>`,
  );
  // The value comes from AUTUMN_DAYS and the caption from WEEKDAYS_SHORT at the same index, so
  // both lists must keep the same day order.
  const days = AUTUMN_DAYS.map(
    (day, place) =>
      html`<label class="choice"><input class="check" type="checkbox" name="availableDays" value="${day}">${WEEKDAYS_SHORT[place]}</label>`,
  );
  return html`<label class="field is-wide"><span class="field-label">Статус</span><select class="input" name="status">${statuses}</select></label>
    ${fieldHtml("Смен в неделю", { name: "desiredShiftsPerWeek", type: "number", min: "0", max: "7", step: "1", inputmode: "numeric" })}
    ${fieldHtml("Последний день", { name: "lastWorkday", type: "date" })}
    <div class="field is-wide" role="group" aria-label="Когда можешь выходить"><span class="field-label">Когда можешь выходить</span><div class="team-weekdays">${days}</div></div>
    ${fieldHtml("С", { name: "availableFrom", type: "time" })}${fieldHtml("До", { name: "availableTo", type: "time" })}
    <label class="choice is-wide"><input class="check" type="checkbox" name="canHelpOtherCity">Готов помочь другому городу</label>`;
}

/**
 * Builds the request body from the form. An empty shifts field is sent as 0, because Number("") is
 * 0, while empty dates and times are sent as null. The message for the last working day is passed
 * only when the status is "leaving"; for other statuses the date may stay empty. The city is the
 * employee's own, not the one currently chosen on the page.
 */
function readAnswer(fields: Fields, { employee, answer }: Subject) {
  const status = fields.text("status");
  return {
    city: employee.city,
    status,
    desiredShiftsPerWeek: Number(fields.text("desiredShiftsPerWeek")),
    lastWorkday: fields.text("lastWorkday", status === "leaving" ? "Укажи последний рабочий день" : undefined) || null,
    availableDays: fields.list("availableDays"),
    availableFrom: fields.text("availableFrom") || null,
    availableTo: fields.text("availableTo") || null,
    canHelpOtherCity: fields.checked("canHelpOtherCity"),
    expectedRevision: answer.revision,
  };
}

export function createAutumnDialog(host: Host, reads: TeamReads) {
  // The form is taken out of the group because fill looks up its fields directly.
  const { autumnStatusForm: form, ...elements } = findElements({
    autumnStatusDialog: "dialog",
    autumnStatusForm: "form",
    autumnStatusEmployee: "element",
    autumnStatusFields: "element",
    autumnStatusSaveState: "element",
  });
  const save = createCommand(host, { failure: "Не удалось сохранить график" });
  // The fields are drawn once, when the dialog is created. This has to happen before the first
  // fill, which only sets values on inputs that already exist.
  patch(elements.autumnStatusFields, fieldsHtml());

  function fill({ employee, answer }: Subject): void {
    patch(elements.autumnStatusEmployee, employee.full_name ? typed(employee.full_name) : html`Осенний график`);
    // The nullish fallback clears the input for null but keeps zero: 0 shifts shows as "0", and a
    // null lastWorkday shows as an empty date.
    for (const name of ["status", "desiredShiftsPerWeek", "lastWorkday", "availableFrom", "availableTo"] as const)
      fieldOf(form, name).value = String(answer[name] ?? "");
    // Every checkbox that is not a weekday is treated as canHelpOtherCity, so another checkbox
    // added to the form would need its own branch here.
    for (const box of form.querySelectorAll<HTMLInputElement>("[type=checkbox]"))
      box.checked = box.name === "availableDays" ? answer.availableDays.includes(box.value) : answer.canHelpOtherCity;
  }

  const dialog = createFormDialog(host, elements.autumnStatusDialog, {
    fill,
    read: readAnswer,
    // The subject supplies only the id for the path; everything else was already put into the body
    // by readAnswer.
    send: (body, { employee }) => save.send({ path: `/api/autumn-status/${encodeURIComponent(employee.id)}`, body }),
    onSending: (isSending) => paintText(elements.autumnStatusSaveState, isSending ? "Сохраняю…" : ""),
    success: "Осенний график сохранён",
    // The saved answer goes back to the shared reads, so the next opening starts from the new
    // revision rather than the one just replaced.
    done: (outcome) => outcome.kind === "accepted" && reads.keepAnswer(parseSeasonalAnswer(outcome.reply.item)),
    // Handles a reply that may carry the answer as it now stands. That answer is stored in the
    // reads and put into the subject, so a body read from the new subject carries the fresh
    // revision: opened at revision 3 and answered with a current one of 5, it sends
    // expectedRevision 5. Without a current answer, 404 is reported as "gone" and other statuses
    // are left undefined.
    present({ reply, status }, subject) {
      if (!reply.current) return status === 404 ? "gone" : undefined;
      const answer = parseSeasonalAnswer(reply.current);
      reads.keepAnswer(answer);
      return { subject: { ...subject, answer } };
    },
  });

  return function openAutumnStatusDialog(employee: RosterEmployee): void {
    // Without a known answer there is no revision to send, so the dialog stays closed and the
    // manager is asked to refresh.
    const answer = reads.answerOf(employee.id);
    if (answer) dialog.open({ employee, answer });
    else host.toast("Осенний график ещё не получен. Обновите команду и повторите.", "warn");
  };
}
