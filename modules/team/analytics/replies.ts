/*
 * Turns loosely typed server replies into the records that the dialog's views draw from. Fields
 * are copied one by one, so whatever else a reply holds goes no further. The views can then
 * compare and format values without checking their types again.
 */
import type { EmployeeBonuses, EmployeeMonthAnalytics } from "../../../contracts/rating";
import type { Reply } from "../../../contracts/reply";
import { asFigure, asNumber, asRecord, asRecords, asText } from "../../../lib/parse";

/**
 * Two readers of numbers are used on purpose: the hourly rates go through asFigure, because the
 * views treat null as too little data, while counts and sums go through asNumber. A reply without
 * totals thus reads as a month with no exits.
 */
export function parseAnalytics(reply: Reply): EmployeeMonthAnalytics {
  const [profile, totals, rate] = [asRecord(reply.profile), asRecord(reply.totals), asRecord(reply.rubPerHour)];
  return {
    city: asText(reply.city),
    from: asText(reply.from),
    profile: {
      full_name: asText(profile.full_name),
      status: asText(profile.status),
      level_code: asText(profile.level_code),
    },
    totals: {
      revenue: asNumber(totals.revenue),
      payout: asNumber(totals.payout),
      exits: asNumber(totals.exits),
      hours: asNumber(totals.hours),
      salary: asNumber(totals.salary),
      trainee: asNumber(totals.trainee),
      bonus: asNumber(totals.bonus),
    },
    efficiency: { perExit: asNumber(asRecord(reply.efficiency).perExit) },
    rubPerHour: {
      value: asFigure(rate.value),
      cityAvg: asFigure(rate.cityAvg),
      months: asRecords(rate.months).map(({ month, value }) => ({ month: asText(month), value: asFigure(value) })),
    },
    activeDays: asNumber(reply.activeDays),
    series: asRecords(reply.series).map(({ period, revenue, exits }) => ({
      period: asText(period),
      revenue: asNumber(revenue),
      exits: asNumber(exits),
    })),
    lastActiveMonth: asText(reply.lastActiveMonth),
  };
}

/**
 * A bonus counts towards the payroll just when the reply says literally true; a missing flag, 1 or
 * "true" gives false and no payroll tag.
 */
export function parseBonuses({ items, approvedTotal, pendingTotal }: Reply): EmployeeBonuses {
  return {
    items: asRecords(items).map((item) => ({
      id: asText(item.id),
      status: asText(item.status),
      amount: asNumber(item.amount),
      reason: asText(item.reason),
      proposedBy: asText(item.proposedBy),
      proposedByName: asText(item.proposedByName),
      decidedByName: asText(item.decidedByName),
      toPayroll: item.toPayroll === true,
    })),
    approvedTotal: asNumber(approvedTotal),
    pendingTotal: asNumber(pendingTotal),
  };
}
