import { Hono } from "hono";
import type { WorkShiftSaveReply } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { shiftHours } from "../../lib/domain/salary";
import { readReason, readRevision, readText } from "../ground/fields";
import { type Body, type Call, Refusal, readBody, type Scope } from "../ground/http";
import { demand } from "../ground/rights";
import {
  type Author,
  annulment,
  dayById,
  demandOpen,
  liveShift,
  money,
  nameOf,
  recordChange,
  recordEvent,
  requestedDay,
  SHIFT_NOT_FOUND,
} from "./days";
import { addonTotals } from "./finance";
import { activeChecks, addShift, blankShiftFields, type Day, liveShifts, postedSales, type Shift } from "./records";
import { readShiftFields, revisionOf, shiftRecord, storeShiftFields, typedDifferences } from "./shift-fields";

/** An arriving check moves only the takings, so it stops nobody who changes something else. */
function demandUnchanged(shift: Shift, body: Body): void {
  const expected = readRevision(body.expected_revision);
  if (expected === undefined) return;
  const { typed, takings } = shift.revisions;
  if (typed <= expected && (takings <= expected || body.revenue === undefined)) return;
  throw new Refusal(409, "Выход изменён другим пользователем. Сверь данные перед сохранением.", {
    code: "WORK_SHIFT_REVISION_CONFLICT",
    revision: revisionOf(shift),
  });
}

function updateShift(author: Author, day: Day, shift: Shift, body: Body): void {
  demandUnchanged(shift, body);
  const before = shift.fields;
  const fields = readShiftFields(day.city, body, before);
  const changes = typedDifferences(before, fields);
  if (fields.revenue !== before.revenue) {
    const reason = fields.revenue < before.revenue ? ` (${readReason(body.reason)})` : "";
    changes.unshift(`сбор ${money(day, before.revenue)} → ${money(day, fields.revenue)}${reason}`);
  }
  if (!changes.length) return;
  recordChange(author, day, "work_shift.update", `выход «${nameOf({ fields })}» — ${changes.join(", ")}`);
  storeShiftFields(day, shift, fields);
}

/** Without `id` the client key names the row: the client may not have heard that its first save arrived. */
function saveShift(author: Author, day: Day, body: Body): Shift {
  const clientKey = readText(body.client_key, "Ключ выхода");
  const known = body.id ? liveShift(day, body.id) : liveShifts(day).find((shift) => shift.clientKey === clientKey);
  if (known) {
    updateShift(author, day, known, body);
    return known;
  }
  const fields = readShiftFields(day.city, body, blankShiftFields());
  recordChange(author, day, "work_shift.create", `добавлен выход «${nameOf({ fields })}»`);
  return addShift(day, fields, clientKey);
}

function dependenciesOf(day: Day, shift: Shift) {
  return {
    issuedQty: sumOf([...shift.issued.values()], (quantity) => quantity),
    sales: shift.sales.length,
    postedSales: postedSales(shift).length,
    postedTotalMinor: addonTotals([shift]).gross_minor,
    checks: day.checks.filter((check) => check.shiftId === shift.id).length,
    activeChecks: activeChecks(day, shift).length,
    // A shift that still runs has no length yet.
    durationMinutes: shift.fields.end_time
      ? Math.round(shiftHours(shift.fields.start_time, shift.fields.end_time) * 60)
      : null,
  };
}

/** Its checks leave the money with it and stay in the list as deleted. */
export function cancelShift(author: Author, day: Day, shift: Shift, reason: string): void {
  shift.cancelled = annulment(author, reason);
  for (const check of activeChecks(day, shift)) check.voided = annulment(author, `выход удалён — ${reason}`);
  recordEvent(author, day, { kind: "shift_deleted", employee: nameOf(shift), amount: shift.fields.revenue });
  recordChange(author, day, "work_shift.cancel", `удалён выход «${nameOf(shift)}» (${reason})`);
}

/** `demandRemovable` refuses what this way of cancelling may not remove. */
async function cancel(call: Call, demandRemovable: (day: Day, shift: Shift, body: Body) => void): Promise<Response> {
  const id = call.req.param("id");
  const body = await readBody(call);
  const day = dayById(call, id, SHIFT_NOT_FOUND);
  if (!day.shifts.find((shift) => shift.id === id)?.cancelled) {
    const shift = liveShift(day, id);
    demandOpen(day);
    const reason = readReason(body.reason);
    demandRemovable(day, shift, body);
    cancelShift(call.var, day, shift, reason);
  }
  return call.json({ ok: true, revision: day.revision });
}

function demandNoAddons(day: Day, shift: Shift): void {
  const dependencies = dependenciesOf(day, shift);
  if (!dependencies.issuedQty && !dependencies.postedSales) return;
  throw new Refusal(409, "У выхода есть допродажи. Сначала аннулируй продажи и сними выдачу товара", {
    code: "linked_addons",
    dependencies,
  });
}

function demandZeroTestShift(day: Day, shift: Shift, body: Body): void {
  if (body.is_test !== true) throw new Refusal(400, "Подтверди, что это тестовый выход");
  if ((readRevision(body.expected_revision) ?? day.revision) !== day.revision) {
    throw new Refusal(409, "День изменён другим пользователем. Проверь данные и повтори.", { conflict: true });
  }
  const dependencies = dependenciesOf(day, shift);
  if (shift.fields.revenue || shift.fields.bonus || dependencies.activeChecks || dependencies.postedSales) {
    throw new Refusal(409, "У выхода есть деньги: отменить его как тестовый нельзя", { dependencies });
  }
}

export const shiftRoutes = new Hono<Scope>()
  .post("/work-day/shift", async (call) => {
    const body = await readBody(call);
    const day = body.date === undefined ? dayById(call, body.business_day_id) : requestedDay(call, body);
    if ((body.business_day_id ?? day.id) !== day.id) {
      throw new Refusal(409, "Выход относится к другому рабочему дню. Обнови страницу.");
    }
    demandOpen(day);
    const reply: WorkShiftSaveReply = { ok: true, shift: shiftRecord(day, saveShift(call.var, day, body)) };
    return call.json(reply);
  })
  .post("/work-day/shift/:id/cancel", (call) => cancel(call, demandNoAddons))
  .post("/work-day/shift/:id/cancel-test", (call) => {
    demand(call.var.account.rights.can_approve);
    return cancel(call, demandZeroTestShift);
  });
