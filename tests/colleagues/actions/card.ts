// One person's card of the workday, by whoever runs a city's day.

import { LEVEL_TO_CODE } from "../../../lib/domain/levels";
import type { World } from "../../../server/ground/world";
import {
  ANYTHING,
  agreedFact,
  type CARD_FIELDS,
  cardFact,
  deletedFacts,
  isSeeded,
  issuedFact,
  newShiftFact,
  personFact,
  takingsFact,
  typedFact,
} from "../ledger";
import type { Person } from "../person";
import { type Action, typeSum } from "./hands";

interface Card {
  row: string;
  id: string;
}

/** A press is refused where another card has just come to its place, and an Escape may fold the card again. */
async function unfold(me: Person, row: string): Promise<void> {
  for (let tries = 0; tries < 3 && !(await me.seen(`${row} [data-field=employee]`).isVisible()); tries++) {
    await me.press(`${row} [data-beta-toggle]`);
    await me.pause(300, 600);
  }
}

/** On a closed day nobody types. */
async function anyCard(me: Person, selector = ".beta-row"): Promise<Card> {
  await me.goTo("today");
  const card = await me.any(selector, "data-saved-id");
  if (await me.seen("#workdayClosed").isVisible()) throw new Error("the day is closed");
  return card;
}

async function openCard(me: Person): Promise<Card> {
  const card = await anyCard(me);
  await unfold(me, card.row);
  return card;
}

async function typeTakings(me: Person, world: World): Promise<void> {
  const { row, id } = await anyCard(me);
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
  const { row, id } = await openCard(me);
  await typeSum(me, `${row} [data-field=bonus]`, me.sum, (bonus) => typedFact(world, id, "bonus", bonus), "#saveState");
}

/**
 * Whoever notices a wrong name corrects it at once, or only once something else has been typed. If the card holds checks, they may
 * be the former's, and then the new name gets a shift of its own.
 */
async function nameSomebody(me: Person, world: World): Promise<void> {
  const { row, id } = await openCard(me);
  if (!isSeeded(world, id)) return;
  const field = `${row} [data-field=employee]`;
  let name = me.spare();
  const slips = me.pick([0, 1, 1, 2]);
  for (let slip = 0; slip < slips; slip++, name = me.spare()) {
    await me.retype(field, name);
    // Whoever can't come back to it leaves it there.
    me.means(() => personFact(world, id, ANYTHING), "#saveState");
    await me.key("Tab");
    // The right one has to be looked up, and meanwhile the slip is on its way.
    await me.press(field);
    await me.pause(200, 1800);
    // The question whose checks they are shows the slip.
    if (await me.seen("dialog[open]").isVisible()) await me.key("Escape");
    await unfold(me, row);
  }
  await me.retype(field, name);
  me.takeBack(slips);
  me.means(() => personFact(world, id, name), "#saveState");
  await me.key("Tab");
  const question = me.seen(`#confirmDialog[open]:has-text("→ ${name}")`);
  const isAsked = await question.waitFor({ timeout: 2500 }).then(
    () => true,
    () => false,
  );
  if (!isAsked || me.chance(0.5)) return me.answer();
  me.takeBack();
  me.means(() => newShiftFact(name), "#saveState");
  await me.press("#confirmDialog[open] #confirmCancelBtn");
}

async function typeTime(me: Person, world: World): Promise<void> {
  const { row, id } = await openCard(me);
  if (!isSeeded(world, id)) return;
  const isEnd = me.chance(0.6);
  const minute = me.pick([11, 12, 13, 14, 15, 16, 17, 18, 21, 22, 23, 24, 25, 26]) + (me.login === "manager" ? 0 : 30);
  const time = `${isEnd ? 20 : 10}:${minute}`;
  await me.retype(`${row} [data-field=${isEnd ? "endedAt" : "startedAt"}]`, time.replace(":", ""));
  me.means(() => cardFact(world, id, isEnd ? "end_time" : "start_time", time), "#saveState");
  await me.key("Tab");
}

