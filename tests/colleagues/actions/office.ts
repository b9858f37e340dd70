// The rest of a manager's and a regional manager's week.
import type { World } from "../../../server/ground/world";
import { sumFact } from "../ledger";
import type { Person } from "../person";
import type { Action } from "./hands";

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

async function turnToAnotherCity(me: Person): Promise<void> {
  await me.press("#citySwitcherButton");
  await me.press(`.city-switcher-option:nth-child(${me.pick([1, 1, 2])})`);
}

export const OFFICE: Record<string, Action> = {
  "enters an expense": enterExpense,
  "corrects an expense": correctExpense,
  "pays out": payOut,
};

export const MANAGER: Record<string, Action> = { "gives a task": giveTask };

export const REGIONAL: Record<string, Action> = { "turns to another city": turnToAnotherCity };
