/*
 * Serves the payroll's payout routes: a preview of what a payout would be set against, a month's
 * list, a new payout, and a change of its note. A new one goes through pay, which reads the sum,
 * the period and the payee, answers a repeated key with the payout already recorded, compares the
 * figures the client had seen, and only then adds to the month's list and writes the audit trail.
 * The routes share the lists behind payoutsOf and knownPayouts, so a payout found there is the
 * stored object itself, and a changed note is assigned to it in place.
 */
import { type Period, payrollRange } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { MAX_AMOUNT } from "../../lib/domain/money";
import { leftToPay } from "../../lib/domain/payouts";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { decimalOf, readDate, readMonth, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { demandSameFact } from "../ground/offline/facts";
import { newId } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, Employee } from "../ground/world";
import { personNamed } from "../pay/day-people";
import type { Person } from "../pay/payout";
import { totalsByPerson } from "../pay/people";
import { cardOf } from "../team/cards";
import { bookCredits, creditsFrom } from "./credits";
import { isSharedRow } from "./namesakes";
import { noteFact, paidFact, payrollEntity, payrollMarks } from "./offline";
import { knownPayouts, type Payout, payeeName, payoutEntry, payoutsOf, totalPaid } from "./records";
import { payrollOf } from "./report";

const NOTE_LENGTH = 500;

/** Whole units; only a proposal that an earlier version has left on a device may name the hundredths. */
function readAmount(value: unknown): number {
  // 12.34 makes 1234 hundredths, which divided by 100 give 12.34 again, so it is kept. 12.345 does
  // not survive that round trip; like zero or a sum above MAX_AMOUNT it goes on to readWhole.
  const amount = decimalOf(value);
  const hundredths = Math.round(amount * 100);
  return hundredths / 100 === amount && hundredths > 0 && amount <= MAX_AMOUNT ? amount : readWhole(value, "Сумма", 1);
}

/**
 * Shared by payouts, by the credits booked along with them and by changes of a note; the action
 * given with each entry tells them apart.
 */
const trail = auditTrail<{ city: City; payout: Payout }>({
  entity: "payroll_payout",
  right: isManagement,
  // The sum is rounded to whole hundredths, because 1.1 * 100 is 110.00000000000001 in floating
  // point. The target's date is the first day of the paid period, not the day of payment: June as
  // a whole points at 2026-06-01.
  describe: ({ city, payout: { id, employeeId, name, amount, note, from, to } }) => ({
    id,
    city,
    fields: { employee: name, amountMinor: Math.round(amount * 100), note, from, to },
    target: { route: "payroll", businessDate: from, employeeId, employeeName: name },
  }),
});

/**
 * Looks only among this city's own cards, so an id whose card lies in another city is refused here
 * with 404. readPayee deals with that case before it calls this.
 */
export function employeeIn(city: City, id: unknown): Employee {
  const card = city.employees.find((known) => known.id === asText(id));
  if (!card) throw new Refusal(404, "Сотрудник не найден");
  return card;
}

/** A payout for any other period would be counted in no row. */
function readPayPeriod({ month, from, to }: Body): Period {
  // A month wins over from and to where a request has both.
  if (month !== undefined) return payrollRange(readMonth(month), "month");
  // The candidates are built from the month of `from`, and both ends must match one exactly.
  // 2026-07-02 to 2026-07-10 matches none and is refused, as is a range that runs into another
  // month.
  const periods = ["1", "2", "3", "month"].map((decade) => payrollRange(readDate(from).slice(0, 7), decade));
  const period = periods.find((known) => known.from === from && known.to === to);
  if (!period) throw new Refusal(400, "Выплата проводится за декаду или за месяц");
  return period;
}

