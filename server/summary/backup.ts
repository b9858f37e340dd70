// A month's business records. Each kind is named here one by one, so accounts and sign-ins can never slip in.

import { Gzip, strToU8 } from "fflate";
import { datesOfMonth } from "../../lib/domain/calendar";
import { duelFacts, duelsOf } from "../arena/records";
import { citiesOfMonths } from "../director/city-month";
import { expensesOf } from "../expenses/records";
import { fileFacts } from "../ground/files";
import { type City, timestamp, type World } from "../ground/world";
import { interviewsOf, leadsOf } from "../hiring/records";
import { leaderDay } from "../leaders/salary";
import { ownersRecordsOf } from "../owners/backup";
import { awardsOf } from "../pay/awards";
import { payeeName, payoutsOf } from "../payroll/records";
import { penaltyPostingsOf } from "../penalties/records";
import { slotsOn } from "../shifts/records";
import { peekDay } from "../workday/days";
import { financeOf } from "../workday/finance";
import type { Day } from "../workday/records";
import { notesOf } from "./notes";
import { plansOf } from "./targets";

/**
 * Turns one day into plain values that JSON.stringify can write. Whatever comes out undefined,
 * such as the note of a date that has none, is left out of the JSON instead of being written as
 * null.
 */
function dayRecords(day: Day) {
  const { date, plan, closedWith, checks, report } = day;
  // `issued` is a series of key and value pairs, so it becomes a plain object; the keys set after
  // `...fields` win over fields of the same name.
  const shifts = day.shifts.map(({ id, fields, issued, sales, cancelled }) => ({
    id,
    ...fields,
    issued: Object.fromEntries(issued),
    sales,
    cancelled,
  }));
  // The payment's key moves into `kind`, so the list stands by itself. Receipts go through
  // fileFacts, as the files of expenses do.
  const payments = Object.entries(day.payments).map(([kind, { markedAmount, receipts }]) => ({
    kind,
    markedAmount,
    receipts: receipts.map(fileFacts),
  }));
  const note = notesOf(day.city).get(date);
  return { date, plan, closedWith, finance: financeOf(day), shifts, checks, report, payments, note };
}

/**
 * Days, payouts and leader salaries are asked for by date or month; the other lists hold more than
 * that and are filtered. An interview counts by its scheduled date, a lead by its lead date. A
 * duel is filed once, under the city and date of its first side, so it does not appear again under
 * the second side's city.
 */
function cityRecordsOf(city: City, month: string) {
  // A prefix test is enough because dates are written year first: "2026-07-15" starts with
  // "2026-07".
  const isOfMonth = ({ date }: { date: string }) => date.startsWith(month);
  return {
    code: city.code,
    title: city.title,
    currency: city.currencyCode,
    plans: plansOf(city, month),
    days: datesOfMonth(month).map((date) => dayRecords(peekDay(city, date))),
    expenses: expensesOf(city)
      .filter(isOfMonth)
      .map((expense) => ({ ...expense, files: expense.files.map(fileFacts) })),
    penalties: penaltyPostingsOf(city).filter(isOfMonth),
    leads: leadsOf(city).filter(({ leadDate }) => leadDate.startsWith(month)),
    interviews: interviewsOf(city).filter(({ scheduledDate }) => scheduledDate.startsWith(month)),
    awards: awardsOf(city).filter(isOfMonth),
    payouts: payoutsOf(city, month).map((payout) => ({ ...payout, name: payeeName(city, payout) })),
    leaderSalaries: datesOfMonth(month).flatMap((date) => {
      const { mark } = leaderDay(city, date);
      // An empty array makes flatMap drop the date, so only dates with a salary mark are listed.
      return mark ? { date, amount: mark.amount, paidTo: mark.recipient.fullName } : [];
    }),
    shiftSlots: datesOfMonth(month).flatMap((date) => slotsOn(city, date)),
    duels: duelsOf(city.world)
      .filter(({ sides: [first] }) => first.city === city && isOfMonth(first))
      .map(duelFacts),
  };
}

/** Gzipped JSON, packed city by city: the whole network's month is too large to be held as one text. */
export async function monthBackup(world: World, month: string): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  const gzip = new Gzip({ level: 3, mtime: world.now() }, (chunk) => chunks.push(new Uint8Array(chunk)));
  // The outer object is written by hand, so the pushes must keep this order to form valid JSON.
  // `month` goes in unescaped and has to be a plain month such as 2026-07.
  gzip.push(strToU8(`{"month":"${month}","madeAt":"${timestamp(world.now())}","cities":[`));
  citiesOfMonths(world).forEach((city, place) => {
    // Place 0 is falsy, so the first city gets no comma and the later ones do.
    gzip.push(strToU8((place ? "," : "") + JSON.stringify(cityRecordsOf(city, month))));
  });
  // `true` ends the gzip stream and writes its trailer. Without it the archive would be cut short,
  // and nothing may be pushed after it.
  gzip.push(strToU8(`],"owners":${JSON.stringify(ownersRecordsOf(world, month))}}`), true);
  return new Uint8Array(await new Blob(chunks).arrayBuffer());
}
