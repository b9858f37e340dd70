// The records whose changes can be taken back, each by its own write.
import type { ShootingPoint } from "../../contracts/points";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { sumOf } from "../../lib/domain/money";
import { asRecords, asText } from "../../lib/parse";
import { accessTrail, mayChangeAccess } from "../access/accounts";
import { saveAccess } from "../access/routes";
import { placeTrail, setPlace } from "../analysis/coordinates";
import { bonusesOf, bonusTrail } from "../bonuses/records";
import { demandDecisionCanGo, takeDecisionBack } from "../bonuses/routes";
import { changeCityPlan } from "../day-plan/commands";
import { planOf } from "../day-plan/plans";
import { type Expense, expensesOf } from "../expenses/records";
import { changeExpense, demandSumUnlocked, expenseTrail, newTwins, restoreExpense } from "../expenses/trail";
import { type AuditEvent, auditLog } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { type Body, Refusal } from "../ground/http";
import { demand, isAdministrator } from "../ground/rights";
import type { Twin } from "../ground/twins";
import type { City, World } from "../ground/world";
import { demandOpen as demandInventoryOpen } from "../inventory/access";
import { changeItem, saveSerial } from "../inventory/item-writes";
import { itemTrail } from "../inventory/items";
import { stockOf, unitsOf } from "../inventory/records";
import { restateCount } from "../inventory/revision-writes";
import { saveUnit, unitTrail } from "../inventory/units";
import { directoryOf } from "../points/records";
import { demandPointManager, takeMergeBack } from "../points/routes";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { decadeTrail, setDecadeTarget, setTarget, targetTrail } from "../summary/targets";
import { savePlan } from "../workday/business-day";
import { editCheck } from "../workday/check-corrections";
import { demandOpen, openedDay } from "../workday/days";
import { activeChecks, type Day, liveShifts, postedSales, type Shift } from "../workday/records";
import { saveShift } from "../workday/shifts";
import { businessDayTrail, checkTrail, shiftTrail } from "../workday/trails";
import { cityOf } from "./events";

/**
 * The caller compares the fields with what the event left, then calls demand, and writes through
 * restore last. The feed goes through the first two steps as well just to learn whether to offer
 * an undo, so demand has to refuse by throwing and must not change anything.
 */
export interface Undoable {
  /** As the log would see them now. */
  fields: Body;
  /** Refuses what the record's own write would refuse. */
  demand(call: Call, fields: Body): void;
  /**
   * Gets just the fields that the event changed, with their earlier values and null where there
   * was none. It has to log an event for the same entity and id: the caller looks for it after the
   * write and answers 422 when there is none.
   */
  restore(call: RequestCall, fields: Body, reason: string): void;
  /** What it would then stand beside, and say the same as. */
  twins?(call: Call, fields: Body): Twin[];
}

/**
 * What every builder in the table below is given. The city has been resolved by then, so a builder
 * need not check for it.
 */
interface Logged {
  event: AuditEvent;
  city: City;
  world: World;
}

/** The body of a write has sums in whole units, and other names for some fields. */
function bodyOf(fields: Body): Body {
  // With revenueMinor at 1 140 000 the body gets revenue 11 400. A sum of null stays null, because
  // Number(null) would turn "no value" into 0. Keys without the ending pass as they are.
  const named = Object.entries(fields).map(([key, value]) => {
    const isSum = key.endsWith("Minor");
    return [isSum ? key.slice(0, -"Minor".length) : key, isSum && value !== null ? Number(value) / 100 : value];
  });
  return Object.fromEntries(named);
}

/**
 * The writes read their values from the input, and the undo's own input holds an event id instead.
 * The copy leaves the original call as it was.
 */
const within = (call: RequestCall, input: Body): RequestCall => ({ ...call, input });

/** Anything else of the day's is guarded the same way. */
function ofDay(day: Day, fields: Body, restore: Undoable["restore"]): Undoable {
  return {
    fields,
    // Looks at the day and not at the fields: a day that is no longer open or whose money is
    // locked refuses whatever the change was.
    demand() {
      demandOpen(day);
      demandMoneyUnlocked(day.city, day.date);
    },
    restore,
  };
}

