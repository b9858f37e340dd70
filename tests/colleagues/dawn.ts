// What stands before the day begins: enough for everybody to decide about.

import { bonusesOf } from "../../server/bonuses/records";
import { newId } from "../../server/ground/records";
import { cityByCode } from "../../server/ground/rights";
import type { World } from "../../server/ground/world";
import { tasksOf } from "../../server/tasks/records";
import { guardedChecksOf } from "../../server/workday/check-guard";
import { dayOf } from "../../server/workday/days";
import { type App, TEST_DATE } from "../support/app";
import { sparePeople } from "./person";

const CITY = "severogorsk";
/** No other check has these. */
const HELD_SUMS = [709, 719, 729, 739, 749, 759];
const FOR_DECISION = ["Вышел за коллегу", "Обучил новичка", "Починил принтер"];
const FOR_REVIEW = ["Вымыть витрину", "Сверить размен", "Проверить вспышки", "Забрать рамки", "Сдать пропуск"];

/** The bots of another city have trouble by themselves. */
function holdChecks(world: World): void {
  const city = cityByCode(world, CITY);
  const [sample] = world.cities.flatMap(guardedChecksOf);
  if (!sample) throw new Error("no city holds a check");
  const { shifts } = dayOf(city, TEST_DATE);
  for (const [place, amount] of HELD_SUMS.entries()) {
    const { employee_id: employeeId, employee_name: employeeName } = shifts[place % 3]?.fields ?? {};
    const identity = { ...sample.identity, value: String(employeeId) };
    const held = { city: city.code, employeeId, employeeName, identity, amount };
    guardedChecksOf(city).push(Object.assign({ ...sample, eventKey: `${CITY}:held:${amount}` }, held));
  }
}

function handInTasks(world: World): void {
  const sample = tasksOf(world).find(({ city, status }) => city.code === CITY && status === "review");
  if (!sample) throw new Error("no task waits for its review");
  for (const title of FOR_REVIEW)
    tasksOf(world).push({
      ...structuredClone({ ...sample, city: undefined }),
      city: sample.city,
      title,
      id: Number(newId(world)),
    });
}

function proposeBonuses(world: World): void {
  const bonuses = bonusesOf(cityByCode(world, CITY));
  const sample = bonuses.find(({ decision }) => !decision);
  if (!sample) throw new Error("no bonus waits for a decision");
  for (const reason of FOR_DECISION) bonuses.push({ ...sample, reason, id: newId(world) });
}

export function prepareDay({ world, api }: App, lastDigits: readonly number[]): void {
  const { shifts } = dayOf(cityByCode(world, CITY), TEST_DATE);
  for (const { fields } of shifts) fields.end_time ||= "21:00";
  // Without it nobody can close the day.
  const [first] = shifts;
  if (first) first.fields.location_name = "";
  holdChecks(world);
  handInTasks(world);
  proposeBonuses(world);
  const owner = api("owner");
  // Whoever has no level yet is looked up anew when they are named.
  for (const [place, full_name] of lastDigits.flatMap(sparePeople).entries())
    void owner.post("/api/employees", { city: CITY, full_name, status: "active", level_code: place % 2 ? "" : "N" });
}
