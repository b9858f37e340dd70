// What can be done with an interview, as buttons. What a press does is in `actions.ts`.
import type { FirstExit, InterviewRecord, InterviewStatus, SmsState } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { type Button, buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { isOpen } from "./sets";

/**
 * The two flags work differently: a recruiter is not offered some of the actions at all, while a
 * read-only viewer sees the buttons disabled.
 */
export interface Viewer {
  isRecruiter: boolean;
  isReadOnly: boolean;
}

type Action = Button & { icon: string };
/**
 * False means that the action does not apply now. It stays in the lists as a gap and is skipped
 * when drawing.
 */
type Offered = Action | false;

const SMS_STATES: Record<SmsState, string> = {
  queued: "Запланировано",
  retry: "Повтор",
  sending: "Отправляется",
  sent: "Отправлено",
  delivered: "Доставлено",
  failed: "Ошибка",
  cancelled: "Отменено",
};

function marksOf({ id }: InterviewRecord, { isReadOnly }: Viewer): Marks {
  const marks = { "data-interview-id": id, "data-requires-write": true };
  // Spreading false adds nothing, so the disabled mark and its title appear for read-only viewers
  // alone.
  return { ...marks, ...(isReadOnly && { disabled: true, title: "Только просмотр" }) };
}

/** The board changes a status plainly; the classic card goes by the workflow, which also checks who and what it saw. */
function actionsOf(interview: InterviewRecord, viewer: Viewer, road: "plain" | "workflow") {
  const { status, employeeId, offlineEditState } = interview;
  const isHeld = status === "completed";
  // Three cases matter here: a mark, an empty string for no mark, and undefined for a completed
  // interview whose record lacks the field. The last one disables the exit buttons below.
  const firstExit = isHeld ? interview.firstExitAttendance : "";
  const button = (label: string, name: string, marks: Marks): Action => ({
    label,
    icon: name,
    marks: { "data-key": label, ...marks, ...marksOf(interview, viewer) },
  });
  const coded = (label: string, name: string, code: string, marks?: Marks) =>
    button(label, name, { "data-interview-action": code, ...marks });
  // The road decides which attribute the button gets, and through it which handler in actions.ts
  // runs: data-interview-status leads to setStatus, the workflow-status code to markAttendance.
  const toStatus = (label: string, name: string, next: InterviewStatus) =>
    road === "plain"
      ? button(label, name, { "data-interview-status": next })
      : coded(label, name, "workflow-status", { "data-workflow-status": next });
  // With the mark "attended", «Вышел» is pressed "true" and «Не вышел» "false". The reset button
  // is no toggle and gets false instead of a text.
  const toExit = (label: string, name: string, mark: FirstExit) =>
    coded(label, name, "workflow-first-exit", {
      "data-first-exit-attendance": mark,
      "aria-pressed": mark !== "" && String(mark === firstExit),
      ...(firstExit === undefined && { disabled: true, title: "Функция ожидает обновления сервера" }),
    });

  // The order of the keys is the order of the board's menu, which lists the values of this object,
  // so moving a line here moves a menu item.
  return {
    confirm: status === "planned" && toStatus("Подтвердить", "check", "confirmed"),
    came: isOpen(interview) && toStatus("Пришёл", "user-check", "completed"),
    missed: isOpen(interview) && toStatus("Не пришёл", "user-x", "no_show"),
    hire: isHeld && !employeeId && !viewer.isRecruiter && coded("Оформить сотрудника", "badge-check", "hire"),
    wentOut: isHeld && toExit("Вышел", "user-check", "attended"),
    stayedIn: isHeld && toExit("Не вышел", "user-x", "no_show"),
    move: coded("Перенести", "calendar-clock", "workflow-reschedule"),
    edit: button("Изменить", "pencil", { "data-interview-edit": true }),
    contacts: offlineEditState !== undefined && coded("Контакты", "contact", "offline-contact"),
    assign: !viewer.isRecruiter && coded("Поручить", "clipboard-list", "assign"),
    reset: !isOpen(interview) && toStatus("Сбросить явку", "rotate-ccw", "planned"),
    resetExit: Boolean(firstExit) && toExit("Сбросить отметку выхода", "rotate-ccw", ""),
    cancel: status !== "cancelled" && toStatus("Отменить", "x", "cancelled"),
  } satisfies Record<string, Offered>;
}

const buttonsHtml = (actions: readonly Offered[]) => html`${actions.map((action) => action && buttonHtml(action))}`;

/**
 * The parameter holds the marks of the whole menu; inside itemHtml the same name means those of a
 * single item.
 */
export function moreHtml(actions: readonly Offered[], marks: Marks = { "data-requires-write": true }): Html {
  const itemHtml = ({ label, icon: name, marks }: Action) =>
    html`<button class="menu-item" type="button"${marksHtml(marks)}>${icon(name)}${label}</button>`;
  return html`<details class="iv-more"${marksHtml(marks)}>
    <summary class="btn btn-icon" title="Ещё" aria-label="Ещё">${icon("ellipsis")}</summary>
    <div class="menu">${actions.map((action) => action && itemHtml(action))}</div>
  </details>`;
}

/** The next step stands in sight and the rest under «Ещё». Before the start that is the confirmation. */
export function ivbActionsHtml(interview: InterviewRecord, viewer: Viewer, { isAhead = false } = {}): Html {
  const all = actionsOf(interview, viewer, "plain");
  const { confirm, came, missed, hire, wentOut, stayedIn, move } = all;
  // A planned meeting still ahead offers «Подтвердить» and «Перенести». Otherwise the list names
  // the steps about attendance and hiring, of which those that do not apply are false, and
  // «Перенести» comes forward only after a no-show.
  const next: Offered[] =
    confirm && isAhead
      ? [confirm, move]
      : [came, missed, hire, wentOut, stayedIn, interview.status === "no_show" && move];
  // The confirmation is copied to become the main button, and next keeps the original object,
  // which the following filter relies on.
  const shown = next.map((action): Offered => action && (action === confirm ? { ...action, kind: "main" } : action));
  // Compares by identity, so what is already in sight is not repeated in the menu. A planned
  // meeting that is not ahead has its confirmation here.
  const rest = Object.values(all).filter((action) => !next.includes(action));
  return html`<div class="iv-actions" data-interview-id="${interview.id}">${buttonsHtml(shown)}${moreHtml(rest)}</div>`;
}

/**
 * Shown for any planned interview, however near its start, as no countdown is asked for.
 */
export function quickConfirmHtml(interview: InterviewRecord, viewer: Viewer): Html {
  const { confirm } = actionsOf(interview, viewer, "plain");
  return html`${confirm && iconButtonHtml({ ...confirm, kind: "quiet", isSmall: true })}`;
}

export function legacyInterviewActionsHtml(interview: InterviewRecord, viewer: Viewer): Html {
  const all = actionsOf(interview, viewer, "workflow");
  const { status } = interview;
  // The last word covers every status but the two named, and it is drawn only when the interview
  // is no longer open.
  const outcome = status === "completed" ? "Пришёл" : status === "no_show" ? "Не пришёл" : "Отменено";
  const exits = buttonsHtml([all.wentOut, all.stayedIn]);
  return html`<div class="iv-actions">
    ${!isOpen(interview) && html`<span class="iv-outcome">${outcome}</span>`}
    ${buttonsHtml([all.came, all.missed, all.move, all.contacts])}
    ${all.wentOut && html`<div class="iv-exits" role="group" aria-label="Выход после собеседования">${exits}</div>`}
    ${moreHtml([all.edit, all.assign, all.cancel, all.hire, all.reset, all.resetExit])}
  </div>`;
}

export function isSmsOn({ smsEnabledOverride, smsConsentConfirmed }: InterviewRecord): boolean {
  // The switch alone is not enough: without a confirmed consent SMS counts as off, and the next
  // press on the toggle asks to turn it on.
  return smsEnabledOverride && smsConsentConfirmed;
}

export function isSmsWaiting({ sms }: InterviewRecord): boolean {
  // Only the message sent by hand counts. A waiting reminder or confirmation does not, and with no
  // manual message the empty text matches no state.
  return ["queued", "retry", "sending"].includes(sms.manual?.state ?? "");
}

export function interviewSmsControl(interview: InterviewRecord, viewer: Viewer): Html {
  // Draws nothing for a recruiter or for an interview without an attempt id.
  if (viewer.isRecruiter || !interview.attemptId) return html``;
  const { sms, smsEnabledOverride } = interview;
  const isOn = isSmsOn(interview);
  // A manual message hides the reminder, and a reminder hides the confirmation. The choice goes by
  // kind, not by time.
  const state = (sms.manual ?? sms.reminder ?? sms.confirmation)?.state;
  // Read only while SMS is off. If the switch is on even so, the consent must be what is missing.
  const whyOff = smsEnabledOverride ? "Нет согласия" : "SMS выключены";
  const latest = state && SMS_STATES[state];
  // Delivery and failure colour the control before the switch is considered, so a failed message
  // stays marked after SMS is turned off.
  const tone = state === "delivered" ? "ok" : state === "failed" ? "bad" : isOn ? "info" : "muted";
  const own = marksOf(interview, viewer);
  const hint = isOn ? "Выключить SMS" : "Включить SMS и подтвердить согласие";
  const toggle = { "data-hire-sms-toggle": true, "aria-pressed": String(isOn), title: hint, ...own };
  const send = { "data-hire-sms-send": true, ...own };
  // While SMS is on, the text is the state of the chosen message, such as «Доставлено», or «SMS
  // включены» when there is none yet; while it is off, the reason stands there. Sending now also
  // needs a valid phone and an interview that is still open.
  return html`<div class="iv-sms" role="group" aria-label="SMS" data-tone="${tone}">
    <button class="iv-sms-toggle" type="button"${marksHtml(toggle)}><span class="switch"></span><span class="sr-only">${isOn ? "Вкл" : "Выкл"}</span></button>
    ${isOn && latest && html`<span class="muted">SMS</span>`}
    <span class="iv-sms-state">${isOn ? (latest ?? "SMS включены") : whyOff}</span>
    ${isOn && sms.hasValidPhone && isOpen(interview) && buttonHtml({ label: "Отправить сейчас", kind: "quiet", isSmall: true, marks: send })}
  </div>`;
}
