/*
 * Draws an open quiz question and the score of a finished round. Nothing is remembered here: the
 * caller passes the question, the picks, the round so far and the run of right answers, and
 * `ShownQuiz` tells whether the question is being picked, sent, judged or has failed. Header,
 * options and foot each read that same record, so they agree on the phase. Presses go back to the
 * caller through the `data-acad-quiz-` marks, whose names its handlers rely on.
 */
import type { AcademyQuestion, QuizAnswerResult } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";

/**
 * The header's chip and the thresholds in `verdict` spell out their own numbers, so a change here
 * has to be made there too.
 */
export const ROUND_LENGTH = 5;

export interface ShownQuiz {
  question: AcademyQuestion;
  /**
   * Places in `question.options` counted from 0, the same numbering as `answer.correct`.
   */
  picked: readonly number[];
  /** Once the server has judged. */
  answer?: QuizAnswerResult;
  /** Between the pick and the answer: the question takes no other. */
  isSent?: boolean;
  /** The last try to answer failed, perhaps because the question is gone. */
  isFailed?: boolean;
}

/** One entry per answer: whether it was right. */
export type Round = readonly boolean[];

const MARKS = {
  right: html`<i class="is-right">${icon("check")}</i>`,
  wrong: html`<i class="is-wrong">${icon("x")}</i>`,
};

/**
 * With two answers given, places 0 and 1 have marks, place 2 is the current one while the question
 * is open, and 3 and 4 are empty.
 */
function roundDotsHtml(round: Round, isOpen = false): Html {
  const dots = Array.from({ length: ROUND_LENGTH }, (_unused, place) => {
    const mark = round[place];
    // Compared with undefined because false is a real entry: a wrong answer needs its cross, not
    // an empty dot.
    if (mark !== undefined) return mark ? MARKS.right : MARKS.wrong;
    return html`<i class="${classes(isOpen && place === round.length && "is-current")}"></i>`;
  });
  return html`<span class="acad-round" aria-hidden="true">${dots}</span>`;
}

function optionsHtml({ question, picked, answer, isSent }: ShownQuiz): Html {
  const isMulti = question.qtype === "multi";
  const options = question.options.map((option, place) => {
    const isPicked = picked.includes(place);
    // Undefined until the server has judged, so before that no option looks right or wrong.
    const isRight = answer?.correct.includes(place);
    const isWrong = answer && isPicked && !isRight;
    const look = classes("acad-option", isRight && "is-right", isWrong && "is-wrong");
    // Options are locked while the answer travels and after the verdict. A failed try that is no
    // longer being sent leaves them open for another.
    const marks = {
      "data-acad-quiz-opt": place,
      ...(isMulti && { role: "checkbox", "aria-checked": String(isPicked) }),
      disabled: Boolean(answer || isSent),
    };
    // With `correct` [0, 2] and `picked` [0, 1], options 0 and 2 get a check, although 2 was
    // missed, and 1 gets a cross. Before the verdict the check only means picked.
    const sign = isRight || (isPicked && !isWrong) ? icon("check") : isWrong && icon("x");
    return html`<button class="${look}" type="button"${marksHtml(marks)}><i aria-hidden="true">${sign}</i>${typed(option)}</button>`;
  });
  return html`<div class="${classes("acad-options", isMulti && "is-multi")}" role="group" aria-label="Варианты ответа">${options}</div>`;
}

function footHtml({ question, picked, answer, isSent, isFailed }: ShownQuiz): Html {
  if (answer) {
    return html`<div class="${classes("card acad-feedback", answer.isCorrect ? "is-right" : "is-wrong")}" role="status">
        <b>${answer.isCorrect ? "Верно! 🎯" : "Не совсем"}</b>${answer.explanation && html`<p data-i18n-skip>${answer.explanation}</p>`}
      </div>
      <button class="btn btn-main btn-lg btn-block" type="button" data-acad-quiz-next>Ещё вопрос</button>`;
  }
  // An answer needs at least one pick, and a second press while it travels must find the button
  // disabled.
  const isReady = picked.length > 0 && !isSent;
  // A question with one answer has an empty foot here, unless a try has failed; then the way on to
  // another question appears.
  return html`${
    question.qtype === "multi" &&
    html`<button class="btn btn-main btn-lg btn-block" type="button" data-acad-quiz-submit${!isReady && html` disabled`}>${
      picked.length ? `Ответить · ${picked.length}` : "Ответить"
    }</button>`
  }${isFailed && !isSent && buttonHtml({ label: "Ещё вопрос", marks: { "data-acad-quiz-next": true } })}`;
}

export function quizHtml(quiz: ShownQuiz | undefined, round: Round, inARow: number): Html {
  if (!quiz) return emptyHtml({ icon: "swords", title: "Вопросы для квиза скоро появятся." });
  const { question, answer } = quiz;
  // Once judged, the answer already has its mark in the round, so no dot is current until the next
  // question.
  return html`<article class="acad-quiz stack">
    <header>${chipHtml("Квиз · раунд из 5")}${inARow > 1 && chipHtml(`⚡ ${inARow} подряд`, "gold")}${roundDotsHtml(round, !answer)}</header>
    <section class="stack acad-question" data-key="${question.id}">
      <h3 data-i18n-skip>${question.text}</h3>
      ${question.qtype === "multi" && html`<p class="caption">Верных может быть несколько — отметь и нажми «Ответить»</p>`}
      ${optionsHtml(quiz)}
    </section>
    ${footHtml(quiz)}
  </article>`;
}

function verdict(right: number, count: number): string {
  // Equality is tested first, since 5 of 5 would also pass the next line. After it 4 is almost
  // perfect, 3 is solid, and 0 to 2 get the last text.
  if (right === count) return "Идеальный раунд! 🏆";
  if (right >= 4) return "Почти идеально 🔥";
  return right >= 3 ? "Крепко. Ещё разок?" : "Разомнёмся ещё 💪";
}

/**
 * Meant for a round with answers in it: an empty one would count 0 of 0 as perfect.
 */
export function quizRoundHtml(round: Round): Html {
  const right = round.filter(Boolean).length;
  return html`<article class="${classes("card acad-quiz acad-score", right === round.length && "is-perfect")}">
    ${chipHtml("Раунд завершён")}
    <p class="acad-total"><b>${right}</b> <span>${`из ${round.length}`}</span></p>
    ${roundDotsHtml(round)}
    <h3>${verdict(right, round.length)}</h3>
    <button class="btn btn-main btn-lg btn-block" type="button" data-acad-quiz-round>Новый раунд</button>
  </article>`;
}
