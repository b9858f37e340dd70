// «Рабочий день», by whoever runs a city's day.
import type { World } from "../../../server/ground/world";
import { TEST_DATE } from "../../../server/in-process";
import { heldFact } from "../facts-office";
import {
  agreedFacts,
  type CARD_FIELDS,
  cardFact,
  closedFact,
  type Facts,
  isClosed,
  isSeeded,
  newShiftFact,
  sumFact,
  teachingFacts,
} from "../ledger";
import type { Person } from "../person";
import { CARD } from "./card";
import { type Action, typeSum } from "./hands";

/** Where everybody works on this evening. */
export const CITY = "Северогорск";

async function addShift(me: Person): Promise<void> {
  await me.goTo("today");
  if ((await me.city()) !== CITY) return;
  const name = me.spare();
  await me.press("[data-workday-add-row]");
  const last = me.page.locator(".beta-row:not([data-saved-id]), .beta-row[data-saved-id='']").last();
  await last.locator("[data-field=employee]").click();
  await me.page.keyboard.type(name, { delay: 60 });
  me.means(() => newShiftFact(name), "#saveState");
  await me.key("Tab");
  await me.answer();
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

async function decideHeldCheck(me: Person, world: World): Promise<void> {
  await me.goTo("today");
  const { row, id } = await me.any("[data-guard-key]:has([data-check-guard-action=approve])", "data-guard-key");
  const decision = me.pick(["approve", "reject"]);
  const button = `${row} [data-check-guard-action=${decision}]`;
  if (!(await me.seen(button).isVisible())) await me.press(`${row} summary`);
  await me.press(button);
  await me.type("#appPromptDialog[open] textarea", "Сверили с фотографом");
  me.means(() => heldFact(world, id, decision));
  await me.press("#appPromptDialog[open] [type=submit]");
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
async function keepTakings(me: Person, noteAgreed: () => void): Promise<void> {
  const dialog = "#closingTakings[open]";
  if (!(await me.seen(dialog).isVisible())) return;
  noteAgreed();
  for (const question of await me.page.locator(`${dialog} fieldset`).all())
    await question.locator("input").first().check();
  await me.press(`${dialog} [type=submit]`);
}

const MISSING: Record<string, { text: string; fact?: (typeof CARD_FIELDS)[number]; value?: string }> = {
  location: { text: "Причал", fact: "location_name" },
  camera: { text: "R6" },
  startedAt: { text: "1200", fact: "start_time", value: "12:00" },
  endedAt: { text: "2110", fact: "end_time", value: "21:10" },
};

/** Answers whether something was missing. */
async function fillInMissing(me: Person, world: World): Promise<boolean> {
  const lacking = "[data-field][aria-invalid=true]";
  let count = 0;
  for (; count < 12 && (await me.seen(`.beta-row ${lacking}`).isVisible()); count++) {
    const { id } = await me.any(`.beta-row:has(${lacking})`, "data-row-id");
    // Its mark goes with the first letter.
    const row = `.beta-row[data-row-id="${id}"]`;
    const name = (await me.seen(`${row} ${lacking}`).getAttribute("data-field")) ?? "";
    const missing = MISSING[name];
    if (!missing) return false;
    const { text, fact, value = text } = missing;
    await me.retype(`${row} [data-field=${name}]`, text);
    const shift = (await me.seen(row).getAttribute("data-saved-id")) || id;
    if (fact && isSeeded(world, shift)) me.means(() => cardFact(world, shift, fact, value), "#saveState");
    await me.key(me.pick(["Tab", "Enter"]));
    await me.listen();
  }
  return count > 0;
}

/** Whoever is in the plan and has no shift did not come. */
async function noteAbsent(me: Person, world: World): Promise<void> {
  const absent = "#dayPlanDialog[open] [data-dp-no-show]";
  let count = 0;
  for (; count < 12 && (await me.seen(absent).isVisible()); count++) {
    const { row, id } = await me.any(absent, "data-dp-no-show");
    me.means(() => ({ ...teachingFacts(world), [`target of row ${id}`]: 0 }), "[data-dp-status]");
    await me.press(row);
    await me.seen(row).waitFor({ state: "hidden" });
    await me.listen();
  }
  if (count) await me.key("Escape");
}

/** Of what a colleague has changed meanwhile, one's own version holds. */
async function settleCards(me: Person): Promise<void> {
  const question = ".workday-note.is-conflict :is([data-workday-takings=own], [data-workday-resolve-conflicts])";
  for (let count = 0; count < 6 && (await me.seen(question).isVisible()); count++) {
    await me.press(question);
    await me.answer();
    await me.pause(500, 1000);
  }
}

async function goToToday(me: Person): Promise<void> {
  await me.goTo("today");
  if ((await me.city()) !== CITY) {
    await me.press("#citySwitcherButton");
    await me.press(`.city-switcher-option:has-text("${CITY}")`);
  }
  for (let date = await me.valueOf("#businessDate"); date !== TEST_DATE; date = await me.valueOf("#businessDate"))
    await me.press(`[data-date-step="${date < TEST_DATE ? 1 : -1}"]`);
}

/** The questions before it name what goes into the books. */
export async function closeDay(me: Person, world: World): Promise<void> {
  await goToToday(me);
  const [city, date] = [await me.city(), await me.valueOf("#businessDate")];
  for (let tries = 0; tries < 8 && !isClosed(world, city, date); tries++) {
    await settleCards(me);
    const agreed: Facts = {};
    me.means(() => ({ ...closedFact(city, date, true), ...agreed }));
    await me.press("#closeShiftButton");
    for (let questions = 0; questions < 3; questions++) {
      await me.answer();
      await keepTakings(me, () => Object.assign(agreed, agreedFacts(world, city, date)));
    }
    // While it is on its way, the button is shut.
    await me.seen("#closeShiftButton:enabled").waitFor();
    await me.listen();
    if (!(await fillInMissing(me, world))) await noteAbsent(me, world);
  }
}

/** Mostly it is too early. */
const closeDayEarly: Action = async (me, world) => {
  if (me.chance(0.3)) await closeDay(me, world);
};

/** Not everybody may. */
export async function openClosedDay(me: Person, world: World): Promise<void> {
  await goToToday(me);
  const [city, date] = [await me.city(), await me.valueOf("#businessDate")];
  if (!isClosed(world, city, date)) return;
  await me.seen("#reopenShiftButton").waitFor();
  me.means(() => closedFact(city, date, false));
  await me.press("#reopenShiftButton");
  for (let questions = 0; questions < 2; questions++) await me.answer();
}

async function turnToAnotherDay(me: Person): Promise<void> {
  await me.goTo("today");
  const date = await me.valueOf("#businessDate");
  const step = date === TEST_DATE ? me.pick([1, -1]) : date < TEST_DATE ? 1 : -1;
  await me.press(`[data-date-step="${step}"]`);
}

export const WORKDAY: Record<string, Action> = {
  ...CARD,
  "adds a shift": addShift,
  "enters a check for somebody": enterCheckForSomebody,
  "corrects a check": correctCheck,
  "deletes a check": deleteCheck,
  "decides about a held check": decideHeldCheck,
  "reports the cash": reportCash,
  "plans somebody's takings": planSomebody,
  "closes the day": closeDayEarly,
  "turns to another day": turnToAnotherDay,
};
