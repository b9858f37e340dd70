// What each colleague may do next. An action goes by clicks and keys alone, and says what it means before its last press.
import type { World } from "../../server/ground/world";
import { TEST_DATE } from "../../server/in-process";
import { agreedFact, type Facts, issuedFact, sumFact, takingsFact, typedFact } from "./ledger";
import type { Person } from "./person";

type Action = (me: Person, world: World) => Promise<void>;

/** Into a field that saves itself. Whoever notices a slip types anew while the first sum is still on its way. */
async function typeSum(me: Person, field: string, draw: () => number, meant: (sum: number) => Facts, toldAt: string) {
  for (let isAgain = false, isSlip = true; isSlip; isAgain = true) {
    const sum = draw();
    await me.type(field, sum);
    // Whose page was loaded anew has to leave it.
    if (isAgain) me.takeBack();
    isSlip = me.chance(0.3);
    me.means(() => meant(sum), toldAt);
    await me.key(me.pick(["Tab", "Enter"]));
  }
}

async function typeTakings(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row", "data-saved-id");
  const field = `${row} [data-field=revenue]`;
  const before = Number((await me.valueOf(field)) || 0);
  await typeSum(
    me,
    field,
    () => before + me.sum(),
    (takings) => takingsFact(world, id, takings),
    "#saveState",
  );
}

async function typeBonus(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row", "data-saved-id");
  const field = `${row} [data-field=bonus]`;
  if (!(await me.seen(field).isVisible())) await me.press(`${row} [data-beta-toggle]`);
  await typeSum(me, field, me.sum, (bonus) => typedFact(world, id, "bonus", bonus), "#saveState");
}

async function handOutGoods(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row", "data-saved-id");
  const more = `${row} [data-addon-delta="1"]`;
  if (!(await me.seen(more).isVisible())) await me.press(`${row} [data-beta-toggle]`);
  const product = (await me.seen(more).getAttribute("data-addon-issue")) ?? "";
  const issued = Number(await me.seen(`${row} .addon-stepper output`).innerText()) + 1;
  me.means(() => issuedFact(world, id, product, issued));
  await me.press(more);
}

async function answerWhoseTakings(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row:has([data-workday-takings])", "data-saved-id");
  const own = Number(await me.valueOf(`${row} [data-field=revenue]`));
  const keepsOwn = me.chance(0.5);
  if (keepsOwn) me.means(() => takingsFact(world, id, own), "#saveState");
  await me.press(`${row} [data-workday-takings=own]${keepsOwn ? "" : " + button"}`);
}

/** Whether a check that came after a typed total was in it. */
async function answerForAddedChecks(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row:has([data-workday-set-takings])", "data-saved-id");
  const taken = me.seen(`${row} [data-workday-set-takings] ~ button`);
  const isInIt = me.chance(0.5) && (await taken.isVisible());
  const answer = isInIt ? taken : me.seen(`${row} [data-workday-set-takings]`);
  const takings = Number(await answer.getAttribute("data-workday-set-takings"));
  me.means(() => (isInIt ? takingsFact(world, id, takings) : agreedFact(world, id)), "#saveState");
  await me.press(`${row} [data-workday-set-takings="${takings}"]`);
  if (isInIt) await me.answer();
}

async function enterCheckForSomebody(me: Person): Promise<void> {
  await me.goTo("today");
  await me.press("[data-workday-manual-check-open]");
  await me.choose("#workdayManualCheckEmployee");
  const sum = me.sum();
  await me.type("#workdayManualCheckAmount", sum);
  me.means(() => ({ [`check of ${sum}`]: sum }));
  await (me.chance(0.5) ? me.key("Enter") : me.press("#workdayManualCheckSubmit"));
}

async function correctCheck(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any("[data-edit-check-adm]", "data-edit-check-adm");
  const sum = me.sum();
  await me.press(row);
  await me.type(".check-editor input", sum);
  me.means(() => ({ [sumFact(world, "check", id)]: sum }));
  await me.key("Enter");
  await me.answer();
}

async function deleteCheck(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any("[data-delete-check-adm]", "data-delete-check-adm");
  await me.press(row);
  me.means(() => ({ [sumFact(world, "check", id)]: 0 }));
  await me.answer();
}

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

async function enterLead(me: Person): Promise<void> {
  await me.goTo("leads");
  await me.press("#addLeadButton");
  const name = me.name();
  await me.type("#leadForm [name=name]", name);
  await me.press('#leadForm button:has-text("Avito")');
  me.means(() => ({ [`lead ${name}`]: 1 }));
  await me.press("#leadForm [type=submit]");
}

async function bookInterview(me: Person): Promise<void> {
  await me.goTo("leads");
  const { row, id } = await me.any("[data-lead-action=convert]", "data-lead-id");
  await me.press(row);
  const time = `1${me.pick([1, 3, 5, 7])}:${me.pick([10, 20, 40])}`;
  await me.type("#interviewDialog [name=time]", time.replace(":", ""));
  me.means(() => ({ [`interview of lead ${id} at ${time}`]: 1 }));
  await me.press("#interviewDialog [type=submit]");
}

