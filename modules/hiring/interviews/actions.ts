// What the controls of an interview do, on the board and on the classic cards alike.
import type { FirstExit, InterviewRecord, InterviewStatus } from "../../../contracts/hiring";
import { actingProfile } from "../../../lib/acting-profile";
import { whileDisabled } from "../../../lib/dom/dom";
import { formatPhone } from "../../../lib/domain/phone";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { Hiring } from "../context";
import { firstExitOf, interviewStatusOf } from "../reads/records";
import { markedText, meetingText, nameOf } from "../recruiting/candidate";
import { canWriteIn } from "../rights";
import { reportWrite } from "../writes";
import type { WorkflowPatch } from "../writes/fields";
import { createMarks } from "../writes/marks";
import { isSmsOn, isSmsWaiting } from "./buttons";
import type { createEditDialog } from "./edit-dialog";

/**
 * Gets the record as it was at the press and the pressed button, whose data attributes carry the
 * wanted value.
 */
type Act = (interview: InterviewRecord, button: HTMLElement) => unknown;

const ONLY_A_MARK = "Это отметка для статистики Найма, без создания смены и зарплаты.";
/**
 * The empty key is the reset, so every mark the buttons can send has both its question and its
 * report.
 */
const EXITS: Record<FirstExit, { question: string; done: string }> = {
  attended: { question: "Отметить «Вышел»?", done: "«Вышел»" },
  no_show: { question: "Отметить «Не вышел»?", done: "«Не вышел»" },
  "": { question: "Сбросить отметку выхода?", done: "отметка выхода сброшена" },
};
const SMS_SWITCH_QUEUED = "Настройки SMS сохранены на телефоне. Применятся после связи и проверки сервера.";
const SMS_SEND_QUEUED =
  "Запрос SMS сохранён на телефоне. После связи сервер проверит согласие и поставит SMS в очередь.";

