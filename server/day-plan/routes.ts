/*
 * Serves the day plan over HTTP: one city's plan, a board of summaries for several cities, and the
 * command that changes a plan. The single plan and the command both start from `namedPlan`, which
 * turns the request's city and date into a plan beside its business day. A command then passes
 * `guardCommand` before `applyCommand`, and may also come from an offline device unless it is
 * online-only. The board builds its summaries city by city and leases offline work as read-only.
 */
import type { DayPlanBoard, DayPlanReply } from "../../contracts/day-plan";
import { asText } from "../../lib/parse";
import { holdsCity } from "../cities/holders";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { readBoundary } from "../ground/read-boundary";
import { cityByCode, isManagement, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, timestamp } from "../ground/world";
import { dayOf, peekDay } from "../workday/days";
import { applyCommand, guardCommand, isOnlineOnly } from "./commands";
import { planMarks } from "./guards";
import { peekPlannedDay, planOf, readPlanDate } from "./plans";
import type { PlannedDay } from "./records";
import { planBaseline, planRecord } from "./reply";
import { planSummary } from "./summary";

/**
 * The caller chooses how the day is found, but `planOf` stores the plan it seeds, so even a read
 * leaves a plan behind for its date. A request without a date means the city's today.
 */
function namedPlan({ world, input }: Call, findDay: typeof dayOf): PlannedDay {
  const city = cityByCode(world, input.city);
  const date = readPlanDate(city, input.date);
  return { city, plan: planOf(city, date), day: findDay(city, date) };
}

/** A view as another manager narrows the caller's own cities to those that the manager holds, and never widens them. */
function boardCities({ world, account, input }: Call): City[] {
  // Filtering starts from the caller's own cities, so a view can only take cities away.
  const own = visibleCities(world, account);
  const viewUid = asText(input.view_uid);
  if (!viewUid) return own;
  const viewed = world.accounts.find(({ id }) => String(id) === viewUid);
  // An unknown manager is refused, because falling back to the caller's full list would pass for
  // that manager's view.
  if (!viewed) throw new Refusal(404, "Руководитель не найден");
  const role = input.role === "regional" || input.role === "director" ? input.role : undefined;
  return own.filter((city) => holdsCity(viewed, city, role));
}

export const routes = [
  read("GET /api/operations/day-plan", {
    who: isManagement,
    find: (call) => namedPlan(call, peekDay),
    reply: (call, planned): DayPlanReply => ({
      ok: true,
      ...planRecord(call, planned),
      readBoundary: readBoundary(call),
    }),
  }),
  read("GET /api/operations/day-plans", {
    who: isManagement,
    find: noCity,
    // The date is read anew for each city: "today" follows the city's own business day, so one
    // board may hold different dates.
    reply: (call): DayPlanBoard => ({
      ok: true,
      cities: boardCities(call).map((city) => planSummary(peekPlannedDay(city, readPlanDate(city, call.input.date)))),
      errors: [],
      readBoundary: readBoundary(call),
      generatedAt: timestamp(call.world.now()),
      offlineOperations: leaseOf(call, "all", { readOnly: true }),
    }),
  }),
  write("POST /api/operations/day-plan", {
    who: isManagement,
    // `dayOf` and not `peekDay`: a roster command may also rewrite the trainer on the day's
    // shifts.
    find: (call) => namedPlan(call, dayOf),
    guard: guardCommand,
    apply: applyCommand,
    offline: {
      name: ["dayplan.command", "dayplan.summary_note", "dayplan.row_note"],
      when: (body) => !isOnlineOnly(body),
      // City and date together, so that commands for two dates of one city concern different
      // entities.
      entityKey: ({ city, plan }) => `dayplan:${city.code}:${plan.date}`,
      baseline: planBaseline,
      marks: planMarks,
      conflictCode: "REVISION_CONFLICT",
    },
  }),
];
