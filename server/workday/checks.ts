import type { CheckItem, PhotographerChecksTotal } from "../../contracts/checks";
import type { GameResult } from "../../contracts/game";
import type { DayChecksReply } from "../../contracts/workday-api";
import { MOST_CHECKS_LISTED, nameKey } from "../../lib/domain/checks";
import { sumOf } from "../../lib/domain/money";
import { mostPerCheck } from "../../lib/domain/usual-money";
import { HOUR_MS } from "../../lib/durations";
import { asText } from "../../lib/parse";
import { plannedShiftFields } from "../day-plan/plans";
import { gameOfCheck, gameSoFar } from "../gamification/results";
import type { Call } from "../ground/call";
import { readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { isManagement, namedCity, type Right } from "../ground/rights";
import { read, write } from "../ground/route";
import { type Author, type City, cardOfPerson } from "../ground/world";
import { cityTime, demandOpen, latestFirst, liveShift, momentOn, money, namedDay, nameOf, runningDay } from "./days";
import { levelOn, startingLevel } from "./first-shift";
import { checkTaken } from "./notices";
import {
  addCheck,
  blankShiftFields,
  type Check,
  type Day,
  fieldsOfEmployee,
  orphanedChecks,
  type Shift,
} from "./records";
import { withTakings } from "./shift-fields";
import { createShift } from "./shifts";
import { type Photographer, shiftsOf } from "./shifts-of";
import { isPaymentOf, isSession, noteArrival, QUARTER_MS, sessionHours } from "./takings";
import { checkTrail } from "./trails";

function recordOnShift(
  author: Author,
  day: Day,
  shift: Shift,
  amount: number,
  source: string,
  madeAt = author.world.now(),
): Check {
  // The feed puts the author's name before the summary.
  const isOwn = author.account.fullName === nameOf(shift);
  const summary = isOwn ? `чек ${money(day, amount)}` : `чек ${money(day, amount)} — ${nameOf(shift)}`;
  const note = { action: "check.create", summary } as const;
  const { check } = checkTrail.created(author, day, note, () => {
    const check = withTakings(day, shift, () => {
      const added = addCheck(day, shift, { amount, source, time: cityTime(author.world, day.city, madeAt) });
      noteArrival(shift, added, madeAt);
      return added;
    });
    check.storedAt = author.world.now();
    return { day, check };
  });
  notify(author, checkTaken(day, check));
  return check;
}

/** Sorts by their start. A shift without one comes first. */
export function inOrder({ city, date }: Day, shifts: readonly Shift[]): Shift[] {
  const startOf = ({ fields }: Shift) => (fields.start_time ? momentOn(city, date, fields.start_time) : 0);
  return shifts.toSorted((one, other) => startOf(one) - startOf(other));
}

/** For whoever has no street work that day. One card may stand for a whole day of sessions: without an end, with the takings of its checks. */
function isAloneAtSession(day: Day, session: Shift, moment: number): boolean {
  const hours = sessionHours(day, session);
  const goesOn = !session.fields.end_time && !session.typedTakings;
  return !hours || (hours.start - QUARTER_MS <= moment && (goesOn || moment < hours.end + HOUR_MS));
}

/**
 * Where a photographer stands at that moment, and so where their check goes. At an individual session, and for a quarter of an hour after
 * it, its client pays (`isPaymentOf`). Whoever has no street work that day may be paid a quarter before it or an hour after it, too. All
 * else is sold in the street, on the shift that ran at that time: a check may have waited on a phone, and an end may be entered in advance,
 * or forgotten when the next one began. Where none ran it is the next one, and after all of them the last.
 */
export function shiftAt(day: Day, shifts: readonly Shift[], moment = day.city.world.now()): Shift | undefined {
  const hasCome = (hour: string) => hour !== "" && momentOn(day.city, day.date, hour) <= moment;
  const ordered = inOrder(day, shifts);
  const street = ordered.filter((shift) => !isSession(shift));
  const sessions = ordered.filter(isSession);
  const session =
    sessions.findLast((shift) => isPaymentOf(day, shift, moment)) ??
    sessions.findLast((shift) => !street.length && isAloneAtSession(day, shift, moment));
  if (session) return session;
  const unfinished = street.filter(({ fields }) => !hasCome(fields.end_time));
  const running = unfinished.filter(({ fields }) => hasCome(fields.start_time));
  return running.at(-1) ?? unfinished[0] ?? street.at(-1);
}

/** Goes to the photographer's exit of that time; a first check opens the shift. */
export function recordCheck(
  author: Author,
  day: Day,
  person: Photographer,
  amount: number,
  source: string,
  madeAt = author.world.now(),
): Check {
  demandOpen(day);
  const time = cityTime(author.world, day.city, madeAt);
  let shift = shiftAt(day, shiftsOf(day, person), madeAt);
  if (!shift) {
    const employee = cardOfPerson(day.city, person.employeeId ?? "");
    const { currencyCode } = day.city;
    const withoutCard = { ...blankShiftFields(currencyCode), employee_name: person.fullName };
    const fields = employee
      ? {
          ...fieldsOfEmployee(employee, currencyCode),
          level_code: levelOn(author.world, employee, day.date),
        }
      : { ...withoutCard, level_code: startingLevel(day, withoutCard) };
    shift = createShift(author, day, { ...fields, ...plannedShiftFields(day, fields), start_time: time });
    shift.openedWith = shift.fields;
  }
  return recordOnShift(author, day, shift, amount, source, madeAt);
}

export function checkItem({
  voided,
  entry: _entry,
  storedAt: _storedAt,
  wasCorrected: _corrected,
  correction: _correction,
  ...check
}: Check): CheckItem {
  const deletion = { voided: Boolean(voided), deletedBy: voided?.by ?? "", deletionReason: voided?.reason ?? "" };
  return { ...check, sourceLabel: "", ...deletion };
}

function totalsByPhotographer(day: Day, checks: readonly Check[]): PhotographerChecksTotal[] {
  const totals = new Map<string, PhotographerChecksTotal>();
  for (const { employeeId, employeeName: name, amount } of checks) {
    const key = employeeId || nameKey(name);
    const card = day.city.employees.find(({ id }) => id === employeeId);
    const person = { name, employeeId, tgNick: card?.telegram.toLowerCase() ?? "", cardName: card?.fullName ?? "" };
    const before = totals.get(key) ?? { count: 0, amount: 0 };
    totals.set(key, { ...person, count: before.count + 1, amount: before.amount + amount });
  }
  return [...totals.values()].sort((a, b) => b.amount - a.amount);
}

/** The day's latest, and the sums of just these. */
function checksReply(day: Day): DayChecksReply {
  const listed = latestFirst(day, day.checks).slice(0, MOST_CHECKS_LISTED);
  const [active, orphans] = [listed.filter(({ voided }) => !voided), orphanedChecks(day)];
  return {
    ok: true,
    city: day.city.code,
    date: day.date,
    items: listed.map((check) =>
      orphans.includes(check) ? { ...checkItem(check), isOrphan: true } : checkItem(check),
    ),
    total: sumOf(active, ({ amount }) => amount),
    count: active.length,
    voidedCount: listed.length - active.length,
    byPhotographer: totalsByPhotographer(day, active),
    events: day.events.toReversed(),
  };
}

const takesMoney: Right = ({ rights }) => !rights.hiring_only;

function runningDayOfCity(call: Call): Day {
  return runningDay(call.world, namedCity(call).city);
}

/** The quick check's badge has room for the rank's emoji, and none for a sentence. */
function forQuickCheck(game: GameResult): GameResult {
  return { ...game, emotion: game.rank?.emoji };
}

function ownShiftSummary(day: Day, person: Photographer) {
  const shiftIds = shiftsOf(day, person).map(({ id }) => id);
  const checks = day.checks.filter(({ shiftId }) => shiftIds.includes(shiftId));
  const active = checks.filter(({ voided }) => !voided);
  return {
    shiftTotal: sumOf(active, ({ amount }) => amount),
    count: active.length,
    game: forQuickCheck(gameSoFar(day, { employeeId: person.employeeId ?? "", name: person.fullName })),
    checks: checks.map((check) => ({ ...checkItem(check), at: check.time })).reverse(),
  };
}

export function readCheckAmount(value: unknown, { currencyCode }: City): number {
  return readWhole(value, "Сумма чека", 1, mostPerCheck(currencyCode));
}

export const checkRoutes = [
  read("GET /api/checks", { who: isManagement, find: namedDay, reply: (_call, day) => checksReply(day) }),
  write("POST /api/checks/manual", {
    who: isManagement,
    find: namedDay,
    apply(call, day) {
      const { shift_id, employee_id, amount } = call.input;
      demandOpen(day);
      const shift = liveShift(day, shift_id);
      if (shift.fields.employee_id !== asText(employee_id)) {
        throw new Refusal(409, "На этом выходе уже другой сотрудник. Обнови рабочий день.");
      }
      return {
        ok: true,
        check: checkItem(recordOnShift(call, day, shift, readCheckAmount(amount, day.city), "manual")),
      };
    },
  }),
  read("GET /api/photographer/shift", {
    who: takesMoney,
    find: runningDayOfCity,
    reply: ({ account }, day) => ({ ok: true, date: day.date, ...ownShiftSummary(day, account) }),
  }),
  // The session says whose check it is, never the body's `full_name`.
  write("POST /api/photographer/check", {
    who: takesMoney,
    find: runningDayOfCity,
    apply(call, day) {
      const check = recordCheck(call, day, call.account, readCheckAmount(call.input.amount, day.city), "cabinet");
      const { shiftTotal } = ownShiftSummary(day, call.account);
      const game = forQuickCheck(gameOfCheck(day, check));
      return { ok: true, date: day.date, shiftTotal, game, check: { ...checkItem(check), at: check.time } };
    },
  }),
];