async function enterOwnCheck(me: Person): Promise<void> {
  await me.press('#checkAddBtn, [data-check-add=""]');
  const sum = me.sum();
  await me.type("#checkAmountInput", sum);
  me.means(() => ({ [`check of ${sum}`]: sum }));
  await (me.chance(0.5) ? me.key("Enter") : me.press("#checkSubmit"));
}

/** The manager may have typed the day's total by the time it arrives. */
async function enterOwnCheckInATunnel(me: Person): Promise<void> {
  const network = me.page.context();
  await network.setOffline(true);
  try {
    await enterOwnCheck(me);
    await me.pause(4000, 12_000);
  } finally {
    await network.setOffline(false);
  }
}

async function openTab(me: Person, tab: string, mark: string): Promise<void> {
  if (await me.seen(mark).isVisible()) return;
  await me.press("#portalNavToggle");
  await me.press(`[data-portal-tab=${tab}]`);
}

async function correctOwnCheck(me: Person, world: World): Promise<void> {
  await openTab(me, "checks", "#checkAddBtn");
  const { row, id } = await me.any("[data-edit-check]", "data-edit-check");
  await me.press(row);
  const sum = me.sum();
  await me.type("#checkAmountInput", sum);
  me.means(() => ({ [sumFact(world, "check", id)]: sum }));
  await me.press("#checkSubmit");
}

async function sellGoods(me: Person): Promise<void> {
  await openTab(me, "today", "[data-addon-open]");
  await me.press("[data-addon-open]");
  await me.press("#addonSaleForm [data-addon-select]");
  const sum = me.sum();
  await me.type("#addonSaleForm [data-addon-unit-price]", sum);
  me.means(() => ({ [`add-on sale of ${sum}`]: sum }));
  await me.press("#addonSaleSubmit");
}

async function reportCash(me: Person): Promise<void> {
  await me.goTo("today");
  const [city, date] = [await me.city(), await me.valueOf("#businessDate")];
  await me.press("#shiftReportButton");
  const sum = me.sum();
  await me.type("#shiftReportCash", sum);
  me.means(() => ({ [`cash of ${city}, ${date}`]: sum }));
  await me.press("#shiftReportForm [type=submit]");
}

async function planSomebody(me: Person): Promise<void> {
  await me.goTo("today");
  await me.press("[data-dp-open]");
  const { row, id } = await me.any("#dayPlanDialog [data-dp-row]", "data-dp-row");
  await typeSum(
    me,
    `${row} [name=minimumTarget]`,
    me.sum,
    (sum) => ({ [`target of row ${id}`]: sum }),
    "[data-dp-status]",
  );
}

/** Or opens it again, if somebody has closed it. */
async function closeDay(me: Person): Promise<void> {
  await me.goTo("today");
  const [city, date] = [await me.city(), await me.valueOf("#businessDate")];
  const isClosed = await me.seen("#reopenShiftButton").isVisible();
  // Not everybody may open a closed day.
  if (!isClosed && !(await me.seen("#closeShiftButton").isVisible())) return;
  me.means(() => ({ [`closed days: ${city}, ${date}`]: Number(!isClosed) }));
  await me.press(isClosed ? "#reopenShiftButton" : "#closeShiftButton");
  // The second question names what goes into the books.
  for (let questions = 0; questions < 2; questions++) await me.answer();
}

async function turnToAnotherDay(me: Person): Promise<void> {
  await me.goTo("today");
  const date = await me.valueOf("#businessDate");
  const step = date === TEST_DATE ? me.pick([1, -1]) : date < TEST_DATE ? 1 : -1;
  await me.press(`[data-date-step="${step}"]`);
}

async function turnToAnotherCity(me: Person): Promise<void> {
  await me.press("#citySwitcherButton");
  await me.press(`.city-switcher-option:nth-child(${me.pick([1, 1, 2])})`);
}

const OFFICE: Record<string, Action> = {
  "types takings": typeTakings,
  "types takings again": typeTakings,
  "answers whose takings hold": answerWhoseTakings,
  "answers for added checks": answerForAddedChecks,
  "types a bonus": typeBonus,
  "hands out goods": handOutGoods,
  "enters a check for somebody": enterCheckForSomebody,
  "corrects a check": correctCheck,
  "deletes a check": deleteCheck,
  "enters an expense": enterExpense,
  "corrects an expense": correctExpense,
  "pays out": payOut,
  "reports the cash": reportCash,
  "plans somebody's takings": planSomebody,
  "closes or opens the day": closeDay,
  "turns to another day": turnToAnotherDay,
};

const PHOTOGRAPHER = {
  "enters a check": enterOwnCheck,
  "enters a check in a tunnel": enterOwnCheckInATunnel,
  "corrects a check": correctOwnCheck,
  "sells goods": sellGoods,
};

export const ACTIONS: Record<string, Record<string, Action>> = {
  manager: { ...OFFICE, "gives a task": giveTask },
  regional: { ...OFFICE, "turns to another city": turnToAnotherCity },
  recruiter: { "enters a lead": enterLead, "books an interview": bookInterview },
  photographer: PHOTOGRAPHER,
  photographer2: PHOTOGRAPHER,
};
