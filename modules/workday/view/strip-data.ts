/*
 * Gathers the figures for the day's strip from the page state: turnover, plan, shifts, checks and
 * finance. Finance is taken whole from the confirmed answer when that is current, else counted
 * from the rows here, with the server's last expenses and penalty carried over. Flags travel with
 * the figures, so that an unknown amount can be told from a real zero.
 */
import type { DayFinance } from "../../../contracts/workday";
import type { DayReadState, WorkdayStripData } from "../../../contracts/workday-view";
import { divideDay, netOf } from "../../../lib/domain/day-money";
import { sumOf } from "../../../lib/domain/money";
import { planTone } from "../../../lib/domain/shift-figures";
import { planReached } from "../../../lib/domain/verdicts";
import { isBlank, takingsOf } from "../../../lib/domain/workday-row";
import { host, state } from "../page";
import { displayHours, moneyOf, typedAmount, wholeUnits } from "./figures";
import { dayChecksTotals, type Presentation, workdayChecksPresentation, workdayConfirmedFinance } from "./reads";

/** «12,5% чистой»: the configured fraction, else the part of the net that the share really is. */
function configuredPct(fraction: number | null | undefined, share: number | undefined, net: number): string {
  // A configured 0 is kept, as just null and undefined fall through. A net of zero or less gives
  // no percentage, since a part of it would mean nothing.
  const part = fraction ?? (share !== undefined && net > 0 ? share / net : undefined);
  // Rounds to one decimal: a share of 250 from a net of 2000 is 0.125, then 125 / 10, shown as
  // "12,5% чистой".
  return part === undefined ? "" : `${String(Math.round(part * 1000) / 10).replace(".", ",")}% чистой`;
}

/** As the server last counted this day. Its figures need not say which day that is. */
function countedFinance(): Partial<DayFinance> {
  const { dayFinance: finance, date } = state;
  // Finance without a date is taken as this day's. Finance dated otherwise gives an empty object,
  // so callers fall back to their defaults and do not mix two days.
  return finance && (finance.date ?? date) === date ? finance : {};
}

/** Fractions of the day's net. A closed day keeps those by which it was closed, whatever the city pays now. */
function sharesOfDay() {
  const code = host.city.code();
  const city = state.cities.find((each) => each.code === code);
  const { adminPct, regionalPct, regionalDirectorPct } = countedFinance();
  return {
    admin: adminPct ?? city?.admin_eff,
    regional: regionalPct ?? city?.regional_eff,
    regionalDirector: regionalDirectorPct ?? city?.regional_director_eff,
  };
}

/** The day's finance as the server will count it from the rows on this device. */
export function previewFinance(): DayFinance {
  // The sum is split off because the net needs it, but the returned finance does not carry it
  // under that name.
  const { sum, ...pay } = moneyOf(state.rows, state.addonDay.totals);
  // No row changes these, so they stay as the server last counted them.
  const { expense = 0, adExpense = 0, penalty = 0, regionalDirectorEnabled } = countedFinance();
  const day = { sum, ...pay, expense, adExpense, penalty };
  const { admin, regional, regionalDirector } = sharesOfDay();
  // With no admin fraction known the day cannot be divided, so just the pay and the net are
  // returned and the shares stay undefined. The other two fractions count as 0 when missing.
  if (typeof admin !== "number") return { ...pay, net: netOf(day) };
  const shares = { admin, regional: regional ?? 0, regionalDirector: regionalDirector ?? 0 };
  // The server's own flag wins, even when it is false; without one, any fraction other than 0
  // turns the share on.
  return {
    ...pay,
    ...divideDay(day, shares),
    regionalDirectorEnabled: regionalDirectorEnabled ?? Boolean(regionalDirector),
  };
}

function financeFields() {
  const confirmed = workdayConfirmedFinance();
  const finance = confirmed ?? previewFinance();
  const shares = sharesOfDay();
  const { net, adminShare, regionalShare, regionalDirectorShare, transfer } = finance;
  // Missing pay is given as 0 for display, and salaryKnown tells whether that 0 can be believed.
  // It needs both the photo and the trainee salary.
  return {
    penalty: countedFinance().penalty ?? 0,
    canonicalFinance: confirmed !== undefined,
    net,
    netKnown: Number.isFinite(net),
    salary: finance.photoSalary ?? 0,
    trainee: finance.traineeSalary ?? 0,
    salaryKnown: finance.photoSalary !== undefined && finance.traineeSalary !== undefined,
    referral: finance.referralBonus ?? 0,
    adminShare,
    adminPct: configuredPct(shares.admin, adminShare, net),
    regionalShare,
    regionalPct: configuredPct(shares.regional, regionalShare, net),
    regionalDirectorEnabled: finance.regionalDirectorEnabled === true,
    regionalDirectorShare,
    regionalDirectorPct: configuredPct(shares.regionalDirector, regionalDirectorShare, net),
    transfer,
  };
}

function checksFields() {
  const read = workdayChecksPresentation();
  const { count, total } = dayChecksTotals();
  // A day without checks has an average of 0; a total of 1000 over 3 checks gives 333.
  const avg = count ? Math.round(total / count) : 0;
  return { chkCount: count, chkTotal: total, avg, checksState: read.state, checksPreview: read.preview };
}

export function buildStripData(read: Presentation<DayReadState>): WorkdayStripData {
  // Blank rows are left out of the exits, the hours and the top result, and are counted apart in
  // emptyCount.
  const shifts = state.rows.filter((row) => !isBlank(row));
  const results = shifts.map((row) => ({ rev: takingsOf(row), name: row.employee }));
  const plan = typedAmount(state.plan);
  const addons = state.addonDay.totals;
  const turnover = sumOf(results, ({ rev }) => rev) + wholeUnits(addons.gross_minor);
  // No plan and a negative result both become 0, so the tone gets a number from 0 up.
  const dayPct = Math.max(0, planReached(turnover, plan) ?? 0);
  // The top result is undefined when no shift has takings above 0. Of equal takings the earlier
  // row wins, because the sort is stable.
  return {
    readState: read.state,
    readPreview: read.preview,
    financeState: state._workdayFinanceState,
    rev: turnover,
    addonGross: wholeUnits(addons.gross_minor),
    addonSalary: wholeUnits(addons.commission_minor),
    addonCompany: wholeUnits(addons.company_minor),
    planDay: plan,
    dayPct,
    dayTone: planTone(dayPct),
    exits: shifts.length,
    emptyCount: state.rows.length - shifts.length,
    hoursSum: sumOf(shifts, (row) => displayHours(row)),
    top: results.filter(({ rev }) => rev > 0).sort((first, second) => second.rev - first.rev)[0],
    ...checksFields(),
    ...financeFields(),
  };
}
