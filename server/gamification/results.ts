// The `game` of a reply: the career with the write, set against the career without it.
import type { GameResult } from "../../contracts/game";
import { learntXp } from "../academy/academy";
import type { City } from "../ground/world";
import { personNamed } from "../pay/day-people";
import type { Person } from "../pay/payout";
import { businessDate, money } from "../workday/days";
import type { Check, Day, Shift } from "../workday/records";
import { careerOf, milestonesAt, ranksTaken, rulesOf } from "./career";
import { emptyGameDay, type GameDay, gameDaysOf, ownKey, withoutCheck } from "./days";
import { rankProgress } from "./ranks";
import { eggOf, emotionOf } from "./reactions";
import { firstMentions } from "./records";

/** The write has happened by now, and its reply must go out whatever becomes of the game. */
function orNothing(count: () => GameResult): GameResult {
  try {
    return count();
  } catch (error) {
    console.error("[gamification] no game result", error);
    return { streakDays: 0 };
  }
}

function standingOn(city: City, person: Person, date: string) {
  const [rules, days] = [rulesOf(city), gameDaysOf(city, person)];
  const day = days.find((each) => each.date === date) ?? emptyGameDay(date);
  const learnt = learntXp(city.world, personNamed(city, person.employeeId, person.name).employeeId);
  const career = careerOf(rules, days, businessDate(city), learnt);
  const game: GameResult = { rank: rankProgress(city, day.checkSum).current, streakDays: career.streak.current };
  return { rules, days, day, learnt, career, game };
}

function compare(city: City, person: Person, date: string, undo: (day: GameDay) => GameDay) {
  const { rules, days, day, learnt, career, game } = standingOn(city, person, date);
  const earlier = undo(day);
  const before = careerOf(
    rules,
    days.map((each) => (each === day ? earlier : each)),
    businessDate(city),
    learnt,
  );
  const record = Math.max(0, ...days.filter((each) => each !== day).map(({ revenue }) => revenue));
  const gained = career.achievements.filter(({ code }) => before.locked.some((goal) => goal.code === code));
  const result: GameResult = {
    ...game,
    rankUp: ranksTaken(rules, day.checkSum) > ranksTaken(rules, earlier.checkSum),
    xpGained: Math.max(0, career.xp - before.xp),
    level: career.level.level,
    levelUp: career.level.level > before.level.level,
    milestone: milestonesAt(rules, day.checkSum).findLast((amount) => amount > earlier.checkSum) ?? 0,
    newBadges: firstMentions(city.world, `${city.code} ${ownKey(city, person)}`, gained),
    recordBeat: record > 0 && earlier.revenue <= record && day.revenue > record,
    prevTotal: earlier.checkSum,
  };
  return { rules, day, result };
}

/** Rank and streak alone: for a read, and for a check that is sent again. */
export function gameSoFar({ city, date }: Day, person: Person): GameResult {
  return orNothing(() => standingOn(city, person, date).game);
}

/** For a check that has just been recorded. */
export function gameOfCheck(workday: Day, check: Check): GameResult {
  const { city, date } = workday;
  const person = { employeeId: check.employeeId, name: check.employeeName };
  return orNothing(() => {
    const { rules, day, result } = compare(city, person, date, (now) => withoutCheck(city, person, now, check));
    const emotion = emotionOf(rules, result, {
      amount: check.amount,
      takings: day.revenue,
      turn: day.checkCount,
      money: (amount) => money(workday, amount),
    });
    return { ...result, egg: eggOf(rules, check.amount), emotion };
  });
}

/** For a shift that has just been saved. One whose takings stayed as they were brings nothing. */
export function gameOfSave({ city, date }: Day, { fields }: Shift, takingsBefore: number): GameResult | undefined {
  const added = fields.revenue - takingsBefore;
  if (!added) return undefined;
  const person = { employeeId: fields.employee_id, name: fields.employee_name };
  return orNothing(() => {
    const egg = eggOf(rulesOf(city), fields.revenue);
    // Shifts without a name are nobody's career.
    if (!person.employeeId && !person.name.trim()) return { streakDays: 0, egg };
    return { ...compare(city, person, date, (now) => ({ ...now, revenue: now.revenue - added })).result, egg };
  });
}
