/*
 * Builds the markup of the day's list from plain data, keeping no state of its own. checkListHtml
 * joins three groups: checks waiting on the device, refused corrections without a row, and what
 * the server has confirmed. The rows do nothing themselves: their buttons carry data attributes,
 * to which the checks tab binds its click actions, so the names must change in both places
 * together. Optional pieces are written as conditions, relying on html to leave out a false or
 * undefined value.
 */
import type { Html } from "../../../contracts/html";
import type { PortalCheckRow } from "../../../contracts/portal-checks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { checkSourceMeta } from "../../../lib/domain/checks";
import { pluralize } from "../../../lib/text";
import { fmtRub } from "../cabinet";
import type { CheckRow, DayChecks, WaitingCheck } from "./record";
import { type RefusedCorrection, refusedText } from "./refused";

/**
 * The no-break space keeps the number and its word on one line: 1 чек, 2 чека, 5 чеков.
 */
export function checksText(count: number): string {
  return `${count}\u00a0${pluralize(count, "чек", "чека", "чеков")}`;
}

type Changed = Pick<PortalCheckRow, "voided" | "deletionReason" | "deletedBy" | "movedTo" | "correction">;

/** What somebody else has made of the check, and why. */
export function changeHtml({ voided, deletionReason, deletedBy, movedTo, correction }: Changed): Html | undefined {
  // Asked before voided, because a moved check can be voided too and would otherwise be called
  // deleted.
  if (movedTo) return html`<span class="check-note"><span>Записан на другого:</span> ${typed(movedTo)}</span>`;
  if (voided) {
    const reason = deletionReason ? typed(deletionReason) : html`<span>причина не указана</span>`;
    return html`<span class="check-note"><span>Удалён:</span> ${reason}${deletedBy && typed(` · ${deletedBy}`)}</span>`;
  }
  if (!correction) return undefined;
  const { before, reason, by } = correction;
  // Each part brings its own separator, so a missing one leaves no stray mark: with the reason
  // «опечатка» and nobody named, the tail is just «: опечатка».
  return html`<span class="check-note"><span>Было ${fmtRub(before)}</span>${typed([reason && `: ${reason}`, by && ` · ${by}`].join(""))}</span>`;
}

function sourceHtml(source: string, sourceLabel = ""): Html {
  const { code, label, title, icon: name } = checkSourceMeta(source, sourceLabel);
  return html`<span class="own-source" data-source="${code}" title="${title}">${icon(name)}${label}</span>`;
}

/**
 * The prefix in data-key sets this row apart from a confirmed or refused one. A check that needs a
 * repeat gets a button without a sum, as opening the dialog brings back the stored intent with its
 * own amount; one that may be retried passes its key instead. Whatever cannot be retried is marked
 * as unconfirmed, also beside the repeat button.
 */
function waitingHtml({ key, amount, day, problem, mayRetry, needsRepeat }: WaitingCheck): Html {
  return html`<div class="own-check is-waiting" data-key="waiting ${key}" data-check-id=""${rowName(fmtRub(amount))}>
    <b>${fmtRub(amount)}</b>
    <p>${sourceHtml("manual")}${day && html`<span class="check-note">${day}</span>`}${problem && html`<span class="check-note is-problem">${problem}</span>`}</p>
    ${needsRepeat && html`<button class="btn btn-sm" type="button" data-check-add>Повторить</button>`}
    ${mayRetry && html`<button class="btn btn-sm" type="button" data-check-retry="${key}">Повторить</button>`}
    ${!mayRetry && html`<span class="check-time">⏳ не подтверждён</span>`}
  </div>`;
}

const refusedNoteHtml = (refused: RefusedCorrection) =>
  html`<span class="check-note is-problem">${refusedText(refused)}</span>`;

const readButtonHtml = ({ id }: RefusedCorrection) =>
  html`<button class="btn btn-sm" type="button" data-check-refusal-read="${id}">Понятно</button>`;

/** Of a check that the day's list does not have: the phone was looked at only on the next day. */
function refusedHtml(refused: RefusedCorrection): Html {
  const { id, before } = refused;
  return html`<div class="own-check" data-key="refused ${id}"${rowName(fmtRub(before))}>
    <b>${fmtRub(before)}</b>
    <p>${refusedNoteHtml(refused)}</p>
    ${readButtonHtml(refused)}
  </div>`;
}

function rowHtml(check: CheckRow, isNew: boolean, refused?: RefusedCorrection): Html {
  const { id, voided } = check;
  // Judged by the device's clock at the moment of painting, and strictly: at the deadline itself
  // the pencil is no longer drawn. A row with a refused correction has none either, but offers the
  // button that notes the refusal as read.
  const isEditable = !voided && id !== "" && check.editableUntil > Date.now();
  return html`<div class="own-check${voided && " own-check-voided"}${isNew && " just-added"}" data-key="${id}" data-check-id="${id}"${rowName(`${fmtRub(check.amount)} · ${check.at}`)}>
    <b>${fmtRub(check.amount)}</b>
    <p>${sourceHtml(check.source, check.sourceLabel)}${changeHtml(check)}${refused && refusedNoteHtml(refused)}</p>
    ${refused && readButtonHtml(refused)}
    ${
      isEditable &&
      !refused &&
      html`<button class="btn btn-quiet btn-icon" type="button" data-edit-check="${id}" aria-label="Изменить чек"
        title="Изменить (ещё можно минуту)">${icon("pencil")}</button>`
    }
    ${check.at && html`<span class="check-time">${check.at}</span>`}
  </div>`;
}

/**
 * The empty newKey means that nothing was just added, so it is ruled out before comparing;
 * otherwise a check with an empty client_key would be marked as new.
 */
function confirmedHtml(day: DayChecks, hasWaiting: boolean, newKey: string, refused: readonly RefusedCorrection[]) {
  if (day.checks.length)
    return day.checks.map((check) =>
      rowHtml(
        check,
        newKey !== "" && check.client_key === newKey,
        refused.find(({ id }) => id === check.id),
      ),
    );
  // The day may be known by its totals alone; then one row stands for all the checks, with the
  // shift's sum and their number.
  if (day.count) {
    return html`<div class="own-check"><b>${fmtRub(day.shiftTotal)}</b><p>${checksText(day.count)}</p></div>`;
  }
  // The invitation to enter the first check would be wrong above or below one that is still
  // waiting, so then nothing is drawn.
  return !hasWaiting && html`<p class="check-empty">Сегодня ещё ни одного чека. Пробей первый! 🚀</p>`;
}

interface OnDevice {
  waiting: readonly WaitingCheck[];
  refused: readonly RefusedCorrection[];
}

/** What waits on the device is shown also while the day itself is not known. */
export function checkListHtml(day: DayChecks | undefined, { waiting, refused }: OnDevice, newKey = ""): Html {
  // A refusal whose check is in the day's list is shown inside that row, so here it is left out.
  // While the day is unknown, every refusal counts as unlisted and none is lost.
  const unlisted = refused.filter(({ id }) => !day?.checks.some((check) => check.id === id));
  // Without a day the confirmed part is skipped altogether, so an unknown day is never presented
  // as one without checks.
  return html`${waiting.map(waitingHtml)}${unlisted.map(refusedHtml)}${day && confirmedHtml(day, waiting.length > 0, newKey, refused)}`;
}
