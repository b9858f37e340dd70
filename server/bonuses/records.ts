import { formatAmount } from "../../lib/domain/money";
import { auditTrail } from "../ground/audit";
import { Refusal } from "../ground/http";
import type { Notice } from "../ground/notifications";
import { cityRecords, removeWhere, worldRecords } from "../ground/records";
import type { Right } from "../ground/rights";
import type { Actor, City, World } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { type Card, cardOf, seesAnalytics } from "../team/cards";
import { seedBonuses } from "./seed";

export interface Bonus {
  id: string;
  employeeId: string;
  amount: number;
  reason: string;
  proposedBy: Actor;
  /** The occasion and the person, for one that a rule of the network has offered. */
  offeredFor?: string;
  /** The shifts or takings of a month that the rule asked for. Offered anew, it still asks for these. */
  least?: number;
  /** Absent while it waits. The date is the city's business date. */
  decision?: { status: "approved" | "rejected"; byName: string; date: string };
}

export interface FoundBonus {
  city: City;
  record: Bonus;
}

/** Oldest first. A bonus is in the currency of its city, and stays there once it is decided. */
export const bonusesOf = cityRecords("bonuses.bonuses", seedBonuses);

/** Offers that were taken back when a day was opened again. Their people may have earned them without that day. */
export const withdrawnOffersOf = worldRecords("bonuses.withdrawnOffers", (): Bonus[] => []);

export function statusOf({ decision }: Bonus): string {
  return decision?.status ?? "pending";
}

export function hasBonusToDecide(city: City): boolean {
  return bonusesOf(city).some(({ decision }) => !decision);
}

export function rewardedName({ world }: City, { employeeId }: Bonus): string {
  return cardOf(world, employeeId)?.employee.fullName ?? "";
}

export const bonusTrail = auditTrail<FoundBonus>({
  entity: "employee_bonus",
  right: seesAnalytics,
  describe: ({ city, record }) => ({
    id: record.id,
    city,
    fields: { amountMinor: record.amount * 100, reason: record.reason, status: statusOf(record) },
    target: { route: "team", employeeId: record.employeeId, employeeName: rewardedName(city, record) },
  }),
});

export const proposalKey = ({ id }: Bonus) => `bonus ${id}`;

/** It asks for a decision until there is one, or until nothing is proposed any more. */
export function bonusWaits(found: FoundBonus, audience: Right): Notice {
  return { ...bonusNotice(found, "bonus_proposed", audience), key: proposalKey(found.record) };
}

export function bonusNotice({ city, record }: FoundBonus, template: string, audience: Right): Notice {
  const sum = formatAmount(record.amount, city.currencyCode, city.locale);
  const values = { name: rewardedName(city, record), sum, reason: record.reason };
  return { kind: "bonus", template, values, city, route: "team", entityId: record.employeeId, audience };
}

/** For a merge of two cards: the proposals, also withdrawn ones, and everything that was awarded. */
export function moveBonuses(world: World, fromId: string, toId: string): void {
  const inCities = world.cities.flatMap((city) => [...bonusesOf(city), ...awardsOf(city)]);
  for (const record of [...inCities, ...withdrawnOffersOf(world)]) {
    if (record.employeeId !== fromId) continue;
    record.employeeId = toId;
    if ("offeredFor" in record) record.offeredFor = record.offeredFor?.replace(/[^:]+$/, toId);
  }
}

function pendingOf({ city, employee }: Card): Bonus[] {
  return bonusesOf(city).filter(({ employeeId, decision }) => employeeId === employee.id && !decision);
}

export function demandBonusesCanFollow(card: Card, to: City): void {
  if (card.city.currencyCode !== to.currencyCode && pendingOf(card).length)
    throw new Refusal(422, "Перед переводом в город с другой валютой нужно решение по бонусам сотрудника");
}

/** Proposals are decided from the person's card, so in the city that they left nobody would see them again. */
export function carryPendingBonuses(card: Card, to: City): void {
  const pending = pendingOf(card);
  removeWhere(bonusesOf(card.city), (bonus) => pending.includes(bonus));
  bonusesOf(to).push(...pending);
}
