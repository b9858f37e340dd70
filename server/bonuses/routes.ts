// One person proposes a bonus and another decides it.
import type { EmployeeBonuses, EmployeeBonusProposal, WaitingBonus } from "../../contracts/rating";
import { sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { lastingSelf } from "../access/grants";
import type { Call } from "../ground/call";
import { readChoice, readText, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { notify, settleNotice } from "../ground/notifications";
import { newId, recordById, removeWhere } from "../ground/records";
import { decidesProposals, keepByName, namedCity, noCity, type Right, seesCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { seesAnalytics } from "../team/cards";
import { businessDate } from "../workday/days";
import {
  type Bonus,
  bonusesOf,
  bonusNotice,
  bonusTrail,
  bonusWaits,
  type FoundBonus,
  proposalKey,
  rewardedName,
  statusOf,
} from "./records";

/** Also a regional manager, who sees no analytics. */
const decidesBonuses: Right = (account) => decidesProposals(account);
// Kept apart from decidesForGood below: this right opens the routes, while that one also asks how
// lasting the account's reach is.
keepByName(decidesBonuses);

/**
 * Whoever sees no analytics needs more than one city in what lastingSelf gives: two cities pass,
 * one does not. waitingFor turns a failed test into an empty list, demandDecides into a refusal.
 */
const decidesForGood = ({ world, account }: Call) =>
  seesAnalytics(account) || lastingSelf(world, account).cities.length > 1;

function demandDecides(call: Call): void {
  if (!decidesForGood(call)) throw new Refusal(422, "Бонусы решает регионал или руководство");
}

/** What waits for this very person, in all their cities: an archived one still pays its people. */
function waitingFor(call: Call): WaitingBonus[] {
  const { world, account } = call;
  // An empty list, not a refusal: the route lets in whoever decidesBonuses accepts, and such an
  // account may still fail this test.
  if (!decidesForGood(call)) return [];
  const cities = world.cities.filter((city) => seesCity(account, city));
  // The decide route enforces the same two conditions, no decision yet and another proposer, so
  // nobody is shown a bonus that would be refused on either ground.
  return cities.flatMap((city) =>
    bonusesOf(city)
      .filter(({ decision, proposedBy }) => !decision && proposedBy.id !== account.id)
      .map((bonus) => ({
        ...proposalOf(bonus),
        city: city.code,
        employeeId: bonus.employeeId,
        employeeName: rewardedName(city, bonus),
      })),
  );
}

/**
 * The form in which the lists and the replies carry a bonus. While it waits, and again after
 * takeDecisionBack, there is no decision and decidedByName is empty.
 */
function proposalOf(bonus: Bonus): EmployeeBonusProposal {
  const { id, amount, reason, proposedBy, decision } = bonus;
  const names = { proposedByName: proposedBy.fullName, decidedByName: decision?.byName ?? "" };
  return { id, status: statusOf(bonus), amount, reason, proposedBy: String(proposedBy.id), ...names, toPayroll: true };
}

/** Two cards of one person may each have been offered the same, before they were merged. */
function isRewarded({ offeredFor }: Bonus, { cities }: World): boolean {
  // Bonuses proposed by hand have no offeredFor, so they would all match one another here. The
  // check for undefined below keeps one approved among them from blocking the rest.
  const offers = cities.flatMap(bonusesOf).filter((bonus) => bonus.offeredFor === offeredFor);
  return offeredFor !== undefined && offers.some((bonus) => statusOf(bonus) === "approved");
}

/** With those that were decided before the person moved here: else somebody would grant them once more. */
function bonusesSeenIn(city: City, id: string): Bonus[] {
  // For somebody who is not on this city's team, only the records kept in this city are returned.
  const isHere = city.employees.some((employee) => employee.id === id);
  const earlier = isHere ? city.world.cities.filter((other) => other !== city) : [];
  // The reply adds the amounts up to single totals, so cities with another currency are left out.
  const sameMoney = earlier.filter(({ currencyCode }) => currencyCode === city.currencyCode);
  // This city goes last, so that the reversed list in the reply starts with it.
  return [...sameMoney, city].flatMap(bonusesOf).filter(({ employeeId }) => employeeId === id);
}

/**
 * To be called before takeDecisionBack, which checks nothing itself. A rejected or undecided bonus
 * needs only the right to decide.
 */
export function demandDecisionCanGo(call: Call, { record }: FoundBonus): void {
  demandDecides(call);
  if (record.decision?.status === "approved") demandMoneyUnlocked(call, record.decision.date);
}

/** It waits again. What was already paid of it is taken off the person's next pay. */
export function takeDecisionBack(call: Call, found: FoundBonus, reason: string): void {
  const { city, record } = found;
  // The award is found by the source that the decide route gave it, so both places must spell it
  // alike: approving b2 stores "bonus:b2". Rejecting stores no award, and then nothing is removed.
  removeWhere(awardsOf(city), ({ source }) => source === `bonus:${record.id}`);
  bonusTrail.changed(call, found, { action: "bonus.decide", reason }, () => {
    // With the decision gone, the decide route accepts the bonus again instead of answering 409.
    record.decision = undefined;
  });
  notify(call, bonusWaits(found, decidesBonuses));
}

export const routes = [
  read("GET /api/employee-bonuses", {
    who: seesAnalytics,
    find: namedCity,
    reply({ input }, { city }): { ok: true } & EmployeeBonuses {
      const own = bonusesSeenIn(city, asText(input.employee));
      // New bonuses are pushed to the end of their city's list, so reversing puts the latest
      // first.
      const items = own.map(proposalOf).reverse();
      // Rejected ones stay in the list but count in neither total: 3000 rejected, 1500 approved
      // and 2000 pending give 1500 and 2000.
      const total = (wanted: string) => sumOf(items, ({ status, amount }) => (status === wanted ? amount : 0));
      return { ok: true, items, approvedTotal: total("approved"), pendingTotal: total("pending") };
    },
  }),
  read("GET /api/employee-bonuses/waiting", {
    who: decidesBonuses,
    find: noCity,
    reply: (call) => ({ ok: true, items: waitingFor(call) }),
  }),
  write("POST /api/employee-bonuses", {
    who: seesAnalytics,
    find: namedCity,
    apply(call, { city }) {
      const { input, account, world } = call;
      // Only the named city's own team is searched, so an employee of another city gives 404.
      const employee = city.employees.find(({ id }) => id === asText(input.employee));
      if (!employee) throw new Refusal(404, "Сотрудник не найден");
      const amount = readWhole(input.amount, "Сумма", 1);
      const reason = readText(input.reason, "Причина", 400).trim();
      // The name is stored with the bonus, so the proposal keeps the one its author had at that
      // moment.
      const proposedBy = { id: account.id, fullName: account.fullName };
      // No decision means that it waits. There is no offeredFor either, so isRewarded never stops
      // a bonus proposed here.
      const record = { id: newId(world), employeeId: employee.id, amount, reason, proposedBy };
      bonusesOf(city).push(record);
      bonusTrail.created(call, { city, record }, { action: "bonus.propose" });
      notify(call, bonusWaits({ city, record }, decidesBonuses));
      return { ok: true, item: proposalOf(record) };
    },
  }),
  write("POST /api/employee-bonuses/:id/decide", {
    who: decidesBonuses,
    find: (call) => recordById(call, bonusesOf, "Бонус не найден"),
    settlesDebts: true,
    // The refusals come before the award is pushed and the decision set, so a refused call leaves
    // neither behind.
    apply(call, found) {
      const { city, record } = found;
      const status = readChoice(call.input.status, "Решение", ["approved", "rejected"]);
      // Not 403: no right was withdrawn, and the device may keep its saved reads.
      if (record.proposedBy.id === call.account.id)
        throw new Refusal(422, "Своё предложение решает другой руководитель");
      demandDecides(call);
      // A second approval would push a second award for the same bonus.
      if (record.decision) throw new Refusal(409, "По этому бонусу уже есть решение");
      // Award and decision share this date, the city's business day and not that of the device.
      const date = businessDate(city);
      if (status === "approved") {
        demandMoneyUnlocked(city, date);
        if (isRewarded(record, call.world)) throw new Refusal(422, "За этот повод бонус уже одобрен");
        const { id, employeeId, amount } = record;
        awardsOf(city).push({ employeeId, name: rewardedName(city, record), date, amount, source: `bonus:${id}` });
      }
      bonusTrail.changed(call, found, { action: "bonus.decide" }, () => {
        record.decision = { status, byName: call.account.fullName, date };
      });
      // Nothing waits any more, so the notice that asked for a decision is settled under the key
      // of the proposal.
      settleNotice(call.world, proposalKey(record));
      const notice = bonusNotice(found, `bonus_${status}`, seesAnalytics);
      // An approval keeps the addressees that bonusNotice chose; a rejection goes to the proposer
      // alone.
      notify(call, status === "approved" ? notice : { ...notice, to: { id: record.proposedBy.id } });
      return { ok: true, item: proposalOf(record) };
    },
  }),
];
