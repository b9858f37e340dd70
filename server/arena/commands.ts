// Management's commands: new duels, rematches, and actions on a duel.
import type { DuelConditions, DuelKind } from "../../contracts/arena";
import { asRecord, asRecords, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readChoice, readDate, readReason } from "../ground/fields";
import { Refusal } from "../ground/http";
import { cityByCode, demand, demandCity, isManagement, ownCity, seesCity } from "../ground/rights";
import { write } from "../ground/route";
import type { City, World } from "../ground/world";
import { businessDate } from "../workday/days";
import { readCityConditions, readConditions, readLocalConditions } from "./conditions";
import { breakTie, cancelDuel, confirmSides, type DuelDraft, finishDuel, openDuel } from "./course";
import { citiesOf, type Duel, isLive, isOfCities, isRunning, type Side } from "./duel";
import { duelAction, duelCreation, duelReply } from "./offline";
import { leads, mayApprove, mayCrossCities, mayManage, sidesToConfirm } from "./powers";
import { duelById } from "./records";
import { citySide, demandNoTwin, lineUp, photographerSide } from "./sides";

/**
 * These limits are applied by readKeys to the ids or codes sent in a request, after blanks are
 * dropped.
 */
const [MOST_PHOTOGRAPHERS, MOST_CITIES] = [5, 13];
const ACTIONS = ["approve", "confirm", "cancel", "finish", "tiebreak"] as const;

/**
 * Of a duel's cities, the one for which the caller acts: that of a waiting command's lease, else their first. One that was
 * archived takes no command, but its rival's duel still has to be ended.
 */
function actingCity({ account, input }: Call, cities: readonly City[]): City {
  const own = cities.filter((city) => seesCity(account, city));
  const inUse = own.find(({ isArchived }) => !isArchived);
  // The order is: the expected city if the caller sees it, even when archived; then the first city
  // they see that is in use; then any they see. With A archived, B in use and no expected city,
  // the answer is B. The duel's first city is taken when they see none of them, so only an empty
  // list is refused.
  const city = own.find(({ code }) => code === input.expectedCity) ?? inUse ?? own[0] ?? cities[0];
  if (!city) throw new Refusal(400, "Нужны минимум два разных участника");
  return city;
}

function findDuel(call: Call, id: unknown, fits?: (duel: Duel) => boolean) {
  const duel = duelById(call.world, id, fits);
  return { duel, city: actingCity(call, citiesOf(duel)) };
}

/** A command that waited past the end of the day that was reviewed must not start a duel on the next one. */
function reviewedDate({ input }: Call, city: City, named?: unknown): string {
  // The request may carry a list of the days its sender was looking at, one entry per city, from
  // which this city's entry is picked.
  const token = asRecords(asRecord(input.expectedCurrent).days).find((day) => day.city === city.code);
  const date = businessDate(city);
  // A date named for this side outweighs the one in the list, and if neither was sent there is
  // nothing to compare, so today passes. Whichever was used, the date returned is the city's
  // current business day.
  if ((named ?? token?.businessDate ?? date) === date) return date;
  throw new Refusal(409, "Рабочий день сменился. Проверь условия заново", { code: "DUEL_DAY_PASSED" });
}

function readKeys(list: unknown, pair: readonly unknown[], most: number): string[] {
  // An array wins over the pair even when it is empty. Blanks go before counting, so "a", "", "b"
  // make two keys; repeated keys are kept here.
  const keys = (Array.isArray(list) ? list : pair).map(asText).filter(Boolean);
  if (keys.length > most) throw new Refusal(400, `Участников может быть не больше ${most}`);
  return keys;
}

function homeOf(world: World, employeeId: string): City {
  const city = world.cities.find(({ employees }) => employees.some(({ id }) => id === employeeId));
  if (!city) throw new Refusal(404, "Сотрудник не найден");
  return city;
}

