// Bonuses that the network's rules offer by themselves when a day is closed. Somebody still has to approve them.
import { payrollRange } from "../../lib/domain/calendar";
import { formatAmount } from "../../lib/domain/money";
import { notify } from "../ground/notifications";
import { newId, removeWhere, worldRecords } from "../ground/records";
import { decidesProposals } from "../ground/rights";
import type { Author } from "../ground/world";
import { opsSettingsOf } from "../home/ops-settings";
import { personNamed } from "../pay/day-people";
import { totalOf } from "../pay/payout";
import { daysOfEmployee, otherCitiesOf, totalsByPerson } from "../pay/people";
import { cardOf } from "../team/cards";
import { type Day, liveShifts } from "../workday/records";
import { type Bonus, bonusesOf, bonusNotice, bonusTrail } from "./records";

/** The rules' sums are in roubles, and mean nothing in a city that counts in another currency. */
const CURRENCY = "RUB";
const FIRST_DAY = "P";

interface Offer {
  employeeId: string;
  amount: number;
  reason: string;
  /** Each occasion is offered once, however often its day is closed again. */
  occasion: string;
}

/** By the day's id, whose offers its reopening has withdrawn: who is no longer in the day may have earned theirs without it. */
const withdrawnFrom = worldRecords(() => new Map<string, string[]>());

/** A newcomer is often written down before they have a card: by the evening it is theirs, as the pay is. */
function exitsOn(day: Day) {
  return liveShifts(day).map(({ fields: { employee_id, employee_name, level_code } }) => ({
    ...personNamed(day.city, employee_id, employee_name),
    level: level_code,
  }));
}

function offersOn(day: Day): Offer[] {
  const { city, date } = day;
  const rules = opsSettingsOf(city.world);
  const exits = exitsOn(day);
  const withdrawn = withdrawnFrom(city.world).get(day.id) ?? [];
  const present = new Set([...exits.map(({ employeeId }) => employeeId), ...withdrawn]);
  const month = date.slice(0, 7);
  const beginners = exits
    .filter(({ employeeId, level }) => level === FIRST_DAY && employeeId)
    .map(({ employeeId }) => ({
      employeeId,
      amount: rules.traineeBonus,
      reason: "Первая закрытая смена",
      occasion: "first-shift",
    }));
  const period = payrollRange(month, "month");
  const earners = totalsByPerson(city, period)
    .filter(({ employeeId }) => employeeId && present.has(employeeId))
    .map((here) => {
      // Whoever moved within the month has earned a part of it elsewhere.
      const { employeeId } = here;
      const elsewhere = otherCitiesOf(city, employeeId).flatMap((other) => daysOfEmployee(other, employeeId, period));
      return { employeeId, ...totalOf([here, ...elsewhere]) };
    })
    .flatMap(({ employeeId, shifts, revenue }) => [
      rules.shiftsBonusN > 0 &&
        shifts >= rules.shiftsBonusN && {
          employeeId,
          amount: rules.shiftsBonusAmount,
          reason: `Смен за месяц: ${rules.shiftsBonusN}`,
          occasion: `shifts:${month}`,
        },
      rules.sborBonusRub > 0 &&
        revenue >= rules.sborBonusRub && {
          employeeId,
          amount: rules.sborBonusAmount,
          reason: `Сбор за месяц: ${formatAmount(rules.sborBonusRub, city.currencyCode, city.locale)}`,
          occasion: `takings:${month}`,
        },
    ]);
  return [...beginners, ...earners.filter((offer) => offer !== false)].filter(({ amount }) => amount > 0);
}

export function offerBonuses(author: Author, day: Day): void {
  const { world, currencyCode } = day.city;
  if (currencyCode !== CURRENCY) return;
  const everywhere = world.cities.flatMap(bonusesOf);
  for (const { employeeId, amount, reason, occasion } of offersOn(day)) {
    const key = `${occasion}:${employeeId}`;
    if (everywhere.some(({ offeredFor }) => offeredFor === key)) continue;
    // Whoever has moved on before the day was closed is decided about where their card is now.
    const home = cardOf(world, employeeId)?.city;
    const city = home?.currencyCode === CURRENCY ? home : day.city;
    const proposedBy = { id: 0, fullName: "Правило сети" };
    const origin = { proposedBy, offeredFor: key, offeredBy: day.id };
    const record = { id: newId(world), employeeId, amount, reason, ...origin };
    bonusesOf(city).push(record);
    everywhere.push(record);
    bonusTrail.created(author, { city, record }, { action: "bonus.offer" });
    notify(author, bonusNotice({ city, record }, "bonus_proposed", decidesProposals));
  }
}

/**
 * For a day that is opened again: after the correction its people may have earned nothing, also where a later day has
 * filled up their month. Its next closing offers anew.
 */
export function withdrawOffers(author: Author, day: Day): void {
  const { world, currencyCode } = day.city;
  // Its closing would offer nothing anew.
  if (currencyCode !== CURRENCY) return;
  const present = new Set(exitsOn(day).map(({ employeeId }) => employeeId));
  const isOfMonth = ({ offeredFor }: Bonus) => offeredFor?.split(":")[1] === day.date.slice(0, 7);
  const isInDoubt = (bonus: Bonus) =>
    !bonus.decision && (bonus.offeredBy === day.id || (isOfMonth(bonus) && present.has(bonus.employeeId)));
  for (const city of world.cities) {
    const doubtful = bonusesOf(city).filter(isInDoubt);
    removeWhere(bonusesOf(city), (record) => doubtful.includes(record));
    for (const record of doubtful) {
      const withdrawn = withdrawnFrom(world).get(day.id) ?? [];
      withdrawnFrom(world).set(day.id, [...withdrawn, record.employeeId]);
      bonusTrail.removed(author, { city, record }, { action: "bonus.withdraw" });
    }
  }
}
