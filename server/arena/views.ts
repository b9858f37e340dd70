// A duel as one person is shown it: their flags, and no salary that is not theirs to see.
import type {
  CityDuel,
  CityDuelParticipant,
  DuelParticipant,
  PhotographerDuel,
  ResultComposition,
} from "../../contracts/arena";
import { cityWallClock } from "../../lib/domain/dates";
import { isApprover, seesCity } from "../ground/rights";
import { type Account, type City, timestamp } from "../ground/world";
import type { Cabinet } from "../portal/photographer";
import { citiesOf, currencyOf, type Duel, duelBaseline, isGroup, isOfCities, isTied, type Side } from "./duel";
import { forecastOf, paceToLeadMinor } from "./forecast";
import { awaitsConsent, leads, mayCallOff, mayManage, sidesToConfirm } from "./powers";
import { type Placed, perExit, ranked, standingsOf } from "./score";
import { prospectsOf, transferOf } from "./stakes";

export const CAPTAIN_TITLE = "Руководитель города";

/**
 * The presence of a cabinet takes away management and the approver's view of salaries, whatever
 * rights the account has.
 */
interface Viewer {
  account: Account;
  /** The city that was asked about. Every other city's duel is only looked at. */
  city: City | null;
  /** Set where the duel is shown in a photographer's cabinet. */
  cabinet?: Cabinet;
}

/**
 * With no city asked about, no side can match, so every duel counts as foreign and is read-only.
 */
function isForeign(duel: Duel, { city }: Viewer): boolean {
  return !duel.sides.some((side) => side.city === city);
}

/**
 * All three must hold: no cabinet, a side from the city asked about, and the account's own right
 * to manage the duel.
 */
function manages(duel: Duel, viewer: Viewer): boolean {
  return !viewer.cabinet && !isForeign(duel, viewer) && mayManage(viewer.account, duel);
}

function localTime({ timezone }: City, moment: number | undefined): string {
  return moment === undefined ? "" : cityWallClock(timezone, new Date(moment)).time;
}

/**
 * Only a photographers' group is listed by rank; the other kinds keep the order of their sides.
 * Amounts are multiplied by 100 into minor units, while the counts stay as they are.
 */
function compositionOf(duel: Duel, placed: readonly Placed[]): ResultComposition {
  const inOrder = duel.kind === "photo_group" ? ranked(placed) : placed;
  return {
    basis: duel.window ? "canonical_checks_window" : "day_takings",
    participants: inOrder.map(({ standing }) => ({
      totalRevenueMinor: standing.revenue * 100,
      checkCount: standing.checkCount,
      voidedCount: standing.voidedCount,
      outsideWindowCount: standing.outsideWindowCount,
      manualOrShiftDeltaMinor: standing.besideChecks * 100,
      ...(isOfCities(duel) && {
        exits: standing.exits,
        revenuePerExitMinor: perExit(standing) * 100,
        addonRevenueMinor: standing.addonRevenue * 100,
      }),
    })),
  };
}

function sharedFields(duel: Duel, placed: readonly Placed[], viewer: Viewer) {
  const { id, status, kind, conditions, window, startedAt } = duel;
  // Date, clock times and the current moment come from the first side. In a duel across time zones
  // the start and end here are therefore that city's local times; cityOf adds each city's own.
  const { city, date } = duel.sides[0];
  const now = city.world.now();
  const isManaged = manages(duel, viewer);
  // Without a window, canFinish compares now with itself, so an active duel can be finished at any
  // moment by someone who manages it. With a window it stays false until the window opens.
  return {
    id,
    status,
    kind,
    isGroup: isGroup(duel),
    date,
    currencyCode: currencyOf(duel),
    ...conditions,
    stakeMinor: conditions.stakeAmount * 100,
    startLocal: localTime(city, window?.from),
    endLocal: localTime(city, window?.to),
    createdAt: timestamp(duel.createdAt),
    startedAt: startedAt === undefined ? undefined : timestamp(startedAt),
    scheduledEndsAt: window && timestamp(window.to),
    live: forecastOf(duel, placed, now),
    resultComposition: status === "settled" ? compositionOf(duel, placed) : undefined,
    transfer: transferOf(duel),
    transferMinor: transferOf(duel) * 100,
    cancelReason: duel.cancelReason ?? "",
    canCancel: isManaged && mayCallOff(viewer.account, duel),
    canFinish: isManaged && status === "active" && now >= (window?.from ?? now),
    canTiebreak: isManaged && isTied(duel),
    finishRequired: isTied(duel),
    readOnlyNetwork: isForeign(duel, viewer),
    _offlineCurrent: duelBaseline(duel),
  };
}