function sidesAcrossCities(call: Call, employeeIds: readonly string[]): Side[] {
  demand(mayCrossCities(call.account), "Межгород доступен только администратору");
  // Each photographer's city is looked up from their id, and the caller must have rights to it.
  // The date is also worked out per city, so the sides of one duel may carry different business
  // dates.
  return employeeIds.map((id) => {
    const city = homeOf(call.world, id);
    demandCity(call.account, city);
    return photographerSide(city, reviewedDate(call, city, asRecord(call.input.participantDates)[id]), id);
  });
}

/** A manager's order needs nobody's consent. */
function startPhotoDuel(call: Call, sides: Side[], draft: Omit<DuelDraft, "sides" | "isChallenge">): Duel {
  // The sides are copied with confirmed set, which leaves the caller's objects untouched. As all
  // of them are confirmed, openDuel checks the stakes and starts the duel in the same call.
  return openDuel(call, {
    ...draft,
    isChallenge: false,
    sides: lineUp(sides.map((side) => ({ ...side, confirmed: true }))),
  });
}

function createPhotoDuel(call: Call): Duel {
  const { input } = call;
  const list = input.participantEmployeeIds;
  const ids = readKeys(list, [input.participantAId, input.participantBId], MOST_PHOTOGRAPHERS);
  // Only a literal true selects this branch. It reads no startLocal or endLocal, since one clock
  // time could mean different moments in different cities; a timed duel gets its window when it
  // starts.
  if (input.crossCity === true) {
    const conditions = readConditions(input);
    return startPhotoDuel(call, sidesAcrossCities(call, ids), { kind: "photo_group", crossCity: true, conditions });
  }
  const [city, date] = [ownCity(call, input.city), readDate(input.date)];
  const terms = readLocalConditions(input, city, date);
  const sides = ids.map((id) => photographerSide(city, date, id));
  // The form used decides the kind, not the number of people: two ids sent as an array make a
  // photo_group, while participantAId and participantBId make a photo_pair.
  return startPhotoDuel(call, sides, {
    kind: Array.isArray(list) ? "photo_group" : "photo_pair",
    crossCity: false,
    ...terms,
  });
}

function namedCities({ world, input }: Call): City[] {
  const codes = readKeys(input.participantCityCodes, [input.challengerCity, input.opponentCity], MOST_CITIES);
  return codes.map((code) => cityByCode(world, code));
}

/** Sending it is the sender's own "yes". A direct start says it for all whom the sender may confirm; others are waited for. */
function challengeCities(
  call: Call,
  cities: readonly City[],
  draft: { kind: DuelKind; conditions: DuelConditions; rematchOf?: string },
) {
  const { account, input } = call;
  const isDirect = input.activateDirect === true;
  demand(!isDirect || mayApprove(account), "Запуск без подтверждения сторон недоступен");
  const sides = lineUp(cities.map((city) => citySide(city, reviewedDate(call, city))));
  demandNoTwin(sides);
  // A direct start takes all sides the caller may confirm, an ordinary one only those they lead.
  // Both lists must hold the very objects in sides, because the loop below sets confirmed on them;
  // copies would leave the duel waiting.
  const agreed = isDirect ? sidesToConfirm(account, sides) : sides.filter((side) => leads(account, side));
  for (const side of agreed) side.confirmed = true;
  return openDuel(call, { ...draft, sides, crossCity: false, isChallenge: false });
}

function rematch(call: Call, source: Duel): Duel {
  if (isLive(source)) throw new Refusal(409, "Реванш возможен только после финала или отмены");
  const { kind, crossCity } = source;
  // The conditions are copied so that the two duels do not share one object. The old window is
  // left behind, as its time belongs to the earlier duel: a 60-minute duel gets a new window of 60
  // minutes from the moment the rematch starts.
  const draft = { kind, conditions: { ...source.conditions }, rematchOf: source.id };
  // A rematch between cities goes through consent again, whereas one between photographers counts
  // as a manager's order and starts at once.
  if (isOfCities(source)) return challengeCities(call, citiesOf(source), draft);
  const { city } = source.sides[0];
  const ids = source.sides.map(({ key }) => key);
  const date = readDate(call.input.businessDate ?? businessDate(city));
  // Sides of a local duel share a city, so the first side's city serves them all. Across cities
  // each employee's present city is looked up again, and the date above is not used.
  const sides = crossCity ? sidesAcrossCities(call, ids) : ids.map((id) => photographerSide(city, date, id));
  return startPhotoDuel(call, sides, { ...draft, crossCity });
}

