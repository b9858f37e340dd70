// Bonuses that the network's rules offer by themselves when a day is closed. Somebody still has to approve them.
import type { ApprovedBonus } from "../../contracts/workday-api";
import { payrollRange } from "../../lib/domain/calendar";
import { formatAmount } from "../../lib/domain/money";
import { systemAuthor } from "../ground/due-work";
import { notify, settleNotice } from "../ground/notifications";
import { newId, removeWhere, worldRecords } from "../ground/records";
import { decidesProposals } from "../ground/rights";
import type { Author, City, World } from "../ground/world";
import { opsSettingsOf } from "../home/ops-settings";
import { personNamed } from "../pay/day-people";
import { noFigures, totalOf } from "../pay/payout";
import { daysOfEmployee, otherCitiesOf, sumsByPerson } from "../pay/people";
import { cardOf } from "../team/cards";
import { type Day, liveShifts } from "../workday/records";
import {
  type Bonus,
  bonusesOf,
  bonusTrail,
  bonusWaits,
  type FoundBonus,
  proposalKey,
  rewardedName,
  withdrawnOffersOf,
} from "./records";

/** The rules' sums are in roubles, and mean nothing in a city that counts in another currency. */
const CURRENCY = "RUB";
const FIRST_DAY = "P";
const FIRST_SHIFT = "first-shift";

interface Offer extends Pick<Bonus, "employeeId" | "amount" | "reason" | "least"> {
  /** Each occasion is offered once, however often its day is closed again. */
  occasion: string;
}

/** By the days that were closed with one. Whoever began on another was promised none, and whoever has earned it keeps it. */
const firstShiftBonuses = worldRecords("bonuses.firstShiftBonuses", () => new Map<Day, number>());

/** A newcomer is often written down before they have a card: by the evening it is theirs, as the pay is. */
function exitsOn(day: Day) {
  return liveShifts(day).map(({ fields: { employee_id, employee_name, level_code } }) => ({
    ...personNamed(day.city, employee_id, employee_name),
    isFirstDay: level_code === FIRST_DAY,
  }));
}

/** Also who got their card only after that day was closed, and whose offer was withdrawn with a mistaken other day. */
function beginnersOf(world: World): Pick<Offer, "employeeId" | "amount">[] {
  const closed = [...firstShiftBonuses(world)].filter(([{ closedWith }]) => closedWith);
  return closed.flatMap(([day, amount]) =>
    exitsOn(day).flatMap(({ employeeId, isFirstDay }) => (isFirstDay ? { employeeId, amount } : [])),
  );
}

/** What a person's month brings, by the rules under which it was offered first, and by the present ones. */
function rulesFor(city: City, month: string, person: string): Omit<Offer, "employeeId">[] {
  const { shiftsBonusN, shiftsBonusAmount, sborBonusRub, sborBonusAmount } = opsSettingsOf(city.world);
  const earlier = withdrawnOffersOf(city.world).flatMap(({ employeeId, offeredFor = "", least, amount, reason }) =>
    employeeId === person && least ? { least, amount, reason, occasion: offeredFor.replace(/:[^:]+$/, "") } : [],
  );
  return [
    ...earlier,
    {
      least: shiftsBonusN,
      amount: shiftsBonusAmount,
      reason: `Смен за месяц: ${shiftsBonusN}`,
      occasion: `shifts:${month}`,
    },
    {
      least: sborBonusRub,
      amount: sborBonusAmount,
      reason: `Сбор за месяц: ${formatAmount(sborBonusRub, city.currencyCode, city.locale)}`,
      occasion: `takings:${month}`,
    },
  ];
}

