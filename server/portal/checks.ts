// The photographer's own checks: the day's list, the history, a new one, and its correction within a minute.
import type {
  PortalCheckHistory,
  PortalCheckReceipt,
  PortalCheckRow,
  PortalChecksReply,
} from "../../contracts/portal-checks";
import { addDaysIso } from "../../lib/domain/dates";
import { asText } from "../../lib/parse";
import { gameOfCheck } from "../gamification/results";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { decimalOf, readDate, readReason } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { cityRecords } from "../ground/records";
import { read, write } from "../ground/route";
import type { Employee } from "../ground/world";
import { otherCitiesOf } from "../pay/people";
import { editCheck } from "../workday/check-corrections";
import { readCheckAmount, recordCheck } from "../workday/checks";
import { businessDate, dayById, demandOpen, peekDay } from "../workday/days";
import type { Check, Day } from "../workday/records";
import { checksGivenAway } from "../workday/shifts-of";
import { demandOwner, keyReused, readClientKey, whenMade } from "./envelope";
import { asPhotographer, momentOfCheck, ownChecks, receiptAudio, shiftGame, shiftTotal } from "./own-day";
import { type Cabinet, cabinetRead, cabinetWrite, findCabinet } from "./photographer";

/**
 * Counted from the moment the server took the check in, not from the time of the sale, so a check
 * that waited on the device still gets its whole minute.
 */
const EDIT_WINDOW_MS = 60_000;
/**
 * Today is one of them: the history counts back from 0 to 13 days.
 */
const HISTORY_DAYS = 14;
const CHECK_NOT_FOUND = "Чек не найден";

/** By employee and key. Not the ground's kept reply: a repeat must tell the shift's present total. */
const enteredChecks = cityRecords("portal.enteredChecks", () => new Map<string, { day: Day; check: Check }>());

/**
 * Rounding up keeps the result above 0 until the window has fully passed: 59,001 ms after receipt
 * 999 ms are left, which gives 1, and at 60,000 ms it gives 0. The correction route takes 0 as a
 * refusal, so this is the rule itself and not only a countdown for the screen. A check without an
 * entry, a voided one and one on a closed day have no window.
 */
function editSecLeft({ city, closedWith }: Day, { entry, voided }: Check): number {
  if (!entry || voided || closedWith) return 0;
  return Math.max(0, Math.ceil((entry.receivedAt + EDIT_WINDOW_MS - city.world.now()) / 1000));
}

/**
 * The row sends this out as `_offlineCurrent` and the correction route uses it as its baseline, so
 * both must keep one shape. Amounts are in whole units here and in hundredths there: 700 becomes
 * 70000.
 */
function checkBaseline({ id, amount, voided }: Check) {
  return { id, amount_minor: amount * 100, voided: Boolean(voided) };
}

/**
 * A correction is left out when its `before` equals the present amount, as there is no difference
 * to show. `movedTo` stays empty here; checkRows fills it for checks that went to somebody else.
 */
function checkRow(day: Day, check: Check): PortalCheckRow {
  const { id, amount, time, source, voided, entry, correction } = check;
  return {
    id,
    client_key: entry?.clientKey ?? "",
    amount,
    at: time,
    source,
    sourceLabel: "",
    voided: Boolean(voided),
    deletionReason: voided?.reason ?? "",
    deletedBy: voided?.by ?? "",
    movedTo: "",
    ...(correction && correction.before !== amount && { correction }),
    editSecLeft: editSecLeft(day, check),
    _offlineCurrent: checkBaseline(check),
  };
}

/** Latest first by the time of the sale: a check that waited on the device arrives out of turn. */
function checkRows(day: Day, employee: Employee): PortalCheckRow[] {
  // Deleted checks are among these, each with its reason and the one who deleted it.
  const own = ownChecks(day, employee).map((check) => ({ check, row: checkRow(day, check) }));
  // Whoever finds theirs gone without a word enters them anew.
  const givenAway = checksGivenAway(day, asPhotographer(employee)).map(({ check, to }) => ({
    check,
    row: { ...checkRow(day, check), voided: true, movedTo: to, editSecLeft: 0 },
  }));
  // The sort is stable, so reversing first settles equal times in favour of the later arrival: of
  // A and then B, both sold at 14:05, B comes out on top.
  return [...own, ...givenAway]
    .map(({ check, row }) => ({ row, moment: momentOfCheck(day, check) }))
    .reverse()
    .sort((one, other) => other.moment - one.moment)
    .map(({ row }) => row);
}

/**
 * Owner, key and amount are read before the key is looked up, so a repeat passes the same checks
 * as a first write. What a repeat skips is enter(): it is answered from the kept check even if the
 * day has been closed since.
 */