export function confirmForCities(call: Call, duel: Duel): void {
  const sides = sidesToConfirm(call.account, duel.sides);
  // A leader who has already confirmed may have no side left to confirm. This lets their repeated
  // command through while the duel still waits for the others.
  const hasSaidYes = duel.sides.some((side) => side.confirmed && leads(call.account, side));
  if (duel.status === "pending") demand(sides.length > 0 || hasSaidYes, "За город подтверждает его руководитель");
  confirmSides(call, duel, sides);
}

function act(call: Call, duel: Duel): void {
  const { account, input } = call;
  const action = readChoice(input.action, "Действие", ACTIONS);
  const ofCities = isOfCities(duel);
  const isConfirmation = action === "approve" || action === "confirm";
  // This branch comes before the mayManage check because a city's consent depends on whose side
  // the caller may confirm or leads, not on managing the duel.
  if (isConfirmation && ofCities) {
    confirmForCities(call, duel);
    return;
  }
  demand(mayManage(account, duel));
  // A manager confirms all sides at once here, and the audit records duel.approve rather than the
  // default duel.confirm. Further down, a reason for finishing is read only for a running city
  // duel; in other states finishDuel gives its own refusal instead of a complaint about the
  // reason.
  if (isConfirmation) confirmSides(call, duel, duel.sides, "duel.approve");
  else if (action === "cancel")
    cancelDuel(call, duel, readReason(input.reason, ofCities || duel.status === "settled" ? 3 : 1));
  else if (action === "finish") finishDuel(call, duel, ofCities && isRunning(duel) ? readReason(input.reason) : "");
  else breakTie(call, duel, asText(ofCities ? input.winnerCity : input.winnerEmployeeId), readReason(input.reason));
}

function actionRoute(address: `POST /${string}`, fits: (duel: Duel) => boolean) {
  return write(address, {
    who: isManagement,
    find: (call: Call) => findDuel(call, call.input.id, fits),
    offline: duelAction,
    apply: (call, { duel }) =>
      duelReply(() => {
        act(call, duel);
        return duel;
      }),
  });
}

export const commandRoutes = [
  write("POST /api/work-day/duels", {
    who: isManagement,
    // A duel across cities need not touch the city whose screen it was made on.
    find: ({ world, input }) => ({ city: cityByCode(world, input.expectedCity ?? input.city) }),
    offline: duelCreation,
    apply: (call) => duelReply(() => createPhotoDuel(call)),
  }),
  write("POST /api/work-day/city-duels", {
    who: isManagement,
    // The city is needed before the command runs, so the codes are resolved here and once more in
    // apply, which takes the whole list.
    find: (call) => ({ city: actingCity(call, namedCities(call)) }),
    offline: duelCreation,
    apply(call) {
      const kind = Array.isArray(call.input.participantCityCodes) ? "city_group" : "city_pair";
      return duelReply(() =>
        challengeCities(call, namedCities(call), { kind, conditions: readCityConditions(call.input) }),
      );
    },
  }),
  write("POST /api/work-day/duels/rematch", {
    who: isManagement,
    // No kind is demanded here, so one route serves rematches of both photographers and cities;
    // rematch itself tells them apart.
    find: (call) => findDuel(call, call.input.duelId),
    offline: duelCreation,
    apply: (call, { duel }) => duelReply(() => rematch(call, duel)),
  }),
  actionRoute("POST /api/work-day/duels/:id/action", (duel) => !isOfCities(duel)),
  actionRoute("POST /api/work-day/city-duels/:id/action", isOfCities),
];
