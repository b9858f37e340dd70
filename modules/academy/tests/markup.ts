/*
 * Turns one snapshot of an open test into markup: a title, then the stepper, the current question
 * and the footer with its buttons. The question at `step` decides the body, and without one a card
 * with a short text replaces all three parts. Nothing here holds state or handles a click. The
 * buttons only carry `data-acad-*` marks, and the picks, steps and jumps among them are answered
 * by the click handlers of `createStepper`, which change the state that the next painting is made
 * from.
 */
import type { AcademyQuestion, AcademyTestRead } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { pluralize } from "../../../lib/text";
import { backHtml } from "../lessons/markup";
import type { Answers } from "./draft";

interface ShownTest {
  read: AcademyTestRead;
  answers: Answers;
  /**
   * Counted from 0, so the label shows `step + 1` and the last question is at `questions.length -
   * 1`.
   */
  step: number;
  message?: string;
  /** Only where the server has granted it. */
  mayQueue: boolean;
  isWaiting: boolean;
  /** The answers are on their way. */
  isBusy: boolean;
}

/**
 * Inclusive, and it changes only the look: a pass mark of 85 is titled "Экзамен", one of 84
 * "Тест".
 */
const EXAM_FROM_PERCENT = 85;

/**
 * An emptied list counts as no answer, which is what unticking the last option of a multiple
 * choice leaves behind. The first option does count: `[0]` has length 1.
 */
export const isAnswered = (answers: Answers, { id }: Pick<AcademyQuestion, "id">) => Boolean(answers[id]?.length);

function titleHtml({ test, questions }: AcademyTestRead): Html {
  const isExam = test.passPercent >= EXAM_FROM_PERCENT;
  const count = questions.length;
  const facts = [
    `${count} ${pluralize(count, "вопрос", "вопроса", "вопросов")}`,
    `проходной ${test.passPercent}%`,
    test.pointsAward ? `+${test.pointsAward} XP` : "",
  ].filter(Boolean);
  // The skip mark goes only with a title of the test's own. The fallback word is left without it.
  return html`<header class="${classes("acad-title", isExam && "is-exam")}">
    <span class="caption">${icon(isExam ? "award" : "clipboard-check")}${isExam ? "Экзамен" : "Тест"}</span>
    <h2${test.title && html` data-i18n-skip`}>${test.title || "Тест"}</h2>
    ${count > 0 && html`<p>${dotted(facts)}</p>`}
  </header>`;
}

export function stepperHtml({
  read: { questions },
  answers,
  step,
}: Pick<ShownTest, "read" | "answers" | "step">): Html {
  // `place` stays counted from 0 in the mark, as the jump handler expects, while the spoken label
  // adds 1.
  const dots = questions.map((question, place) => {
    const state = classes("acad-dot", isAnswered(answers, question) && "is-done");
    const current = place === step && html` aria-current="step"`;
    return html`<button class="${state}" type="button" data-acad-goto-q="${place}" aria-label="${`Вопрос ${place + 1}`}"${current}></button>`;
  });
  // The meter follows the position, not the answers: at step 1 of 4 it stands at 2 of 4, even when
  // nothing is picked.
  return html`<div class="acad-stepper">
    <b>${`Вопрос ${step + 1} из ${questions.length}`}</b>
    ${meterHtml({ value: step + 1, of: questions.length, size: "thin" })}
    <div class="acad-dots">${dots}</div>
  </div>`;
}

/**
 * Options are known only by their place in the list, so they must be drawn in the order they were
 * read in: a stored `[2]` means the third one. Whatever is not "multi" is drawn as a single
 * choice.
 */
export function questionHtml({ id, qtype, text, options }: AcademyQuestion, answers: Answers): Html {
  const isMulti = qtype === "multi";
  const buttons = options.map((option, place) => {
    const isOn = Boolean(answers[id]?.includes(place));
    const marks = { "data-acad-pick": place, role: isMulti ? "checkbox" : "radio", "aria-checked": String(isOn) };
    return html`<button class="acad-option" type="button"${marksHtml(marks)}><i aria-hidden="true">${isOn && icon("check")}</i>${typed(option)}</button>`;
  });
  return html`<section class="stack acad-question" data-key="${id}">
    <h3 data-i18n-skip>${text}</h3>
    ${isMulti && html`<p class="caption">Можно выбрать несколько</p>`}
    <div class="${classes("acad-options", isMulti && "is-multi")}" role="${isMulti ? "group" : "radiogroup"}" aria-label="Варианты ответа">${buttons}</div>
  </section>`;
}

function footHtml(shown: ShownTest): Html {
  const { read, answers, step, mayQueue, isWaiting, isBusy } = shown;
  const { questions, test } = read;
  const isLast = step === questions.length - 1;
  const previous =
    step > 0
      ? buttonHtml({ label: "Назад", icon: "arrow-left", marks: { "data-acad-step": "prev" } })
      : html`<span></span>`;
  // Gaps do not block the check. With two of four answered the button reads "Проверить · 2/4", and
  // the question about the rest comes after the press.
  const answered = questions.filter((question) => isAnswered(answers, question)).length;
  const check = html`<button class="btn btn-main btn-lg" type="button" data-key="check" data-acad-submit="${test.id}"${isBusy && html` aria-busy="true"`}>${`Проверить · ${answered}/${questions.length}`}</button>`;
  const next = html`<button class="btn btn-main" type="button" data-key="next" data-acad-step="next">Дальше${icon("arrow-right")}</button>`;
  // Sending later needs both the last question and the grant. While a submission waits or runs,
  // that button stays visible but disabled. The check button stays pressable, because `submit`
  // explains the waiting in a toast.
  return html`<footer class="acad-test-foot">${previous}${isLast ? check : next}</footer>
    ${
      isLast &&
      mayQueue &&
      html`<button class="btn btn-block acad-later" type="button" data-acad-submit-later="${test.id}"${(isWaiting || isBusy) && html` disabled`}>Отправить на проверку и запросить сертификат</button>`
    }`;
}

export function academyTestHtml(shown: ShownTest): Html {
  const { read, answers, step, message } = shown;
  // Undefined for a test without questions, so the footer is never built from an empty list.
  const question = read.questions[step];
  return html`<article class="acad-test stack">
    ${message && html`<p class="card acad-said" role="status">${message}</p>`}
    ${backHtml("module", "К модулю")}${titleHtml(read)}
    ${
      question
        ? html`${stepperHtml(shown)}${questionHtml(question, answers)}${footHtml(shown)}`
        : html`<p class="card">Вопросы готовятся — тест пока нельзя пройти.</p>`
    }
  </article>`;
}