/** Somebody without a card here is paid only where the period's payroll has a row of that name. */
function readPayee(city: City, input: Body, period: Period): Person {
  // A function, so that the payroll is worked out only on the paths that ask for it.
  const hasRow = (name: string) =>
    payrollOf(city, period).rows.some(({ employee }) => nameKey(employee) === nameKey(name));
  // An id takes precedence over a name that is sent with it.
  if (input.employee_id) {
    // They may have moved to another city while the payout was typed, or waited on a device.
    const card = cardOf(city.world, asText(input.employee_id));
    // A card in another city is accepted only while this city's payroll for the period still has a
    // row of that name. Otherwise employeeIn refuses the id.
    const isStillOwed = card && card.city !== city && hasRow(card.employee.fullName);
    const { id, fullName } = isStillOwed ? card.employee : employeeIn(city, input.employee_id);
    return { employeeId: id, name: fullName };
  }
  // The checks for undefined below keep a request that names nobody from being matched to a row
  // without a name; it ends in the 404.
  const person = personNamed(city, "", readText(input.employee_name, "Сотрудник"));
  if (input.employee_name !== undefined && person.employeeId) return person;
  if (input.employee_name !== undefined && hasRow(person.name)) {
    // Somebody who has moved to another city has no card here, but their shifts still know them.
    const [earner, namesake] = totalsByPerson(city, period).filter(
      ({ name }) => nameKey(name) === nameKey(person.name),
    );
    // The id is taken only where exactly one person in the period bears the name. With two it
    // stays empty, so the payout is pinned to neither.
    return { ...person, employeeId: earner && !namesake ? earner.employeeId : "" };
  }
  throw new Refusal(404, "Сотрудник не найден");
}

/**
 * The sum offered was `known_left`: what `known_paid` and other periods' surpluses had left of `known_payout`. If somebody has paid
 * since, it would be paid twice, and if a day was corrected, in whichever period, another sum is owed.
 */
function demandKnownFigures({ input }: Call, city: City, { name }: Person, period: Period): void {
  // A figure that the client did not send counts as matching. The others are compared in whole
  // hundredths, so that the tiny remainders of sums in floating point do not refuse a payout.
  const isKnown = (known: unknown, present: number) =>
    known === undefined || Math.round(decimalOf(known) * 100) === Math.round(present * 100);
  const { known_paid, known_payout, known_left } = input;
  if ([known_paid, known_payout, known_left].every((known) => known === undefined)) return;
  const row = payrollOf(city, period).rows.find(({ employee }) => nameKey(employee) === nameKey(name));
  // Checked before the other two figures, because a new payout changes what is left as well and
  // would otherwise be reported as PAY_CHANGED. Without a row the present figures are 0.
  if (!isKnown(known_paid, row ? row.paid + row.paidOverlapping : 0)) {
    throw new Refusal(409, "Пока окно было открыто, этому сотруднику уже провели выплату", { code: "PAYOUTS_CHANGED" });
  }
  if (isKnown(known_payout, row?.payout ?? 0) && isKnown(known_left, row ? leftToPay(row) : 0)) return;
  throw new Refusal(409, "Пока окно было открыто, сумма к выплате изменилась", { code: "PAY_CHANGED" });
}

