// Changes or moves an interview. A save stands on the card as the dialog was opened with it, advanced only by the
// dialog's own writes: a list that was read meanwhile may hold a colleague's change which this form has not seen.
import type { InterviewRecord } from "../../../contracts/hiring";
import { actingProfile } from "../../../lib/acting-profile";
import { findElements } from "../../../lib/dom/elements";
import { paint } from "../../../lib/dom/paint";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { INTERVIEW_STATUSES } from "../../../lib/domain/staff-tables";
import { asText } from "../../../lib/parse";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { createAttributionBlock } from "../attribution/block";
import type { Hiring } from "../context";
import { interviewStatusOf, parseInterview } from "../reads/records";
import { meetingText } from "../recruiting/candidate";
import { CITY_CLOSED, canWriteIn } from "../rights";
import { reportWrite } from "../writes";
import type { AttributionCorrection, InterviewEdit } from "../writes/fields";
import { type RefusedEdit, refusedEdit, replaceRefused } from "../writes/refused-edit";
import { fillFields, fillSms, interviewFieldsHtml, readInterview, USUAL_TIME } from "./fields";

/**
 * Edits one saved interview in a reusable form. The opening holds the record that the save is
 * based on, and each write that goes through replaces it, so another attempt continues from what
 * the server already has. If an earlier edit of the same record was refused, its text is put back
 * into the fields after opening, provided nothing has been typed meanwhile. Reading is refused
 * once the account or the city on screen has changed.
 */
declare global {
  interface Globals {
    openInterviewEditDialog(interview: InterviewRecord): unknown;
  }
}

/**
 * Changed in place while a save runs, and compared by identity to see whether the dialog still
 * shows this same opening.
 */
interface Opening {
  /**
   * The version that the next write is based on, not necessarily the newest one in the list.
   */
  base: InterviewRecord;
  /** As one's own mark that is under way leaves it. */
  renewed?: Promise<InterviewRecord | undefined>;
  standing: string;
  /** Its text is back in the fields. */
  refused?: RefusedEdit;
}

/**
 * The attribution correction travels apart from the fields because it is a step of its own: it can
 * succeed while the rest fails.
 */
interface Changes {
  edit: InterviewEdit;
  correction: AttributionCorrection | undefined;
}

/** By the last step that reached the server. */
const FAILURES = {
  none: "Не удалось сохранить",
  attribution: "Источник сохранён, но остальные поля — нет",
  edit: "Карточка сохранена, но перенос не выполнен",
};

