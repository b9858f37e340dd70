// A plan's figures. They need no history, so a read over the whole network may ask for every city's:
//
//   const planning = planSummary(peekPlannedDay(city, date));
import type { DayPlanBlocker, DayPlanCalculation, DayPlanSummary } from "../../contracts/day-plan";
import { sumOf } from "../../lib/domain/money";
import { interviewCountOn } from "../hiring/records";
import { liveShifts } from "../workday/records";
import { approvalOf } from "./approval";
import { activeRows, cityTargetMinor, isFirstDay, type Plan, type PlannedDay, personKeys, type Row } from "./records";

const personalMinor = (rows: readonly Row[]) => sumOf(rows, ({ targetMinor }) => targetMinor);
/**
 * No id of any kind ties the row to a person.
 */
const isUnlinked = (row: Row) => personKeys(row).length === 0;

/**
 * Splits the day's target into the team's part and the first days' part. The team gets what is
 * left and never less than 0: of 100000 with 30000 for first days it has 70000, and of 20000 it
 * has 0. The personal sums come from the rows' own targets and may differ from the amounts
 * entered.
 */
export function calculationOf({ plan, day }: PlannedDay): DayPlanCalculation {
  const rows = activeRows(plan);
  const firstDays = rows.filter(isFirstDay);
  const effectiveMinor = cityTargetMinor(day);
  // Until the part has been set, the count comes from the roster and the amount is 0. Two
  // first-day rows then give count 2 with `defined` and `complete` both false. A set count may
  // exceed the named people, as when 3 are expected and 2 are known.
  const { count, amountMinor } = plan.firstDay ?? { count: firstDays.length, amountMinor: 0 };
  return {
    cityMode: day.managedPlanMinor === undefined && !day.plan ? "auto" : "manual",
    effectiveMinor,
    autoMinor: personalMinor(rows),
    team: {
      amountMinor: Math.max(0, effectiveMinor - amountMinor),
      personalMinor: personalMinor(rows.filter((row) => !isFirstDay(row))),
    },
    pd: {
      count,
      amountMinor,
      // With nobody on a first day the part is plainly 0, and the team's alone may be entered.
      defined: plan.firstDay !== undefined || count === 0,
      personalMinor: personalMinor(firstDays),
      namedCount: firstDays.length,
      complete: count >= firstDays.length && (count === 0 || amountMinor > 0),
    },
  };
}

export function mentorsOf(plan: Plan): Row[] {
  // A mentor needs a card and must not be on a first day themselves.
  return activeRows(plan).filter((row) => row.employeeId && !isFirstDay(row));
}

/**
 * Gives at most one blocker per active row, the first that applies. An unlinked row therefore
 * hides its own open question until it is linked, and a missing mentor is reported last.
 */
export function blockersOf(plan: Plan): DayPlanBlocker[] {
  const mentors = new Set(mentorsOf(plan).map(({ employeeId }) => employeeId));
  return activeRows(plan).flatMap((row) => {
    const remark = (code: string, text: string) => [{ code, rowId: row.id, text }];
    if (isUnlinked(row)) return remark("person_unlinked", "Строка не связана с карточкой сотрудника");
    if (row.review) return remark("source_changed", row.review.label);
    // A mentor who has left the active roster counts as missing, even though the row still holds
    // their id.
    const lacksMentor = isFirstDay(row) && !mentors.has(row.mentorId);
    return lacksMentor ? remark("mentor_missing", "Нужен наставник из текущего состава") : [];
  });
}

/**
 * `unresolved` leaves out missing mentors, while `blockersCount` includes them, so the second
 * figure can be the larger. Revenue is held in whole units and is multiplied by 100 to match the
 * other minor amounts.
 */
export function planSummary(planned: PlannedDay): DayPlanSummary {
  const { city, plan, day } = planned;
  const rows = activeRows(plan);
  const shifts = liveShifts(day);
  const calculation = calculationOf(planned);
  return {
    city: city.code,
    title: city.title,
    businessDate: plan.date,
    currencyCode: city.currencyCode,
    header: {
      revision: plan.revision,
      businessDayRevision: day.revision,
      dayClosed: day.closedWith !== undefined,
      summaryNote: plan.summaryNote,
      regionalApproval: approvalOf(planned),
    },
    cityPlan: {
      defined: calculation.cityMode === "manual",
      amountMinor: calculation.effectiveMinor,
      revision: day.revision,
      mode: calculation.cityMode,
      autoAmountMinor: calculation.autoMinor,
    },
    calculation,
    totals: {
      people: rows.length,
      atRisk: rows.filter(({ riskLevel }) => riskLevel !== "none").length,
      unresolved: rows.filter((row) => isUnlinked(row) || row.review).length,
      pd: calculation.pd.namedCount,
    },
    actual: { available: shifts.length > 0, revenueMinor: sumOf(shifts, ({ fields }) => fields.revenue) * 100 },
    interviews: { available: true, count: interviewCountOn(city, plan.date) },
    blockersCount: blockersOf(plan).length,
  };
}