function isReserved(duel: Duel): boolean {
  return duel.status === "active" || duel.status === "settled";
}

function photographerOf(duel: Duel, placed: readonly Placed[], own: Placed, viewer: Viewer): DuelParticipant {
  const { side, standing } = own;
  const { cabinet, account } = viewer;
  // Outside a cabinet there is no employee id to compare with, so nobody is marked as the current
  // user.
  const isCurrentUser = side.key === cabinet?.employee.id;
  // A side counts as public when the whole duel is foreign or when the account may not see that
  // side's city. In a duel across cities one participant can be public and the other not.
  const networkPublic = isForeign(duel, viewer) || !seesCity(account, side.city);
  // In a cabinet only one's own pay is shown, even next to colleagues from the same city.
  // Elsewhere pay is shown for the sides that are not public.
  const seesPay = cabinet ? isCurrentUser : !networkPublic;
  // With two sides staking 500 each and a salary of 3000, win is 3500, lose is 2500 and debt is 0.
  // With a salary of 300, lose is -200 and debt is 200.
  const { stake, salary, win, lose, debt } = prospectsOf(duel, placed, own);
  // The highest score of all sides, so the leader, and anyone level with the leader, has a gap of
  // 0.
  const best = Math.max(...placed.map(({ score }) => score));
  // Takings made beside the checks are left out: revenue 10000 with 1000 beside checks over 3
  // checks gives 3000. With no checks the average is 0 instead of a division by zero.
  const averageCheck = standing.checkCount
    ? Math.round((standing.revenue - standing.besideChecks) / standing.checkCount)
    : 0;
  return {
    employeeId: side.key,
    name: side.name,
    avatarUrl: "",
    networkPublic,
    ...(duel.crossCity && { city: side.city.code, cityTitle: side.city.title, businessDate: side.date }),
    confirmed: side.confirmed,
    reserved: isReserved(duel),
    isCurrentUser,
    revenue: standing.revenue,
    revenueMinor: standing.revenue * 100,
    scoreMinor: own.score * 100,
    checkCount: standing.checkCount,
    averageCheck,
    averageCheckMinor: averageCheck * 100,
    gapToLeader: best - own.score,
    gapToLeaderMinor: (best - own.score) * 100,
    requiredPacePerHourMinor: paceToLeadMinor(duel, own, best, side.city.world.now()),
    stakePercent: duel.conditions.stakePercent,
    // A percentage and its amount together would tell the salary.
    ...((seesPay || duel.conditions.stakeMode === "fixed") && { stakeAmount: stake, stakeMinor: stake * 100 }),
    ...(seesPay && {
      salary,
      salaryMinor: salary * 100,
      winSalary: win,
      winSalaryMinor: win * 100,
      loseSalary: lose,
      loseSalaryMinor: lose * 100,
      stakeDebt: debt,
      stakeDebtMinor: debt * 100,
    }),
  };
}

export function photoDuelView(duel: Duel, viewer: Viewer): PhotographerDuel {
  const placed = standingsOf(duel);
  // Ranking serves only the gap between the two best scores: 9000, 7000 and 4000 give 2000, and a
  // tie gives 0. The participants below keep the order of placed.
  const [first, second] = ranked(placed);
  const gap = (first?.score ?? 0) - (second?.score ?? 0);
  return {
    ...sharedFields(duel, placed, viewer),
    participants: placed.map((own) => photographerOf(duel, placed, own, viewer)),
    crossCity: duel.crossCity,
    ...placeOf(duel),
    revenueGap: gap,
    gapMinor: gap * 100,
    winnerEmployeeId: duel.winnerKey ?? "",
    canApprove: awaitsConsent(duel) && manages(duel, viewer),
    tieNeedsDecision: isTied(duel),
  };
}

/** A duel of several cities has no city of its own. */
export function placeOf(duel: Duel): { city: string; cityTitle: string; cities: string[] } {
  const cities = citiesOf(duel);
  // With several cities, code and title stay empty and only the list of titles tells where the
  // duel takes place.
  const only = cities.length === 1 ? cities[0] : undefined;
  return { city: only?.code ?? "", cityTitle: only?.title ?? "", cities: cities.map(({ title }) => title) };
}

