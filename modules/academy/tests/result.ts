/*
 * Builds the screen that follows a verdict: the score with its rewards, a certificate, the way
 * onward, the review of the answers and the closing buttons. `academyResultHtml` puts the parts
 * together from the result, the test as it was read and, where known, its module. Whether the test
 * is passed is taken from the result and not worked out here. `wayOn` chooses at most one next
 * target, and whether there is one also decides how prominent the retry button is.
 */
import type { AcademyModuleRead, AcademyTestRead, AcademyTestResult, QuestionReview } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { BADGE_EMOJI, stepTitle } from "../../../lib/domain/academy";
import { ringHtml } from "../../../lib/screen/charts/shares";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { backHtml } from "../lessons/markup";

interface ShownResult {
  result: AcademyTestResult;
  read: AcademyTestRead;
  /** Of the test's own module, with this test already marked. */
  module?: AcademyModuleRead;
}

/**
 * `Object.hasOwn` keeps a code such as "toString" from finding something inherited. An unknown
 * code, or one with an empty emoji, gets `other`.
 */
export function badgeEmoji(code: string, other: string): string {
  return (Object.hasOwn(BADGE_EMOJI, code) && BADGE_EMOJI[code]) || other;
}

/** Empty unless the server names the step that was reached. */
export function newStepTitle({ rankUp, newRank }: AcademyTestResult): string {
  // A step that has no title is shown by its raw value.
  return rankUp && newRank ? stepTitle(newRank) || String(newRank) : "";
}

function verdictHtml({ result, read }: ShownResult): Html {
  const { passed, scorePercent, perQuestion, xpGained, newBadges } = result;
  const right = perQuestion.filter(({ ok }) => ok).length;
  const step = newStepTitle(result);
  // Parts that do not apply are false or empty and are filtered out, so a result without rewards
  // leaves an empty list and no rewards box is drawn.
  const rewards = [
    xpGained > 0 && chipHtml(`+${xpGained} XP`, "good"),
    step && chipHtml(`Новая ступень: ${step}`, "gold"),
    ...newBadges.map((code) => chipHtml(`Бейдж: ${badgeEmoji(code, "🏅")}`, "violet")),
  ].filter(Boolean);
  // With 2 of 4 right and a pass mark of 75 this gives "2 из 4 верно" and "Нужно 75%…". A result
  // without a review starts with the second part.
  const note = [
    perQuestion.length > 0 && `${right} из ${perQuestion.length} верно`,
    passed ? "Отличная работа" : `Нужно ${read.test.passPercent || 80}%. Разбери ошибки и попробуй снова.`,
  ].filter(Boolean);
  // `|| 0` catches the NaN that rounding a missing score would give. The tone follows `passed`,
  // not the percentage.
  return html`<section class="card acad-verdict">
    ${ringHtml({ percent: Math.round(scorePercent) || 0, tone: passed ? "good" : "warn" })}
    <h2>${passed ? "Тест сдан!" : "Ещё чуть-чуть"}</h2>
    <p>${dotted(note)}</p>
    ${rewards.length > 0 && html`<div class="acad-rewards">${rewards}</div>`}
  </section>`;
}

/**
 * Shows the first certificate only. An empty list gives undefined, and the screen goes without
 * this part.
 */
function certificateHtml({ certificates: [certificate] }: AcademyTestResult): Html | undefined {
  return (
    certificate &&
    html`<button class="panel acad-certificate" type="button" data-acad-certificate="${certificate.scope}">
      <span aria-hidden="true">🏅</span><span><small>Сертификат получен</small><b>${typed(certificate.title || certificate.scope)}</b><small data-i18n-skip>Tarkel Academy</small></span>${icon("chevron-right")}
    </button>`
  );
}

/** Where the path leads from a passed test. */
function wayOn({ result, read, module }: ShownResult) {
  if (!result.passed || !module) return undefined;
  const caption = "Дальше по пути";
  // The order matters: unread lessons come before open tests, and the map is offered only when
  // neither is left.
  const lesson = module.lessons.find((row) => !row.read);
  if (lesson) return { mark: html`data-acad-lesson="${lesson.id}"`, caption, title: typed(lesson.title) };
  // A new certificate means that the module is finished: what is left has no questions yet.
  const isFinished = result.certificates.length > 0;
  // The test just taken is excluded by its id as well, so it cannot offer itself even if its row
  // is not marked as passed.
  const test = !isFinished && module.tests.find((row) => !row.passed && row.id !== read.test.id);
  if (test) return { mark: html`data-acad-test="${test.id}"`, caption, title: typed(test.title) };
  return { mark: html`data-acad-back="map"`, caption: "Модуль закрыт 🎉", title: "К следующей ступени пути" };
}

function wayOnHtml(shown: ShownResult): Html | undefined {
  const way = wayOn(shown);
  return (
    way &&
    html`<button class="acad-next" type="button" ${way.mark}><span><small>${way.caption}</small><b>${way.title}</b></span>${icon("chevron-right")}</button>`
  );
}

/**
 * `correct` holds places in the option list: `[0, 2]` of "а", "б", "в" reads "а, в". A question or
 * option that `read` does not have shows as "?", and the heading falls back to the question's
 * number.
 */
function reviewHtml({ qid, ok, correct, explanation }: QuestionReview, place: number, read: AcademyTestRead): Html {
  const question = read.questions.find(({ id }) => id === qid);
  const answers = correct.map((option) => question?.options[option] ?? "?").join(", ");
  // The right answers are listed only under a wrong one, whereas an explanation is shown in both
  // cases.
  return html`<li class="${ok ? "is-right" : "is-wrong"}">
    ${icon(ok ? "circle-check" : "circle-x")}
    <div><b${question && html` data-i18n-skip`}>${question?.text ?? `Вопрос ${place + 1}`}</b>
    <span class="sr-only">${ok ? "Верно" : "Неверно"}</span>
    ${!ok && html`<p><b>Верно:</b> ${typed(answers)}</p>`}${explanation && html`<p data-i18n-skip>${explanation}</p>`}</div>
  </li>`;
}

export function academyResultHtml(shown: ShownResult): Html {
  const { result, read } = shown;
  // Built before the retry button, whose look depends on it: with a way onward, retrying is no
  // longer the main action. After a failed test there is no way onward, so it is.
  const way = wayOnHtml(shown);
  const again = buttonHtml({
    label: result.passed ? "Пройти снова" : "Пересдать",
    kind: way ? undefined : "main",
    marks: { "data-acad-test": read.test.id },
  });
  return html`<article class="acad-test stack">
    ${backHtml("module", "К модулю")}${verdictHtml(shown)}${certificateHtml(result)}${way}
    ${
      result.perQuestion.length > 0 &&
      html`<section class="stack"><h3 class="portal-caption">Разбор ответов</h3><ol class="panel list acad-review">${result.perQuestion.map(
        (review, place) => reviewHtml(review, place, read),
      )}</ol></section>`
    }
    <footer class="acad-test-foot">${buttonHtml({ label: "К модулю", marks: { "data-acad-back": "module" } })}${again}</footer>
  </article>`;
}
