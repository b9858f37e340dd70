/*
 * Serves the director's payroll and the two writes that change it: naming a city's leader and
 * paying a leader for a day. Both writes run their change inside an audit trail, which describes
 * the city's leadership or the day's payment mark. A payment is worked out afresh from
 * settledMonth and goes through only if it matches what the director confirmed; it then adds to
 * the marks, from which later differences are counted.
 */
import type { DirectorPayrollReply } from "../../contracts/director";
import type { AuditAction } from "../../lib/domain/audit/actions";
import { dirbLeaderSalaryMessage } from "../../lib/domain/leader-salary";
import { asText } from "../../lib/parse";
import { noteTerms } from "../cities/handovers";
import { administratorsOf, leaderOf, leadershipOf } from "../cities/leaders";
import { monthRead } from "../director/reads";
import { readsDirectorBoard } from "../director/rights";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, readDate, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { namedCity } from "../ground/rights";
import type { City } from "../ground/world";
import { appointmentRoute } from "./appointment";
import { directorPayroll } from "./payroll";
import { markOn, obstacleTo, salaryMarksOf, settledMonth } from "./salary";

/**
 * Bounds the confirmed amount on both sides, as a return of money is confirmed below zero.
 */
const MOST_MINOR = Number.MAX_SAFE_INTEGER;

const leaderTrail = auditTrail<City>({
  entity: "city_leader",
  right: readsDirectorBoard,
  describe: (city) => ({
    id: city.id,
    city,
    fields: { leaderId: leadershipOf(city).accountId ?? null, leaderName: leaderOf(city)?.fullName ?? null },
    target: { route: "dir", recordLabel: city.title },
  }),
});

const markTrail = auditTrail<{ city: City; date: string }>({
  entity: "city_leader_salary",
  right: readsDirectorBoard,
  describe({ city, date }) {
    // The mark is looked up on each call and not captured, so the description follows the change.
    // A day without one is described as 0 with no leader.
    const mark = markOn(city, date);
    return {
      id: `${city.id}:${date}`,
      city,
      fields: { amountMinor: (mark?.amount ?? 0) * 100, leaderName: mark?.recipient.fullName ?? null },
      target: { route: "dir", businessDate: date, recordLabel: city.title },
      detail: { currency: city.currencyCode, date },
    };
  },
});

/**
 * The code goes out beside the message, so that a client can tell the refusals apart.
 */
function refusal(code: string): Refusal {
  return new Refusal(409, dirbLeaderSalaryMessage(code), { code });
}

/** `before` names whom the list showed: whoever is named is paid every day that was closed without a leader. */
function demandKnownLeader(call: Call, city: City): void {
  const { input } = call;
  // Nobody in the post becomes empty text, to have the same form as the requested id.
  const present = { tgId: String(leaderOf(city)?.id ?? "") };
  demandUnmoved(input, present, { tgId: asText(input.tgId) }, present, leaderTrail.lastChange(call, city.id));
}

function assignLeader(call: Call, { city }: { city: City }) {
  // Only a present administrator of the city can be chosen. An unknown id and somebody else's get
  // the same refusal.
  const account = administratorsOf(city).find(({ id }) => String(id) === asText(call.input.tgId));
  if (!account) throw new Refusal(422, "Руководителем можно назначить только администратора этого города");
  leaderTrail.changed(call, city, { action: "city_leader.assign" }, () => {
    // Must come before the assignment: afterwards the city would already show the new leader, and
    // the terms so far could not be noted.
    noteTerms(city);
    leadershipOf(city).accountId = account.id;
  });
  const { login: username, fullName } = account;
  return { ok: true, leader: { username, fullName, employeeLinked: true, employeeLinkState: "linked" } } as const;
}

/**
 * Pays what is outstanding, if that is the very amount, and the person, that the director has confirmed. What they got too
 * much for other days counts for this one from now on. Below zero it is what somebody returns who leads no city any more.
 */
function markPaid(call: Call, { city }: { city: City }) {
  const { input } = call;
  if (input.paid !== true) throw new Refusal(422, "Отметку о выплате руководителю снять нельзя");
  const expectedMinor = readWhole(input.expectedAmountMinor, "Сумма", -MOST_MINOR, MOST_MINOR);
  const date = readDate(input.date);
  // The whole month is settled, not the day alone, because credits tie days to one another.
  const { days, credits } = settledMonth(city, date.slice(0, 7));
  const day = days.find((known) => known.date === date);
  if (!day) throw refusal("day_open");
  const { salary, outstanding, recipient } = day;
  const paidMinor = (day.mark?.amount ?? 0) * 100;
  // A caller that sends no expectedPaidMinor passes that check, since it defaults to what is paid
  // now.
  const { expectedLeader, expectedPaidMinor = paidMinor } = input;
  const obstacle = obstacleTo({ ...day, owed: outstanding });
  if (obstacle || !recipient) throw refusal(obstacle ?? "captain_missing");
  // With a salary of 5000, nothing paid and 300 too much from another day, 4700 is outstanding,
  // and only 470 000 is accepted.
  if (expectedMinor !== outstanding * 100 || expectedPaidMinor !== paidMinor) throw refusal("salary_changed");
  if (expectedLeader !== undefined && expectedLeader !== recipient.fullName.trim()) throw refusal("captain_changed");

  const countAsPaid = (of: { city: City; date: string }, amount: number, action: AuditAction) =>
    markTrail.changed(call, of, { action }, () => {
      // Adds to an existing mark and keeps its recipient; the first payment creates the mark for
      // the day's recipient.
      const paid = markOn(of.city, of.date) ?? { amount: 0, recipient };
      salaryMarksOf(of.city).set(of.date, { ...paid, amount: paid.amount + amount });
    });
  countAsPaid(day, outstanding, "city_leader_salary.mark");
  // Corrected days and newer ones may cost no payment at all, only what had been paid too much.
  for (const { from, to, amount } of credits) {
    // Leaves out other people's credits, and those meant for an earlier day that is still unpaid:
    // these wait until that day is paid itself.
    if (to.recipient?.id !== recipient.id || (!to.mark && to.date < date)) continue;
    // Moves the amount between two marks without changing their total. In the example above, the
    // overpaid day goes from 5300 to 5000 and this one from 4700 to 5000.
    countAsPaid(from, -amount, "city_leader_salary.credit");
    countAsPaid(to, amount, "city_leader_salary.credit");
  }
  // Salary and a difference of zero can be stated without a new count, as payment and credits
  // together have just covered the day.
  const mark = { date, paidAmountMinor: salary * 100, reconciliationDeltaMinor: 0, leaderName: recipient.fullName };
  return { ok: true as const, mark, idempotentReplay: false };
}

export const routes = [
  appointmentRoute,
  monthRead<DirectorPayrollReply>("GET /api/dir-payroll", directorPayroll),
  // Days that were closed without a leader wait for one, also in a city that is archived by now.
  directorWrite("POST /api/director/city-leader", {
    find: namedCity,
    settlesDebts: true,
    guard: (call, { city }) => demandKnownLeader(call, city),
    apply: assignLeader,
  }),
  directorWrite("POST /api/director/city-leader-salary/mark", {
    find: namedCity,
    settlesDebts: true,
    apply: markPaid,
    onRepeat: { idempotentReplay: true },
  }),
];
