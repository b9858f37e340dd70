// The arena at the server's start. Its finals are scored from the seeded takings by the rules of any other duel.
import type { DuelConditions, DuelKind } from "../../contracts/arena";
import { addDaysIso } from "../../lib/domain/dates";
import { MINUTE_MS } from "../../lib/durations";
import { leaderOf } from "../cities/leaders";
import { bookedOf } from "../expenses/records";
import { seedExpensesOfDate } from "../expenses/seed";
import { worldRecords } from "../ground/records";
import type { City, World } from "../ground/world";
import { type Random, randomFor } from "../seed/random";
import { momentOn } from "../workday/days";
import type { Day } from "../workday/records";
import { seedDay } from "../workday/seed/days";
import type { Duel, Practice, Side } from "./duel";
import { type DaySource, leadersOf, standingsOf } from "./score";
import type { Season } from "./seasons";
import { fixStakesAtStart, freeze } from "./stakes";

/** How many days back the finished season began, and the active one. */
const SEASON_STARTS = { finished: 60, active: 24 };

/**
 * Also the earliest start that `seedTie` tries.
 */
const FIRST_SHIFT = "11:00";
const PAST_DUELS = 42;
/** The place of the city of each past duel in turn; the default city plays most. */
const HOSTS = [0, 1, 0, 2, 0, 4, 0, 1, 3, 0];
/**
 * Half of the entries are empty, so about half of the past duels carry no comment.
 */
const COMMENTS = [
  "",
  "",
  "",
  "Проигравший везёт кофе на точку",
  "За лучшее место на набережной",
  "Кто закроет план первым",
];
const CANCEL_REASONS = ["Дождь, точку закрыли", "Участник ушёл со смены раньше", "Ошиблись в ставке"];

/** Places in the default city's team. Both sign-ins and three colleagues on shift stay free. */
const HOME = { pair: [7, 8], challenge: [5, 6] };

/**
 * One seeder serves the finals, the live duels and the practices, so they share its days and its
 * id counter.
 */
function createSeeder(world: World) {
  const days = new Map<string, Day>();
  let lastId = 0;

  // Seeds a day at the first request and returns the same object from then on, so the line-up and
  // the scores come from the same shifts.
  function dayAt(city: City, date: string): Day {
    const day = days.get(`${city.code} ${date}`) ?? seedDay(city, date);
    days.set(`${city.code} ${date}`, day);
    return day;
  }

  // Expenses are added only for a side with a leader, that is for a city; photographers are scored
  // without them.
  const source: DaySource = ({ city, date, leader }) => ({
    day: dayAt(city, date),
    booked: leader && bookedOf(seedExpensesOfDate(city, date), []),
  });

  // One side for each shift of the day, already confirmed. `seedLive` takes the consent back where
  // a challenge needs it.
  function photographers(city: City, date = city.seed.today): Side[] {
    return dayAt(city, date).shifts.map(({ fields }) => ({
      key: fields.employee_id,
      name: fields.employee_name,
      city,
      date,
      confirmed: true,
    }));
  }

  /** A running duel, or nothing where too few went out that day. */
  function start(kind: DuelKind, [first, ...others]: Side[], at: number, terms: Partial<DuelConditions> = {}): Duel[] {
    if (!first || !others.length) return [];
    // Without terms a duel lasts the day and has a fixed stake of 500, multiplied by the city's
    // money scale. With a percentage the amount is 0.
    const { stakePercent = 0, stakeAmount = 500, durationMinutes = null } = terms;
    lastId += 1;
    // `terms` is spread before the derived conditions. Placed after them, it would bring back the
    // unscaled amount.
    const duel: Duel = {
      id: String(lastId),
      kind,
      status: "active",
      conditions: {
        metric: "total_revenue",
        wagerComment: "",
        ...terms,
        stakeMode: stakePercent ? "percentage" : "fixed",
        stakeAmount: stakePercent ? 0 : stakeAmount * first.city.seed.moneyScale,
        stakePercent,
        duelMode: durationMinutes ? "timed" : "day",
        durationMinutes,
      },
      sides: [first, ...others],
      crossCity: false,
      createdBy: leaderOf(first.city)?.id ?? world.accounts[0]?.id ?? 0,
      isChallenge: false,
      createdAt: at,
      startedAt: at,
      window: durationMinutes ? { from: at, to: at + durationMinutes * MINUTE_MS } : undefined,
    };
    fixStakesAtStart(duel, source);
    return [duel];
  }

  return { source, photographers, start };
}

type Seeder = ReturnType<typeof createSeeder>;

/**
 * A city without a leader gives no side, so the result can be shorter than the list of cities.
 */
function leaders(cities: readonly City[], dateIn: (city: City) => string): Side[] {
  return cities.flatMap((city) => {
    const account = leaderOf(city);
    if (!account) return [];
    const leader = { id: account.id, fullName: account.fullName };
    return { key: city.code, name: city.title, city, date: dateIn(city), leader, confirmed: true };
  });
}