export function bindInterviewActions(hiring: Hiring, root: HTMLElement, editor: ReturnType<typeof createEditDialog>) {
  const { host, writes } = hiring;
  // Account and city in one string. Comparing it before and after an await tells whether the user
  // has moved on meanwhile.
  const standing = () => `${actingProfile()?.id} ${host.city.code()}`;
  // The button stays disabled while the write runs, so a second press cannot send the same command
  // twice.
  const send = (button: HTMLElement, write: () => Promise<Outcome>) => whileDisabled([button], write);

  // Looks in the list loaded at the moment of the call, so the same id may give a newer record
  // later, or none.
  const heldWith = (id: string | undefined) => hiring.interviews.data?.interviews.find((each) => each.id === id);
  const { mark, left } = createMarks(host, "interview", heldWith);

  const markStatus = (interview: InterviewRecord, status: InterviewStatus, write: Parameters<typeof mark>[3]) =>
    mark(interview, { status }, markedText(interview, status), write).sending;

  /** One's own hire of a moment ago may be read back only while the question is open. It changes no mark. */
  function withSameMarks(interview: InterviewRecord): InterviewRecord {
    // With the same revision the fresh record is taken, with whatever else was read into it. If
    // the revision went from 7 to 8 during the question, the record from the press goes out
    // instead, so the write still names revision 7, the one the user was answering about.
    const held = heldWith(interview.id);
    return held && held.workflowRevision === interview.workflowRevision ? held : interview;
  }

  async function saveWorkflow(interview: InterviewRecord, change: WorkflowPatch, button: HTMLElement): Promise<void> {
    const before = standing();
    // The card is a parameter because a status goes through mark, which is handed the write to
    // run, while a first-exit mark is written directly with the given record.
    const write = (card: InterviewRecord) => writes.saveInterviewWorkflow(card, change);
    // Whether they came back for a first day says something else, and corrects no status.
    const isStatus = "status" in change;
    // A status gets no text of its own here. For a first exit the report names the person, as the
    // card may have left the screen by then.
    const done = isStatus ? undefined : `${nameOf(interview)}: ${EXITS[change.firstExitAttendance].done}`;
    const save = () => (isStatus ? markStatus(interview, change.status, write) : write(interview));
    const outcome = await send(button, save);
    // After a change of account or city the usual report is left out: a success stays silent, and
    // a failure is still shown, with the name, since it concerns a card that is no longer in view.
    if (before === standing()) reportWrite(host, outcome, done);
    else if (isFailed(outcome)) host.toast(`${nameOf(interview)}: ${outcome.message}`, "error");
  }

  const meansToCancel = (interview: InterviewRecord) =>
    host.confirm(`Отменить собеседование? ${meetingText(interview)}`);

  const markAttendance: Act = async (interview, button) => {
    const status = interviewStatusOf(button.dataset.workflowStatus);
    // Only a cancellation asks first; the other statuses are written at once.
    if (status !== "cancelled" || (await meansToCancel(interview))) await saveWorkflow(interview, { status }, button);
  };

  const markFirstExit: Act = async (interview, button) => {
    // Both values are read before the question opens, as the answer may come much later, when the
    // account or the city is another.
    const [before, firstExitAttendance] = [standing(), firstExitOf(button.dataset.firstExitAttendance)];
    const question = `${EXITS[firstExitAttendance].question} ${nameOf(interview)}. ${ONLY_A_MARK}`;
    // A first exit makes sense only after a completed interview, so for any other status nothing
    // is asked or written.
    if (interview.status !== "completed" || !(await host.confirm(question))) return;
    // The right to write is checked for the interview's own city, after the answer, because access
    // can change while the question stands.
    if (before === standing() && canWriteIn(host, interview.cityCode))
      await saveWorkflow(withSameMarks(interview), { firstExitAttendance }, button);
    else host.toast("Город, аккаунт или доступ изменились. Повторите отметку в нужной карточке.", "warn");
  };

  // The board's plain road to a status. It differs from markAttendance in the write it uses, which
  // is not the workflow one, but asks the same question before a cancellation.
  const setStatus: Act = async (interview, button) => {
    const status = interviewStatusOf(button.dataset.interviewStatus);
    if (status === "cancelled" && !(await meansToCancel(interview))) return;
    const write = (card: InterviewRecord) => writes.setInterviewStatus(card, status);
    reportWrite(host, await send(button, () => markStatus(interview, status, write)));
  };

  const switchSms: Act = async (interview, button) => {
    // An earlier mark on this interview is awaited first, and the record it left, if any, is the
    // one written. The new value is still the opposite of what the pressed button showed, so the
    // press does what the user saw.
    const write = async () => writes.switchInterviewSms((await left(interview.id)) ?? interview, !isSmsOn(interview));
    const outcome = await send(button, write);
    reportWrite(host, outcome, undefined, SMS_SWITCH_QUEUED);
  };

  const sendSms: Act = async (interview, button) => {
    const write = async () => writes.sendInterviewSms((await left(interview.id)) ?? interview);
    const outcome = await send(button, write);
    // Of a command that takes the outbox the reply does not say it, but the card does.
    const wasWaiting = outcome.kind === "accepted" ? outcome.reply.queued !== true : isSmsWaiting(interview);
    const done = wasWaiting ? "SMS уже поставлено в очередь" : "SMS поставлено в очередь";
    reportWrite(host, outcome, done, SMS_SEND_QUEUED);
  };

  const hire: Act = ({ id, name, phone, telegram, cityCode, employeeId }) => {
    // Stops a second hire of the same person, for instance from a button drawn before the first
    // one went through.
    if (employeeId) return host.toast("Сотрудник уже оформлен", "success");
    const person = { full_name: name, phone, telegram, hired_at: host.city.today(), city: cityCode };
    // A first day, and a newcomer from the next one on. Who is no beginner is given another level here.
    return globals.openEmployeeDialog({ ...person, level_code: "P", status: "active", _hiringInterviewId: id });
  };

  // The keys are the data-interview-action codes written in buttons.ts, so a code renamed there
  // must be renamed here too. For rescheduling, the result of left is handed to the editor without
  // waiting, so the dialog need not be held up by an earlier write.
  const actions: Record<string, Act> = {
    "workflow-status": markAttendance,
    "workflow-first-exit": markFirstExit,
    "workflow-reschedule": (interview) => editor.open(interview, { atDate: true, renewed: left(interview.id) }),
    "offline-contact": async (interview) => (await globals.hiringOffline?.())?.openHiringEdit("interview", interview),
    // A missing name becomes a dash, and an empty phone adds neither the number nor the brackets.
    assign: ({ name, phone }) =>
      globals.openTaskDialogWith({ descr: `Собес: ${name || "—"}${phone && ` (${formatPhone(phone)})`}` }),
    hire,
  };

  /** The record is the one that was on screen at the press, whatever is read while a question is open. */
  function run(act: Act | undefined, button: HTMLElement): unknown {
    // If the record has left the list since the button was drawn, the press does nothing.
    const interview = heldWith(button.dataset.interviewId);
    return interview && act?.(interview, button);
  }

  // The names are data attributes without their prefix. A handler gets the attribute's value and
  // the button; only the action rule needs the value, the others having one act each.
  bindActions(host, root, {
    click: {
      "interview-action": (code, button) => run(actions[code], button),
      "interview-status": (_, button) => run(setStatus, button),
      "interview-edit": (_, button) =>
        run((interview) => editor.open(interview, { renewed: left(interview.id) }), button),
      "hire-sms-toggle": (_, button) => run(switchSms, button),
      "hire-sms-send": (_, button) => run(sendSms, button),
    },
  });
}
