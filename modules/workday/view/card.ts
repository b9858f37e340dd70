/*
 * Builds the markup of one shift card from a row: name, times, checks, takings, a note if one is
 * due, and the details when unfolded. cardHtml works out who, tier, checks and shortfall once and
 * hands them to the helpers, so the parts of a card agree with each other. The helpers return
 * markup or text and change no state; presses are told apart through the data attributes on the
 * buttons. The mayAsk callback is the exception to watch, since the caller's version records the
 * row as waiting.
 */
import type { RowChecksInfo } from "../../../contracts/checks";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import type { TierInfo } from "../../../contracts/workday-view";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { pluralChecks } from "../../../lib/domain/checks";
import { statusOptionLabel } from "../../../lib/domain/levels";
import { isTakingsText, parseMoney } from "../../../lib/domain/money";
import { avatarHue } from "../../../lib/domain/people";
import {
  BETA_STATUS_HUE,
  betaInitials,
  fallsShortOfChecks,
  revTierInfo,
  tierTint,
} from "../../../lib/domain/shift-figures";
import { hasConflict, isBlank, takingsOf } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { newChecksQuestion, shiftQuestionHtml } from "../../../lib/screen/shift-question";
import { formatDuration } from "../../../lib/text";
import { checkSinceBadge, dayCheckItemsForRow, dayChecksInfoForRow } from "../checks";
import { compareChanges } from "../merge/shown-version";
import { host, state } from "../page";
import { questionOf, type TakingsQuestion, takingsInQuestion } from "../typed-takings";
import { canWriteWorkday, mayEdit } from "../write-right";
import { QUEUED_ON_DEVICE, typedMoney } from "../writes";
import { cardDetailsHtml } from "./card-details";
import { displayHours, hoursSinceStart, runningHours } from "./figures";
import { planProgressHtml } from "./plan-bars";
import { DASH } from "./reads";
import { routeHeaderSummaryHtml } from "./route";
import { saveNoteHtml } from "./save-note";

/** Who works two shifts, or has no name yet, is told from the others by the card's number. */
export function whoseCard({ id, employee }: WorkdayRow, n: number): string {
  const name = employee.trim();
  // Names are compared trimmed, and the row itself is skipped by id. Two rows of the same name at
  // places 1 and 3 both get their number, "№1" and "№3". A blank name is never unique, so it falls
  // through to the placeholder with its number.
  const isOnlyOne = name && state.rows.every((other) => other.id === id || other.employee.trim() !== name);
  return isOnlyOne ? name : `${name || "Новый сотрудник"} №${n}`;
}

/**
 * Returns the whole style attribute, not its value, so that without a tint the tag carries no
 * style at all. The callers put it straight among a tag's attributes.
 */
function tintStyle(tier: TierInfo | null, baseAlpha: number, spanAlpha: number): Html {
  const tint = tierTint(tier, baseAlpha, spanAlpha);
  return tint ? html`style="background-color:${tint.background};border-color:${tint.border}"` : html``;
}

function durationText(row: WorkdayRow): string {
  // Undefined means that no time is running; a negative value gives "по плану" below. Zero is not
  // negative and is formatted as a duration.
  const running = runningHours(row);
  // On a day that is over, an end was forgotten. A start that is half typed says nothing yet.
  if (running === undefined && !row.endedAt && hoursSinceStart(row) !== undefined) return "не закрыт";
  return running !== undefined && running < 0 ? "по плану" : formatDuration(displayHours(row));
}

function timesHtml(row: WorkdayRow): Html {
  // An end without a start still shows, as "…–18:00"; a start alone stands without a dash. Only
  // when both are empty does the row count as having no time.
  const span = row.endedAt ? `${row.startedAt || "…"}–${row.endedAt}` : row.startedAt;
  if (!span) return html`<span class="workday-span is-zero">без времени</span>`;
  const hint = runningHours(row) === undefined ? "Длительность смены" : "Прошло с начала выхода · время города";
  return html`<span class="workday-span">${span}</span><span class="workday-duration${!displayHours(row) && " is-zero"}"
    data-computed="duration" title="${hint}">${durationText(row)}</span>`;
}

/** Each text has a key of its own, so that a placeholder and a typed name never share an element and its translation. */
function typedOr(text: string, placeholder: string): Html {
  return text.trim()
    ? html`<span data-key="typed" data-i18n-skip>${text}</span>`
    : html`<span class="muted">${placeholder}</span>`;
}

