// The director's payroll: what the cities' leaders and the regional managers have earned in a month.
import type {
  CityLeader,
  DirectorPayrollReply,
  LeaderPayrollRow,
  LeaderShare,
  RegionalPayrollGroup,
} from "../../contracts/director";
import { sumOf } from "../../lib/domain/money";
import type { Holder } from "../cities/holders";
import { administratorsOf, leaderOf } from "../cities/leaders";
import { type Holding, regionalHolders, salaryOf } from "../cities/regionals";
import { directorMonth } from "../director/month";
import type { Call } from "../ground/call";
import { cityByCode } from "../ground/rights";
import type { Account, City } from "../ground/world";
import { leaderSalaryDay, type SettledDay, settledMonth } from "./salary";

function cityLeader({ id, login, fullName, avatar }: Account): CityLeader {
  return { tgId: id, username: login, fullName, avatar: avatar?.dataUrl ?? "" };
}

/** What one leader got too much is not taken off what another is owed. */
function dueIn(days: readonly SettledDay[]): number {
  // Outstanding sums of 500 and -300 give 500, not 200.
  const left = sumOf(days, ({ outstanding }) => Math.max(0, outstanding));
  // Reached when nobody is owed anything: then -300 alone shows as -300, the money to come back,
  // and even days give 0.
  return left || sumOf(days, ({ outstanding }) => outstanding);
}

/**
 * Adds up whole units and multiplies by 100 at the end. A month counts as paid only if something
 * was paid, so zero salary with zero payments is not "paid".
 */
function sumsOf(days: readonly SettledDay[]) {
  const salary = sumOf(days, (day) => day.salary);
  const paid = sumOf(days, ({ mark }) => mark?.amount ?? 0);
  return {
    leaderSalaryBaseMinor: sumOf(days, ({ base }) => base) * 100,
    cityDuelAdjustmentMinor: sumOf(days, ({ duels }) => duels) * 100,
    leaderSalaryMinor: salary * 100,
    leaderSalaryDueMinor: dueIn(days) * 100,
    leaderSalaryPaid: paid > 0 && paid >= salary,
    leaderSalaryPaidMinor: paid * 100,
  };
}

/** Each is paid for the days on which they led. Days that nobody led wait for the next leader. */
function leaderShares({ world }: City, leader: Account | undefined, days: readonly SettledDay[]): LeaderShare[] {
  // A paid day stays in even if its salary has since fallen to zero, or the payment would vanish
  // from the shares.
  const earned = days.filter(({ salary, mark }) => salary || mark);
  // A day without a recipient counts for the present leader, and for undefined if there is none
  // either.
  const earnerOf = ({ recipient }: SettledDay) => recipient?.id ?? leader?.id;
  // The present leader stands first even without an earned day, and the Set keeps the order of
  // first appearance: leader 5 and earners 7, 5, 7 give 5, 7.
  return [...new Set([leader?.id, ...earned.map(earnerOf)])].map((id) => {
    const account = world.accounts.find((each) => each.id === id);
    // Without an account the share has no leader, but its sums are still reported, so the shares
    // together cover every earned day.
    return { leader: account && cityLeader(account), ...sumsOf(earned.filter((day) => earnerOf(day) === id)) };
  });
}

/**
 * The sums run over all days that settledMonth returns. The list of days is narrower: those with a
 * payment, and closed ones with a salary.
 */
function leaderRow(city: City, month: string): LeaderPayrollRow {
  // The candidates are compared with the leader as objects, so both must come from the same
  // world's accounts.
  const [leader, administrators] = [leaderOf(city), administratorsOf(city)];
  const { days } = settledMonth(city, month);
  return {
    city: city.code,
    leaders: administrators.map(cityLeader),
    leaderCandidates: administrators.map((account) => ({ ...cityLeader(account), selected: account === leader })),
    leaderSalaryResolved: leader !== undefined,
    leaderSalaryLeader: leader && { name: leader.fullName, avatar: cityLeader(leader).avatar },
    // Here the salary goes to the account itself, so no employee's card can be missing.
    leaderSalaryEmployeeLinked: true,
    ...(!leader && administrators.length === 1 && { leaderSalaryBlockedReason: "captain_missing" }),
    ...sumsOf(days),
    leaderSalaryDays: days.filter(({ isClosed, salary, mark }) => mark || (isClosed && salary)).map(leaderSalaryDay),
    leaderShares: leaderShares(city, leader, days),
  };
}

/**
 * One person may hold both posts in a city, so the holdings are first merged into one entry per
 * city, where the two flags tell which posts were held.
 */
function regionalGroup({ username, account, holdings }: Holder & { holdings: Holding[] }): RegionalPayrollGroup {
  const cities = [...new Set(holdings.map(({ city }) => city))].map((city) => {
    const held = holdings.filter((holding) => holding.city === city);
    return {
      title: city.title,
      salary: salaryOf(held),
      currencyCode: city.currencyCode,
      opening: false,
      regionalAssigned: held.some(({ role }) => role === "regional"),
      regionalDirectorAssigned: held.some(({ role }) => role === "director"),
    };
  });
  // Cities with RUB 300, RUB 200 and KZT 900 give two buckets, KZT 900 and RUB 500, ordered by
  // code.
  const currencyBuckets = [...new Set(cities.map(({ currencyCode }) => currencyCode))].sort().map((currencyCode) => ({
    currencyCode,
    salary: sumOf(cities, (city) => (city.currencyCode === currencyCode ? city.salary : 0)),
  }));
  // A holder known by username alone is shown as "@" and that name, and marked as not resolved.
  return {
    displayName: account?.fullName ?? (username && `@${username}`),
    avatar: account?.avatar?.dataUrl ?? "",
    resolved: account !== undefined,
    cities,
    currencyBuckets,
  };
}

export function directorPayroll(call: Call, month: string): Omit<DirectorPayrollReply, "readBoundary"> {
  // Computed once for the whole reply: its cities decide which leader rows exist, so the payroll
  // and the summary beside it list the same ones.
  const summaryProjection = directorMonth(call, month);
  return {
    ok: true,
    month,
    byCity: summaryProjection.byCity.map((row) => leaderRow(cityByCode(call.world, row.city), month)),
    regionalPayroll: { month, groups: regionalHolders(call.world, month).map(regionalGroup) },
    capabilities: summaryProjection.capabilities,
    summaryProjection,
  };
}
