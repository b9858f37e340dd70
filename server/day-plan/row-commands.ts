// The roster's commands. Each reads and refuses first, and answers the change for the trail to run.
import type { ReplacementPreview } from "../../contracts/day-plan";
import { asRecord, asText } from "../../lib/parse";
import { isClockTime, readChoice, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { type Author, cardOfPerson, type Employee } from "../ground/world";
import { nameOf } from "../workday/days";
import { storeShiftFields, typedDifferences } from "../workday/shift-fields";
import { shiftTrail } from "../workday/trails";
import { shiftsOfRow } from "./actual";
import { rowById } from "./guards";
import { hintsBefore } from "./hints";
import { teacherOf } from "./plans";
import { addRow, cardOf, type Plan, type PlannedDay, personKeys, type Row } from "./records";
import { mentorsOf } from "./summary";
import { readMinor } from "./target-commands";

/**
 * An empty time passes and clears the field; only a filled one has to be a clock time.
 */
function readTime(value: unknown): string {
  const time = asText(value);
  if (time && !isClockTime(time)) throw new Refusal(400, "Укажите время в формате 14:30");
  return time;
}

/** An active employee of the city who is not to go out yet. */
function readFreeEmployee({ city, rows }: Plan, id: unknown): Employee {
  const employee = cardOf(city, asText(id));
  // The editor also offers a trainee, and whoever comes back from a break.
  if (!employee || employee.status === "fired") throw new Refusal(422, "Сотрудник не найден в выбранном городе");
  // Only a row without an outcome blocks. Whoever was cancelled or replaced earlier may be planned
  // again in a new row.
  if (rows.some((row) => row.employeeId === employee.id && !row.outcome)) {
    throw new Refusal(422, "Этот сотрудник уже есть в плане");
  }
  return employee;
}

function readMentor(plan: Plan, value: unknown, row?: Row): string {
  const id = asText(value);
  // Three ways in: empty takes the mentor off, the row's present mentor may be sent back even when
  // no longer on the list, and otherwise it must be a mentor of this plan. `mentor !== row` keeps
  // people from teaching themselves.
  if (!id || id === row?.mentorId || mentorsOf(plan).some((mentor) => mentor !== row && mentor.employeeId === id)) {
    return id;
  }
  throw new Refusal(422, "Нужен наставник из текущего состава");
}

/** Only the fields that were sent. */
function readChanges(plan: Plan, sent: Body, row?: Row): Partial<Row> {
  // Maps the names used in the request to the row's fields, each with its own check. Anything sent
  // under another name is ignored here.
  const readers: Record<string, (value: unknown) => Partial<Row>> = {
    minimumTargetMinor: (value) => ({ targetMinor: readMinor(value, "Личный план") }),
    plannedStartLocal: (value) => ({ start: readTime(value) }),
    plannedEndLocal: (value) => ({ end: readTime(value) }),
    locationName: (value) => ({ locationName: readText(value, "Точка", 120).trim() }),
    note: (value) => ({ note: readText(value, "Комментарий", 1000).trim() }),
    riskReason: (value) => ({ riskReason: readText(value, "Причина", 500).trim() }),
    riskLevel: (value) => ({ riskLevel: readChoice(value, "Риск", ["none", "watch", "high"]) }),
    mentorEmployeeId: (value) => ({ mentorId: readMentor(plan, value, row) }),
  };
  // An unsent field yields no key at all, so `addRow` keeps its default and `changeRow` the stored
  // value. An empty string does count as sent, and so can clear a note or a point.
  const changes = Object.entries(readers).map(([name, read]) => (sent[name] === undefined ? {} : read(sent[name])));
  return Object.assign({}, ...changes);
}

/**
 * Editing, deleting, setting an outcome and replacing all find their row through here, so a
 * replaced row can no longer be changed by any of them.
 */
function editableRow(plan: Plan, id: unknown): Row {
  const row = rowById(plan, id);
  if (row.outcome === "replaced") throw new Refusal(422, "Сотрудник уже заменён: строка осталась в истории плана");
  return row;
}

/**
 * A key that is present with `undefined` is copied too. That is how `review` and `outcome` are
 * cleared, so such keys must not be dropped on the way.
 */
function changeRow(row: Row, changes: Partial<Row>): void {
  Object.assign(row, changes, { revision: row.revision + 1 });
}

/** The row of somebody for whom the workday has no shift. */
function absentRow({ plan, day }: PlannedDay, id: unknown): Row {
  const row = editableRow(plan, id);
  if (shiftsOfRow(day, row).length) throw new Refusal(422, "У сотрудника уже есть выход в Рабочем дне");
  return row;
}

/**
 * Only ever adds: an employee who already has a row without an outcome is refused by
 * `readFreeEmployee`. The checks run now, and the row appears when the returned function is
 * called.
 */
export function upsertRow({ plan }: PlannedDay, payload: Body) {
  const { id: employeeId } = readFreeEmployee(plan, payload.employeeId);
  const roleKind = readChoice(payload.roleKind ?? "employee", "Роль", ["employee", "pd"]);
  const changes = readChanges(plan, payload);
  return () => addRow(plan, { ...changes, employeeId, roleKind });
}

/** A trainer whom somebody has named on the shift itself stays. */
function followTeacher(author: Author, { city, day }: PlannedDay, row: Row, before: string, teacher: string): void {
  // Without a teacher the name is empty as well, so the id and the name on the shift are cleared
  // together.
  const trainee_name = cardOfPerson(city, teacher)?.fullName ?? "";
  for (const shift of shiftsOfRow(day, row)) {
    const { fields } = shift;
    // The shift is as planned while it still names the former teacher. Where there was none, both
    // id and name must be empty: a name typed without an id was put there by hand.
    const isAsPlanned = fields.trainee_employee_id === before && (before || !fields.trainee_name);
    if (fields.level_code !== "P" || !isAsPlanned) continue;
    // A copy, because the differences are worked out against the untouched `fields` before
    // anything is stored.
    const next = { ...fields, trainee_employee_id: teacher, trainee_name };
    const summary = `выход «${nameOf(shift)}» — ${typedDifferences(fields, next).join(", ")}`;
    // Not as a typed save, which takes nobody whose card is in another city: a mentor may be finishing their last shift here.
    shiftTrail.changed(author, { day, shift }, { action: "work_day.shift_edit", summary }, () =>
      storeShiftFields(day, shift, next),
    );
  }
}

/**
 * Runs a change of the roster. The share for teaching is paid by the newcomer's shift, which the first check may have opened
 * before their mentor was chosen, changed or did not come.
 */
function withTeachers(author: Author, planned: PlannedDay, change: () => void): void {
  // Teachers are noted for the whole roster, since a change to one row can affect others: when a
  // mentor is cancelled, the newcomers who point to them go from that id to empty. The rows
  // themselves are the keys, so `change` has to alter them in place; rows added by it are not
  // followed.
  const before = new Map(planned.plan.rows.map((row) => [row, teacherOf(planned, row)]));
  change();
  for (const [row, former] of before) {
    const teacher = teacherOf(planned, row);
    if (teacher !== former) followTeacher(author, planned, row, former, teacher);
  }
}

export function patchRow(planned: PlannedDay, payload: Body, call: Author) {
  const { plan } = planned;
  const row = editableRow(plan, payload.rowId);
  const sent = asRecord(payload.changes);
  const changes = readChanges(plan, sent, row);
  const employeeId = asText(sent.employeeId);
  // Sending the same employee again is no change. A card can be given only to a row that has none,
  // such as a newcomer planned by name.
  if (employeeId && employeeId !== row.employeeId) {
    if (row.employeeId) throw new Refusal(422, "Строка уже связана с сотрудником. Используйте замену");
    changes.employeeId = readFreeEmployee(plan, employeeId).id;
  }
  // Any edit settles the review, even one that changes no other field.
  return () => withTeachers(call, planned, () => changeRow(row, { ...changes, review: undefined }));
}

export function deleteRow(planned: PlannedDay, payload: Body, call: Author) {
  const { plan } = planned;
  const row = editableRow(plan, payload.rowId);
  return () => {
    // The row is taken out within `withTeachers`, so that if it was a mentor's, their newcomers'
    // shifts follow.
    withTeachers(call, planned, () => plan.rows.splice(plan.rows.indexOf(row), 1));
    for (const key of personKeys(row)) plan.removed.add(key);
  };
}

export function setOutcome(planned: PlannedDay, payload: Body, call: Author) {
  const row = absentRow(planned, payload.rowId);
  // An empty outcome becomes `undefined`, which puts the row back among the active ones.
  const outcome = readChoice(payload.outcome, "Итог", ["cancelled", "no_show", ""]) || undefined;
  // While the row had its outcome, the person may have been fired or planned in another row.
  // Checking again keeps one person from having two active rows; this row does not block itself,
  // as its outcome is still set.
  if (row.outcome && !outcome && row.employeeId) readFreeEmployee(planned.plan, row.employeeId);
  return () => withTeachers(call, planned, () => changeRow(row, { outcome }));
}

/**
 * Changes nothing. It makes the same checks of the row and the employee as `replaceRow`, and the
 * hint is the new person's.
 */
export function previewReplacement(planned: PlannedDay, payload: Body): ReplacementPreview {
  const { city, plan } = planned;
  const row = absentRow(planned, payload.rowId);
  const { id, fullName } = readFreeEmployee(plan, payload.employeeId);
  return {
    planRevision: plan.revision,
    rowRevision: row.revision,
    person: { name: fullName },
    plannedStartLocal: row.start,
    plannedEndLocal: row.end,
    locationName: row.locationName,
    historicalHint: hintsBefore(city, plan.date).ofPerson(id),
  };
}

/** The new person takes the time and the point, and stands right under the old row, which stays as history. */
export function replaceRow(planned: PlannedDay, payload: Body, call: Author) {
  const { plan } = planned;
  const row = absentRow(planned, payload.rowId);
  const { id: employeeId } = readFreeEmployee(plan, payload.employeeId);
  const targetMinor = readMinor(payload.minimumTargetMinor, "Личный план");
  const replacementReason = readText(payload.reason, "Причина", 500).trim();
  if (!replacementReason) throw new Refusal(422, "Укажите причину замены");
  return () => {
    // Role, mentor and note are not carried over: the successor starts with the defaults of
    // `addRow`.
    const { start, end, locationName } = row;
    withTeachers(call, planned, () => changeRow(row, { outcome: "replaced", replacementReason }));
    const successor = addRow(plan, { employeeId, start, end, locationName, targetMinor });
    // `addRow` puts the new row last, so it is moved. Replacing A in A, B, C gives A, B, C, D,
    // then A, B, C, and finally A, D, B, C.
    plan.rows.pop();
    plan.rows.splice(plan.rows.indexOf(row) + 1, 0, successor);
  };
}
