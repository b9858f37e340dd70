// The photographer's own side of money duels: the day's centre, a challenge and its answers, the tower.
import type { DuelShift, PortalDuelsReply, StakePreference, StakePreferenceReply } from "../../contracts/portal-duels";
import { sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { cityRecords } from "../ground/records";
import { demand } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { type Cabinet, cabinetRead, cabinetWrite, findCabinet } from "../portal/photographer";
import { businessDate } from "../workday/days";
import { confirmForCities } from "./commands";
import { readConditions, readStakeAmount } from "./conditions";
import { confirmSides, openDuel } from "./course";
import { citiesOf, type Duel, isLive, isOfCities } from "./duel";
import { arenaSources, duelAction, duelCreation, duelReply } from "./offline";
import { challengesOf, duelById, duelsOn, moneyDuelOf } from "./records";
import { checksOf } from "./score";
import { lineUp, photographerSide, type RosterEntry, rosterOf } from "./sides";
import { towerOf } from "./tables";
import { cityDuelView, photoDuelView } from "./views";

/**
 * The base is multiplied by the city's moneyScale only for someone with no saved preference; a
 * saved amount is used exactly as it was entered.
 */
const USUAL_STAKE = 500;

/** By employee id. */
export const preferredStakes = cityRecords("arena.preferredStakes", () => new Map<string, number>());

function preferenceOf({ city, employee }: Cabinet): StakePreference {
  // With a moneyScale of 1 and nothing saved, this gives 500, and stakeMinor below becomes 50000.
  // Both fields come from one number, so they cannot drift apart.
  const stakeAmount = preferredStakes(city).get(employee.id) ?? USUAL_STAKE * city.seed.moneyScale;
  return { stakeAmount, stakeMinor: stakeAmount * 100 };
}

/**
 * The same test serves the viewer and each possible opponent: a shift that is still running, and
 * no money duel on that day.
 */
function isFree({ day, employee, running }: RosterEntry): boolean {
  return running !== undefined && !moneyDuelOf(day.city, day.date, employee.id);
}

function shiftRow(entry: RosterEntry, mayChallenge: boolean): DuelShift {
  const { day, employee, shifts, shown } = entry;
  // The average rests on the counted checks, while revenue is summed from the shift fields, so
  // dividing revenue by checkCount need not give avgCheck. Counted checks of 100 and 101 average
  // 100.5, which is shown as 101; with no checks the average is 0 rather than NaN.
  const checks = checksOf(day, shifts).counted;
  return {
    employeeId: employee.id,
    name: employee.fullName,
    avatarUrl: "",
    level: shown?.fields.level_code ?? "",
    location: shown?.fields.location_name ?? "",
    startedAt: shown?.fields.start_time ?? "",
    revenue: sumOf(shifts, ({ fields }) => fields.revenue),
    checkCount: checks.length,
    avgCheck: checks.length ? Math.round(sumOf(checks, ({ amount }) => amount) / checks.length) : 0,
    available: mayChallenge && isFree(entry),
    busy: moneyDuelOf(day.city, day.date, employee.id) !== undefined,
  };
}

function centreReply(call: Call, cabinet: Cabinet): PortalDuelsReply {
  const { city, employee, isPreview } = cabinet;
  const date = businessDate(city);
  const viewer = { account: call.account, city, cabinet };
  const roster = rosterOf(city, date);
  // Employees are compared by reference here, so the roster and the cabinet have to hold the same
  // object; a copy would leave the viewer without a row of their own.
  const own = roster.find((entry) => entry.employee === employee);
  // A viewer who is off the roster, has finished work or already has a money duel can challenge
  // nobody: each row gets available false, and eligibleOpponents, filtered from these rows, comes
  // out empty. The viewer's own row is excluded too.
  const todayShifts = roster.map((entry) => shiftRow(entry, own !== undefined && isFree(own) && entry !== own));
  const ofDay = duelsOn(city, date).filter(({ status }) => status !== "cancelled");
  const agreed = moneyDuelOf(city, date, employee.id);
  // An agreed duel hides the challenges altogether. Without one, the first challenge becomes the
  // main duel and the rest go to otherChallenges: three challenges give one and two, none gives
  // null and an empty list.
  const [ownDuel, ...otherChallenges] = agreed ? [agreed] : challengesOf(city, date, employee.id);
  const cityDuels = ofDay.filter(isOfCities);
  // A live city duel wins even when a finished one stands later in the list. Only when none is
  // live is the last one of the day shown.
  const cityDuel = cityDuels.findLast(isLive) ?? cityDuels.at(-1);
  return {
    ok: true,
    employeeId: employee.id,
    city: city.code,
    date,
    currencyCode: city.currencyCode,
    preference: preferenceOf(cabinet),
    duel: ownDuel ? photoDuelView(ownDuel, viewer) : null,
    otherChallenges: otherChallenges.map((duel) => photoDuelView(duel, viewer)),
    cityDuel: cityDuel ? cityDuelView(cityDuel, viewer) : null,
    moderationDuels: [],
    todayShifts,
    eligibleOpponents: todayShifts
      .filter(({ available }) => available)
      .map(({ employeeId, name }) => ({ employeeId, name })),
    ...arenaSources(call, { city }, { cities: [city], readOnly: isPreview }),
  };
}

/** Against somebody who has gone home the match would be decided before it starts, so both must still be working. */
function demandAtWork(city: City, date: string, sides: Duel["sides"]): void {
  // Side keys are matched with employee ids in a single city and on a single date, so this suits
  // only photographers' duels whose sides share both.
  const working = rosterOf(city, date).filter(({ running }) => running);
  const gone = sides.find(({ key }) => !working.some(({ employee }) => employee.id === key));
  if (gone) throw new Refusal(409, `${gone.name}: смена уже закончена`, { code: "DUEL_NOT_ON_SHIFT" });
}

function challenge(call: Call, { city, employee }: Cabinet): Duel {
  // Only these fields reach readConditions. A percentage stake, another metric or a clock window
  // in the request therefore has no effect: the stake is fixed, and the duel is timed only if
  // durationMinutes is given.
  const { stakeAmount, durationMinutes, wagerComment, opponentEmployeeId } = call.input;
  const date = readDate(call.input.date);
  if (date !== businessDate(city)) {
    throw new Refusal(409, "Рабочий день сменился. Проверь условия заново", { code: "DUEL_DAY_PASSED" });
  }
  const conditions = readConditions({ stakeAmount, durationMinutes, wagerComment });
  // Only the challenger is marked as confirmed here. openDuel starts a duel once all its sides are
  // confirmed, so this mark must not be put on the opponent, whose answer comes through the
  // confirm route.
  const sides = lineUp([
    { ...photographerSide(city, date, employee.id), confirmed: true },
    photographerSide(city, date, asText(opponentEmployeeId)),
  ]);
  demandAtWork(city, date, sides);
  // The order of the sides does not matter: a waiting duel with sides B and A matches a new
  // challenge from A to B, so two people cannot have mirrored challenges waiting.
  const isBetweenThem = (duel: Duel) => sides.every(({ key }) => duel.sides.some((side) => side.key === key));
  if (challengesOf(city, date, employee.id).some(isBetweenThem))
    throw new Refusal(409, "Вызов между вами уже ждёт ответа", { code: "DUEL_PARTICIPANT_BUSY" });
  return openDuel(call, { kind: "photo_pair", conditions, sides, crossCity: false, isChallenge: true });
}

function answerRoute(
  address: `POST /${string}`,
  ofCities: boolean,
  answer: (call: Call, found: Cabinet & { duel: Duel }) => void,
) {
  // The spread has to stay first, so that the find below takes precedence and adds the duel to
  // what the handler receives.
  return write(address, {
    ...cabinetWrite,
    find(call: Call) {
      const cabinet = findCabinet(call);
      // The duel must be of the kind this route answers for, and the cabinet's city must take part
      // in it. A city duel's id sent to a photographers' route does not fit.
      const fits = (duel: Duel) => isOfCities(duel) === ofCities && citiesOf(duel).includes(cabinet.city);
      return { ...cabinet, duel: duelById(call.world, call.input.id, fits) };
    },
    offline: duelAction,
    apply: (call, found) =>
      duelReply(() => {
        // The answer changes the duel in place, so the object returned afterwards already carries
        // its new status and confirmations.
        answer(call, found);
        return found.duel;
      }),
  });
}

export const cabinetRoutes = [
  read("GET /api/my/duels", { ...cabinetRead, reply: centreReply }),
  read("GET /api/my/duels/tower", {
    ...cabinetRead,
    reply: ({ input }, { city, employee }) => towerOf(city, input.scope, employee.id),
  }),
  write("POST /api/my/duels", {
    ...cabinetWrite,
    offline: duelCreation,
    apply: (call, cabinet) => duelReply(() => challenge(call, cabinet)),
  }),
  answerRoute("POST /api/my/duels/:id/confirm", false, (call, { duel, city, employee }) => {
    const own = duel.sides.filter(({ key }) => key === employee.id);
    demand(own.length > 0, "Подтвердить можно только свою зарубу");
    // Time may pass between the challenge and the answer, so both are checked for a running shift
    // again. The first side's date stands for both, because a challenge is opened on one date. A
    // duel that is no longer pending skips this and is left to the checks in confirmSides.
    if (duel.isChallenge && duel.status === "pending") demandAtWork(city, duel.sides[0].date, duel.sides);
    confirmSides(call, duel, own);
  }),
  // A colleague is a witness: nobody's money is staked on their word.
  answerRoute("POST /api/my/duels/:id/approve", false, (_call, { duel }) => {
    if (duel.status === "pending") throw new Refusal(409, "Заруба начнётся, когда согласятся оба участника");
  }),
  answerRoute("POST /api/my/city-duels/:id/confirm", true, (call, { duel }) => confirmForCities(call, duel)),
  write("POST /api/my/duel-preference", {
    ...cabinetWrite,
    apply({ input }, cabinet): StakePreferenceReply {
      // The amount is read before anything is stored, so a refused value leaves the earlier
      // preference in place. The reply is then built from the stored value.
      preferredStakes(cabinet.city).set(cabinet.employee.id, readStakeAmount(input.stakeAmount));
      return { ok: true, ...preferenceOf(cabinet) };
    },
  }),
];
