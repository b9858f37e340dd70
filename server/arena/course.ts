// A duel's course: opened, confirmed, started, ended, settled or called off. Each step is one audit event.
import type { AuditAction } from "../../lib/domain/audit/actions";
import { MINUTE_MS } from "../../lib/durations";
import type { AuditNote } from "../ground/audit";
import type { DueWork } from "../ground/due-work";
import { Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { newId } from "../ground/records";
import type { Author, City } from "../ground/world";
import { cityDuelPostingsOf, duelPostingsOf } from "../pay/postings";
import { termsOn } from "../pay/terms";
import { demandMoneyUnlocked, isMoneyLocked } from "../summary/money-guard";
import { businessDate, dayOf, peekDay } from "../workday/days";
import { type Day, liveShifts } from "../workday/records";
import { citiesOf, type Duel, isLive, isOfCities, isRunning, isTied, type Side } from "./duel";
import { awaitsConsent } from "./powers";
import { challengesOf, duelsOf, duelsOn, duelTrail } from "./records";
import { exitKeys, leadersOf, shiftsOfEmployee, standingsOf } from "./score";
import { demandStakes, fixStakesAtStart, freeze, leaderPostings, photographerPostings } from "./stakes";

const NO_EXIT = "У участника больше нет выхода в этот день";

export type DuelDraft = Pick<
  Duel,
  "kind" | "conditions" | "sides" | "crossCity" | "isChallenge" | "window" | "rematchOf"
>;

/** The audit event reaches the first side's city only. */
function tellOtherCities({ world }: Author, duel: Duel): void {
  for (const city of citiesOf(duel).slice(1)) raiseCursor(world, city);
}

function change(author: Author, duel: Duel, note: AuditNote, apply: () => void): void {
  if (duelTrail.changed(author, duel, note, apply)) tellOtherCities(author, duel);
}

function isClosed({ city, date }: { city: City; date: string }): boolean {
  return peekDay(city, date).closedWith !== undefined;
}

function isLocked({ city, date }: Side): boolean {
  return isMoneyLocked(city, date);
}

function demandPlayable({ sides, conditions, window }: DuelDraft): void {
  if (sides.some(isClosed)) {
    throw new Refusal(409, "Рабочий день закрыт — новую зарубу создать нельзя", { code: "DAY_CLOSED" });
  }
  for (const { city, date } of sides) demandMoneyUnlocked(city, date);
  if (sides.some(({ city, date }) => date < businessDate(city))) {
    throw new Refusal(409, "Рабочий день сменился. Проверь условия заново", { code: "DUEL_DAY_PASSED" });
  }
  const startsNow = conditions.duelMode === "timed" && !window;
  if (startsNow && sides.some(({ city, date }) => date !== businessDate(city))) {
    throw new Refusal(409, "Заруба по времени идёт только в текущий рабочий день");
  }
}

function startIfConfirmed(duel: Duel, now: number): void {
  if (!duel.sides.every(({ confirmed }) => confirmed)) return;
  const { durationMinutes } = duel.conditions;
  duel.status = "active";
  duel.startedAt = now;
  if (durationMinutes) duel.window ??= { from: now, to: now + durationMinutes * MINUTE_MS };
  if (duel.window && isOfCities(duel)) {
    for (const side of duel.sides) side.roster = liveShifts(peekDay(side.city, side.date)).flatMap(exitKeys);
  }
  fixStakesAtStart(duel);
}

/** The first challenge that is agreed to holds, as does a manager's order. */
function endOtherChallenges(author: Author, duel: Duel): void {
  if (isOfCities(duel) || duel.status !== "active") return;
  for (const { key, city, date } of duel.sides)
    for (const other of challengesOf(city, date, key)) cancelDuel(author, other, "Участник уже в другой зарубе");
}

/** It starts at once when every side is confirmed. */
export function openDuel(author: Author, draft: DuelDraft): Duel {
  const { world, account } = author;
  demandPlayable(draft);
  const duel: Duel = { ...draft, id: newId(world), status: "pending", createdBy: account.id, createdAt: world.now() };
  if (duel.sides.every(({ confirmed }) => confirmed)) demandStakes(duel);
  startIfConfirmed(duel, duel.createdAt);
  duelsOf(world).push(duel);
  duelTrail.created(author, duel, { action: "duel.create" });
  tellOtherCities(author, duel);
  endOtherChallenges(author, duel);
  return duel;
}

export function confirmSides(
  author: Author,
  duel: Duel,
  sides: readonly Side[],
  action: AuditAction = "duel.confirm",
): void {
  if (!awaitsConsent(duel)) throw new Refusal(409, "Эта заруба уже не ждёт подтверждения");
  demandPlayable(duel);
  if (duel.sides.every((side) => side.confirmed || sides.includes(side))) demandStakes(duel);
  change(author, duel, { action }, () => {
    for (const side of sides) side.confirmed = true;
    startIfConfirmed(duel, author.world.now());
  });
  endOtherChallenges(author, duel);
}

/** A final that rests on a mistake is called off as well. Whoever was paid by it already is settled with by their next pay. */
export function cancelDuel(author: Author, duel: Duel, reason: string): void {
  if (duel.status === "cancelled") throw new Refusal(409, "Заруба уже отменена");
  if (duel.status === "settled") for (const { city, date } of duel.sides) demandMoneyUnlocked(city, date);
  change(author, duel, { action: "duel.cancel", reason }, () => {
    if (duel.status === "settled") takeStakesBack(duel);
    duel.status = "cancelled";
    duel.winnerKey = undefined;
    duel.cancelReason = reason;
    duel.decidedAt = author.world.now();
  });
}

/** This and the next are the only places where a duel moves money. */
function settle(duel: Duel, winner: Side): void {
  duel.status = "settled";
  duel.winnerKey = winner.key;
  duel.decidedAt = winner.city.world.now();
  for (const city of citiesOf(duel)) {
    duelPostingsOf(city).push(...photographerPostings(duel, city));
    cityDuelPostingsOf(city).push(...leaderPostings(duel, city));
  }
}

function removeOne<Posting>(postings: Posting[], isMeant: (posting: Posting) => boolean): void {
  const place = postings.findIndex(isMeant);
  if (place >= 0) postings.splice(place, 1);
}

function takeStakesBack(duel: Duel): void {
  for (const city of citiesOf(duel)) {
    for (const { employeeId, date, amount } of photographerPostings(duel, city))
      removeOne(
        duelPostingsOf(city),
        (each) => each.employeeId === employeeId && each.date === date && each.amount === amount,
      );
    for (const { accountId, date, amount } of leaderPostings(duel, city))
      removeOne(
        cityDuelPostingsOf(city),
        (each) => each.accountId === accountId && each.date === date && each.amount === amount,
      );
  }
  // What is paid too much is looked for among the days that somebody has opened.
  for (const { city, date } of duel.sides) dayOf(city, date);
}

/** Their exit was deleted or given to somebody else since: they would pay for a day on which they did not work. */
function sideWithoutExit(duel: Duel): Side | undefined {
  if (isOfCities(duel)) return undefined;
  return duel.sides.find(({ key, city, date }) => !shiftsOfEmployee(peekDay(city, date), key).length);
}

function demandPayable(duel: Duel): void {
  for (const { city, date } of duel.sides) demandMoneyUnlocked(city, date);
  const absent = sideWithoutExit(duel);
  if (absent) throw new Refusal(409, `${absent.name}: нет выхода в этот рабочий день`, { code: "DUEL_NOT_ON_SHIFT" });
}

/** Freezes the score. A tie stays active until somebody names the winner. */
export function finishDuel(author: Author, duel: Duel, reason = ""): void {
  if (isTied(duel)) throw new Refusal(409, "Ничья: выбери победителя и укажи причину");
  if (!isRunning(duel)) throw new Refusal(409, "Завершить можно только идущую зарубу");
  const now = author.world.now();
  if (duel.window && now < duel.window.from) throw new Refusal(409, "Время зарубы ещё не началось");
  demandPayable(duel);
  change(author, duel, { action: "duel.finish", reason }, () => {
    freeze(duel, Math.min(now, duel.window?.to ?? now));
    const [winner, equal] = leadersOf(standingsOf(duel));
    if (winner && !equal) settle(duel, winner);
  });
}

export function breakTie(author: Author, duel: Duel, winnerKey: string, reason: string): void {
  if (!isTied(duel)) throw new Refusal(409, "Победителя выбирают только при ничьей");
  const winner = leadersOf(standingsOf(duel)).find(({ key }) => key === winnerKey);
  if (!winner) throw new Refusal(422, "Победителем может стать только один из лидеров");
  demandPayable(duel);
  change(author, duel, { action: "duel.tiebreak", reason }, () => settle(duel, winner));
}

/** For the ends that come by themselves, where nobody is there to decide. */
function endDuel(author: Author, duel: Duel): void {
  if (sideWithoutExit(duel)) cancelDuel(author, duel, NO_EXIT);
  else finishDuel(author, duel);
}

/** Call it once the day is closed. It never refuses: a duel must not keep a day open. */
export function endDuelsOfDay(author: Author, { city, date }: Day): void {
  for (const duel of duelsOn(city, date)) {
    if (duel.status === "pending") cancelDuel(author, duel, "Рабочий день закрыт до старта");
    // Decided before the day was opened again: its score stays, but nobody pays for a day on which they were not there.
    if ((duel.status === "settled" || isTied(duel)) && sideWithoutExit(duel) && !duel.sides.some(isLocked))
      cancelDuel(author, duel, NO_EXIT);
    if (!isRunning(duel) || !duel.sides.every(isClosed) || duel.sides.some(isLocked)) continue;
    if (duel.window && author.world.now() < duel.window.from) cancelDuel(author, duel, "Рабочий день закрыт до старта");
    else endDuel(author, duel);
  }
}

/**
 * Nobody closes a day in an archived city or decides a tie there, and a duel that never ends holds back the salary of the
 * rival city's leader. Where the city's own day is closed, the rival's closing still brings the final.
 */
export function cancelDuelsOf(author: Author, city: City): void {
  for (const duel of duelsOf(author.world)) {
    const own = duel.sides.filter((side) => side.city === city);
    if (!own.length || !isLive(duel) || (isRunning(duel) && own.every(isClosed))) continue;
    cancelDuel(author, duel, "Город отправлен в архив");
  }
}

/** Runs before every request, so nothing that happens after a window's end can reach its final. */
export const windowEnds: DueWork = {
  name: "duel windows",
  everyMs: 0,
  run(author) {
    const now = author.world.now();
    for (const duel of duelsOf(author.world)) {
      const isOver = isRunning(duel) && duel.window && duel.window.to <= now;
      if (isOver && !duel.sides.some(isLocked)) endDuel(author, duel);
    }
  },
};

/** The day's share goes to whoever leads the city when it is closed, and they have never agreed to this stake. */
function hasOtherLeader({ city, date, leader }: Side): boolean {
  return leader !== undefined && leader.id !== termsOn(city, date).leader?.id;
}

export const changedLeaders: DueWork = {
  name: "duels of former leaders",
  everyMs: 0,
  run(author) {
    for (const duel of duelsOf(author.world)) {
      if (isLive(duel) && duel.sides.some(hasOtherLeader)) cancelDuel(author, duel, "Руководитель города сменился");
    }
  },
};

/** A rival city's check moves the score on this city's screens too, and they reload by their own city's cursor. */
export const rivalScores: DueWork = {
  name: "rival cities' scores",
  everyMs: 0,
  run({ world }) {
    for (const cities of duelsOf(world).filter(isRunning).map(citiesOf)) {
      const latest = Math.max(...cities.map(({ cursor }) => cursor));
      for (const city of cities) city.cursor = latest;
    }
  },
};