function offersOn(day: Day): Offer[] {
  const { city, date } = day;
  const { traineeBonus } = opsSettingsOf(city.world);
  const month = date.slice(0, 7);
  const promised = firstShiftBonuses(city.world);
  if (traineeBonus > 0 && !promised.has(day)) promised.set(day, traineeBonus);
  const beginners = beginnersOf(city.world).map((beginner) => ({
    ...beginner,
    reason: "Первая закрытая смена",
    occasion: FIRST_SHIFT,
  }));
  const period = payrollRange(month, "month");
  const here = new Map(sumsByPerson(city, period).map((total) => [total.employeeId, total]));
  const judged = new Set([...exitsOn(day), ...withdrawnOffersOf(city.world)].map(({ employeeId }) => employeeId));
  const earners = [...judged].flatMap((employeeId) => {
    // Whoever moved within the month has earned a part of it elsewhere.
    const elsewhere = otherCitiesOf(city, employeeId).flatMap((other) => daysOfEmployee(other, employeeId, period));
    const { shifts, revenue } = totalOf([here.get(employeeId) ?? noFigures(), ...elsewhere]);
    const reached = new Map([
      [`shifts:${month}`, shifts],
      [`takings:${month}`, revenue],
    ]);
    return rulesFor(city, month, employeeId).flatMap((rule) => {
      const { least = 0, occasion } = rule;
      return least > 0 && (reached.get(occasion) ?? 0) >= least ? { ...rule, employeeId } : [];
    });
  });
  return [...beginners, ...earners].filter(({ employeeId, amount }) => employeeId && amount > 0);
}

export function offerBonuses(author: Author, day: Day): void {
  const { world, currencyCode } = day.city;
  if (currencyCode !== CURRENCY) return;
  const everywhere = world.cities.flatMap(bonusesOf);
  for (const { occasion, ...offer } of offersOn(day)) {
    const { employeeId } = offer;
    const key = `${occasion}:${employeeId}`;
    if (everywhere.some(({ offeredFor }) => offeredFor === key)) continue;
    // Whoever has moved on before the day was closed is decided about where their card is now.
    const home = cardOf(world, employeeId)?.city;
    const city = home?.currencyCode === CURRENCY ? home : day.city;
    const proposedBy = { id: 0, fullName: "Правило сети" };
    const record = { ...offer, id: newId(world), proposedBy, offeredFor: key };
    bonusesOf(city).push(record);
    everywhere.push(record);
    bonusTrail.created(author, { city, record }, { action: "bonus.offer" });
    // Whoever has closed the day proposes nothing, and may be the one who decides.
    notify(systemAuthor(world), bonusWaits({ city, record }, decidesProposals));
  }
}

/** What the rules have offered to the people of this day for the month that it belongs to. */
function offersFor(day: Day): FoundBonus[] {
  const { world, currencyCode } = day.city;
  // Its closing would offer nothing anew.
  if (currencyCode !== CURRENCY) return [];
  const month = day.date.slice(0, 7);
  const occasions = new Set(
    exitsOn(day).flatMap(({ employeeId, isFirstDay }) => [
      `shifts:${month}:${employeeId}`,
      `takings:${month}:${employeeId}`,
      ...(isFirstDay ? [`${FIRST_SHIFT}:${employeeId}`] : []),
    ]),
  );
  return world.cities.flatMap((city) =>
    bonusesOf(city).flatMap((record) => (occasions.has(record.offeredFor ?? "") ? { city, record } : [])),
  );
}

/** They stay when the day is opened again, whatever its correction leaves of the month. */
export function approvedOffersFor(day: Day): ApprovedBonus[] {
  return offersFor(day)
    .filter(({ record }) => record.decision?.status === "approved")
    .map(({ city, record }) => ({ name: rewardedName(city, record), amount: record.amount }));
}

/**
 * For a day that is opened again: after the correction its people may have earned nothing, also where another day has
 * filled up their month. The next closing offers anew.
 */
export function withdrawOffers(author: Author, day: Day): void {
  const { world } = day.city;
  for (const offer of offersFor(day)) {
    const { city, record } = offer;
    if (record.decision) continue;
    removeWhere(bonusesOf(city), (each) => each === record);
    withdrawnOffersOf(world).push(record);
    bonusTrail.removed(author, offer, { action: "bonus.withdraw" });
    settleNotice(world, proposalKey(record));
  }
}
