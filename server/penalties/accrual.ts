// At the rule's time of day every city is looked through once: what has ended and is not closed costs it another step.
import { addDaysIso, cityOperationalDateIso } from "../../lib/domain/dates";
import type { DueWork } from "../ground/due-work";
import { cityRecords } from "../ground/records";
import { citiesInUse } from "../ground/rights";
import type { Author, City } from "../ground/world";
import { isMoneyLocked } from "../summary/money-guard";
import { dayOf, momentOn, peekDay } from "../workday/days";
import { liveShifts } from "../workday/records";
import { noteOutsideChange } from "../workday/trails";
import { amountOf, type Penalty, type PenaltyStep, penaltiesOf } from "./records";
import { LAST_STAGE, penaltyAt, ruleOf } from "./rule";
import { penaltyTrail } from "./trail";

/** The last business date on which the city was looked through. */
const checkedUntil = cityRecords("penalties.checkedUntil", () => ({ date: "" }));

/** A day that was closed and opened again, for a correction, was closed in time. */
function isOverdue(city: City, date: string): boolean {
  const day = peekDay(city, date);
  // A day without live shifts had nothing to close, so it is not charged.
  return !day.wasClosed && liveShifts(day).length > 0;
}

/**
 * Adds at most one step to the case of sourceDate; date is the day of the check, to which the step
 * is posted.
 */
function charge(author: Author, city: City, sourceDate: string, date: string): void {
  const record = penaltiesOf(city).find((penalty) => penalty.sourceDate === sourceDate);
  // A cancelled case never grows again, and one with three steps is complete. The daily scan keeps
  // coming back to both, so this return is what stops it.
  if (record && (record.cancelled || record.steps.length >= LAST_STAGE)) return;
  // changeRule puts a new object in place of the old config, so a case that holds its rule by
  // reference keeps the old amounts.
  const rule = record?.rule ?? ruleOf(author.world).config;
  // Counts the steps taken, not the calendar days: a check skipped for locked money delays the
  // next stage and does not jump over it.
  const stage = (record?.steps.length ?? 0) + 1;
  // The rule names roubles.
  const due = penaltyAt(stage, rule) * city.seed.moneyScale;
  // Only the rise is posted. With 500, 250 and a cap of 1000 the second stage is due 750, of which
  // 500 is already charged, so the step is 250.
  const step: PenaltyStep = { date, amount: due - (record ? amountOf(record) : 0), at: author.world.now() };
  const action = "penalty.accrue";
  if (record) {
    penaltyTrail.changed(author, { city, record }, { action }, () => {
      record.steps = [...record.steps, step];
    });
  } else {
    const begun: Penalty = { id: `p${city.id}-${sourceDate.replaceAll("-", "")}`, sourceDate, steps: [step], rule };
    penaltiesOf(city).push(begun);
    penaltyTrail.created(author, { city, record: begun }, { action });
  }
  noteOutsideChange(author, dayOf(city, date), { action, summary: "начислен штраф" });
}

/**
 * Works through the checks that fell due since the last run, oldest first, so that after a pause
 * each step still lands on its own date.
 */
function lookThrough(author: Author, city: City, switchedOnAt: number): void {
  const { world } = author;
  const { time } = ruleOf(world).config;
  const checked = checkedUntil(city);
  const firstDay = cityOperationalDateIso(city.timezone, new Date(switchedOnAt));
  // Moves the mark forward only, so the first check comes on the day after the switch-on and a
  // rule switched on again does not repeat checks already made.
  if (checked.date < firstDay) checked.date = firstDay;
  for (let date = addDaysIso(checked.date, 1); momentOn(city, date, time) <= world.now(); date = addDaysIso(date, 1)) {
    // Marked before the lock is looked at: a check day with locked money is passed over for good.
    checked.date = date;
    if (isMoneyLocked(city, date)) continue;
    // Every ended day since the switch-on is looked at again at each check, because an open one
    // may owe its second or third step.
    for (let ended = firstDay; ended < date; ended = addDaysIso(ended, 1)) {
      if (isOverdue(city, ended)) charge(author, city, ended, date);
    }
  }
}

export const penaltyAccrual: DueWork = {
  name: "penalties for unclosed days",
  everyMs: 60_000,
  run(author) {
    const { switchedOnAt } = ruleOf(author.world);
    // Switched off, nothing is looked through and the marks of the cities stay where they were.
    if (switchedOnAt === undefined) return;
    for (const city of citiesInUse(author.world)) lookThrough(author, city, switchedOnAt);
  },
};