function takeCheck(call: Call, cabinet: Cabinet): PortalCheckReceipt {
  const { city, employee } = cabinet;
  demandOwner(call, cabinet);
  const clientKey = readClientKey(call);
  const amount = readCheckAmount(call.input.amount, city);
  // The map is already per city. The employee id in front keeps two people who send the same key
  // apart.
  const slot = `${employee.id} ${clientKey}`;
  const known = enteredChecks(city).get(slot);
  // The comparison is with the amount kept at entry, not with the present one. A check entered as
  // 500 and corrected to 700 can so still be matched by a late repeat of the 500, while the same
  // key with another amount is refused.
  if (known && known.check.entry?.amount !== amount) throw keyReused();

  // whenMade comes first and throws for a closed day or an unfit time, so nothing is kept under
  // the key and the same write can be sent again later. `moment` is when the person made the
  // write; `receivedAt` is the server's clock and starts the correction window.
  function enter() {
    const { day, moment } = whenMade(call, cabinet);
    const check = recordCheck(call, day, asPhotographer(employee), amount, "manual", moment);
    check.entry = { clientKey, amount, receivedAt: call.world.now() };
    enteredChecks(city).set(slot, { day, check });
    return { day, check };
  }

  const { day, check } = known ?? enter();
  // Read after enter(), so a new check is already in it. For a repeat the same figure also goes
  // out as `prevTotal`, which makes the game show no gain for a check that was counted before.
  const total = shiftTotal(day, employee);
  return {
    ok: true,
    durable: true,
    durableProof: {
      checkId: check.id,
      clientKey,
      employeeId: employee.id,
      city: city.code,
      source: "manual",
      amountMinor: amount * 100,
      businessDate: day.date,
    },
    // As it was entered. With a later correction in it the device could never match this receipt to its write.
    check: { ...checkRow(day, check), amount },
    dayDate: day.date,
    shiftTotal: total,
    dedup: Boolean(known),
    game: known ? { ...shiftGame(day, employee), prevTotal: total } : gameOfCheck(day, check),
  };
}

function findOwnCheck(call: Call) {
  const cabinet = findCabinet(call);
  const day = dayById(call.world, call.input.id, CHECK_NOT_FOUND);
  // A check of another city and a check of another photographer end in the same refusal as one
  // that does not exist. Deleted checks are still found here; it is the correction window that
  // turns them away.
  const check =
    day.city === cabinet.city && ownChecks(day, cabinet.employee).find(({ id }) => id === asText(call.input.id));
  if (!check) throw new Refusal(404, CHECK_NOT_FOUND);
  return { ...cabinet, day, check };
}

export const checkRoutes = [
  read("GET /api/my/checks", {
    ...cabinetRead,
    // Deleted checks and those given away stay in the list but are marked voided, so `count` can
    // be smaller than the number of rows. `shiftTotal` leaves them out as well. Without a date the
    // city's current business date is taken.
    reply(call, { city, employee, isPreview }): PortalChecksReply {
      const day = peekDay(city, call.input.date ? readDate(call.input.date) : businessDate(city));
      const checks = checkRows(day, employee);
      return {
        ok: true,
        date: day.date,
        shiftTotal: shiftTotal(day, employee),
        count: checks.filter(({ voided }) => !voided).length,
        checks,
        game: shiftGame(day, employee),
        receiptAudio: receiptAudio(day, employee),
        offlineOperations: leaseOf(call, city, { readOnly: isPreview }),
      };
    },
  }),
  read("GET /api/my/checks-log", {
    ...cabinetRead,
    reply(call, { city, employee }): PortalCheckHistory {
      // Newest first: from 14 March it runs back to 1 March. The present city's business date sets
      // the range for the other cities too.
      const dates = Array.from({ length: HISTORY_DAYS }, (_unused, back) => addDaysIso(businessDate(city), -back));
      // Also where they worked before a move.
      const cities = [city, ...otherCitiesOf(city, employee.id)];
      // Grouped by date, then by city. Within one city's day checkRows puts the latest first, but
      // the checks of two cities on one date are not merged by time.
      const days = dates.flatMap((date) => cities.map((each) => peekDay(each, date)));
      const items = days.flatMap((day) =>
        checkRows(day, employee).map(({ at, amount, voided, deletionReason, deletedBy, movedTo, correction }) => ({
          date: day.date,
          time: at,
          amount,
          voided,
          deletionReason,
          deletedBy,
          movedTo,
          correction,
        })),
      );
      return { ok: true, items, offlineOperations: leaseOf(call, city) };
    },
  }),
  write("POST /api/my/check", { ...cabinetWrite, clientKeyNamesRow: true, apply: takeCheck }),
  write("PATCH /api/my/checks/:id", {
    ...cabinetWrite,
    find: findOwnCheck,
    // The client names the amount it last saw, in hundredths. If 700 has become 500 in the
    // meantime, an expected 70000 no longer equals 50000 and the correction is refused instead of
    // overwriting a change the person has not seen.
    guard({ input }, { check }) {
      if (decimalOf(input.expected_amount_minor) === check.amount * 100) return;
      throw conflict("Чек уже изменился. Обнови список и проверь новую сумму.", { code: "CHECK_CONFLICT" });
    },
    offline: {
      name: "check.own-edit",
      entityKey: ({ check }) => `own-check:${check.id}`,
      baseline: ({ check }) => checkBaseline(check),
      conflictCode: "CHECK_CONFLICT",
    },
    // demandOpen must stay ahead of the window check: editSecLeft gives 0 for a closed day too,
    // and the person would be told that the time ran out when the day is what stands in the way.
    apply(call, found) {
      const { day, check, employee } = found;
      demandOwner(call, found);
      demandOpen(day);
      if (!editSecLeft(day, check)) throw new Refusal(422, "Время правки чека истекло", { code: "EDIT_WINDOW_OVER" });
      const amount = readCheckAmount(call.input.amount, day.city);
      // Only a lowered amount leaves readReason at its own default. From 700 to 500 passes
      // undefined; from 500 to 700, or an unchanged amount, passes 0.
      editCheck(call, day, check, amount, readReason(call.input.reason, amount < check.amount ? undefined : 0));
      return { ok: true, check: checkRow(day, check), shiftTotal: shiftTotal(day, employee) };
    },
  }),
];
