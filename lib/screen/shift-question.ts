/**
 * What is asked about a shift's takings, in the words in which its card, the closing of the day and «Регион» ask it. The server says
 * what could be true (`checks_in_question`). Each place shows the same answers and sends the chosen one in its own way.
 */
import type { Html } from "../../contracts/html";
import type { ChecksInQuestion } from "../../contracts/workday-api";
import { html } from "../dom/html";
import { icon } from "../dom/icon";
import { classes } from "../dom/marks";
import { rowName } from "../dom/row-name";
import "./shift-question.css";

type Money = (amount: number) => string;

interface Answer {
  /** The takings. */
  value: string;
  label: string;
}

export interface ShiftQuestion {
  /** What has happened, in parts of one sentence. None where the question says it all. */
  news: readonly string[];
  /** What all of it comes to, or the question itself. */
  sum: string;
  answers: readonly Answer[];
  /** The value that is chosen already where somebody has to answer now. */
  likely?: string;
  /** It may wait for the closing of the day. */
  isCalm: boolean;
}

interface Takings {
  revenue: number;
  checkTotal: number;
  /** Of its checks, since somebody has typed the takings. */
  checks: ChecksInQuestion | null | undefined;
}

/**
 * Checks that were taken after the total was typed have been added to it. That is right, unless they had been counted before they
 * were punched, so nobody has to answer at once.
 */
const isOnlyAdded = ({ late, corrected }: ChecksInQuestion) => late.count === 0 && corrected.before === corrected.now;

export function takingsQuestion({ revenue, checkTotal, checks }: Takings, money: Money): ShiftQuestion | undefined {
  if (!checks) return undefined;
  const { typed, added, late, corrected, couldBe, payment } = checks;
  const answersOf = (sums: readonly number[]) =>
    sums.map((sum) => ({ value: String(sum), label: `Сбор ${money(sum)}` }));
  if (payment) {
    const sum = `В ${money(revenue)} есть ${money(payment.amount)} за фотосессию?`;
    return { news: [], sum, answers: answersOf([...couldBe, revenue]), isCalm: true };
  }
  const news = [
    `Введено ${money(typed)}`,
    added.count === 1 && `потом чек ${money(added.amount)} в ${added.time}`,
    added.count > 1 && `потом чеки на ${money(added.amount)}, последний в ${added.time}`,
    late.count === 1 && `чек ${money(late.amount)} за ${late.time} пришёл позже`,
    late.count > 1 && `чеки на ${money(late.amount)} пришли позже, последний за ${late.time}`,
    corrected.before !== corrected.now &&
      `чеки исправили: было ${money(corrected.before)}, стало ${money(corrected.now)}`,
  ];
  return {
    news: news.filter((text) => text !== false),
    sum: `Всего чеков на ${money(checkTotal)}`,
    answers: answersOf([revenue, ...couldBe]),
    // The photographer had told a sale by phone before it was punched.
    likely: typed === checkTotal ? String(typed) : undefined,
    isCalm: isOnlyAdded(checks),
  };
}

/**
 * Why takings go down to a sum that the question leaves open. Nobody is asked for a reason then: one press on its lowest answer would
 * take away as much.
 */
export function whyLowered(checks: ChecksInQuestion | null | undefined, to: number): string {
  if (!checks || to < Math.min(...checks.couldBe)) return "";
  if (checks.payment) return "Уточнили, что входит в сбор";
  return checks.added.count ? WERE_IN_TYPED : "Чеки исправили после ввода сбора";
}

/** Why takings go down once somebody has said so. */
export const WERE_IN_TYPED = "Чеки уже были во введённом сборе";

export function questionTextHtml({ news, sum }: ShiftQuestion): Html {
  return html`${news.map((text, place) => html`${place > 0 && ", "}<span>${text}</span>`)}${news.length > 0 && ". "}<span>${sum}</span>`;
}

/** Under the line of the shift. Whoever may only look reads the question alone. */
export function shiftQuestionHtml(question: ShiftQuestion, who: string, mayAnswer: boolean): Html {
  const { answers, isCalm } = question;
  return html`<div class="${classes("workday-note is-conflict", isCalm && "is-calm")}"${rowName(who)}>${icon("receipt")}<span role="status">${questionTextHtml(question)}</span>${
    mayAnswer &&
    answers.map(
      ({ value, label }) =>
        html`<button class="btn btn-sm" type="button" data-workday-set-takings="${value}">${label}</button>`,
    )
  }</div>`;
}

interface NewChecks {
  count: number;
  amount: number;
}

/** Of checks that came while somebody typed a total, which has not left the page yet. */
export function newChecksQuestion({ count, amount }: NewChecks, typed: number, money: Money) {
  const together = typed + amount;
  return {
    news: count === 1 ? `Пришёл чек на ${money(amount)}.` : `Пришли чеки на ${money(amount)}.`,
    question: `${count === 1 ? "Он" : "Они"} уже в твоих ${money(typed)}?`,
    held: `Да, сбор ${money(typed)}`,
    apart: `Нет, вместе ${money(together)}`,
    together,
  };
}
