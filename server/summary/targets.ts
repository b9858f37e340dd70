// What a city is to take in a month, and in each of its decades.

import type { DecadeNumber, DecadePlanMap, DecadePlansReply, SummaryTargetRecord } from "../../contracts/summary";
import { decadeOf, type Period, payrollRange } from "../../lib/domain/calendar";
import { planReached } from "../../lib/domain/verdicts";
import { auditTrail } from "../ground/audit";
import { conflict } from "../ground/conflict";
import { readChoice, readMonth, readWhole } from "../ground/fields";
import type { Body } from "../ground/http";
import { cityRecords } from "../ground/records";
import { isAdministrator, isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Author, City } from "../ground/world";
import { businessDate } from "../workday/days";
import { turnoverForecast } from "./forecast";
import { askedMonth } from "./month";
import { sumsBetween } from "./periods";
import { seedPlans } from "./seed";

/** A month of a large city in tenge goes far beyond the limit of a single amount. */
const MAX_PLAN = 100_000_000_000;
/**
 * Turns the checked text back into a typed number: "2" picks 2, which the compiler knows to be a
 * `DecadeNumber`.
 */
const DECADES = { 1: 1, 2: 2, 3: 3 } as const;

export interface MonthPlans {
  /** 0: none is set. */
  target: number;
  /**
   * A decade without a plan has no key here; `setDecadeTarget` deletes the key when it is given 0.
   */
  decades: DecadePlanMap;
}

const plansByMonth = cityRecords("summary.plansByMonth", () => new Map<string, MonthPlans>());

/**
 * Returns the stored object itself and not a copy, so callers must not change it. The first read
 * of a month seeds its plans and keeps them, and later reads get the same ones even if the clock
 * has moved on.
 */
export function plansOf(city: City, month: string): MonthPlans {
  const known = plansByMonth(city).get(month);
  if (known) return known;
  const seeded = seedPlans(city, month);
  plansByMonth(city).set(month, seeded);
  return seeded;
}

type PlannedMonth = { city: City; month: string };
type PlannedDecade = PlannedMonth & { decade: DecadeNumber };

/**
 * `describe` reads the plan from the store at the moment it is called, so it gives the old amount
 * until a setter has stored the new one. The id, such as "severogorsk:2026-07", must keep the form
 * under which the PUT route looks up the last change.
 */
export const targetTrail = auditTrail<PlannedMonth>({
  entity: "target",
  right: isManagement,
  describe: ({ city, month }) => ({
    id: `${city.code}:${month}`,
    city,
    fields: { targetMinor: plansOf(city, month).target * 100 },
    target: { route: "summary", businessDate: `${month}-01` },
    detail: { month, currency: city.currencyCode },
  }),
});

export const decadeTrail = auditTrail<PlannedDecade>({
  entity: "decade_target",
  right: isManagement,
  // The decade is part of the id, so the decades of a month have separate histories. A decade
  // without a plan is described as 0, and the entry is dated to the decade's first day.
  describe: ({ city, month, decade }) => ({
    id: `${city.code}:${month}:${decade}`,
    city,
    fields: { targetMinor: (plansOf(city, month).decades[decade] ?? 0) * 100 },
    target: { route: "summary", businessDate: payrollRange(month, String(decade)).from },
    detail: { month, decade, currency: city.currencyCode },
  }),
});

function targetProgress(city: City, month: string): SummaryTargetRecord {
  const { target } = plansOf(city, month);
  const today = businessDate(city);
  const takenIn = (period: Period) => sumsBetween(city, period).total.sum;
  // The decade is today's, laid over the asked month. It means something only when today falls in
  // that month, which is why the forecast below is null for any other.
  const [whole, decade] = [payrollRange(month, "month"), payrollRange(month, decadeOf(today))];
  const mtdActual = takenIn(whole);
  const projected = turnoverForecast(city, whole, mtdActual) ?? 0;
  const projectedDecade = today.startsWith(month) ? turnoverForecast(city, decade, takenIn(decade)) : null;
  // Without a share to give, the reply says 0, so the client always gets a number.
  const pct = planReached(mtdActual, target) ?? 0;
  return { ok: true, city: city.code, month, target, mtdActual, projected, projectedDecade, pct };
}

