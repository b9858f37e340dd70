// The only place that compares answers with the right ones.
import type { QuestionReview } from "../../contracts/academy";
import { isCount, isRecord } from "../../lib/parse";
import { Refusal } from "../ground/http";
import type { Question } from "./records";

/** Throws for an answer that no form can give. */
export function readAnswer(value: unknown, { options, qtype }: Question): number[] {
  const list: unknown[] = Array.isArray(value) ? value : value === undefined ? [] : [value];
  const picked = list.filter((index) => isCount(index) && index < options.length) as number[];
  const isFitting = picked.length === list.length && new Set(picked).size === picked.length;
  if (isFitting && (qtype === "multi" || picked.length <= 1)) return picked;
  throw new Refusal(422, "Ответ не подходит к вопросу. Открой тест заново");
}

/** Right only when exactly the right options are picked. */
export function reviewOf(question: Question, picked: readonly number[]): QuestionReview {
  const { id, correct, explanation } = question;
  const ok = picked.length === correct.length && correct.every((index) => picked.includes(index));
  return { qid: id, ok, correct: [...correct], explanation };
}

/**
 * `isWhole`: the form sends every question, so a missing one was added since. A queued submission leaves unanswered
 * ones out, but names the test's version.
 */
export function scoreOf(questions: readonly Question[], answers: unknown, isWhole: boolean) {
  const given = isRecord(answers) ? answers : {};
  const isKnown = Object.keys(given).every((id) => questions.some((question) => question.id === id));
  if (!isKnown || (isWhole && questions.some(({ id }) => !Object.hasOwn(given, id)))) {
    throw new Refusal(409, "Тест изменился. Открой его заново и проверь новые вопросы", {
      code: "ACADEMY_TEST_CHANGED",
    });
  }
  const perQuestion = questions.map((question) => reviewOf(question, readAnswer(given[question.id], question)));
  const right = perQuestion.filter(({ ok }) => ok).length;
  return { perQuestion, scorePercent: Math.round((right * 100) / questions.length) };
}
