// «Рабочий день», by whoever runs a city's day.
import type { World } from "../../../server/ground/world";
import { TEST_DATE } from "../../../server/in-process";
import {
  agreedFact,
  freeNames,
  isSeeded,
  issuedFact,
  personFact,
  sumFact,
  takingsFact,
  timeFact,
  typedFact,
} from "../ledger";
import type { Person } from "../person";
import { type Action, typeSum } from "./hands";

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

/** Whoever notices a wrong name corrects it at once, or only once something else has been typed. */
async function nameSomebody(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row", "data-saved-id");
  if (!isSeeded(world, id)) return;
  const field = `${row} [data-field=employee]`;
  if (!(await me.seen(field).isVisible())) await me.press(`${row} [data-beta-toggle]`);
  for (let isSlip = true; isSlip; ) {
    const name = me.pick(freeNames(world, me.login));
    // The question whose checks they are shows the slip.
    if (await me.seen("dialog[open]").isVisible()) await me.key("Escape");
    await me.press(field);
    await me.key("Control+a");
    await me.type(field, name);
    isSlip = me.chance(0.4);
    if (!isSlip) me.means(() => personFact(world, id, name), "#saveState");
    await me.key("Tab");
    if (isSlip) await me.pause(100, 2500);
  }
  await me.answer();
}

async function addShift(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const name = me.pick(freeNames(world, me.login));
  await me.press("[data-workday-add-row]");
  const last = me.page.locator(".beta-row:not([data-saved-id]), .beta-row[data-saved-id='']").last();
  await last.locator("[data-field=employee]").click();
  await me.page.keyboard.type(name, { delay: 60 });
  me.means(() => ({ [`person of a new shift: ${name}`]: 1 }), "#saveState");
  await me.key("Tab");
  await me.answer();
}

async function typeTime(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any(".beta-row", "data-saved-id");
  if (!isSeeded(world, id)) return;
  const end = me.chance(0.6);
  const field = `${row} [data-field=${end ? "endedAt" : "startedAt"}]`;
  if (!(await me.seen(field).isVisible())) await me.press(`${row} [data-beta-toggle]`);
  const time = `${end ? 20 : 10}:${me.pick([11, 12, 13, 14, 15, 16, 17, 18, 21, 22, 23, 24, 25, 26]) + (me.login === "manager" ? 0 : 30)}`;
  await me.press(field);
  await me.key("Control+a");
  await me.type(field, time.replace(":", ""));
  me.means(() => timeFact(world, id, end ? "end_time" : "start_time", time), "#saveState");
  await me.key("Tab");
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

/** Where the closing asks which takings are right, they stay as they are. */
async function keepTakings(me: Person): Promise<void> {
  const dialog = "#closingTakings[open]";
  if (!(await me.seen(dialog).isVisible())) return;
  for (const question of await me.page.locator(`${dialog} fieldset`).all())
    await question.locator("input").first().check();
  await me.press(`${dialog} [type=submit]`);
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
  // The last question names what goes into the books.
  for (let questions = 0; questions < 2; questions++) {
    await me.answer();
    await keepTakings(me);
  }
  await me.answer();
}

async function turnToAnotherDay(me: Person): Promise<void> {
  await me.goTo("today");
  const date = await me.valueOf("#businessDate");
  const step = date === TEST_DATE ? me.pick([1, -1]) : date < TEST_DATE ? 1 : -1;
  await me.press(`[data-date-step="${step}"]`);
}

export const WORKDAY: Record<string, Action> = {
  "types takings": typeTakings,
  "types takings again": typeTakings,
  "answers whose takings hold": answerWhoseTakings,
  "answers for added checks": answerForAddedChecks,
  "types a bonus": typeBonus,
  "names somebody on a card": nameSomebody,
  "names somebody on a card again": nameSomebody,
  "adds a shift": addShift,
  "types a time": typeTime,
  "hands out goods": handOutGoods,
  "enters a check for somebody": enterCheckForSomebody,
  "corrects a check": correctCheck,
  "deletes a check": deleteCheck,
  "reports the cash": reportCash,
  "plans somebody's takings": planSomebody,
  "closes or opens the day": closeDay,
  "turns to another day": turnToAnotherDay,
};
