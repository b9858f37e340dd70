// The day as a whole: its read, its plan, closing and reopening.
import { Hono } from "hono";
import type { BusinessDayRecord, DeletedWorkShift, WorkDayReply } from "../../contracts/workday-api";
import { addDaysIso } from "../../lib/domain/dates";
import { asRecords } from "../../lib/parse";
import { NO_CITY_DUELS } from "../arena/routes";
import { effectiveShares } from "../cities/routes";
import { readReason, readRevision, readWhole } from "../ground/fields";
import { type Body, Refusal, readBody, type Scope } from "../ground/http";
import { writeOnce } from "../ground/idempotency";
import { demand, managedCity, visibleCities } from "../ground/rights";
import { timestamp } from "../ground/world";
import { addonDayOf } from "./addons";
import {
  type Author,
  dayById,
  demandOpen,
  liveShift,
  money,
  nameOf,
  recordChange,
  recordEvent,
  requestedDay,
} from "./days";
import { financeOf } from "./finance";
import { activeChecks, addShift, blankShiftFields, type Day, liveShifts, postedSales } from "./records";
import { readShiftFields, shiftRecord, storeShiftFields } from "./shift-fields";
import { cancelShift } from "./shifts";

function dayRecord({ id, closedWith, revision, plan }: Day): BusinessDayRecord {
  return { id, status: closedWith ? "closed" : "open", revision, plan, planManaged: false };
}

function deletedShifts(day: Day): DeletedWorkShift[] {
  return day.shifts.flatMap((shift) => {
    if (!shift.cancelled) return [];
    const { reason, by, at } = shift.cancelled;
    return { ...shiftRecord(day, shift), deletion_reason: reason, deleted_by: by, deleted_at: timestamp(at) };
  });
}

function dayReply(day: Day): WorkDayReply {
  return {
    ok: true,
    city: day.city.code,
    date: day.date,
    day: dayRecord(day),
    revision: day.revision,
    planManaged: false,
    shifts: liveShifts(day).map((shift) => shiftRecord(day, shift)),
    deletedShifts: deletedShifts(day),
    finance: financeOf(day),
    addonDay: addonDayOf(day),
    duels: [],
    cityDuels: NO_CITY_DUELS,
    canCreateCrossCity: false,
  };
}

function savePlan(author: Author, day: Day, body: Body): void {
  demandOpen(day);
  const plan = readWhole(body.plan, "План");
  // The same amount again is no conflict: it is the repeat of a write whose reply was lost.
  if (plan === day.plan) return;
  if (day.planRevision > (readRevision(body.expectedRevision) ?? day.revision)) {
    throw new Refusal(409, `План дня изменён другим пользователем: сейчас ${money(day, day.plan)}.`, {
      code: "WORK_DAY_PLAN_CONFLICT",
      conflict: true,
      plan: day.plan,
      revision: day.revision,
    });
  }
  recordChange(author, day, "work_day.plan", `план дня ${money(day, day.plan)} → ${money(day, plan)}`);
  day.plan = plan;
  day.planRevision = day.revision;
}

/** Reads the whole list before anything is stored. The client takes every 409 here for a colleague's change. */
function readShiftList(day: Day, items: readonly Body[]) {
  const listed = items.map((item) => {
    const shift = item.id ? liveShift(day, item.id) : undefined;
    const fields = readShiftFields(day.city, item, shift?.fields ?? blankShiftFields());
    if (shift && fields.revenue < shift.fields.revenue) {
      throw new Refusal(422, `Сбор выхода «${nameOf(shift)}» можно уменьшить только с причиной`);
    }
    return { shift, fields };
  });
  const dropped = liveShifts(day).filter((stored) => !listed.some(({ shift }) => shift === stored));
  const earning = dropped.find(
    (shift) => shift.fields.revenue || activeChecks(day, shift).length || postedSales(shift).length,
  );
  if (earning) throw new Refusal(422, `В списке нет выхода «${nameOf(earning)}», а у него есть деньги. Обнови день.`);
  return { listed, dropped };
}

function commit(author: Author, day: Day, body: Body): void {
  if ((readRevision(body.expectedRevision) ?? day.revision) !== day.revision) {
    throw new Refusal(409, "День изменён другим пользователем", { conflict: true, revision: day.revision });
  }
  demandOpen(day);
  const closing = body.status === "closed";
  const plan = readWhole(body.plan ?? day.plan, "План");
  if (closing && !plan) {
    throw new Refusal(422, "Впиши план города — без него закрыть день нельзя", { code: "plan_required" });
  }
  const items = Array.isArray(body.shifts) ? asRecords(body.shifts) : liveShifts(day).map(({ id }) => ({ id }));
  const { listed, dropped } = readShiftList(day, items);

  for (const shift of dropped) cancelShift(author, day, shift, "не вошёл в итоговый список дня");
  recordChange(author, day, "work_day.commit", closing ? "смена закрыта" : "день сохранён");
  for (const { shift, fields } of listed) {
    if (shift) storeShiftFields(day, shift, fields);
    else addShift(day, fields);
  }
  if (plan !== day.plan) day.planRevision = day.revision;
  day.plan = plan;
  if (closing) day.closedWith = effectiveShares(day.city);
}

function percent(fraction: number): number {
  return Math.round(fraction * 100);
}

export const businessDayRoutes = new Hono<Scope>()
  .get("/work-day", (call) => call.json(dayReply(requestedDay(call))))
  .get("/salary-rates", (call) => {
    const code = call.req.query("city") ?? visibleCities(call.var.world, call.var.account)[0]?.code;
    const { tiers, bounds, trainee } = managedCity(call, code).salaryRates;
    const percents = Object.entries(tiers).map(([level, rates]) => [level, rates.map(percent)]);
    return call.json({ ok: true, city: code, tiers: Object.fromEntries(percents), bounds, trainee: percent(trainee) });
  })
  .post("/work-day/plan", async (call) => {
    const body = await readBody(call);
    const day = dayById(call, body.day_id);
    return writeOnce(call, body, () => {
      savePlan(call.var, day, body);
      return { ok: true, plan: day.plan, revision: day.revision };
    });
  })
  .post("/work-day/commit", async (call) => {
    const body = await readBody(call);
    const day = requestedDay(call, body);
    return writeOnce(call, body, () => {
      commit(call.var, day, body);
      const count = liveShifts(day).length;
      return { ok: true, day: dayRecord(day), count, revision: day.revision, nextPlanDate: addDaysIso(day.date, 1) };
    });
  })
  .post("/work-day/reopen", async (call) => {
    demand(call.var.account.rights.can_approve, "Открыть закрытую смену может только руководитель");
    const body = await readBody(call);
    const day = requestedDay(call, body);
    return writeOnce(call, body, () => {
      const reason = readReason(body.reason);
      if (day.closedWith) {
        day.closedWith = undefined;
        recordEvent(call.var, day, { kind: "day_reopened" });
        recordChange(call.var, day, "work_day.reopen", `смена открыта заново (${reason})`);
      }
      return { ok: true, day: dayRecord(day), revision: day.revision };
    });
  });