/**
 * Remainders of `turn` choose the kind of duel, its stake and whether it is timed; `random` fills
 * in the rest. It serves all turns, so one more draw here can change the duels that follow.
 */
function startPastDuel(seeder: Seeder, random: Random, host: City, date: string, turn: number): Duel[] {
  const at = momentOn(host, date, "14:00");
  const wagerComment = random.pick(COMMENTS);
  // Turns 2, 8, 14 and so on are played by cities; of these, turns 2, 20 and 38 draw three sides
  // and the others two.
  if (turn % 6 === 2) {
    const count = turn % 18 === 2 ? 3 : 2;
    const sides = random.shuffled(leaders(host.world.cities.slice(0, 3), () => date)).slice(0, count);
    // A city where nobody was on shift drops out. With fewer than two left, `start` returns
    // nothing.
    const playing = sides.filter(({ city }) => seeder.photographers(city, date).length);
    const metric = random.pick(["total_revenue", "revenue_per_exit"] as const);
    return seeder.start(count > 2 ? "city_group" : "city_pair", playing, at, {
      metric,
      stakeAmount: 1000,
      wagerComment,
    });
  }
  // The first of a team are its keenest players, so that the tables have leaders.
  const keenest = seeder.photographers(host, date).sort((a, b) => Number(a.key) - Number(b.key));
  const isGroup = turn % 7 === 4;
  // A group takes the first four by id; a pair is drawn from the first three.
  const sides = random.shuffled(keenest.slice(0, isGroup ? 4 : 3)).slice(0, isGroup ? 4 : 2);
  // Turns 1, 5 and 9 are pairs for ten percent. Turn 25 leaves the same remainder but is a group,
  // so its stake is fixed.
  const stake = !isGroup && turn % 4 === 1 ? { stakePercent: 10 } : { stakeAmount: random.pick([250, 500, 500, 1000]) };
  const durationMinutes = turn % 3 === 0 ? random.pick([60, 120, 180]) : null;
  const duels = seeder.start(isGroup ? "photo_group" : "photo_pair", sides, at, {
    ...stake,
    durationMinutes,
    wagerComment,
  });
  return duels.map((duel) => ({
    ...duel,
    isChallenge: !isGroup && turn % 4 === 0,
    createdBy: turn % 4 ? duel.createdBy : 0,
  }));
}

/** One a day at most, so nobody plays twice. */
function seedFinals(world: World, seeder: Seeder): Duel[] {
  const random = randomFor("arena");
  // Counts down from 41 to 0. A higher turn lies further back, so the oldest duel comes first and
  // gets the lowest id.
  return Array.from({ length: PAST_DUELS }, (_unused, place) => PAST_DUELS - 1 - place).flatMap((turn) => {
    const host = world.cities[HOSTS[turn % HOSTS.length] ?? 0];
    const today = world.cities[0]?.seed.today;
    if (!host || !today) return [];
    // Turn 0 falls 2 days back, turn 1 falls 3 and turn 41 falls 57, still inside the 60 days
    // since the first season began. The step of 57/42 is above one day, so no two turns share a
    // date.
    const date = addDaysIso(today, -2 - Math.floor((turn * (SEASON_STARTS.finished - 3)) / PAST_DUELS));
    return startPastDuel(seeder, random, host, date, turn).map((duel): Duel => {
      const endedAt = duel.window?.to ?? momentOn(host, date, "22:30");
      // Turns 7, 16, 25 and 34 leave before the freeze and so have neither final results nor a
      // winner.
      if (turn % 9 === 7)
        return { ...duel, status: "cancelled", decidedAt: endedAt, cancelReason: random.pick(CANCEL_REASONS) };
      // Must come before the winner is named: `standingsOf` gets no source below and would
      // otherwise measure the present days instead of the seeded ones. On equal scores the first
      // side wins, so no final waits for a decision.
      freeze(duel, endedAt, seeder.source);
      return { ...duel, status: "settled", decidedAt: endedAt, winnerKey: leadersOf(standingsOf(duel))[0]?.key };
    });
  });
}

