// The cities' running day: each city's plan beside its facts.
import type {
  NetworkCityRow,
  NetworkPlanDetail,
  NetworkPlanning,
  NetworkToday,
  RegionalRole,
} from "../../contracts/network-today";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { COMING_STATUSES } from "../../lib/domain/shift-board";
import { asText } from "../../lib/parse";
import { peekPlannedDay } from "../day-plan/plans";
import type { PlannedDay } from "../day-plan/records";
import { planRecord } from "../day-plan/reply";
import { planSummary } from "../day-plan/summary";
import type { Call, RequestCall } from "../ground/call";
import { readDate } from "../ground/fields";
import { readBoundary } from "../ground/read-boundary";
import { type City, timestamp } from "../ground/world";
import { peopleAmong } from "../home/live-city";
import { employeeIdOf } from "../pay/day-people";
import { hasStarted } from "../portal/today/shift";
import { holdsPlace } from "../shifts/places";
import { slotsOn } from "../shifts/records";
import { personOf } from "../tasks/holders";
import { isClosed as isTaskClosed, tasksIn } from "../tasks/records";
import { listed } from "../tasks/views";
import { businessDate, hasEnded, momentOn } from "../workday/days";
import { deliveryState } from "../workday/delivery-inbox";
import { financeOf } from "../workday/finance";
import { activeChecks, type Day, liveShifts } from "../workday/records";
import { decisionOf } from "./attention";
import { choosesManager, dayRegion, regionalOptions } from "./scope";
import { ownersOf } from "./team";

/**
 * The counts come from two sources, the day's live shifts for who has come and the booked slots
 * for who is expected. peopleAmong counts the shifts, while the scheduled figures are numbers of
 * slots.
 */
function staffingOf(day: Day): NetworkCityRow["staffing"] {
  const { city, date } = day;
  const shifts = liveShifts(day);
  // Only the city's running day can have people at work. For any other date the list is empty, so
  // both working figures come from no shifts while workedToday still counts all of them.
  const present = date === businessDate(city) ? shifts.filter((shift) => !hasEnded(day, shift)) : [];
  // Built from all live shifts, the ended ones too, so that someone who has come and gone is not
  // counted as tentative for another slot still ahead.
  const hasCome = new Set(shifts.map(({ fields }) => employeeIdOf(city, fields)));
  const isAhead = (time: string) => momentOn(city, date, time) > city.world.now();
  const booked = slotsOn(city, date).filter(holdsPlace);
  const isComing = ({ status }: { status: string }) => COMING_STATUSES.includes(status);
  return {
    workedToday: peopleAmong(shifts),
    workingNow: peopleAmong(present.filter((shift) => shift.fields.start_time && hasStarted(day, shift))),
    workingNowUnknown: peopleAmong(present.filter(({ fields }) => !fields.start_time)),
    scheduledConfirmed: booked.filter(isComing).length,
    // Nobody can confirm any more that they will come once they are out, or their hour has passed.
    scheduledTentative: booked.filter((slot) => !isComing(slot) && isAhead(slot.time) && !hasCome.has(slot.employeeId))
      .length,
  };
}

/**
 * Amounts are in whole currency units and the average in hundredths, so the factor of 100 goes in
 * before the rounding: three checks totalling 100 give 10000 / 3, which is 3333. With no checks
 * the average is null, not zero, and nothing is divided by zero.
 */
function checksOf(day: Day): NetworkCityRow["checks"] {
  const checks = activeChecks(day);
  const total = sumOf(checks, ({ amount }) => amount);
  return { count: checks.length, averageMinor: checks.length ? Math.round((total * 100) / checks.length) : null };
}

const TASKS_SHOWN = 5;

/** The open ones that are due by the date. */
function tasksOn(city: City, date: string) {
  // ISO dates sort as text, so a plain comparison works. On 2026-07-16 an open task due on the
  // 14th still counts, one due on the 17th does not, and one without a due date is left out.
  const due = tasksIn(city).filter((task) => !isTaskClosed(task) && task.due_date && task.due_date <= date);
  const items = listed(due, TASKS_SHOWN).map(({ title, due_time, employeeId }) => ({
    title,
    dueTime: due_time,
    assignee: personOf(city.world, employeeId)?.name ?? "",
  }));
  // The total is taken from the whole due list, not from the items picked out of it.
  return { total: due.length, items };
}