function decadePlans(city: City, month: string): DecadePlansReply {
  return { ok: true, city: city.code, month, targets: plansOf(city, month).decades };
}

export function setTarget(author: Author, found: PlannedMonth, target: number, reason = ""): void {
  // The copy leaves the stored plans as they were until the callback runs. It is shallow and
  // shares `decades` with the old object, which is harmless as long as nobody changes that map in
  // place.
  const plans = { ...plansOf(found.city, found.month), target };
  const note = { action: "target.set", reason } as const;
  targetTrail.changed(author, found, note, () => plansByMonth(found.city).set(found.month, plans));
}

export function setDecadeTarget(author: Author, found: PlannedDecade, amount: number, reason = ""): void {
  // A deep copy is needed because the next lines write into the nested map. With a shallow one the
  // stored plan would change before `changed` is called, and the trail could no longer describe
  // the old amount.
  const plans = structuredClone(plansOf(found.city, found.month));
  if (amount) plans.decades[found.decade] = amount;
  else delete plans.decades[found.decade];
  const note = { action: "decade_target.set", reason } as const;
  decadeTrail.changed(author, found, note, () => plansByMonth(found.city).set(found.month, plans));
}

/** `before` is the amount that the field showed. The same amount again is the repeat of a save whose answer was lost. */
function demandSeen({ before }: Body, present: number, wanted: number, lastChange: Body): void {
  // A request without `before` is not checked. If the field showed 100 and 200 is wanted, a stored
  // 100 or 200 passes, while a stored 150 is a conflict.
  if (before === undefined || [before, wanted].includes(present)) return;
  throw conflict("План уже изменил другой руководитель. Проверь его и введи снова", {
    code: "PLAN_CHANGED",
    current: present,
    ...lastChange,
  });
}

export const targetRoutes = [
  read("GET /api/targets", {
    who: isManagement,
    find: namedCity,
    reply: ({ input }, { city }) => targetProgress(city, askedMonth(city, input.month)),
  }),
  write("PUT /api/targets", {
    who: isAdministrator,
    find: namedCity,
    // The input is read in full before anything is looked up or stored, so a bad value changes
    // nothing. The last change is fetched ahead of `setTarget`, while it is still the other
    // person's and can be shown in the conflict.
    apply(call, { city }) {
      const month = readMonth(call.input.month);
      const target = readWhole(call.input.target, "Цель", 0, MAX_PLAN);
      const lastChange = targetTrail.lastChange(call, `${city.code}:${month}`);
      demandSeen(call.input, plansOf(city, month).target, target, lastChange);
      setTarget(call, { city, month }, target);
      return targetProgress(city, month);
    },
  }),
  read("GET /api/decade-targets", {
    who: isManagement,
    find: namedCity,
    reply: ({ input }, { city }) => decadePlans(city, askedMonth(city, input.month)),
  }),
  write("POST /api/decade-targets", {
    who: isAdministrator,
    find: namedCity,
    apply(call, { city }) {
      const month = readMonth(call.input.month);
      // `String` lets the decade come as the number 1 or the text "1". Anything outside the three
      // choices is refused before it can index the table.
      const decade = DECADES[readChoice(String(call.input.decade), "Декада", ["1", "2", "3"])];
      const plan = readWhole(call.input.target, "План", 0, MAX_PLAN);
      const lastChange = decadeTrail.lastChange(call, `${city.code}:${month}:${decade}`);
      // A decade without a plan compares as 0, so a client that showed an empty field has to send
      // 0 as `before`.
      demandSeen(call.input, plansOf(city, month).decades[decade] ?? 0, plan, lastChange);
      setDecadeTarget(call, { city, month, decade }, plan);
      return decadePlans(city, month);
    },
  }),
];