/** Only a shortfall is flagged: takings above the checks are cash that nobody punched. */
function checksLineHtml(row: WorkdayRow, who: string, checks: RowChecksInfo | null, short: boolean): Html {
  // No record and a count of zero read the same here. Checks that may not be shown never get this
  // far: cardHtml draws a dash for them, so "чеков нет" is not said of checks that are merely
  // unread.
  if (!checks?.count) return html`<span class="beta-sub-checks is-zero">чеков нет</span>`;
  const count = `${checks.count} ${pluralChecks(checks.count)}`;
  if (!short) return html`<span class="beta-sub-checks" title="Сбор сходится с чеками">${count}</span>`;
  const amount = globals.formatMoney(checks.amount);
  const text = dotted([count, html`<span class="chk-diff-amount">≠&nbsp;${amount}</span>`]);
  // Without the right to edit, the same text is plain: a press would have nothing to fill in.
  if (!mayEdit()) return html`<span class="beta-sub-checks" title="Σ чеков ${amount}">${text}</span>`;
  // The button carries the row's id and the bare amount for whoever handles the press; the
  // formatted sum is only for reading. Its label names the person, because many cards hold the
  // same kind of button.
  return html`<button class="beta-sub-checks chk-diff" type="button" aria-label="${`${who}: ${count} · ≠ ${amount}`}" data-rev-chip="${row.id}" data-amount="${checks.amount}"
    title="Σ чеков ${amount} — тап подставит в Сбор">${text}</button>`;
}

/** The field holds the text as typed; the grouped sum lies over it while nobody is typing. */
function takingsHtml(row: WorkdayRow, who: string, tier: TierInfo | null, short: boolean): Html {
  // Decides three things together: whether the field is tinted or marked invalid, and whether the
  // overlay shows a formatted sum or the raw text. Text that is no sum must be shown as typed, or
  // the overlay would hide the mistake.
  const valid = isTakingsText(row.revenue);
  return html`<label class="rev-cell ${tier?.cls}"><input class="input money-input${short && " rev-mismatch"}" type="text"
    data-field="revenue" inputmode="decimal" autocomplete="off" value="${row.revenue}" aria-label="${`${who}: сбор`}" ${!canWriteWorkday() && "disabled"}
    ${valid ? tintStyle(short ? null : tier, 0.19, 0.34) : html`aria-invalid="true"`}
    ><span class="rev-shown" aria-hidden="true">${valid ? globals.formatMoney(parseMoney(row.revenue)) : row.revenue}</span></label>`;
}

/**
 * Asks which takings count when the typed sum and the server's differ. Each button names its
 * answer, "own", "server" or "both", and carries the revision of the server version that the
 * question was drawn from, so an answer can be matched to what was on screen.
 */
function takingsQuestionHtml(row: WorkdayRow, who: string, { server, checks }: TakingsQuestion): Html {
  const [own, theirs] = [parseMoney(row.revenue), parseMoney(server.revenue)];
  const choice = (name: string, label: string) => html`<button class="btn btn-sm" type="button"
    data-workday-takings="${name}" data-revision="${server._revision}">${label}</button>`;
  const card = (
    news: string,
    question: Html,
    choices: Html,
  ) => html`<div class="workday-note is-conflict"${rowName(who)}>${icon("git-compare-arrows")}
    <span role="status"><span>${news}</span> ${question}</span>${choices}</div>`;
  const onServer = globals.formatMoney(theirs);
  const takeTheirs = choice("server", `Взять ${onServer}`);
  // Both the count and the amount have to be above zero. Checks that are present but fail this are
  // reported as corrected, "Чеки исправили."
  const areNew = checks && checks.count > 0 && checks.amount > 0;
  // The fuller question reckons with the typed sum, so text that is no sum gets this plain choice
  // between own and server, with the typed text shown beside the server's figure.
  if (!areNew || !isTakingsText(row.revenue)) {
    // A check that came while the sum was typed is no colleague's change, and is not called one.
    const news = areNew ? newChecksQuestion(checks, own, globals.formatMoney).news : checks && "Чеки исправили.";
    // The fallback is reached only when there are no checks at all: then news is nullish, and the
    // change is put down to a colleague.
    return card(
      news ?? "Сбор изменил коллега.",
      html`<span>На сервере ${onServer}, у тебя ${typedMoney(host, row.revenue)}.</span>`,
      html`${choice("own", "Оставить мой сбор")}${takeTheirs}`,
    );
  }
  const { news, question, held, apart, together } = newChecksQuestion(checks, own, globals.formatMoney);
  // The server has what this person typed over, and they go back to it only after a slip of the hand.
  const mayBeSlip = theirs > own && theirs !== together;
  // The server's sum is offered as a third choice only when it is above the typed one and is not
  // already the combined sum. With 500 typed and 800 on the server the button appears, unless
  // together is 800 as well; with 500 or less on the server it does not.
  return card(
    news,
    html`${mayBeSlip && html`<span>На сервере ${onServer}.</span> `}<span>${question}</span>`,
    html`${choice("own", held)}${choice("both", apart)}${mayBeSlip && takeTheirs}`,
  );
}