/**
 * Without an opened day for the event's date there is no record to work on, and the builders then
 * return undefined.
 */
const dayOfEvent = ({ city, event }: Logged) => openedDay(city, event.target.businessDate ?? "");

/** What has come since under the other name is that person's money, and would follow the name back to somebody else. */
function demandOwnMoney({ event, world }: Logged, day: Day, shift: Shift): void {
  const [before = {}, after = {}] = [event.before, event.after];
  const isSamePerson = before.employee_id === after.employee_id && before.employee_name === after.employee_name;
  // A change of takings or level alone keeps the person, so whatever was earned since belongs to
  // the same one and needs no check.
  if (isSamePerson) return;
  const since = auditLog(world).filter(({ id, target }) => id > event.id && target.businessDayId === day.id);
  // New means logged since the event without a state from before. A record that was merely
  // corrected since is not new.
  const isNew = ({ id }: { id: string }) => since.some((each) => each.entityId === id && !each.before);
  const { revenueMinor, bonusMinor } = shiftTrail.fieldsOf({ day, shift });
  // Compared with what the event left, and not with what was there before it: a difference means
  // that the money has moved under the new name.
  const hasEarned = revenueMinor !== after.revenueMinor || bonusMinor !== after.bonusMinor;
  // The earlier person may have been given another shift on this day since then. With the name
  // back here as well, that person would stand in two shifts.
  const isOut = liveShifts(day).some((other) => other.fields.employee_name === before.employee_name && isNew(other));
  // For example, the first person is replaced by a second and a check then comes in for the
  // second. Giving the shift back would hand that check to the first, so it is refused.
  if (hasEarned || isOut || [...activeChecks(day, shift), ...postedSales(shift)].some(isNew))
    throw new Refusal(422, "После замены фотографа сбор уже изменился. Раздели деньги по выходам в рабочем дне");
}

/** An old total was typed over the checks of that time. */
function demandSameChecks({ event }: Logged, day: Day, shift: Shift): void {
  // Counts only when the event changed the total: the level of a shift can be taken back whatever
  // its checks have become.
  const isTotal = event.before?.revenueMinor !== event.after?.revenueMinor;
  // If a check of 1500 has been corrected to 150 since, the sum is 1350 lower than the one noted
  // in the event. The old total would bring the mistyped money back.
  if (isTotal && sumOf(activeChecks(day, shift), ({ amount }) => amount) !== event.detail.sumChecks)
    throw new Refusal(422, "Чеки этого выхода с тех пор исправили. Сверь сбор в рабочем дне");
}

function shift(logged: Logged): Undoable | undefined {
  const day = dayOfEvent(logged);
  // A cancelled shift counts as gone, so its changes are not offered.
  const found = day?.shifts.find(({ id, cancelled }) => id === logged.event.entityId && !cancelled);
  if (!day || !found) return undefined;
  // The id and the reason stand around the restored fields, and saveShift gets no other field, so
  // what a colleague changed beside them is not overwritten.
  const record = ofDay(day, shiftTrail.fieldsOf({ day, shift: found }), (call, fields, reason) =>
    saveShift(call, day, { id: found.id, ...bodyOf(fields), reason }),
  );
  return {
    ...record,
    // Replaces the day's demand but calls it first, so a closed or locked day is reported before
    // any question of whose money it is.
    demand(call, fields) {
      record.demand(call, fields);
      demandOwnMoney(logged, day, found);
      demandSameChecks(logged, day, found);
    },
  };
}

function check(logged: Logged): Undoable | undefined {
  const day = dayOfEvent(logged);
  const found = day?.checks.find(({ id, voided }) => id === logged.event.entityId && !voided);
  if (!day || !found) return undefined;
  // The sum is the one field used here; editCheck takes it in whole units, so 150 000 becomes
  // 1500.
  return ofDay(day, checkTrail.fieldsOf({ day, check: found }), (call, { amountMinor }, reason) =>
    editCheck(call, day, found, Number(amountMinor) / 100, reason),
  );
}