/** Two who took the same in half an hour that is over: today, or on the last day on which two had sold by then. */
function seedTie(seeder: Seeder, city: City): Duel[] {
  const terms = { durationMinutes: 30, stakeAmount: 250 };
  for (let daysBack = 0; daysBack <= 2; daysBack++) {
    const date = addDaysIso(city.seed.today, -daysBack);
    const photographers = seeder.photographers(city, date);
    // A start at least 45 minutes before the server's leaves the half hour over for 15 minutes or
    // more. If the server starts at 14:00, the tries are 13:15, 13:00 and so on back to 11:00;
    // before 11:45 today has none and yesterday is searched.
    const last = Math.min(city.world.startedAt - 45 * MINUTE_MS, momentOn(city, date, "19:15"));
    for (let from = last; from >= momentOn(city, date, FIRST_SHIFT); from -= 15 * MINUTE_MS) {
      // A trial duel of everyone on shift, used for its scores and then dropped. It does use up an
      // id.
      const placed = seeder
        .start("photo_group", photographers, from, terms)
        .flatMap((all) => standingsOf(all, seeder.source));
      const scores = placed.map(({ score }) => score).sort((a, b) => b - a);
      // The scores descend, so equal ones are neighbours and the highest shared one is found
      // first: 900, 700, 700, 0, 0 gives 700. Two zeros are no tie.
      const shared = scores.find((score, place) => score > 0 && scores[place + 1] === score);
      if (shared === undefined) continue;
      const equals = placed.filter(({ score }) => score === shared).map(({ side }) => side);
      const tie = seeder.start("photo_pair", equals.slice(0, 2), from, terms);
      // The results are fixed, but unlike a final the duel stays active and names no winner.
      for (const duel of tie) freeze(duel, duel.window?.to ?? from, seeder.source);
      return tie;
    }
  }
  return [];
}

/** Nobody plays against the clock before the first shift of the day. */
const hasBegun = (city: City, at: number) => at >= momentOn(city, city.seed.today, FIRST_SHIFT);

function seedLive(world: World, seeder: Seeder): Duel[] {
  const [home, second, third] = world.cities;
  if (!home || !second || !third) return [];
  const ago = (minutes: number) => world.startedAt - minutes * MINUTE_MS;
  // Takes those of the given places who are on shift today. If one of a pair is missing, `start`
  // makes no duel.
  const atHome = (places: number[]) =>
    seeder.photographers(home).filter(({ key }) => places.some((place) => home.seed.team[place]?.id === key));

  const challenges = seeder.start("photo_pair", atHome(HOME.challenge), ago(6), {
    durationMinutes: 60,
    stakeAmount: 250,
  });
  // `start` makes running duels, so what belongs to a running one is taken back: the start, the
  // window and the stakes. The first side has agreed and the second is still to answer.
  for (const duel of challenges) {
    Object.assign(duel, {
      status: "pending",
      isChallenge: true,
      createdBy: 0,
      startedAt: undefined,
      window: undefined,
    });
    duel.sides.forEach((side, place) => {
      Object.assign(side, { confirmed: place === 0, stake: undefined });
    });
  }
  const cities = leaders([second, third], ({ seed }) => seed.today);
  // From the longest running to the newest, with the tie placed before the challenge. The
  // challenge was started above, so its id is lower than those given here.
  return [
    ...seeder.start("city_pair", cities, ago(240), { metric: "revenue_per_exit", stakeAmount: 1000 }),
    ...seeder.start("photo_pair", atHome(HOME.pair), ago(180), { wagerComment: "Проигравший везёт кофе на точку" }),
    ...seeder.start("photo_group", seeder.photographers(third).slice(0, 4), ago(80), {
      durationMinutes: hasBegun(third, ago(80)) ? 180 : null,
      stakePercent: 10,
    }),
    ...seedTie(seeder, second),
    ...challenges,
  ];
}

function seedPractices(world: World, seeder: Seeder): Practice[] {
  const city = world.cities[1];
  const [first, second] = city ? seeder.photographers(city).slice(-2) : [];
  if (!city || !first || !second) return [];
  // Leaves 12 of the 30 minutes to play when the server starts. The match looks as if invited two
  // minutes earlier and accepted once, hence revision 2.
  const from = world.startedAt - 18 * MINUTE_MS;
  if (!hasBegun(city, from)) return [];
  return [
    {
      id: "901",
      city,
      date: city.seed.today,
      status: "active",
      players: [
        { employeeId: first.key, name: first.name },
        { employeeId: second.key, name: second.name },
      ],
      createdAt: from - 2 * MINUTE_MS,
      window: { from, to: from + 30 * MINUTE_MS },
      revision: 2,
    },
  ];
}

/** The finals stay as they are here, so the payouts may take their postings from them at any time. */
export const seededDuels = worldRecords("arena.seededDuels", (world) => {
  // The finals are built before the live duels, so the shared counter gives them the lower ids.
  const seeder = createSeeder(world);
  return { finals: seedFinals(world, seeder), live: seedLive(world, seeder), practices: seedPractices(world, seeder) };
});

/**
 * The finished season ends 25 days back and the active one begins 24 days back, so they neither
 * overlap nor leave a day between them.
 */
export function seedSeasons(world: World): Season[] {
  const today = world.cities[0]?.seed.today;
  if (!today) return [];
  const back = (days: number) => addDaysIso(today, -days);
  const { finished, active } = SEASON_STARTS;
  return [
    { id: "801", title: "Кубок открытия", status: "finished", startsOn: back(finished), endsOn: back(active + 1) },
    { id: "802", title: "Большая гонка", status: "active", startsOn: back(active), endsOn: addDaysIso(today, 35) },
  ];
}
