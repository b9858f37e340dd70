// What a city's row says about its leader: whose salary it is, how much, and which day is to be paid next.
import type { CityLeader, DirectorSummary, LeaderSalaryDay } from "../../../contracts/director";
import { formatDayShort } from "../../../lib/domain/dates";
import { NETWORK_CURRENCY } from "../../../lib/domain/director";
import { outstandingMinor, owedMinor } from "../../../lib/domain/leader-salary";
import { sumOf } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { asFigure, asNumber } from "../../../lib/parse";

export type CityRow = DirectorSummary["byCity"][number];

interface Named {
  fullName: string;
  username?: string;
  avatar: string;
}

/** A card's: what one person has earned in a city. */
export interface LeaderCard extends CityRow {
  /** Who led it on closed days of the month, and no longer does. */
  former?: CityLeader;
}

/** One for whoever leads the city now, and one for each former leader. */
export function cardsOf(row: CityRow): LeaderCard[] {
  const { leaderShares = [], leaderSalaryDays = [] } = row;
  const present = leaderShares[0]?.leader?.tgId;
  // An older server tells only the city's sums.
  if (!leaderShares.length) return [row];
  return leaderShares.map(({ leader, ...sums }, place) => {
    const isOwn = (day: LeaderSalaryDay) => asNumber(day.leaderId ?? present) === asNumber(leader?.tgId);
    const card = { ...row, ...sums, leaderSalaryDays: leaderSalaryDays.filter(isOwn) };
    if (!place || !leader) return card;
    const leaderSalaryLeader = { name: leader.fullName, avatar: leader.avatar };
    return { ...card, leaderSalaryResolved: true, leaderSalaryLeader, former: leader };
  });
}

export function currencyOf(row: Pick<CityRow, "currencyCode"> | undefined): string {
  return (row?.currencyCode || NETWORK_CURRENCY).toUpperCase();
}

export function nameOf(person: Named | undefined): string {
  return person?.fullName || (person?.username ? `@${person.username}` : "");
}

/** In whole units. */
export function amountsOf(row: CityRow) {
  const figure = (name: "leaderSalaryBase" | "cityDuelAdjustment" | "leaderSalary" | "leaderSalaryDue") => {
    const minor = asFigure(row[`${name}Minor`]);
    return minor === null ? asFigure(row[name]) : minor / 100;
  };
  const base = figure("leaderSalaryBase") ?? row.adminShare;
  const duels = figure("cityDuelAdjustment") ?? 0;
  const salary = figure("leaderSalary") ?? base + duels;
  return { base, duels, salary, due: figure("leaderSalaryDue") ?? salary };
}

/** Of several administrators none is ever taken by guess: `person` may then be one who was only named. */
export function recipientOf({ leaderSalaryResolved, leaderSalaryLeader, leaders = [], leaderCandidates }: CityRow) {
  const decided = leaderSalaryResolved && leaderSalaryLeader?.name ? leaderSalaryLeader : undefined;
  const only = leaders.length === 1 && typeof leaderSalaryResolved !== "boolean" ? leaders[0] : undefined;
  const named = leaderCandidates?.find(({ selected }) => selected);
  const recipient: Named | undefined = decided ? { fullName: decided.name, avatar: decided.avatar } : only;
  return { person: recipient ?? named, isResolved: recipient !== undefined, named };
}

/** «14.07 вт», with the city where that is another one. */
function creditedDay({ date, city }: { date: string; city?: string }): string {
  return formatDayShort(date) + (city ? ` (${city})` : "");
}

/** Names what makes a payment less than its day's pay; empty where nothing does. */
export function creditText(day: LeaderSalaryDay | undefined, currency: string): string {
  const credits = day?.credits ?? [];
  if (!day || !credits.length) return "";
  const surplus = sumOf(credits, ({ amountMinor }) => amountMinor);
  const [pay, taken] = [owedMinor(day), surplus].map((minor) => globals.formatMoney(minor / 100, currency));
  return `Начислено ${pay}, вычтена переплата ${taken} за ${credits.map(creditedDay).join(", ")}`;
}

export function paymentsOf(row: CityRow) {
  const days = [...(row.leaderSalaryDays ?? [])].sort((a, b) => b.date.localeCompare(a.date));
  const paidDayCount = days.filter(({ paid }) => paid).length;
  const { salary, due } = amountsOf(row);
  const monthPaidMinor = row.leaderSalaryPaidMinor ?? Math.max(0, salary - due) * 100;
  return {
    /** Or, once nothing is left to pay, a surplus that comes back as money. */
    payable:
      days.find((day) => day.canMarkPaid && outstandingMinor(day) > 0) ??
      days.find((day) => day.canMarkPaid && outstandingMinor(day) < 0),
    blocked: days.find((day) => !day.canMarkPaid && outstandingMinor(day) !== 0),
    overpaid: days.find((day) => outstandingMinor(day) < 0),
    /** Got too much, and a payment of another month or city makes up for it. */
    elsewhere: days.flatMap(({ date, credits = [] }) =>
      credits
        .filter((credit) => credit.amountMinor < 0 && (credit.city || !days.some((day) => day.date === credit.date)))
        .map((credit) => ({ date, amount: -credit.amountMinor / 100, takenFrom: creditedDay(credit) })),
    ),
    paidDayCount,
    paid: (paidDayCount ? sumOf(days, (day) => asNumber(day.paidAmountMinor)) : monthPaidMinor) / 100,
    reconciliation: sumOf(days, (day) => (asNumber(day.reconciliationDeltaMinor) ? outstandingMinor(day) : 0)) / 100,
  };
}
