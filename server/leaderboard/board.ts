// The ranking of photographers over some cities of one currency.
import type { LeaderboardReply, LeaderboardRow } from "../../contracts/leaderboard";
import type { Period } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { wholeHistory } from "../gamification/days";
import { badgesIn, bestDayOf, levelByTakings, MARATHON_DAYS, perExit, streakIn } from "../gamification/honours";
import type { City, Employee, World } from "../ground/world";
import { personKey } from "../pay/day-people";
import type { PersonFigures } from "../pay/payout";
import { type PersonSums, sumsByPerson, sumsTogether } from "../pay/people";
import { businessDate } from "../workday/days";
import { levelOn } from "../workday/first-shift";

/** What somebody did in one city under one card. */
export interface Share {
  city: City;
  total: PersonSums;
}

interface Contender extends PersonSums {
  identity: string;
  /** The city that brought most. */
  city: City;
  shares: Share[];
}

type Cards = ReadonlyMap<string, Employee>;

/** Of the whole network: who has moved is still the one who worked in the old city. */
function cardsOf({ cities }: World): Cards {
  return new Map(cities.flatMap(({ employees }) => employees.map((employee) => [employee.id, employee])));
}

/** Cards with one messenger handle are one person. A bare name means somebody only within its city. */
function identityOf(cards: Cards, city: City, key: string): string {
  const handle = cards.get(key)?.telegram.replace(/^@/, "").toLowerCase();
  if (handle) return `@${handle}`;
  return key.startsWith("name:") ? `${city.code} ${key}` : key;
}

export function sharesIn(cities: readonly City[], range: Period): Share[] {
  return cities.flatMap((city) => workingIn(city, range).map((total) => ({ city, total })));
}

/** One for each person with a name, however many cities and cards they worked under. */
export function contendersOf(world: World, shares: readonly Share[]): Contender[] {
  const cards = cardsOf(world);
  const people = new Map<string, { main: Share; own: Share[] }>();
  const named = shares.filter(({ total }) => total.name);
  for (const share of named.toSorted((one, other) => other.total.revenue - one.total.revenue)) {
    const identity = identityOf(cards, share.city, personKey(share.total));
    const person = people.get(identity) ?? { main: share, own: [] };
    person.own.push(share);
    people.set(identity, person);
  }
  const contenders = [...people].map(([identity, { main, own }]) => {
    const together = own.length > 1 && sumsTogether(own.map(({ total }) => total));
    return { ...main.total, ...together, identity, city: main.city, shares: own };
  });
  return contenders.sort((one, other) => other.revenue - one.revenue || one.name.localeCompare(other.name, "ru"));
}

function careersIn(cities: readonly City[], cards: Cards): Map<string, number> {
  const careers = new Map<string, number>();
  for (const city of cities) {
    for (const sums of sumsByPerson(city, wholeHistory(city))) {
      const identity = identityOf(cards, city, personKey(sums));
      careers.set(identity, (careers.get(identity) ?? 0) + sums.revenue);
    }
  }
  return careers;
}

function rowOf(
  person: Contender,
  rank: number,
  careerRevenue: number,
  badgesOf: ReturnType<typeof badgesIn>,
  levelCode: string,
): LeaderboardRow {
  const { city, shares, employeeId, revenue, shifts, payout, checkCount } = person;
  const streak = streakIn(city, person);
  const badges = badgesOf(person, streak);
  return {
    employee: person.name,
    employee_id: employeeId,
    city: city.code,
    cities: [...new Set(shares.map((share) => share.city.code))],
    employeeIds: [...new Set(shares.flatMap(({ total }) => total.employeeId || []))],
    rank,
    level_code: levelCode,
    level: levelByTakings(city, careerRevenue),
    revenue,
    exits: shifts,
    payout,
    hours: Math.round(person.minutes / 0.6) / 100,
    avgPerExit: perExit(person),
    avgCheck: checkCount ? Math.round(person.checkSum / checkCount) : 0,
    maxCheck: person.bestCheck,
    bestDay: bestDayOf(person),
    activeDays: person.days.length,
    careerRevenue,
    streak,
    badges,
    badgeCount: badges.length,
  };
}

/** Trainers and referrers earn without going out, and are on no board. */
export function workingIn(city: City, range: Period): PersonSums[] {
  return sumsByPerson(city, range).filter(({ exits }) => exits > 0);
}

/** The first and the last of a ranking. Somebody alone is not last. */
export function bothEnds<Row>(ranked: readonly Row[]): Row[] {
  return ranked.filter((_, place) => place === 0 || place === ranked.length - 1);
}

type Board = Pick<LeaderboardReply, "to" | "count" | "totals" | "thresholds" | "rows" | "awardRows">;

/** `lead` is the city whose currency and date the board goes by. */
export function boardOf(lead: City, cities: readonly City[], range: Period, limit: number): Board {
  const [cards, shares] = [cardsOf(lead.world), sharesIn(cities, range)];
  const field = contendersOf(lead.world, shares);
  const [careers, badgesOf] = [careersIn(cities, cards), badgesIn(field)];
  const row = (person: Contender) => {
    const card = cards.get(person.employeeId);
    const level = card ? levelOn(lead.world, card, businessDate(lead)) : "";
    return rowOf(person, field.indexOf(person) + 1, careers.get(person.identity) ?? 0, badgesOf, level);
  };
  const sum = (figure: keyof PersonFigures) => sumOf(shares, ({ total }) => total[figure]);
  // Days that are still open are not counted yet.
  const lastDays = field.flatMap(({ days }) => days.at(-1)?.date ?? []).sort();
  return {
    to: lastDays.at(-1) ?? range.to,
    count: field.length,
    totals: { revenue: sum("revenue"), exits: sum("shifts"), payout: sum("payout"), employees: field.length },
    thresholds: { marathonDays: MARATHON_DAYS },
    rows: field.slice(0, limit).map(row),
    awardRows: bothEnds(field).map(row),
  };
}
