// Whoever closes the day says in one go which takings are right, wherever a card still asks it.
import type { WorkdayRow } from "../../../contracts/workday";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { html, typed } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { createModal, type Modal } from "../../../lib/screen/modal";
import { questionTextHtml, type ShiftQuestion } from "../../../lib/screen/shift-question";
import { elements, engine, host, state } from "../page";
import { questionOf } from "../typed-takings";
import { whoseCard } from "../view/card";
import { type ChosenDay, isDayClosed, isStillChosen } from "./open-day";
import { showNote } from "./point-out";

interface Asked {
  row: WorkdayRow;
  question: ShiftQuestion;
}

/** Whoever looks something up on a card finds here what they have chosen before, unless the question is another one by now. */
const chosen = new WeakMap<WorkdayRow, { question: ShiftQuestion; value: string }>();

let modal: Modal;
let asked: readonly Asked[] = [];
let settle: ((areAnswered: boolean) => void) | undefined;

function openQuestions(): Asked[] {
  return state.rows.flatMap((row) => {
    const question = questionOf(row);
    return question ? { row, question } : [];
  });
}

export const hasOpenQuestions = () => openQuestions().length > 0;

function choiceOf({ row, question }: Asked): string | undefined {
  const known = chosen.get(row);
  return known && isCanonicallyEqual(known.question, question) ? known.value : question.likely;
}

const unanswered = () => asked.filter((each) => choiceOf(each) === undefined);

function questionHtml(each: Asked, place: number) {
  const { row, question } = each;
  const choice = choiceOf(each);
  const answers = question.answers.map(
    ({ value, label }) =>
      html`<label class="choice"><input class="check" type="radio" name="${place}" value="${value}"${value === choice && html` checked`}>${label}</label>`,
  );
  return html`<fieldset><legend>${typed(whoseCard(row, state.rows.indexOf(row) + 1))}</legend><p>${questionTextHtml(question)}</p><div>${answers}</div></fieldset>`;
}

function showRest(): void {
  const { length } = unanswered();
  paintText(elements.closingTakingsRest, length ? `Осталось ответить: ${length}` : "");
}

function choose({ target }: Event): void {
  if (!(target instanceof HTMLInputElement)) return;
  const each = asked[Number(target.name)];
  if (each) chosen.set(each.row, { question: each.question, value: target.value });
  showRest();
}

function finish(event: Event): void {
  event.preventDefault();
  const [first] = unanswered();
  if (first) {
    elements.closingTakingsForm.querySelector<HTMLElement>(`[name="${asked.indexOf(first)}"]`)?.focus();
    return;
  }
  settle?.(true);
  modal.close();
}

export function wireTakings(): void {
  const { closingTakings, closingTakingsForm } = elements;
  modal = createModal(host, closingTakings, { closed: () => settle?.(false) });
  closingTakingsForm.addEventListener("change", choose);
  closingTakingsForm.addEventListener("submit", finish);
}

function ask(): Promise<boolean> {
  paint(elements.closingTakingsList, html`${asked.map(questionHtml)}`);
  showRest();
  modal.open();
  return new Promise((resolve) => {
    settle = resolve;
  });
}

/** Answers whether the closing may go on. */
export async function settleTakings(day: ChosenDay): Promise<boolean> {
  asked = openQuestions();
  const [first] = asked;
  if (!first) return true;
  if (!(await ask())) {
    if (isStillChosen(day)) showNote((unanswered()[0] ?? first).row);
    return false;
  }
  if (isDayClosed() || !isStillChosen(day)) return false;
  // Of checks that came meanwhile nobody has said anything yet.
  const present = new Map(openQuestions().map(({ row, question }) => [row, question]));
  for (const each of asked) {
    if (isCanonicallyEqual(present.get(each.row), each.question))
      engine.setRowTakings(each.row.id, Number(choiceOf(each)));
  }
  return settleTakings(day);
}