async function chooseLevel(me: Person, world: World): Promise<void> {
  const { row, id } = await openCard(me);
  if (!isSeeded(world, id)) return;
  const field = `${row} [data-field=status]`;
  const before = await me.valueOf(field);
  const level = me.pick(["СП", "Н", "Ш", "СШ", "ПРО"].filter((each) => each !== before));
  me.means(() => cardFact(world, id, "level_code", LEVEL_TO_CODE[level] ?? level), "#saveState");
  await me.select(field, level);
}

async function fillIn(
  me: Person,
  world: World,
  name: string,
  field: (typeof CARD_FIELDS)[number],
  options: string,
): Promise<void> {
  const { row, id } = await openCard(me);
  if (!isSeeded(world, id)) return;
  const offered = await me.page
    .locator(`${options} option`)
    .evaluateAll((all) => all.map((one) => Reflect.get(one, "value")));
  const before = await me.valueOf(`${row} [data-field=${name}]`);
  const text = String(me.pick(offered.filter((each) => /^\p{Lu}/u.test(each) && each !== before)));
  await me.retype(`${row} [data-field=${name}]`, text);
  me.means(() => cardFact(world, id, field, text), "#saveState");
  await me.key("Tab");
}

const choosePoint: Action = (me, world) => fillIn(me, world, "location", "location_name", "#pointNamesList");
const nameTrainer: Action = (me, world) => fillIn(me, world, "trainee", "trainee_name", "#traineeNamesList");

async function handOutGoods(me: Person, world: World): Promise<void> {
  const { row, id } = await openCard(me);
  const more = `${row} [data-addon-delta="1"]`;
  const product = (await me.seen(more).getAttribute("data-addon-issue")) ?? "";
  const issued = Number(await me.seen(`${row} .addon-stepper output`).innerText()) + 1;
  me.means(() => issuedFact(world, id, product, issued));
  await me.press(more);
}

async function answerWhoseTakings(me: Person, world: World): Promise<void> {
  const { row, id } = await anyCard(me, ".beta-row:has([data-workday-takings])");
  const own = Number(await me.valueOf(`${row} [data-field=revenue]`));
  const keepsOwn = me.chance(0.5);
  if (keepsOwn) me.means(() => takingsFact(world, id, own), "#saveState");
  await me.press(`${row} [data-workday-takings=own]${keepsOwn ? "" : " + button"}`);
}

/** Whether a check that came after a typed total was in it. */
async function answerForAddedChecks(me: Person, world: World): Promise<void> {
  const { row, id } = await anyCard(me, ".beta-row:has([data-workday-set-takings])");
  const taken = me.seen(`${row} [data-workday-set-takings] ~ button`);
  const isInIt = me.chance(0.5) && (await taken.isVisible());
  const answer = isInIt ? taken : me.seen(`${row} [data-workday-set-takings]`);
  const takings = Number(await answer.getAttribute("data-workday-set-takings"));
  me.means(() => (isInIt ? takingsFact(world, id, takings) : agreedFact(world, id)), "#saveState");
  await me.press(`${row} [data-workday-set-takings="${takings}"]`);
  if (isInIt) await me.answer();
}

async function deleteShift(me: Person, world: World): Promise<void> {
  const { row, id } = await openCard(me);
  await me.press(`${row} [data-delete-row]`);
  me.means(() => deletedFacts(world, id), "#saveState");
  await me.answer();
  // Until then, the state speaks of what was saved before.
  await me.seen("dialog[open]").waitFor({ state: "hidden", timeout: 8000 });
}

export const NAMING = "names somebody on a card";

/** All that one card takes. Whoever has lost the network goes on with the same one. */
export const CARD: Record<string, Action> = {
  "types takings": typeTakings,
  "types takings again": typeTakings,
  "answers whose takings hold": answerWhoseTakings,
  "answers for added checks": answerForAddedChecks,
  "types a bonus": typeBonus,
  [NAMING]: nameSomebody,
  "names somebody on a card again": nameSomebody,
  "types a time": typeTime,
  "chooses a level": chooseLevel,
  "chooses a point": choosePoint,
  "names a trainer": nameTrainer,
  "hands out goods": handOutGoods,
  "deletes a shift": deleteShift,
};
