// The day as a whole: its read, its plan, closing and reopening.

import type { DeletedWorkShift, WorkDayReply } from "../../contracts/workday-api";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { addDaysIso } from "../../lib/domain/dates";
import { endDuelsOfDay } from "../arena/course";
import { arenaOfDay } from "../arena/day-reads";
import { approvedOffersFor, offerBonuses, withdrawOffers } from "../bonuses/offers";
import { demandPlanResolved } from "../day-plan/closing";
import type { Call, RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { demandRevision, readReason, readRecords, readRevision, readRounded, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { cityByCode, isApprover, isManagement, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { type Author, timestamp } from "../ground/world";
import { rateValues } from "../rates/rates";
import { addonDayOf } from "./addons";
import { businessDate, dayById, dayRecord, demandOpen, liveShift, money, namedDay, nameOf, recordEvent } from "./days";
import { ratesOf, workDayFinance } from "./finance";
import { announceClosing, announceReopening, announceShift } from "./notices";
import { dayBaseline, dayEntity, PLAN_REVISION } from "./offline";
import { blankShiftFields, type Day, liveShifts } from "./records";
import { readShiftFields, shiftRecord, storeTypedFields } from "./shift-fields";
import { cancelShift, createShift, hasMoney } from "./shifts";
import { checksInQuestion } from "./takings";
import { isPaidAnew, termsToClose, termsToKeep } from "./terms-choice";
import { businessDayTrail, type LoggedDay, shiftTrail } from "./trails";

/**
 * Filters and maps in one pass: a shift that was not cancelled gives an empty list and vanishes, a
 * cancelled one gives its record with the reason, the person and the time.
 */
export function deletedShifts(day: Day): DeletedWorkShift[] {
  return day.shifts.flatMap((shift) => {
    if (!shift.cancelled) return [];
    const { reason, by, at } = shift.cancelled;
    return { ...shiftRecord(day, shift), deletion_reason: reason, deleted_by: by, deleted_at: timestamp(at) };
  });
}

/**
 * `closedWith` is the mark of a closed day: commit sets it, reopen clears it, and approved bonuses
 * are listed only while it is there.
 */
function dayReply(call: Call, day: Day): WorkDayReply {
  return {
    ok: true,
    city: day.city.code,
    date: day.date,
    day: dayRecord(day),
    revision: day.revision,
    planManaged: dayRecord(day).planManaged,
    shifts: liveShifts(day).map((shift) => shiftRecord(day, shift)),
    deletedShifts: deletedShifts(day),
    finance: workDayFinance(day),
    salaryRates: rateValues(ratesOf(day).salaryRates),
    addonDay: addonDayOf(day),
    ...arenaOfDay(call, day.city, day.date),
    approvedBonuses: day.closedWith ? approvedOffersFor(day) : [],
    offlineOperations: leaseOf(call, day.city),
    offlineCurrent: dayBaseline(day),
  };
}

function demandPlanUnchanged({ input: body, chain }: RequestCall, day: Day): void {
  demandOpen(day);
  // The same amount again is no conflict: it is the repeat of a write whose reply was lost.
  if (readRounded(body.plan, "План") === day.plan) return;
  if (day.managedPlanMinor !== undefined) {
    throw conflict("План города задан в плане дня. Измени его там.", { code: "WORK_DAY_PLAN_MANAGED" });
  }
  // Compares with the revision of the last plan change, not with that of the day. If the plan last
  // changed at 12 and the day is at 15, a page that saw 12 may still save, while a page that saw
  // 11 gets the conflict.
  const changedAt = Number(chain.without(PLAN_REVISION, day.planRevision));
  // A request without a revision is measured against the day's current one.
  if (changedAt <= (readRevision(body.expectedRevision) ?? day.revision)) return;
  throw conflict(`План дня изменён другим пользователем: сейчас ${money(day, day.plan)}.`, {
    code: "WORK_DAY_PLAN_CONFLICT",
    plan: day.plan,
    revision: day.revision,
  });
}

export function savePlan(author: Author, day: Day, body: Body): void {
  demandOpen(day);
  const plan = readRounded(body.plan, "План");
  // A repeated request stops here and leaves neither a trail entry nor a new plan revision.
  if (plan === day.plan) return;
  const summary = `план дня ${money(day, day.plan)} → ${money(day, plan)}`;
  businessDayTrail.changed(author, { day }, { action: "work_day.plan_edit", summary }, () => {
    day.plan = plan;
    // This is the number that demandPlanUnchanged compares with what the page saw, so a change of
    // the plan has to set it too.
    day.planRevision = day.revision;
  });
}

/** Reads the whole list before anything is stored. The client takes every 409 here for a colleague's change. */
function readShiftList(day: Day, items: readonly Body[]) {
  const listed = items.map((item) => {
    // An item with an id starts from the stored fields, one without starts from blank ones in the
    // city's currency. That is why a bare id is enough to keep a shift as it is.
    const shift = item.id ? liveShift(day, item.id) : undefined;
    const fields = readShiftFields(day.city, item, shift?.fields ?? blankShiftFields(day.city.currencyCode));
    // A lower revenue needs a reason, and this list has no place for one.
    if (shift && fields.revenue < shift.fields.revenue) {
      throw new Refusal(422, `Сбор выхода «${nameOf(shift)}» можно уменьшить только с причиной`);
    }
    return { shift, fields };
  });
  const dropped = liveShifts(day).filter((stored) => !listed.some(({ shift }) => shift === stored));
  // Shifts missing from the list get cancelled by the commit, so one with money is refused here
  // instead of vanishing with it.
  const earning = dropped.find((shift) => hasMoney(day, shift));
  if (earning) throw new Refusal(422, `В списке нет выхода «${nameOf(earning)}», а у него есть деньги. Обнови день.`);
  return { listed, dropped };
}

/** The salaries are fixed by them. Takings that come with the closing are an answer themselves. */
function demandCertainTakings(day: Day, listed: ReturnType<typeof readShiftList>["listed"]): void {
  // Only a shift whose revenue stays as stored can be uncertain. A new row has no stored shift, so
  // its revenue never equals `undefined` and it passes.
  const uncertain = listed.find(
    ({ shift, fields }) => shift?.fields.revenue === fields.revenue && checksInQuestion(day, shift),
  )?.shift;
  if (!uncertain) return;
  const message = `${nameOf(uncertain)}: ответь на карточке, какой сбор верный`;
  throw new Refusal(422, message, { code: "TAKINGS_IN_QUESTION" });
}

function commit(author: Author, day: Day, body: Body): void {
  demandOpen(day);
  const closing = body.status === "closed";
  // With a managed plan the amount in the body is ignored and the day's own is kept.
  const plan = day.managedPlanMinor === undefined ? readWhole(body.plan ?? day.plan, "План") : day.plan;
  // A plan of 0 can be saved with an open day but stops the closing.
  if (closing && !plan) {
    throw new Refusal(422, "Впиши план города — без него закрыть день нельзя", { code: "plan_required" });
  }
  // Without a list, all live shifts stand in with their bare ids, so nothing is dropped and
  // nothing is edited.
  const items = Array.isArray(body.shifts)
    ? readRecords(body.shifts, "Выходы", 500)
    : liveShifts(day).map(({ id }) => ({ id }));
  const { listed, dropped } = readShiftList(day, items);
  const shifts = listed.map(({ fields }) => fields);
  if (closing) demandCertainTakings(day, listed);
  if (closing) demandPlanResolved(day, shifts);
  // The terms are decided on a copy of the day that already has the listed fields, since nothing
  // has been stored yet. New rows have no stored shift and are left out of it.
  const asListed = listed.flatMap(({ shift, fields }) => (shift ? { ...shift, fields } : []));
  const decided = closing ? termsToClose(author.account, { ...day, shifts: asListed }, body.terms) : undefined;

  // The writing starts here. A check that can refuse belongs above this line, or a refused commit
  // would leave part of its changes behind.
  for (const shift of dropped) cancelShift(author, day, shift, "не вошёл в итоговый список дня");
  for (const { shift, fields } of listed) {
    if (!shift) createShift(author, day, fields);
    else if (!isCanonicallyEqual(fields, shift.fields)) {
      shiftTrail.changed(author, { day, shift }, { action: "work_day.shift_edit" }, () =>
        storeTypedFields(day, shift, fields, author.world.now()),
      );
      announceShift(author, day, shift);
    }
  }
  const note = { action: "work_day.commit", summary: closing ? "смена закрыта" : "день сохранён" } as const;
  const logged: LoggedDay = { day };
  businessDayTrail.changed(author, logged, note, () => {
    // The plan revision moves only with the amount. Otherwise each save of the day would turn a
    // colleague's pending plan edit into a conflict.
    if (plan !== day.plan) day.planRevision = day.revision;
    day.plan = plan;
    if (decided) day.closedWith = decided.terms;
    logged.payTerms = decided?.chosen;
  });
  if (!closing) return;
  // Reopening does not clear this mark, so the next closing is recognised as a correction.
  day.wasClosed = true;
  announceClosing(author, day);
  endDuelsOfDay(author, day);
  offerBonuses(author, day);
}

/**
 * 12 July is opened again to correct one check, and the salary rates have risen since. Nobody else's pay for that day may change
 * unnoticed. So a page first sends `terms: "ask"` and is refused with a list of what would change. Then the person chooses:
 * "agreed" keeps the terms with which the day was closed, "present" takes the new ones.
 */
function reopen(call: RequestCall, day: Day, reason: string, terms: unknown): void {
  if (!day.closedWith) {
    // A colleague has opened the day already. That is a conflict only if this person has chosen other terms.
    if (terms !== (isPaidAnew(day) ? "agreed" : "present")) return;
    const message = "Смену уже открыли и решили иначе, пересчитывать ли её";
    throw conflict(message, businessDayTrail.lastChange(call, day.id));
  }
  // Needs `closedWith`, so it has to run before the callback clears it. A refusal here leaves the
  // day closed.
  const decided = termsToKeep(call.account, day, day.closedWith, terms);
  const note = { action: "work_day.reopen", reason, summary: `смена открыта заново (${reason})` } as const;
  const logged: LoggedDay = { day };
  businessDayTrail.changed(call, logged, note, () => {
    // The terms decided on outlive the closing in this field, while `closedWith` goes and the day
    // becomes open.
    day.keptTerms = decided.terms;
    logged.payTerms = decided.chosen;
    day.closedWith = undefined;
    day.openedAgainAt = call.world.now();
  });
  // The counterpart of the offers that a closing makes: the next closing offers bonuses again.
  withdrawOffers(call, day);
  recordEvent(call, day, { kind: "day_reopened" });
  announceReopening(call, day, reason);
}

export const businessDayRoutes = [
  read("GET /api/work-day", { who: isManagement, find: namedDay, reply: dayReply }),
  read("GET /api/salary-rates", {
    who: isManagement,
    // Without a city in the request, the first one visible to the account is used.
    find: ({ world, account, input }) => ({
      city: cityByCode(world, input.city ?? visibleCities(world, account)[0]?.code),
    }),
    // These are the city's current rates, whereas the reply for a day carries the rates that hold
    // for that day.
    reply(_call, { city }) {
      return { ok: true, city: city.code, ...rateValues(city.salaryRates) };
    },
  }),
  write("POST /api/work-day/plan", {
    who: isManagement,
    find: ({ world, input }) => dayById(world, input.day_id),
    guard: demandPlanUnchanged,
    offline: { ...dayEntity, name: "workday.plan" },
    apply(call, day) {
      savePlan(call, day, call.input);
      return { ok: true, plan: day.plan, revision: day.revision };
    },
  }),
  write("POST /api/work-day/commit", {
    who: isManagement,
    find: namedDay,
    // Stricter than the plan route: any change of the day since the page read it refuses the
    // commit, because the commit replaces the whole list of shifts.
    guard: ({ input }, day) =>
      demandRevision(input.expectedRevision, day.revision, "День изменён другим пользователем"),
    apply(call, day) {
      const today = businessDate(day.city);
      // Has to be worked out before the commit, which sets `wasClosed` itself. If today is 16
      // July, the 15th closed for the first time is not old and leads to the 16th. Closed again
      // after a correction, it is old and leads to none.
      const isOld = day.date < (day.wasClosed ? today : addDaysIso(today, -1));
      commit(call, day, call.input);
      // Counted after the commit, so new shifts are in and the dropped ones are out.
      const count = liveShifts(day).length;
      // Yesterday, closed only now, leads to today's plan. An older day, or a corrected one, leads to none.
      const nextPlanDate = isOld ? null : addDaysIso(day.date, 1);
      return { ok: true, day: dayRecord(day), count, revision: day.revision, nextPlanDate };
    },
  }),
  write("POST /api/work-day/reopen", {
    who: isApprover,
    refusal: "Открыть закрытую смену может только руководитель",
    find: namedDay,
    apply(call, day) {
      reopen(call, day, readReason(call.input.reason), call.input.terms);
      return { ok: true, day: dayRecord(day), revision: day.revision };
    },
  }),
];