export function createEditDialog(hiring: Hiring) {
  const { host, writes } = hiring;
  const elements = findElements({
    interviewEditDialog: "dialog",
    interviewEditForm: "form",
    interviewEditFields: "element",
  });
  const { interviewEditForm: form } = elements;
  paint(elements.interviewEditFields, interviewFieldsHtml());
  // The shared fields have no status, so its select has to be in the form already. The code
  // becomes the option's value and the label its text.
  for (const [code, status] of Object.entries(INTERVIEW_STATUSES))
    fieldOf(form, "status").append(new Option(status?.label, code));
  const attribution = createAttributionBlock(hiring, form);
  const standing = () => `${actingProfile()?.id} ${host.city.code()}`;

  function fill({ base }: Opening): void {
    const { name, phone, telegram, age, comment, status } = base;
    // A record without date or time is shown with the city's today and 16:00, and these are what
    // gets read on saving unless the person changes them.
    const meeting = { scheduledDate: base.scheduledDate || host.city.today(), time: base.time || USUAL_TIME };
    fillFields(form, { name, phone, telegram, age, comment, status, ...meeting });
    // Only a record with an attempt passes its SMS choice; for the others both boxes are cleared
    // and disabled.
    fillSms(form, base.attemptId ? base : undefined, isHiringOnly(actingProfile()));
    void attribution.prepare({ kind: "saved", record: base });
  }

  function read(fields: Fields, opening: Opening): Changes {
    if (opening.standing !== standing()) fields.refuse("Город или аккаунт изменились. Откройте карточку заново.");
    const { attemptId, cityCode, phone } = opening.base;
    const own = readInterview(fields, host, cityCode, attemptId !== "" && !isHiringOnly(actingProfile()), phone);
    const status = interviewStatusOf(fields.text("status"));
    const edit = { ...own, status, correctionReason: fields.text("correctionReason") };
    return { edit, correction: attribution.correction() };
  }

  async function send({ edit, correction }: Changes, opening: Opening): Promise<Outcome> {
    let prefix = FAILURES.none;
    const shown = opening.base;
    const seen = (await opening.renewed) ?? shown;
    // An untouched status must not undo a mark that was under way. Shown A, left by the mark as B:
    // if the form still says A, B is sent; if the person picked C, C is sent.
    const status = edit.status === shown.status ? seen.status : edit.status;
    const outcome = await writes.editInterview(
      seen,
      { ...edit, status },
      {
        correction,
        // Called as the write advances. It notes how far the save got for the failure text, and
        // moves the base forward so that a repeated attempt does not start from the outdated
        // record.
        advanced(base, step) {
          prefix = FAILURES[step];
          Object.assign(opening, { base, renewed: undefined });
          // The person may have closed the dialog or opened another card during the write; the
          // attribution block then belongs to that one.
          if (dialog.subject === opening) attribution.rebase(base);
        },
      },
    );
    await replaceRefused(opening.refused, outcome);
    // The prefix tells what was already saved. A failed move without a message of its own reads
    // "Карточка сохранена, но перенос не выполнен: повтори попытку".
    return isFailed(outcome) ? { ...outcome, message: `${prefix}: ${outcome.message || "повтори попытку"}` } : outcome;
  }

  const dialog = createFormDialog<Opening, Changes>(host, elements.interviewEditDialog, {
    fill,
    read,
    send,
    success: false,
    // Takes the current record as the new base after a failure and drops `renewed`, which it
    // supersedes. "gone" or an empty result is returned as it is.
    async present(_failure, opening) {
      const base = await hiring.presentInterview(opening.base);
      return base && base !== "gone" ? { subject: { ...opening, base, renewed: undefined } } : base;
    },
    keptAs: ({ base }) => base.id,
    done: (outcome, { values: { edit } }) => reportWrite(host, outcome, `Сохранено: ${meetingText(edit)}`),
    closed: attribution.end,
  });

  async function resumeRefused(opening: Opening): Promise<void> {
    const refused = await refusedEdit("interview", opening.base);
    // The lookup takes time, so the dialog may by now show another opening or hold fresh typing,
    // and neither may be overwritten.
    if (!refused || dialog.subject !== opening || dialog.isDirty()) return;
    const { name, phone, telegram, age, comment, status, scheduledDate, time } = parseInterview(refused.before);
    // Only these fields are restored, and `type` below walks the same keys, so a field added here
    // is both compared and refilled.
    const texts = { name, phone, telegram, age, comment, status, scheduledDate, time };
    dialog.resume({
      ...refused.change,
      key: refused.key,
      before: { ...opening, base: { ...opening.base, ...texts } },
      type() {
        for (const field of Object.keys(texts)) fieldOf(form, field).value = asText(refused.typed[field]);
      },
      now: { ...opening, refused },
    });
  }

  // Rights are checked against the interview's own city, which can differ from the one on screen.
  function open(
    interview: InterviewRecord,
    { atDate = false, renewed }: Pick<Opening, "renewed"> & { atDate?: boolean } = {},
  ): void {
    if (!canWriteIn(host, interview.cityCode)) host.toast(CITY_CLOSED, "error");
    else {
      const opening = { base: interview, renewed, standing: standing() };
      // When the dialog declines to open, neither the refused text nor the focus may touch the
      // form.
      if (!dialog.open(opening)) return;
      void resumeRefused(opening);
      if (atDate) fieldOf(form, "scheduledDate").focus();
    }
  }

  return { open, close: dialog.close, isOpen: dialog.isOpen };
}