/** A city that has no plan yet has one with nothing entered, so that the read still counts as complete. */
function planningOf(planned: PlannedDay): NetworkPlanning {
  return { state: "available", ...planSummary(planned) };
}

function cityRow(city: City, dates: { businessDate: string; planDate: string }, role: RegionalRole): NetworkCityRow {
  // Finance, staffing, checks and decision all rest on this one read, so the figures of a row
  // describe the same day.
  const planned = peekPlannedDay(city, dates.businessDate);
  const { day } = planned;
  const money = financeOf(day);
  const isClosed = day.closedWith !== undefined;
  return {
    city: city.code,
    title: city.title,
    ...dates,
    timezone: city.timezone,
    currencyCode: city.currencyCode,
    revenue: { amountMinor: money.sum * 100, addonMinor: money.addonSales * 100 },
    staffing: staffingOf(day),
    checks: checksOf(day),
    decision: decisionOf(planned),
    day: { exists: money.exits > 0 || isClosed, closed: isClosed },
    plan: { tasks: tasksOn(city, dates.businessDate) },
    regionalOwners: ownersOf(city, role),
    regionalScopeKind: "assigned",
    planning: planningOf(dates.planDate === dates.businessDate ? planned : peekPlannedDay(city, dates.planDate)),
  };
}

/** The facts are of `date`, or else of each city's own running day; the plans may be of the day after. */
function datesOf({ input }: Call) {
  // An empty date counts as none given, and then each city falls back to its own running day.
  const chosen = input.date ? readDate(input.date) : undefined;
  // A chosen date overrides plan_day: with date=2026-05-05 and plan_day=tomorrow the plans are
  // those of 5 May too, and the reply says "today".
  const day: NetworkToday["planProjection"]["day"] = !chosen && input.plan_day === "tomorrow" ? "tomorrow" : "today";
  // Worked out city by city, because cities in different time zones can be on different running
  // days at the same moment.
  const datesIn = (city: City) => {
    const date = chosen ?? businessDate(city);
    return { businessDate: date, planDate: day === "tomorrow" ? addDaysIso(date, 1) : date };
  };
  return { day, datesIn };
}

/**
 * The scope is settled first, and everything after it works on the cities it returned. Each of
 * them gets a row, but a full plan is built for one city at most.
 */
export function networkToday(call: RequestCall): NetworkToday {
  const { world, account, input } = call;
  const role = input.role === "director" ? "director" : "regional";
  const { subject, cities } = dayRegion(call, role);
  const { day, datesIn } = datesOf(call);
  // Looked up among the cities in scope only, so a code from outside the region gives empty
  // planDetails and a null detailCity instead of an error. The asked code is lowercased before it
  // is compared.
  const detailed = cities.find(({ code }) => code === asText(input.detail_city).toLowerCase());
  const details: Record<string, NetworkPlanDetail> = {};
  if (detailed) {
    // The date comes from the same datesIn as the rows, so the detailed plan and the planning part
    // of that city's row are of one day.
    const plan = planRecord(call, peekPlannedDay(detailed, datesIn(detailed).planDate));
    details[detailed.code] = { state: "available", plan };
  }
  return {
    ok: true,
    generatedAt: timestamp(world.now()),
    readBoundary: readBoundary(call),
    scope: {
      role,
      selection: subject ? "one" : "all",
      subjectUid: subject?.id ?? null,
      label: subject?.fullName ?? "Доступная сеть",
    },
    cities: cities.map((city) => cityRow(city, datesIn(city), role)),
    planProjection: { version: 1, day, state: "available", complete: true, detailCity: detailed?.code ?? null },
    planDetails: details,
    capabilities: { canSelectRegional: choosesManager(account) },
    regionalOptions: regionalOptions(call),
    delivery: { state: deliveryState(cities) },
  };
}
