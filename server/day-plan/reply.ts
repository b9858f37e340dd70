// The whole plan. The read and every command answer it, so any reply can be the source of the next command.
import type {
  DayPlan,
  DayPlanBaseline,
  DayPlanHint,
  DayPlanRosterRow,
  DayPlanWorkflow,
} from "../../contracts/day-plan";
import { addDaysIso } from "../../lib/domain/dates";
import { CODE_TO_LEVEL } from "../../lib/domain/levels";
import { readinessOf } from "../academy/academy";
import type { Call } from "../ground/call";
import { leaseOf } from "../ground/offline/leases";
import { type City, cardOfPerson, timestamp } from "../ground/world";
import { businessDate } from "../workday/days";
import { levelOn } from "../workday/first-shift";
import { actualOf, shiftsOfRow, statusOf, unplannedExits } from "./actual";
import { hintsBefore } from "./hints";
import { capabilitiesOf } from "./powers";
import { cardOf, isFirstDay, nameOfRow, type PlannedDay, type Row } from "./records";
import { blockersOf, mentorsOf, planSummary } from "./summary";

/**
 * Collects the revision of the plan and of the rows in it, those with an outcome included. Both
 * `offlineCurrent` in the reply and the command route's offline baseline are made here, so the two
 * keep one shape.
 */
export function planBaseline({ plan }: PlannedDay): DayPlanBaseline {
  const roster = plan.rows.map(({ id, revision }) => ({ id, revision }));
  return { plan: { businessDate: plan.date, header: { revision: plan.revision }, roster } };
}

/**
 * The phase comes from comparing ISO dates as text, which orders them correctly. If the city's day
 * is the 10th, the 11th is "tomorrow" and the 12th "future"; the 9th is "history" once closed, but
 * still "today" while it is open.
 */
function workflowOf({ city, day }: PlannedDay): DayPlanWorkflow {
  const operationalDate = businessDate(city);
  const nextDate = addDaysIso(operationalDate, 1);
  const dates = { enabled: true, frozen: false, operationalDate, nextDate };
  if (day.date > operationalDate) return { ...dates, phase: day.date === nextDate ? "tomorrow" : "future" };
  // A day that was left open must stay editable: its absentees have to be taken out before it can be closed.
  return { ...dates, phase: day.date < operationalDate && day.closedWith ? "history" : "today" };
}

/**
 * The level is the one on the plan's date. Only this city's own cards are searched, so a row
 * without a card, or with one that is not among them, gets an empty code, and its label falls back
 * to empty too.
 */
function levelOfPerson(city: City, employeeId: string, date: string): string {
  const card = cardOf(city, employeeId);
  return card ? levelOn(city.world, card, date) : "";
}

/**
 * The row's shifts are looked up once and given to both `statusOf` and `actualOf`, so the status
 * and the actual figures speak of the same shifts. `review` is spread last in `sourceState` to
 * overwrite the empty label and date; a row with an outcome keeps them but no longer asks for a
 * review.
 */
function rosterRow({ city, day }: PlannedDay, row: Row, historicalHint: DayPlanHint): DayPlanRosterRow {
  const { id, revision, employeeId, candidateId, interviewAttemptId, roleKind, locationName, note, review } = row;
  const name = nameOfRow(city, row);
  const levelCode = levelOfPerson(city, employeeId, day.date);
  const shifts = shiftsOfRow(day, row);
  return {
    id,
    revision,
    person: {
      employeeId,
      candidateId,
      interviewAttemptId,
      displayName: name,
      fullName: name,
      name,
      levelCode,
      levelLabel: CODE_TO_LEVEL[levelCode] ?? "",
    },
    roleKind,
    plannedStartLocal: row.start,
    plannedEndLocal: row.end,
    locationName,
    targets: { minimumMinor: row.targetMinor },
    automaticStatus: statusOf(day, shifts, row.outcome),
    outcome: row.outcome ?? null,
    mentor: row.mentorId ? { employeeId: row.mentorId, name: cardOfPerson(city, row.mentorId)?.fullName ?? "" } : null,
    note,
    risk: { level: row.riskLevel, reason: row.riskReason },
    actual: actualOf(day, shifts),
    historicalHint,
    sourceState: { needsReview: Boolean(review) && !row.outcome, label: "", targetDate: "", ...review },
    academyReadiness: employeeId && isFirstDay(row) ? readinessOf(city, employeeId) : null,
  };
}

export function planRecord(call: Call, planned: PlannedDay): DayPlan {
  const { city, plan, day } = planned;
  // Built once for the date and then asked for each row and for the city.
  const hints = hintsBefore(city, plan.date);
  // Rows with an outcome count here as well: somebody cancelled or replaced is not offered as a
  // reserve, though `readFreeEmployee` would let them be added again.
  const inRoster = new Set(plan.rows.map(({ employeeId }) => employeeId));
  const reserves = city.employees.filter(({ id, status }) => status === "active" && !inRoster.has(id));
  const { published } = plan;
  return {
    ...planSummary(planned),
    workflow: workflowOf(planned),
    capabilities: capabilitiesOf(call.account, day),
    roster: plan.rows.map((row) => rosterRow(planned, row, hints.ofPerson(row.employeeId))),
    unplannedActual: unplannedExits(planned),
    historicalCityHint: hints.ofCity,
    mentorOptions: mentorsOf(plan).map((row) => ({
      employeeId: row.employeeId,
      name: nameOfRow(city, row),
      levelLabel: CODE_TO_LEVEL[levelOfPerson(city, row.employeeId, day.date)] ?? "",
    })),
    availableReserves: reserves.map(({ id, fullName }) => ({ employeeId: id, name: fullName })),
    blockers: blockersOf(plan),
    publishedSnapshot: published ? { revision: published.revision, publishedAt: timestamp(published.at) } : null,
    offlineOperations: leaseOf(call, city),
    offlineCurrent: planBaseline(planned),
  };
}