function dayPlan(logged: Logged): Undoable | undefined {
  const day = dayOfEvent(logged);
  if (!day) return undefined;
  const { city, date, managedPlanMinor } = day;
  const plan = planOf(city, date);
  const present = businessDayTrail.fieldsOf({ day, firstDay: plan.firstDay });
  return ofDay(day, present, (call, changes, reason) => {
    // The event may have changed the total, the first days or both. What it did not change is
    // filled in from the present, as the write takes the two together.
    const { planMinor, firstDay } = { ...present, ...changes };
    // An absent value arrives as null from the changes, while the plan's type knows undefined.
    const target = { totalMinor: Number(planMinor), firstDay: (firstDay ?? undefined) as typeof plan.firstDay };
    // A day without a managed plan takes the total alone, in whole units. Otherwise the change
    // goes through the day plan, with its total in minor units and the first days beside it.
    if (managedPlanMinor === undefined) savePlan(call, day, { plan: target.totalMinor / 100 });
    else changeCityPlan(call, { city, day, plan }, target, reason);
  });
}

function expense({ city, event }: Logged): Undoable | undefined {
  const record = expensesOf(city).find(({ id }) => id === event.entityId);
  const isDeletion = event.action === "expense.delete";
  // A deletion can be undone while the expense is still deleted, and any other change while it is
  // not. So an event from before the deletion is not offered until the expense is back.
  if (!record || Boolean(record.deleted) !== isDeletion) return undefined;
  const found = { city, record };
  /** A decision was about one sum on one date: with another it waits anew, the old one as well as one that has come since. */
  function changesIn(fields: Body): Partial<Expense> {
    // A deletion changes no field to write back; restoring the record is all there is.
    if (isDeletion) return {};
    const present = expenseTrail.fieldsOf(found);
    const after = { ...present, ...fields };
    // When the approval itself is undone, the decision that returns belongs to the sum and date
    // from before the event. In other cases it is the present decision that is tested.
    const decided: Body = "approval" in fields ? { ...event.before } : present;
    // A sum corrected from 3000 to 300 and then approved: the decision is about 300 and the undo
    // makes it 3000, so the approval becomes "pending". If just the comment returns, the decision
    // stays.
    const isSameSum = decided.amountMinor === after.amountMinor && decided.date === after.date;
    return { ...bodyOf(fields), approval: isSameSum ? (decided.approval as Expense["approval"]) : "pending" };
  }
  return {
    fields: expenseTrail.fieldsOf(found),
    twins: (call, fields) => newTwins(call, found, { ...found.record, ...changesIn(fields) }),
    // Judged by the expense as it would stand after the undo, with the deletion mark removed, so a
    // restored expense is held to the month's lock too.
    demand: (_call, fields) => demandSumUnlocked(found, { ...record, ...changesIn(fields), deleted: undefined }),
    restore(call, fields, reason) {
      if (isDeletion) return restoreExpense(call, found, reason);
      const next = changesIn(fields);
      const decided = { by: call.account.fullName, at: call.world.now() };
      // Who decided and when is written only if the approval really changes. Otherwise undoing a
      // comment would put the name of whoever undid it on an earlier decision.
      const isDecidedAnew = next.approval !== record.approval;
      changeExpense(call, found, { action: event.action, reason }, { ...next, ...(isDecidedAnew && { decided }) });
    },
  };
}

function stock({ city, event }: Logged): Undoable | undefined {
  const record = stockOf(city).find(({ id }) => id === event.entityId);
  if (!record) return undefined;
  const found = { city, record };
  return {
    fields: itemTrail.fieldsOf(found),
    // The photos are refused before the city's inventory is asked about, so the reason given is
    // the one that will not go away.
    demand(_call, fields) {
      if ("files" in fields) throw new Refusal(422, "Фото позиции добавляют и убирают в её карточке");
      demandInventoryOpen(city);
    },
    restore(call, fields, reason) {
      // The quantity is copied out before the write, since the write changes the record itself and
      // the difference below could not be told afterwards.
      const [write, { qty }] = [within(call, { ...bodyOf(fields), id: record.id, reason }), record];
      if (event.action === "inventory.serial") saveSerial(write, found);
      else changeItem(write, found);
      // Passes on by how much the undo has moved the stock: with 40 now and 25 before, that is 25
      // - 40 = -15.
      restateCount(found, record.qty - qty, event);
    },
  };
}

