/*
 * Builds the markup of the modal attendance question from a single QuestionView and keeps no state
 * of its own. The phase picks the wording and the current step, then the candidate, the two
 * answers and the recovery controls are set below one another. The answer values and control names
 * written here come back to question.ts when a button is pressed, so both sides have to agree on
 * them. That module also calls mayWorkOn, which keeps the pause it grants in line with the button
 * shown here.
 */
import type { AttendanceQuestion } from "../../../contracts/hiring-attendance";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { formatPhone } from "../../../lib/domain/phone";
import { avatarHtml } from "../../../lib/screen/look/person";
import { controlHtml, unconfirmedHtml } from "./controls";

export interface QuestionView {
  question: AttendanceQuestion;
  error: string | undefined;
  isBusy: boolean;
  canAnswer: boolean;
  /** An answer about this interview that was sent and not confirmed. */
  held?: { canSend: boolean; isUnderOtherRights: boolean };
}

/**
 * Looked up by the question's phase, then by the answer's value. Each answer is a pair that is
 * read by position: the label first, its explanation second.
 */
const WORDS = {
  interview: {
    title: "Кандидат пришел?",
    description: "Отметьте результат встречи.",
    attended: ["Пришел", "Был на собеседовании"],
    no_show: ["Не пришел", "На встрече его не было"],
  },
  first_exit: {
    title: "Вышел работать?",
    description: "Осталось отметить выход на работу после собеседования.",
    attended: ["Вышел", "Приступил к работе"],
    no_show: ["Не вышел", "К работе не приступил"],
  },
} as const;

/** Only where no answer can be given, and until the next read: otherwise the question is answered or put off. */
export function mayWorkOn({ error, held }: Pick<QuestionView, "error" | "held">): boolean {
  // A held answer under unchanged rights is not enough: with no error and isUnderOtherRights false
  // this is false, and no button to go on is drawn.
  return Boolean(error || held?.isUnderOtherRights);
}

function statusOf({ error, held, isBusy }: QuestionView) {
  // The order decides which message wins. A held answer under the same rights gives way to the
  // busy text while a request runs, and its warning comes back once that ends; an error or changed
  // rights stay in sight throughout.
  if (error) return unconfirmedHtml(error);
  if (held?.isUnderOtherRights)
    return "Права или города изменились. Предыдущая отправка сохранена, но её результат не подтверждён. Можно продолжить работу без новой отметки.";
  if (isBusy) return "Проверяю данные…";
  return held && "Предыдущая отправка не подтверждена. Обновите данные перед повтором.";
}

function stepsHtml(isExit: boolean): Html {
  return html`<ol class="ha-steps">
    <li class="${isExit && "is-done"}" aria-current="${isExit ? "false" : "step"}"><b>1</b>Явка</li>
    <li aria-current="${isExit ? "step" : "false"}"><b>2</b>Выход на работу</li>
  </ol>`;
}

function candidateHtml({
  name,
  phone,
  sourceTitle,
  cityTitle,
  scheduledAtLocal,
  cityTimezone,
}: AttendanceQuestion): Html {
  return html`<div class="ha-candidate">
    ${avatarHtml({ name, size: "lg" })}
    <div>
      <strong translate="no">${name}</strong>
      <p class="caption"><span>${formatPhone(phone) || "Телефон не указан"}</span>${sourceTitle && html` · <span>${sourceTitle}</span>`}</p>
    </div>
    <p class="caption ha-when">
      <span>${cityTitle}</span><span>${scheduledAtLocal} · ${cityTimezone}</span><span>Прошёл час</span>
    </p>
  </div>`;
}

export function questionHtml(view: QuestionView): Html {
  // Every control has a condition of its own. canAnswer disables both answers together, a request
  // under way disables refreshing and going on, and a retry depends on held.canSend. Asking later
  // is enabled in every state, so the person can always get past the dialog.
  const { question, isBusy, canAnswer, held } = view;
  const words = WORDS[question.phase];
  const isExit = question.phase === "first_exit";
  const answerHtml = (value: "attended" | "no_show", symbol: Html) =>
    html`<button class="btn ha-answer" type="button" data-key="${value}" data-ha-answer="${value}" ${!canAnswer && "disabled"}>
      ${symbol}<strong>${words[value][0]}</strong><small>${words[value][1]}</small>
    </button>`;
  // The h2 below takes the focus when question.ts shows a new question. Its tabindex of -1 lets
  // script focus it without making it a tab stop.
  return html`<div class="dialog-body">
    <header class="dialog-head"><span class="note">РЕЗУЛЬТАТ СОБЕСЕДОВАНИЯ</span><span class="chip tone-warn">Нужен результат</span></header>
    ${stepsHtml(isExit)}
    ${candidateHtml(question)}
    <h2 id="haTitle" class="title" tabindex="-1">${words.title}</h2>
    <p id="haDescription" class="dialog-text">${words.description}</p>
    ${isExit && html`<p class="ha-came">${icon("check")}Пришел на собеседование</p>`}
    <div class="ha-answers">${answerHtml("attended", icon("check"))}${answerHtml("no_show", icon("x"))}</div>
    <div class="ha-recover">
      <p class="caption ha-status ${(view.error || (held && !isBusy)) && "is-problem"}" role="status">${statusOf(view)}</p>
      ${controlHtml("refresh", "Обновить", !isBusy, "btn-sm btn-quiet")}
      ${controlHtml("later", "Спросить позже", true, "btn-sm btn-quiet")}
      ${held && controlHtml("retry", "Повторить ту же отправку", held.canSend, "btn-sm")}
      ${mayWorkOn(view) && controlHtml("continue", "Продолжить работу", !isBusy, "btn-sm")}
    </div>
    <footer class="note">
      <p><span>Отметка сохраняет результат найма.</span> <span>Смены, чеки и зарплаты не создаются.</span></p>
      <p>${`Ответственный: ${question.responsibleName}`}</p>
    </footer>
  </div>`;
}
