// Which cards are taken for one person, and which of them should stay.
import type { DuplicateGroup, DuplicateMember } from "../../contracts/duplicates";
import { nameKey } from "../../lib/domain/checks";
import { waPhone } from "../../lib/domain/phone";
import { EMP_STATUS_MAP } from "../../lib/domain/staff-tables";
import { asText } from "../../lib/parse";
import { wholeHistory } from "../gamification/days";
import type { City } from "../ground/world";
import { totalOf } from "../pay/payout";
import { daysOfEmployee } from "../pay/people";
import { accountsOf } from "../team/access";
import type { Card } from "../team/cards";

/**
 * Reads from a card a value by which people are recognised. An empty string means that the card
 * has no such value; the functions below leave those out, so two cards without a phone are not
 * alike.
 */
type Sign = (card: Card) => string;

export const phoneOf: Sign = ({ employee }) => waPhone(employee.phone);
const telegramOf: Sign = ({ employee }) => employee.telegram.replace(/^@/, "").toLowerCase();
const vkOf: Sign = ({ employee }) => asText(employee.vkUserId);

/** In any order of its words, and only within a city: a network is full of namesakes. */
const nameOf: Sign = ({ city, employee }) => [city.code, ...nameKey(employee.fullName).split(" ").sort()].join(" ");

const CONTACTS: Record<string, Sign> = { телефон: phoneOf, Telegram: telegramOf, VK: vkOf };
/**
 * The keys are shown to people as the reason for a group, in this order.
 */
const SIGNS: Record<string, Sign> = { ...CONTACTS, ФИО: nameOf };

export function distinct(cards: readonly Card[], sign: Sign): number {
  return new Set(cards.map(sign).filter(Boolean)).size;
}

/**
 * True if at least two cards have the same value: with two equal phones and one missing, 1
 * distinct value is less than 2 cards.
 */
const isShared = (cards: readonly Card[], sign: Sign) => distinct(cards, sign) < cards.filter(sign).length;

/**
 * Joins cards that share a sign, also through others: if A and B have one phone, and B and C one
 * Telegram, all three become one group. Cards that share nothing stay in groups of one.
 */
function linked(cards: readonly Card[], signs: readonly Sign[]): Card[][] {
  const groupOf = new Map(cards.map((card) => [card, [card]]));
  for (const sign of signs) {
    // Made anew for each sign, so a phone is not compared with a VK number that happens to look
    // the same.
    const firstWith = new Map<string, Card>();
    for (const card of cards.filter(sign)) {
      const first = firstWith.get(sign(card)) ?? card;
      firstWith.set(sign(card), first);
      // The set is needed because both cards may already be in one group, which would otherwise be
      // listed twice.
      const joined = [...new Set([first, card].flatMap((each) => groupOf.get(each) ?? []))];
      // All members must point to the very same array: the last line tells groups apart by
      // identity, not by content.
      for (const member of joined) groupOf.set(member, joined);
    }
  }
  return [...new Set(groupOf.values())];
}

/**
 * One group left means that all the cards hang together. A single card passes; an empty list does
 * not, having no group.
 */
export const areDuplicates = (cards: readonly Card[]) => linked(cards, Object.values(SIGNS)).length === 1;
/**
 * A shared name alone is not enough here.
 */
export const shareContacts = (cards: readonly Card[]) => linked(cards, Object.values(CONTACTS)).length === 1;

/** Two sign-ins or two VK accounts are two people, whatever else they share. */
export function haveSeveralOwners(cards: readonly Card[]): boolean {
  // Counts the cards that have a sign-in, not the sign-ins, so two accounts on one card do not
  // make two owners.
  return distinct(cards, vkOf) > 1 || cards.filter((card) => accountsOf(card).length).length > 1;
}

function memberOf({ city, employee }: Card): DuplicateMember {
  const { id, fullName: name, phone, telegram, vkUserId, status } = employee;
  // Days that are still open count as well, so the latest work also weighs in the choice.
  const { shifts, checkCount: checks } = totalOf(daysOfEmployee(city, id, wholeHistory(city), { withOpenDays: true }));
  const contacts = {
    phone,
    telegram,
    vk_user_id: asText(vkUserId),
    hasTg: Boolean(telegram),
    hasVk: Boolean(vkUserId),
  };
  // `isKeep` is settled only in `groupOf`, once the members can be compared.
  return { id, name, ...contacts, status: EMP_STATUS_MAP[status]?.label ?? status, isKeep: false, shifts, checks };
}

/** The weightiest first: a sign-in, being at work, a full card, its shifts. */
function meritsOf(card: Card, { shifts }: DuplicateMember): number[] {
  return [
    accountsOf(card).length,
    Number(card.employee.status === "active"),
    Object.values(card.employee).filter(Boolean).length,
    shifts,
  ];
}

function groupOf(cards: readonly Card[]): DuplicateGroup {
  // The first merit that differs decides. For 1, 1, 9, 40 against 1, 0, 12, 90 the differences are
  // 0, -1, 3, 50, so the first card wins by being at work, despite fewer shifts. With all equal
  // the given order stays.
  const members = cards
    .map((card) => ({ card, member: memberOf(card) }))
    .map(({ card, member }) => ({ member, merits: meritsOf(card, member) }))
    .sort((one, other) => other.merits.map((merit, place) => merit - (one.merits[place] ?? 0)).find(Boolean) ?? 0)
    .map(({ member }, place) => ({ ...member, isKeep: place === 0 }));
  // Cards of one city leave `others` empty; otherwise the group is marked "*" and its title lists
  // the cities.
  const [city, ...others] = new Set(cards.map((card) => card.city));
  return {
    city: others.length ? "*" : (city?.code ?? ""),
    cityTitle: [city, ...others].map((each) => each?.title).join(" · "),
    reason: Object.entries(SIGNS)
      .flatMap(([word, sign]) => (isShared(cards, sign) ? word : []))
      .join(", "),
    keepId: members[0]?.id ?? "",
    keepReason: "",
    mergeable: !haveSeveralOwners(cards),
    members,
  };
}

export function duplicateGroups(cities: readonly City[]): DuplicateGroup[] {
  // Only the cities passed in are searched, so a caller sees no group reaching into another.
  // Cities are joined through contacts alone, as the name sign includes the city's code.
  const cards = cities.flatMap((city) => city.employees.map((employee) => ({ city, employee })));
  const groups = linked(cards, Object.values(SIGNS)).filter(({ length }) => length > 1);
  // Groups within one city come first; the sort is stable, so the rest of the order is kept.
  return groups.map(groupOf).sort((one, other) => Number(one.city === "*") - Number(other.city === "*"));
}
