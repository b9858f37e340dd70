// What stands above the plan when something needs a word or a choice.
import type { DayPlan } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { authorHtml } from "../../../lib/screen/theirs";
import { closePromptHtml } from "../close-prompt";
import { FIELD_WORDS, subjectOf } from "../describe-drafts";
import { ROW_GONE } from "../fresh-plan";
import { type DayPlanEditorState, type PlanFailure, rowOf } from "../state";
import { theirText } from "../theirs";
import { slotHtml } from "./parts";

function choiceHtml(label: string, mark: `data-${string}`): Html {
  return buttonHtml({ label, marks: { "data-key": mark, [mark]: true } });
}

function blockedHtml({ workdayError }: DayPlanEditorState): Html {
  return html`<div class="dp-blocked dp-prompt" role="status">
    <div class="dp-prompt-text">
      <strong>Сохранённый план · только просмотр</strong>
      <p><span>${workdayError}</span> <span>Сверьте выходы с сервером; при расхождении выберите сохранённую версию.</span></p>
    </div>
    <div class="dp-prompt-actions">${choiceHtml("Сверить выходы", "data-dp-resolve-workday")}${choiceHtml("Проверить сохранение", "data-dp-retry-open")}</div>
  </div>`;
}

/** The question may stand far from its fields: on a phone, above those of the next person. */
function betweenHtml(state: DayPlanEditorState, id: string): Html {
  const differing = Object.entries(FIELD_WORDS).flatMap(([name, word]) => {
    const theirs = theirText(state, id, name);
    const mine = state.drafts.get(id)?.values[name];
    return theirs === undefined
      ? []
      : html`<p data-key="${name}"><span>${word}</span> <b>${typed(mine || "—")}</b> · ${authorHtml(state.theirs?.change ?? {})}: <b>${typed(theirs || "—")}</b></p>`;
  });
  const isIn = (plan: DayPlan | undefined | null) => plan?.roster.some((row) => row.id === id);
  const isGone = state.drafts.has(id) && state.theirs && isIn(state.plan) && !isIn(state.theirs.plan);
  const subject = subjectOf(state, id);
  return html`<p data-key="subject"><b>${rowOf(state, id) ? typed(subject) : subject}</b></p>${differing}${isGone && html`<p data-key="gone">${ROW_GONE}</p>`}`;
}

function failureHtml(state: DayPlanEditorState, { id, message, inputName }: PlanFailure): Html {
  const isConflict = state.conflict;
  const between = state.drafts.has(id)
    ? [
        choiceHtml("Оставить данные сервера", "data-dp-server"),
        choiceHtml("Применить мои к новой версии", "data-dp-mine"),
      ]
    : // Pressed, not typed: it is decided anew by what the plan says now.
      choiceHtml("Показать новую версию", "data-dp-server");
  // What a field lacks is not there the second time either.
  const choices = isConflict ? between : !inputName && choiceHtml("Повторить", "data-dp-retry");
  return html`<div class="dp-failure dp-prompt${isConflict && " is-conflict"}" role="alert" data-dp-failure>
    <div class="dp-prompt-text">
      <strong>${isConflict ? "План изменился в другом окне" : "Изменения не подтверждены"}</strong>
      <p>${message}</p>
      ${isConflict && betweenHtml(state, id)}
    </div>
    <div class="dp-prompt-actions">${choices}</div>
  </div>`;
}

export function afterCloseHtml({ options }: DayPlanEditorState): HtmlValue {
  if (!options.afterClose) return false;
  return html`<p class="dp-after-close dp-banner dp-overview">${icon("circle-check", "tone-good")}День закрыт. Подготовим следующую смену — её план уже будет готов к началу рабочего дня.</p>`;
}

/**
 * A conflict is asked about at once, also of somebody who is typing: until the answer nothing else is saved. Anything else moves
 * the rows only once they have left the field; after that its words follow.
 */
export function failureNoticeHtml(state: DayPlanEditorState): HtmlValue {
  const { failure, conflict, revealedFailure } = state;
  return failure && (conflict || revealedFailure) && failureHtml(state, failure);
}

export function noticesHtml(state: DayPlanEditorState): Html {
  const { cardError } = state;
  return html`<div class="dp-notices">${[
    closePromptHtml(state),
    state.workdayBlocked && blockedHtml(state),
    cardError &&
      html`<p class="dp-warning dp-banner" role="status" data-dp-warning>${icon("triangle-alert", "tone-warn")}<span>${cardError}</span></p>`,
    slotHtml("failure"),
  ]}</div>`;
}