function equipment({ city, event }: Logged): Undoable | undefined {
  const record = unitsOf(city).find(({ id }) => id === event.entityId);
  if (!record) return undefined;
  return {
    fields: unitTrail.fieldsOf({ city, record }),
    demand(_call, { status }) {
      // Refuses a change of holder, and also a repair that began while the unit was issued: the
      // status would return to "issued" by a plain edit.
      if (event.before?.holder_name !== event.after?.holder_name || status === "issued")
        throw new Refusal(422, "Кто держит технику, меняют выдача и возврат");
      demandInventoryOpen(city);
    },
    // The write is given no reason here; the caller adds it to the logged event when that has
    // none.
    restore: (call, fields) => saveUnit(within(call, { ...bodyOf(fields), id: record.id }), { city, record }),
  };
}

/** Only a decision: it waits again, and whoever decides anew does so on the person's card. */
function bonus({ city, event }: Logged): Undoable | undefined {
  const record = bonusesOf(city).find(({ id }) => id === event.entityId);
  // Only the step from "pending" to a decision can go back. A decision that replaced another one
  // has no waiting state to return to.
  if (!record || event.before?.status !== "pending") return undefined;
  const found = { city, record };
  return {
    fields: bonusTrail.fieldsOf(found),
    demand: (call) => demandDecisionCanGo(call, found),
    restore: (call, _fields, reason) => takeDecisionBack(call, found, reason),
  };
}

function monthPlan({ city, event }: Logged): Undoable {
  const month = asText(event.detail.month);
  return {
    fields: targetTrail.fieldsOf({ city, month }),
    demand: ({ account }) => demand(isAdministrator(account)),
    // The target is handed on in whole units. A null would become 0 here, as Number(null) is 0.
    restore: (call, { targetMinor }, reason) => setTarget(call, { city, month }, Number(targetMinor) / 100, reason),
  };
}

function decadePlan({ city, event }: Logged): Undoable | undefined {
  // The decade comes from the log as an unknown value. Finding it in the list proves that it is 1,
  // 2 or 3 and gives it that type; the text "1" would not match.
  const decade = ([1, 2, 3] as const).find((each) => each === event.detail.decade);
  if (!decade) return undefined;
  const found = { city, month: asText(event.detail.month), decade };
  return {
    fields: decadeTrail.fieldsOf(found),
    demand: ({ account }) => demand(isAdministrator(account)),
    restore: (call, { targetMinor }, reason) => setDecadeTarget(call, found, Number(targetMinor) / 100, reason),
  };
}

/** Others may have changed since, but not the two that were merged. */
function pointMerge({ city, event }: Logged): Undoable {
  const cardsIn = (side: Body | undefined) => asRecords(side?.cards) as unknown as ShootingPoint[];
  const left = cardsIn(event.after);
  // The cards that the merge removed or altered. If B went into A and C stayed, before is A, B, C
  // and after is A with changes and C, so A and B are merged and C drops out.
  const merged = cardsIn(event.before).filter((card) => !left.some((each) => isCanonicallyEqual(each, card)));
  const present = ({ id }: ShootingPoint) => directoryOf(city).cards.find((card) => card.id === id);
  // Merged cards are shown as they are now and the others as the event left them. A later edit of
  // C thus does not block the undo, while one of A does.
  return {
    fields: { cards: left.map((card) => (merged.some(({ id }) => id === card.id) ? present(card) : card)) },
    demand: ({ account }) => demandPointManager(account, city),
    // Just the merged cards are handed over, so that later edits of the others are not written
    // over.
    restore: (call, _fields, reason) => takeMergeBack(call, city, merged, reason),
  };
}

