// What a period's closed days give a photographer: a place, badges, and the level by career takings.
import type { GameBadge, GameCard, GameLevel, GamePeriodCard } from "../../contracts/game";
import type { Level } from "../../contracts/gamif-config";
import type { Period } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { forTheSame, oncePerRecord } from "../../lib/once";
import type { City } from "../ground/world";
import { personKey } from "../pay/day-people";
import type { Person } from "../pay/payout";
import { type PersonSums, sumsByPerson } from "../pay/people";
import { businessDate } from "../workday/days";
import { careerOf, levelOn, rulesOf, streaksOf } from "./career";
import { gameDaysOf } from "./days";
import { gamificationOf } from "./records";

/** In roubles. */
const TAKINGS_LADDER: readonly Level[] = [
  [0, "Новичок", "🐣"],
  [50_000, "Ученик", "📷"],
  [150_000, "Практик", "📸"],
  [350_000, "Знаток", "🎯"],
  [700_000, "Профи", "💎"],
  [1_500_000, "Виртуоз", "🚀"],
  [3_000_000, "Легенда", "👑"],
];
const PODIUM = [
  { tier: "gold", icon: "crown", title: "Лидер периода", desc: "Первое место по сбору" },
  { tier: "silver", icon: "medal", title: "Второе место", desc: "В тройке лучших по сбору" },
  { tier: "bronze", icon: "medal", title: "Третье место", desc: "В тройке лучших по сбору" },
];
export const MARATHON_DAYS = 5;
const MARATHON = {
  code: "marathon",
  tier: "green",
  icon: "footprints",
  title: "Марафонец",
  desc: "Серия выходов день за днём",
};
const CENTURY_CHECKS = 100;
/** One lucky day makes no sniper. */
const SNIPER_EXITS = 3;

export function levelByTakings({ seed }: City, careerTakings: number): GameLevel {
  const ladder = TAKINGS_LADDER.map(([roubles, title, emoji]): Level => [roubles * seed.moneyScale, title, emoji]);
  return levelOn(ladder, careerTakings);
}

/** Years of days come as the same list while nobody has touched them. */
const bestOver = oncePerRecord((days: PersonSums["days"]) => Math.max(0, ...days.map(({ revenue }) => revenue)));

export function bestDayOf({ days }: PersonSums): number {
  return bestOver(days);
}

/** On a board every shift is an exit, as in the team's figures. `exits` are the payroll's: dates. */
export function perExit({ revenue, shifts }: PersonSums): number {
  return shifts ? Math.round(revenue / shifts) : 0;
}

const streakOfDays = oncePerRecord((days: PersonSums["days"]) =>
  forTheSame((freezeAllowed: number, today: string) => {
    const { lengths, current, longest } = streaksOf({ freezeAllowed }, days, today);
    const dates = [...lengths.keys()];
    const end = [...lengths.values()].indexOf(longest);
    return { current, longest, from: dates[end - longest + 1] ?? "", to: dates[end] ?? "" };
  }),
);

/** Within the days that the total covers; `from` and `to` are the ends of the first longest run. */
export function streakIn(city: City, { days }: Pick<PersonSums, "days">) {
  return streakOfDays(days)(gamificationOf(city.world).streakRewards.freezeAllowed, businessDate(city));
}

/** Tells the place of any one of the field. Equal takings share one. */
function placesIn(field: readonly PersonSums[]): (person: PersonSums) => number {
  const ranked = field.map(({ revenue }) => revenue).sort((one, other) => other - one);
  return ({ revenue }) => ranked.indexOf(revenue) + 1;
}

const BESTS: readonly (Omit<GameBadge, "unlocked"> & { of(person: PersonSums): number })[] = [
  { code: "record", tier: "purple", icon: "zap", title: "Рекорд дня", desc: "Лучшая смена периода", of: bestDayOf },
  {
    code: "sniper",
    tier: "red",
    icon: "crosshair",
    title: "Снайпер",
    desc: "Лучший сбор на выход",
    of: (person) => (person.exits >= SNIPER_EXITS ? perExit(person) : 0),
  },
];

type Streak = ReturnType<typeof streakIn>;

/** `field` is everybody who is ranked, in one currency. Answers the earned badges of any one of them. */
export function badgesIn(field: readonly PersonSums[]): (person: PersonSums, streak: Streak) => GameBadge[] {
  const bests = BESTS.map(({ of, ...badge }) => ({ of, badge: { ...badge, value: Math.max(0, ...field.map(of)) } }));
  const placeOf = placesIn(field);
  return (person, { longest }) => {
    const place = placeOf(person);
    const podium = person.revenue > 0 ? PODIUM[place - 1] : undefined;
    const century = {
      code: "centurion",
      tier: "blue",
      icon: "receipt",
      title: "Центурион",
      desc: "Сто чеков за период",
    };
    return [
      ...(podium ? [{ ...podium, code: `top${place}`, value: person.revenue }] : []),
      ...bests.filter(({ of, badge }) => badge.value > 0 && of(person) === badge.value).map(({ badge }) => badge),
      ...(longest >= MARATHON_DAYS ? [{ ...MARATHON, value: longest }] : []),
      ...(person.checkCount >= CENTURY_CHECKS ? [{ ...century, value: person.checkCount }] : []),
    ].map((badge) => ({ ...badge, unlocked: true }));
  };
}

/** Without `own` the person has no closed exit in the period. */
function cardOf(city: City, person: Person, own: PersonSums | undefined, badges: GameBadge[]): GameCard {
  const days = gameDaysOf(city, person);
  return {
    employee: person.name,
    level: levelByTakings(
      city,
      sumOf(days, ({ isClosed, revenue }) => (isClosed ? revenue : 0)),
    ),
    streak: careerOf(rulesOf(city), days, businessDate(city)).streak,
    badges,
    revenue: own?.revenue ?? 0,
    exits: own?.shifts ?? 0,
    avgPerExit: own ? perExit(own) : 0,
    bestDay: own ? bestDayOf(own) : 0,
  };
}

/** The person among their own city's people. */
export function periodCardOf(city: City, person: Person, period: string, range: Period): GamePeriodCard {
  const field = sumsByPerson(city, range).filter(({ exits, name }) => exits > 0 && name);
  const own = field.find((each) => personKey(each) === personKey(person));
  const rank = own ? placesIn(field)(own) : null;
  const isUpTo = (place: number) => rank !== null && rank <= place && Boolean(own?.revenue);
  return {
    ok: true,
    profile: { full_name: person.name },
    rank,
    fieldSize: field.length,
    period,
    isTop: isUpTo(1),
    isPodium: isUpTo(PODIUM.length),
    hero: period === "week" ? "week" : "period",
    card: cardOf(city, person, own, own ? badgesIn(field)(own, streakIn(city, own)) : []),
  };
}