/** The key stands for one opening of the dialog, in which the note may have been retyped before a second press. */
function pay(call: Call, city: City): { payout: Payout; dedup: boolean } {
  const { world, input, account } = call;
  const amount = readAmount(input.amount);
  const period = readPayPeriod(input);
  const person = readPayee(city, input, period);
  const clientKey = readText(input.client_key, "Ключ операции", 500);
  // An empty key is never looked up, so payouts without one do not pass for repeats of each other.
  const known = clientKey && knownPayouts(city).find((payout) => payout.clientKey === clientKey);
  // This must come before demandKnownFigures: the first press has itself changed what is paid, so
  // its repeat with the old figures would get a 409 instead of the recorded payout.
  if (known) {
    // The recorded payout is compared by the name payeeName gives for it now, so a repeat by id
    // and one by name are both recognized.
    const isSamePerson = nameKey(payeeName(city, known)) === nameKey(person.name);
    if (!isSamePerson || known.from !== period.from || known.to !== period.to) {
      throw new Refusal(409, "Эта операция уже записана с другими данными. Обнови страницу и проверь результат");
    }
    if (known.amount !== amount) throw new Refusal(409, "Эта выплата уже записана на другую сумму");
    return { payout: known, dedup: true };
  }
  demandKnownFigures(call, city, person, period);
  const note = readText(input.note, "Комментарий", NOTE_LENGTH).trim();
  const isShared = isSharedRow(city, person, period);
  const made = { paidAt: world.now(), paidByName: account.fullName, clientKey, isShared };
  const payout: Payout = { id: newId(world), ...person, ...period, amount, note, ...made };
  // Filed under the month in which the period begins, where the month's list reads it. It is on
  // the list before bookCredits is called with it.
  payoutsOf(city, period.from.slice(0, 7)).push(payout);
  trail.created(call, { city, payout }, { action: "payroll.payout" });
  for (const credit of bookCredits(city, payout)) trail.created(call, credit, { action: "payroll.credit" });
  return { payout, dedup: false };
}

export const payoutRoutes = [
  read("GET /api/payroll/credits", {
    who: isManagement,
    find: namedCity,
    // Nothing is stored: the payout is made up with an empty id and handed to creditsFrom. The sum
    // and period are read by the same functions as in pay, so both routes refuse the same ones.
    reply({ input, world }, { city }) {
      const person = { employeeId: "", name: readText(input.employee_name, "Сотрудник") };
      const amount = readAmount(input.amount);
      const made = { id: "", note: "", paidAt: world.now(), paidByName: "" };
      return { ok: true, ...creditsFrom(city, { ...person, ...readPayPeriod(input), amount, ...made }) };
    },
  }),
  read("GET /api/payroll/payouts", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }) {
      const month = readMonth(input.month);
      // map makes a new array, so the reverse below turns round the answer and not the stored
      // list. As pay appends, the latest payout comes first.
      const items = payoutsOf(city, month).map((payout) => payoutEntry(city, payout));
      return { ok: true, month, total: totalPaid(items), items: items.reverse() };
    },
  }),
  write("POST /api/payroll/payout", {
    who: isManagement,
    find: namedCity,
    clientKeyNamesRow: true,
    settlesDebts: true,
    guard: (call, { city }) =>
      demandSameFact(
        call,
        payrollMarks(city),
        paidFact({ employeeId: asText(call.input.employee_id), name: "" }),
        "Этому сотруднику тем временем уже провели выплату. Проверь, нужна ли ещё одна",
      ),
    offline: { ...payrollEntity, name: "payroll.payout" },
    apply(call, { city }) {
      const { payout, dedup } = pay(call, city);
      return { ok: true, payout: payoutEntry(city, payout), dedup };
    },
  }),
  write("POST /api/payroll/payout/note", {
    who: isManagement,
    find: namedCity,
    settlesDebts: true,
    guard: (call, { city }) => demandSameFact(call, payrollMarks(city), noteFact({ id: asText(call.input.payout_id) })),
    offline: { ...payrollEntity, name: "payroll.note" },
    apply(call, { city }) {
      const payout = knownPayouts(city).find(({ id }) => id === asText(call.input.payout_id));
      if (!payout) throw new Refusal(404, "Выплата не найдена");
      const note = readText(call.input.note, "Комментарий", NOTE_LENGTH).trim();
      // What the person had on screen. The same text again is the repeat of a save whose answer was lost.
      const { before = payout.note } = call.input;
      // If the screen showed A and the note is now B, saving C is refused. If it is already C, the
      // save goes through. A client that sends no `before` passes too, since it defaults to the
      // present note.
      if (![before, note].includes(payout.note))
        throw new Refusal(409, "Комментарий уже изменил другой руководитель", { code: "NOTE_CHANGED" });
      const change = () => Object.assign(payout, { note });
      return { ok: true, changed: trail.changed(call, { city, payout }, { action: "payroll.note" }, change) };
    },
  }),
];