function pointPlace({ city, event }: Logged): Undoable {
  // The place is logged by the point's name, which is all that is needed to find it.
  const point = { city, name: asText(event.after?.name) };
  return {
    fields: placeTrail.fieldsOf(point),
    // Whoever may see the change may have bound the point.
    demand: () => undefined,
    restore(call, changes, reason) {
      // If the event moved one coordinate alone, the other is taken from the present, since a
      // place is set as a pair.
      const { lat, lon } = { ...placeTrail.fieldsOf(point), ...changes };
      // A latitude of null means that the point had no place before, so undefined is passed
      // instead of 0, 0.
      setPlace(call, point, lat === null ? undefined : { lat: Number(lat), lon: Number(lon) }, reason);
    },
  };
}

function access(world: World, event: AuditEvent): Undoable | undefined {
  // The log keeps ids as text, so the account's id is turned into text before the two are
  // compared.
  const account = world.accounts.find(({ id }) => String(id) === event.entityId);
  if (!account) return undefined;
  return {
    fields: accessTrail.fieldsOf(account),
    demand: (call) => demand(mayChangeAccess(world, call.account, account), "Этот аккаунт тебе менять нельзя"),
    restore(call, { allCities, ...fields }) {
      // True only if the event took away the access to all cities. It is not a field of the write
      // and so is split off and passed separately.
      const sawAll = allCities === true;
      // The present cities come first and the restored fields over them: an undone role keeps the
      // cities the account has now, and undone cities replace them.
      saveAccess(within(call, { cities: account.cities, ...fields }), account, sawAll);
    },
  };
}

/**
 * Chosen by the event's entity. An entity that is not listed gives undefined, which the caller
 * treats as a change that cannot be undone.
 */
const IN_CITY: Readonly<Record<string, (logged: Logged) => Undoable | undefined>> = {
  work_shift: shift,
  photo_check: check,
  business_day: dayPlan,
  expense,
  inventory: stock,
  equipment,
  target: monthPlan,
  decade_target: decadePlan,
  employee_bonus: bonus,
  point_directory: pointMerge,
  point_coordinates: pointPlace,
};

/**
 * The second gate beside the table: a new kind of undo needs its action here and its entity there,
 * or nothing is offered.
 */
const UNDOABLE = new Set(
  (
    "work_day.shift_edit check.edit work_day.plan_edit expense.update expense.approval expense.delete " +
    "inventory.upsert inventory.serial equipment.upsert target.set decade_target.set " +
    "access_grant.update access_grant.revoke_city bonus.decide " +
    "point.merge point_coordinates.set"
  ).split(" "),
);

/** The changed record as it is now; nothing for one that is gone. */
export function presentRecord(world: World, event: AuditEvent): Undoable | undefined {
  // Accounts are handled before the city is looked up, as they are not found through one.
  if (event.entity === "access_grant") return access(world, event);
  const city = cityOf(world, event);
  return city && IN_CITY[event.entity]?.({ event, city, world });
}

/** The undo would give it for good, and nothing would ever end that. */
function tookLentCity({ before, after, detail }: AuditEvent): boolean {
  // The cities may be a list, a single value or absent; flat makes a plain list of each, so
  // includes compares whole codes.
  const [had, has] = [before, after].map((side) => [side?.cities ?? []].flat());
  // A lent city matters only if this event took it away. One that the account still has would not
  // be given back by the undo.
  return [detail.lentCities ?? []].flat().some((code) => had?.includes(code) && !has?.includes(code));
}

/** Nothing for changes that only move forward, such as an issue or a closed day. */
export function undoableOf(world: World, event: AuditEvent): Undoable | undefined {
  // An event without a state from before is a creation and has nothing to return to. A deletion
  // has one and lacks only the state after.
  const mayReturn = event.before && UNDOABLE.has(event.action) && !tookLentCity(event);
  return mayReturn ? presentRecord(world, event) : undefined;
}