/** Until the server's version is here, nobody knows whether it was not a check, or an own save that came late. */
function isColleagues(row: WorkdayRow): boolean {
  const changes = row._serverConflict && compareChanges(row, row._serverConflict);
  // Changes on both sides that do not collide also answer no, and the note then uses the neutral
  // wording.
  return changes !== undefined && changes.collisions.length > 0;
}

/**
 * A card shows one note at most, and the order of the tests is the priority: a conflict, then a
 * save error, then a question about the shift. A lower one appears once those above it are
 * settled.
 */
function rowNoteHtml(row: WorkdayRow, who: string, mayAsk: () => boolean): Html {
  if (hasConflict(row)) {
    const question = takingsInQuestion(row);
    // A conflict over takings can be answered on the card itself; any other one leads to the
    // comparison of versions.
    if (question) return takingsQuestionHtml(row, who, question);
    return html`<div class="workday-note is-conflict"${rowName(who)}>${icon("git-compare-arrows")}
      <span role="status"><span>${isColleagues(row) ? "Выход изменил коллега." : "Выход тем временем изменился на сервере."}</span>
        <span>Твоя правка сохранена на устройстве и не отправлена.</span></span>
      <button class="btn btn-sm" type="button" data-workday-resolve-conflicts>Сравнить версии</button></div>`;
  }
  const message = row._saveError;
  if (!message) {
    const question = !state.dayClosedPersisted && questionOf(row);
    // mayAsk comes last on purpose. The list's version notes the row and starts a timer when it
    // refuses, so it may be called only when there really is a question.
    return question && mayAsk() ? shiftQuestionHtml(question, who, mayEdit()) : html``;
  }
  // The message for a plain queued edit is left to the last line; any other message on a row that
  // still has its offline key is shown as waiting for the queue.
  if (row._offlinePendingClientKey && message !== QUEUED_ON_DEVICE) {
    return saveNoteHtml({ message, waitsFor: "queue" });
  }
  // An error that can be retried, or a save still pending, waits for the server. Everything else
  // needs the operator to act.
  return saveNoteHtml({ message, waitsFor: row._retryableSaveError || row._pendingSave ? "server" : "operator" });
}

/** Everything that a card shows. A folded card is one line: its fields and their option lists do not exist. */
export function cardHtml(row: WorkdayRow, n: number, checksShown: boolean, mayAsk: () => boolean): Html {
  // The list keeps this markup and reuses it until its recorded inputs change. Whatever is read
  // here beyond the row, its number and its open state must therefore be among the inputs that
  // card-list.ts compares, or the card goes stale.
  const open = state._betaOpen.has(row.id);
  const who = whoseCard(row, n);
  const tier = revTierInfo(takingsOf(row));
  const checks = checksShown ? dayChecksInfoForRow(row) : null;
  // While checks may not be shown, checks is null and no shortfall is claimed.
  const short = checks !== null && fallsShortOfChecks(row, checks.amount, dayCheckItemsForRow(row));
  const times = timesHtml(row);
  // The times are placed twice, under the name and in a column of their own, so code that looks
  // for the duration finds two elements in a card. Tags are closed at the start of the next line
  // to keep whitespace from between the parts.
  return html`<article class="beta-row${open && " open"}${row.endedAt && " is-ended"}${row._unsynced && " is-unsynced"}"
    data-row-id="${row.id}" data-saved-id="${row.savedId}" data-requires-write="shown"><div class="beta-line"
    ><span class="row-no ${tier?.cls}" ${tintStyle(tier, 0.3, 0.38)}>${n}</span
    ><span class="beta-ava avatar${isBlank(row) && " is-empty"}" style="--hue:${avatarHue(row.employee)}" aria-hidden="true"
      data-i18n-skip><b>${betaInitials(row.employee)}</b></span
    ><div class="workday-who" data-editing-slot><b class="workday-name">${typedOr(row.employee, "Новый сотрудник")}</b
      ><span class="workday-point">${typedOr(row.location, "Точка не указана")}<span
        class="workday-point-times">${times}</span>${routeHeaderSummaryHtml(row)}</span></div
    ><span class="beta-badge level mobile-status ${BETA_STATUS_HUE[row.status]}" data-level="${row.status}"
      title="${statusOptionLabel(row.status)}">${row.status || DASH}</span
    ><div class="workday-times">${times}</div
    ><div class="beta-sub">${checksShown ? checksLineHtml(row, who, checks, short) : html`<span class="beta-sub-checks is-zero">${DASH}</span>`}<span
      class="beta-sub-since">${checks?.lastAt && !row.endedAt && checkSinceBadge(checks.lastAt)}</span></div
    >${planProgressHtml(row)}${takingsHtml(row, who, tier, short)}<button class="beta-toggle" type="button" data-beta-toggle
      aria-expanded="${String(open)}" aria-label="${`${who}: подробности`}">${icon("chevron-down")}</button
    ></div>${rowNoteHtml(row, who, mayAsk)}${open && cardDetailsHtml(row, who, checksShown)}</article>`;
}
