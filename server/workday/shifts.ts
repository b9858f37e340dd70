import type { WorkShiftSaveReply } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { shiftHours } from "../../lib/domain/salary";
import { asNumber, asText, asTexts } from "../../lib/parse";
import { plannedPlace, plannedTeaching } from "../day-plan/plans";
import { gameOfSave } from "../gamification/results";
import { type Call, sentAt } from "../ground/call";
import { conflict } from "../ground/conflict";
import { demandRevision, readReason, readRevision, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { type Chain, NO_CHAIN } from "../ground/offline/chain";
import { isApprover, isManagement } from "../ground/rights";
import { write } from "../ground/route";
import type { Author } from "../ground/world";
import {
  annulment,
  dayById,
  demandOpen,
  liveShift,
  money,
  namedDay,
  nameOf,
  recordEvent,
  SHIFT_NOT_FOUND,
} from "./days";
import { addonTotals } from "./finance";
import { startingLevel } from "./first-shift";
import { announceShift } from "./notices";
import { dayEntity, markOf, needsReason } from "./offline";
import {
  activeChecks,
  addShift,
  blankShiftFields,
  type Check,
  type Day,
  liveShifts,
  postedSales,
  type Shift,
} from "./records";
import {
  readShiftFields,
  revisionOf,
  shiftRecord,
  storeTypedFields,
  typedDifferences,
  withTakings,
} from "./shift-fields";
import { shiftsOf } from "./shifts-of";
import {
  checksInQuestion,
  confirmTakings,
  noteAnswer,
  noteTypedTakings,
  sessionInQuestion,
  totalWithout,
} from "./takings";
import { checkTrail, shiftTrail } from "./trails";

/** Of a save that may have waited on a device. */
interface Circumstances {
  chain: Chain;
  typedAt: number;
}

function givesChecksAway(day: Day, shift: Shift, body: Body): boolean {
  const { employee_id: employeeId, employee_name: fullName } = readShiftFields(day.city, body, shift.fields);
  return activeChecks(day, shift).length > 0 && !shiftsOf(day, { employeeId, fullName }, [shift]).length;
}

/**
 * An arriving check moves only the takings, so it stops nobody who changes something else. But whoever puts another name on the
 * shift has to have seen it: it would be theirs.
 */
function demandUnchanged(day: Day, shift: Shift, body: Body, chain: Chain): void {
  // Created and then edited without a network: the device has heard of no revision yet, so any colleague's change is news to it.
  const isChainsOwn = chain.without(markOf(shift, "id"), shift.id) === undefined;
  const expected = readRevision(body.expected_revision) ?? (isChainsOwn ? 0 : undefined);
  if (expected === undefined) return;
  const typed = asNumber(chain.without(markOf(shift, "typed revision"), shift.revisions.typed));
  const takings = asNumber(chain.without(markOf(shift, "takings revision"), shift.revisions.takings));
  const needsNoChecks = body.revenue === undefined && !givesChecksAway(day, shift, body);
  if (typed <= expected && (takings <= expected || needsNoChecks)) return;
  throw conflict("Выход изменён другим пользователем. Сверь данные перед сохранением.", {
    code: "WORK_SHIFT_REVISION_CONFLICT",
    revision: revisionOf(shift),
  });
}

/**
 * The manager adds a shift for Anna while Anna's first check, or a colleague, has just opened one: two would count her money
 * twice. But a person may work a morning and an evening. So the page sends in `beside` the shifts that its manager had seen when the card
 * was added, or renamed, and only a shift of hers that is not among them stops the save.
 */
function demandNoUnseenShift(day: Day, body: Body, known?: Shift): void {
  if (!Array.isArray(body.beside)) return;
  const seen = asTexts(body.beside);
  const { employee_id, employee_name } = readShiftFields(day.city, body, known?.fields ?? blankShiftFields());
  if (!employee_name) return;
  const own = shiftsOf(day, { employeeId: employee_id, fullName: employee_name });
  const unseen = own.find(({ id, clientKey }) => !seen.includes(id) && !seen.includes(clientKey));
  if (!unseen || (known && own.includes(known))) return;
  const advice = known
    ? `Этот выход остался за прежним: ${nameOf(known)}. Если нужен второй, впиши имя ещё раз.`
    : "Сверь данные перед сохранением.";
  throw conflict(`У сотрудника ${employee_name} уже есть выход в этот день. ${advice}`, {
    code: "WORK_SHIFT_REVISION_CONFLICT",
    revision: revisionOf(unseen),
    shift_id: unseen.id,
  });
}

/** Saving the takings unchanged is how a manager says that they are right, whatever has come of the checks since they were typed. */
function agreeToChecks({ world }: Author, day: Day, shift: Shift): void {
  if (!checksInQuestion(day, shift)) return;
  confirmTakings(day, shift);
  // A colleague's page may still show the question. With a new revision their answer is refused until they have seen this one.
  day.revision += 1;
  shift.revisions.takings = day.revision;
  raiseCursor(world, day.city);
}

function putToSession(author: Author, day: Day, shift: Shift, check: Check, session: Shift): void {
  const summary = `чек ${money(day, check.amount)} — оплата фотосессии, ${nameOf(shift)}`;
  shiftTrail.changed(author, { day, shift }, { action: "work_day.shift_payment", summary }, () => {
    shift.typedTakings &&= totalWithout(shift.typedTakings, check);
    withTakings(day, shift, () => {
      check.shiftId = session.id;
    });
    noteTypedTakings(day, session, author.world.now());
    session.revisions.takings = day.revision;
  });
}

/**
 * The point and the plan that the day's plan has for whoever has the shift now. What differs from those of the former one was typed, and
 * stays. Who is not in the plan stands in for the former one.
 */
function placeOf(day: Day, fields: Shift["fields"], stored: Shift["fields"], shift?: Shift) {
  const others = liveShifts(day).filter((other) => other !== shift);
  const former = { ...blankShiftFields(day.city.currencyCode), ...plannedPlace(day, stored, others) };
  const own = { ...fields, ...plannedPlace(day, fields, others) };
  return {
    plan: fields.plan === former.plan ? own.plan : fields.plan,
    location_name: fields.location_name === former.location_name ? own.location_name : fields.location_name,
  };
}

/**
 * A new name on the shift brings that person's level, point and plan, and for a newcomer the mentor from the day's plan. If the
 * manager has chosen a level, a trainer or a referrer by hand, neither level nor mentor is filled in.
 */
function readTypedFields(day: Day, body: Body, shift?: Shift): Shift["fields"] {
  const stored = shift?.fields ?? blankShiftFields(day.city.currencyCode);
  const typed = readShiftFields(day.city, body, stored);
  const fields = { ...typed, ...placeOf(day, typed, stored, shift) };
  const isMeant = body.level_touched || fields.trainee_name || fields.referral_enabled;
  if (isMeant || fields.employee_name === stored.employee_name) return fields;
  return { ...fields, level_code: startingLevel(day, fields), ...plannedTeaching(day, fields) };
}

function updateShift(author: Author, day: Day, shift: Shift, body: Body, { chain, typedAt }: Circumstances): Shift {
  const fields = readTypedFields(day, body, shift);
  const { revenue: takings } = shift.fields;
  const asked = body.revenue === undefined ? undefined : sessionInQuestion(day, shift);
  if (body.revenue !== undefined && fields.revenue === takings) agreeToChecks(author, day, shift);
  // Whoever leaves out the check that may have paid a session says that it has, by a press or by typing.
  else if (asked?.check && asked.without <= fields.revenue && fields.revenue < takings)
    putToSession(author, day, shift, asked.check, asked.session);
  const before = shift.fields;
  const changes = typedDifferences(before, fields);
  const isReasonDue = needsReason(fields.revenue, chain.trail(markOf(shift, "amount"), before.revenue));
  const reason = fields.revenue < before.revenue ? readReason(body.reason, isReasonDue ? undefined : 0) : "";
  if (fields.revenue !== before.revenue) {
    const why = reason && ` (${reason})`;
    changes.unshift(`сбор ${money(day, before.revenue)} → ${money(day, fields.revenue)}${why}`);
  }
  if (!changes.length) return shift;
  const note = {
    action: "work_day.shift_edit",
    reason,
    summary: `выход «${nameOf({ fields })}» — ${changes.join(", ")}`,
  } as const;
  shiftTrail.changed(author, { day, shift }, note, () => storeTypedFields(day, shift, fields, typedAt));
  // What is left may have room for the same session once more.
  if (asked && !asked.check && fields.revenue === asked.without) noteAnswer(day, shift, asked);
  announceShift(author, day, shift);
  return shift;
}

export function createShift(
  author: Author,
  day: Day,
  fields: Shift["fields"],
  { summary = "", clientKey = "", typedAt = author.world.now() } = {},
): Shift {
  const note = { action: "work_day.shift_create", summary } as const;
  const { shift } = shiftTrail.created(author, day, note, () => {
    const added = addShift(day, fields, clientKey);
    noteTypedTakings(day, added, typedAt);
    return { day, shift: added };
  });
  announceShift(author, day, shift);
  return shift;
}

function dayOfSave(call: Call): Day {
  const { date, business_day_id } = call.input;
  return date === undefined ? dayById(call.world, business_day_id) : namedDay(call);
}

/**
 * The row that a save is about; none for a new one. Without `id` the client key names it: the client may not have
 * heard that its first save arrived.
 */
function savedRow(day: Day, body: Body): Shift | undefined {
  if ((body.business_day_id ?? day.id) !== day.id) {
    throw new Refusal(409, "Выход относится к другому рабочему дню. Обнови страницу.");
  }
  demandOpen(day);
  return body.id
    ? liveShift(day, body.id)
    : liveShifts(day).find(({ clientKey }) => clientKey === asText(body.client_key));
}

export function saveShift(
  author: Author,
  day: Day,
  body: Body,
  { chain, typedAt }: Circumstances = { chain: NO_CHAIN, typedAt: author.world.now() },
): Shift {
  const known = savedRow(day, body);
  if (known) return updateShift(author, day, known, body, { chain, typedAt });
  const fields = readTypedFields(day, body);
  const summary = `добавлен выход «${nameOf({ fields })}»`;
  const clientKey = readText(body.client_key, "Ключ выхода");
  return createShift(author, day, fields, { summary, clientKey, typedAt });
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

export function hasMoney(day: Day, shift: Shift): boolean {
  const { revenue, bonus } = shift.fields;
  return revenue > 0 || bonus > 0 || activeChecks(day, shift).length > 0 || postedSales(shift).length > 0;
}

/** Its checks leave the money with it and stay in the list as deleted. */
export function cancelShift(author: Author, day: Day, shift: Shift, reason: string): void {
  const summary = `удалён выход «${nameOf(shift)}» (${reason})`;
  shiftTrail.removed(author, { day, shift }, { action: "work_day.shift_delete", reason, summary }, () => {
    shift.cancelled = annulment(author, reason);
  });
  for (const check of activeChecks(day, shift)) {
    const voided = annulment(author, `выход удалён — ${reason}`);
    const note = { action: "check.delete", reason: voided.reason, detail: { deletedWithShift: true } } as const;
    checkTrail.removed(author, { day, check }, note, () => {
      check.voided = voided;
    });
  }
  recordEvent(author, day, { kind: "shift_deleted", employee: nameOf(shift), amount: shift.fields.revenue });
}

function dayOfShift({ world, input }: Call): Day {
  return dayById(world, input.id, SHIFT_NOT_FOUND);
}

/**
 * While the manager writes why the shift is deleted, a check may arrive, or a colleague may put another person on it. Neither
 * may be deleted unseen, so the page sends the name and sums that its question showed.
 */
function demandAsSeen(day: Day, { fields }: Shift, seen: Body): void {
  const { revenue, bonus, employee_name: name } = fields;
  const refuse = (message: string, code: string) => {
    throw new Refusal(409, message, { code });
  };
  if (name && Array.isArray(seen.expected_names) && !seen.expected_names.includes(name))
    refuse(`На этом выходе теперь ${name}. Проверь выход и удали снова`, "WORK_SHIFT_PERSON_CHANGED");
  if ((seen.expected_revenue ?? revenue) !== revenue) {
    const message = `Сбор выхода тем временем изменился: сейчас ${money(day, revenue)}. Проверь выход и удали снова`;
    refuse(message, "WORK_SHIFT_TAKINGS_CHANGED");
  }
  if ((seen.expected_bonus ?? bonus) !== bonus) {
    const message = `Бонус выхода тем временем изменился: сейчас ${money(day, bonus)}. Проверь выход и удали снова`;
    refuse(message, "WORK_SHIFT_BONUS_CHANGED");
  }
}

/** `demandRemovable` refuses what this way of cancelling may not remove. */
function cancel(call: Call, day: Day, demandRemovable: (day: Day, shift: Shift, body: Body) => void) {
  const { input } = call;
  if (!day.shifts.find(({ id }) => id === input.id)?.cancelled) {
    const shift = liveShift(day, input.id);
    demandOpen(day);
    const reason = readReason(input.reason);
    demandRemovable(day, shift, input);
    demandAsSeen(day, shift, input);
    cancelShift(call, day, shift, reason);
  }
  return { ok: true, revision: day.revision } as const;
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
  demandRevision(body.expected_revision, day.revision, "День изменён другим пользователем. Проверь данные и повтори.");
  if (hasMoney(day, shift)) {
    const dependencies = dependenciesOf(day, shift);
    throw new Refusal(409, "У выхода есть деньги: отменить его как тестовый нельзя", { dependencies });
  }
}

export const shiftRoutes = [
  write("POST /api/work-day/shift", {
    who: isManagement,
    find: dayOfSave,
    clientKeyNamesRow: true,
    offline: { ...dayEntity, name: "workday.shift" },
    guard({ input, chain }, day) {
      const shift = savedRow(day, input);
      if (shift) demandUnchanged(day, shift, input, chain);
      demandNoUnseenShift(day, input, shift);
    },
    apply(call, day): WorkShiftSaveReply {
      const takingsBefore = savedRow(day, call.input)?.fields.revenue ?? 0;
      const shift = saveShift(call, day, call.input, { chain: call.chain, typedAt: sentAt(call) });
      // The page finds its row by this key. The shift may have another one, if it was opened by a check.
      const client_key = asText(call.input.client_key) || shift.clientKey;
      const game = gameOfSave(day, shift, takingsBefore);
      return { ok: true, shift: { ...shiftRecord(day, shift), client_key }, game };
    },
  }),
  write("POST /api/work-day/shift/:id/cancel", {
    who: isManagement,
    find: dayOfShift,
    apply: (call, day) => cancel(call, day, demandNoAddons),
  }),
  write("POST /api/work-day/shift/:id/cancel-test", {
    who: isApprover,
    find: dayOfShift,
    apply: (call, day) => cancel(call, day, demandZeroTestShift),
  }),
];
