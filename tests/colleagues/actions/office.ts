// The rest of a manager's and a regional manager's week.
import type { World } from "../../../server/ground/world";
import { metFact, noteFact } from "../facts-office";
import { saidFact, taskFact } from "../facts-people";
import { sumFact } from "../ledger";
import type { Person } from "../person";
import { BOOKINGS } from "./bookings";
import type { Action } from "./hands";
import { noteCall } from "./recruiter";
import { STOCK } from "./stock";

async function enterExpense(me: Person): Promise<void> {
  await me.goTo("finance");
  await me.press("#financeAdd");
  const sum = me.sum();
  await me.type("#expenseForm [name=amount]", sum);
  me.means(() => ({ [`expense of ${sum}`]: sum }));
  await (me.chance(0.5) ? me.key("Enter") : me.press("#expenseForm [type=submit]"));
  await me.answer();
}

async function correctExpense(me: Person, world: World): Promise<void> {
  await me.goTo("finance");
  const { row, id } = await me.any("[data-id]:has([data-edit=amount])", "data-id");
  const field = `${row} [data-edit=amount]`;
  const sum = me.sum();
  await me.type(field, sum);
  me.means(() => ({ [sumFact(world, "expense", id)]: sum }));
  await me.key(me.pick(["Tab", "Enter"]));
  await me.answer();
}

async function payOut(me: Person): Promise<void> {
  await me.goTo("payroll");
  const { row } = await me.any("[data-payout-emp]", "data-payout-emp");
  await me.press(row);
  const sum = me.sum();
  await me.type("#payoutForm [name=amount]", sum);
  me.means(() => ({ [`payout of ${sum}`]: sum }));
  await (me.chance(0.5) ? me.key("Enter") : me.press("#payoutForm [type=submit]"));
  await me.answer();
}

async function giveTask(me: Person): Promise<void> {
  await me.goTo("tasks");
  await me.press("[data-tbx-create]");
  const title = `Позвонить: ${me.name()}`;
  await me.type("#taskTitle", title);
  await me.press("[data-tsk-asg-search]");
  await me.press("[data-tsk-asg]");
  await me.type("[data-rudate-for=taskDue]", "20072026");
  me.means(() => ({ [`task ${title}`]: 1 }));
  await me.press("#taskForm [type=submit]");
}

/** The row whose buttons are wanted. */
async function openTask(me: Person, which = "[data-tbx-select]"): Promise<string> {
  await me.goTo("tasks");
  const { row, id } = await me.any(which, "data-tbx-select");
  if ((await me.seen(row).getAttribute("aria-expanded")) !== "true") await me.press(row);
  return id;
}

async function commentOnTask(me: Person): Promise<void> {
  const id = await openTask(me);
  const text = `Спросить: ${me.name()}`;
  await me.type(`[data-tbx-comment="${id}"]`, text);
  me.means(() => saidFact(text));
  await me.key("Enter");
}

async function returnTask(me: Person): Promise<void> {
  await me.goTo("tasks");
  const { row, id } = await me.any("[data-tbx-action=return]", "data-tbx-id");
  await me.press(row);
  const text = `Переделать: ${me.name()}`;
  await me.type("#taskReturnText", text);
  me.means(() => ({ ...taskFact(id, "in_progress"), ...saidFact(text) }));
  await me.press("dialog[open]:has(#taskReturnText) [type=submit]");
}

async function acceptTask(me: Person): Promise<void> {
  await me.goTo("tasks");
  const { row, id } = await me.any("[data-tbx-action=done]", "data-tbx-id");
  me.means(() => taskFact(id, "done"));
  await me.press(row);
}

async function noteCallAsManager(me: Person): Promise<void> {
  await me.goTo("interviews");
  await me.press("[data-hire-kind=leads]");
  await noteCall(me);
}

async function markInterview(me: Person): Promise<void> {
  await me.goTo("interviews");
  const { row, id } = await me.any("[data-ivb-toggle]", "data-ivb-toggle");
  if ((await me.seen(row).getAttribute("aria-expanded")) !== "true") await me.press(row);
  const actions = `.iv-actions[data-interview-id="${id}"]`;
  await me.seen(actions).waitFor();
  if (await me.seen(`${actions} .iv-more summary`).isVisible()) await me.press(`${actions} .iv-more summary`);
  const { row: mark, id: status } = await me.any(`${actions} [data-interview-status]`, "data-interview-status");
  me.means(() => metFact(id, status));
  await me.press(mark);
  await me.answer();
}

async function noteDay(me: Person): Promise<void> {
  await me.goTo("summary");
  // Until the notes have been read, their fields take no letter.
  const { row, id } = await me.any("[data-note]:not([readonly])", "data-note");
  const [city, text] = [await me.city(), `Сломался принтер: ${me.name()}`];
  await me.retype(row, text);
  me.means(() => noteFact(city, id, text));
  await me.key(me.pick(["Tab", "Enter"]));
}

async function turnToAnotherCity(me: Person): Promise<void> {
  await me.press("#citySwitcherButton");
  await me.press(`.city-switcher-option:nth-child(${me.pick([1, 1, 2])})`);
}

export const OFFICE: Record<string, Action> = {
  "enters an expense": enterExpense,
  "corrects an expense": correctExpense,
  "pays out": payOut,
  "gives a task": giveTask,
  "comments on a task": commentOnTask,
  "returns a task": returnTask,
  "accepts a task": acceptTask,
  "notes a call on a lead": noteCallAsManager,
  "marks an interview": markInterview,
  "notes something on a day": noteDay,
  ...BOOKINGS,
  ...STOCK,
};

export const REGIONAL: Record<string, Action> = { "turns to another city": turnToAnotherCity };