function seesEverySalary(duel: Duel, viewer: Viewer): boolean {
  return !viewer.cabinet && !isForeign(duel, viewer) && isApprover(viewer.account);
}

/**
 * A preview of a cabinet never counts as the captain's own view, whereas a leader in a real
 * cabinet does.
 */
function isOwnCaptain(duel: Duel, side: Side, viewer: Viewer): boolean {
  return !viewer.cabinet?.isPreview && !isForeign(duel, viewer) && leads(viewer.account, side);
}

function cityOf(duel: Duel, placed: readonly Placed[], own: Placed, viewer: Viewer): CityDuelParticipant {
  const { side, standing } = own;
  const { city, leader } = side;
  // An approver of a city taking part sees the salaries of all sides, a captain only that of the
  // side they lead.
  const canViewSalary = seesEverySalary(duel, viewer) || isOwnCaptain(duel, side, viewer);
  const { stake, salary, win, lose, debt } = prospectsOf(duel, placed, own);
  // Stricter than isOwnCaptain: any cabinet, preview or not, rules it out, and with it the amount
  // of a percentage stake.
  const isInvolved = !viewer.cabinet && !isForeign(duel, viewer);
  // In a group the percentage of one's own salary and its amount together would tell that salary.
  const showsFixed = isInvolved && side.stake !== undefined && (canViewSalary || !isGroup(duel));
  // A fixed sum is shown to everybody, since sharedFields already sends it with the conditions. A
  // percentage amount is hidden from all until side.stake is set. In a pair at 10 percent with
  // salaries 4000 and 5000 both sides then stake 400, and both amounts are shown to involved
  // viewers.
  const showsStake = duel.conditions.stakeMode === "fixed" || showsFixed;
  return {
    cityId: city.id,
    city: city.code,
    cityName: city.title,
    captainId: String(leader?.id ?? ""),
    captainName: leader?.fullName ?? "",
    captainTitle: CAPTAIN_TITLE,
    captainAvatarUrl: "",
    businessDate: side.date,
    localStart: localTime(city, duel.window?.from),
    localEnd: localTime(city, duel.window?.to),
    revenue: standing.revenue,
    revenueMinor: standing.revenue * 100,
    totalRevenueMinor: standing.revenue * 100,
    exits: standing.exits,
    revenuePerExit: perExit(standing),
    revenuePerExitMinor: perExit(standing) * 100,
    confirmed: side.confirmed,
    reserved: isReserved(duel),
    winner: side.key === duel.winnerKey,
    isOwnCaptain: isOwnCaptain(duel, side, viewer),
    canViewSalary,
    ...(showsStake && { stakeAmount: stake, stakeMinor: stake * 100 }),
    ...(canViewSalary && {
      salaryPrivate: { salaryBase: salary, salaryBaseMinor: salary * 100, stakeDebt: debt, stakeDebtMinor: debt * 100 },
      winSalary: win,
      winSalaryMinor: win * 100,
      loseSalary: lose,
      loseSalaryMinor: lose * 100,
    }),
  };
}

export function cityDuelView(duel: Duel, viewer: Viewer): CityDuel {
  const placed = standingsOf(duel);
  const shared = sharedFields(duel, placed, viewer);
  // Without a winner this is undefined, and the winner's id and code go out as empty strings.
  const winner = duel.sides.find(({ key }) => key === duel.winnerKey)?.city;
  // Confirming does not go through manages as canApprove does for photographers, so it is possible
  // from a cabinet too, unless that is a preview. The account must still have a side to confirm.
  const mayConfirm = !isForeign(duel, viewer) && !viewer.cabinet?.isPreview;
  return {
    ...shared,
    participants: placed.map((own) => cityOf(duel, placed, own, viewer)),
    winnerCityId: winner?.id ?? "",
    winnerCity: winner?.code ?? "",
    canConfirm: awaitsConsent(duel) && mayConfirm && sidesToConfirm(viewer.account, duel.sides).length > 0,
    // A duel that is still running has neither reached its window's end nor seen its days closed.
    finishRequiresReason: shared.canFinish && !isTied(duel),
    awaitingTiebreak: isTied(duel),
    canViewOpponentSalary: seesEverySalary(duel, viewer),
  };
}
