import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { ServerId, WorkdayRow } from "../../../contracts/workday";
import { nameKey } from "../../../lib/domain/checks";
import { CODE_TO_LEVEL, isLevelUndecided, levelOnShift } from "../../../lib/domain/levels";
import { employeeCalled, employeesCalled, photographerMeant } from "../../../lib/domain/roster";
import { FIRST_DAY_LEVEL } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { requestJson } from "../controller/requests";
import { contentOf } from "../row-codec/read-row";
import { type FieldEdit, setValue, showInCard } from "./controls";
import type { EditSteps } from "./edit-steps";
import type { Halt, Handover } from "./handover";
import { clearReferral, OWN_REFERRER } from "./referral";

/** The sum that was typed with the name waits no longer than this to be sent. */
const NEWER_ROSTER_MS = 3000;

const NEWCOMER = CODE_TO_LEVEL.N;

type IdentityField = "employee" | "employee_id" | "phone" | "telegram" | "status";

function rememberPerson(row: WorkdayRow): void {
  delete row._unknownName;
  const { _dirtyMoney, _levelTouched } = row;
  row._personBefore ??= { ...contentOf(row), _dirtyMoney: { ..._dirtyMoney }, _levelTouched };
}

function write(card: HTMLElement | null, row: WorkdayRow, field: IdentityField, value: string): void {
  row[field] = value;
  showInCard(card, field, value);
}

/**
 * A saved shift that has a person or checks would lose them with a name that names nobody: their phone shows no shift then.
 * The name's field goes on showing what was typed. Answers whether the shift has stayed theirs.
 */
function keepPerson(card: HTMLElement | null, row: WorkdayRow, typed: string): boolean {
  const person = row._personBefore;
  if (!person || row.savedId === null || !(person.employee_id || row._checkCount)) return false;
  if (typed !== person.employee) row._unknownName = typed;
  row.employee = person.employee;
  for (const field of ["employee_id", "phone", "telegram"] as const) write(card, row, field, person[field]);
  delete row._personBefore;
  return true;
}

/** By card, the shift that a refusal of its name has told of. */
const toldOf = new WeakMap<WorkdayRow, string>();

export function noteTold(row: WorkdayRow, shiftId: ServerId): void {
  toldOf.set(row, String(shiftId));
}

/** Whoever sees a shift of the person and gives them another one means two. What comes while the name is typed is not seen. */
export function noteBeside({ state, view }: WorkdayContext, row: WorkdayRow): void {
  const keyOf = ({ savedId, id }: WorkdayRow) => String(savedId ?? id);
  const others = state.rows.filter((other) => other !== row);
  row._beside = others.filter((other) => view.hasBeenSeen(other) || keyOf(other) === toldOf.get(row)).map(keyOf);
  // The earlier one may be saved after this one.
  for (const other of others) other._beside?.push(keyOf(row));
}

/** A typed name is no proof that the previous photographer is still meant. */
function unbind(card: HTMLElement, row: WorkdayRow): void {
  for (const field of ["employee_id", "phone", "telegram"] as const) write(card, row, field, "");
}

/** The photographer and the trainee: typed freely, then resolved against the city's roster. */
export function createPeopleEdits(context: WorkdayContext, steps: EditSteps, { askForChecks }: Handover) {
  let newerRoster: Promise<unknown> | undefined;
  const levelOf = (employee: EmployeeRosterEntry) => CODE_TO_LEVEL[levelOnShift(employee, context.state.date)];

  /**
   * Left on the shift, it would decide the pay of whoever has it now. «Регион» gives a newcomer's level to a name of which it does not
   * know whose it is.
   */
  function hasFormersLevel(row: WorkdayRow, employee: EmployeeRosterEntry): boolean {
    const { _personBefore, _levelTouched, status } = row;
    if (_personBefore?.employee && !_personBefore.employee_id) return status === NEWCOMER && !_levelTouched;
    const former = globals.findEmployeeById(_personBefore?.employee_id);
    return former !== null && former.id !== employee.id && levelOf(former) === status;
  }

  /** Contacts and a level that the operator entered are never replaced. Answers whether the row changed. */
  function autofillFromEmployee(
    card: HTMLElement | null,
    row: WorkdayRow,
    given?: EmployeeRosterEntry | null,
    fillLevel = true,
  ): boolean {
    const employee = given ?? globals.findEmployeeByIdentity(row.employee);
    if (!employee) return false;
    const takesLevel = fillLevel && (!row.status || row.status === FIRST_DAY_LEVEL || hasFormersLevel(row, employee));
    const filled: [IdentityField, string][] = [
      ["employee", employee.full_name || row.employee],
      ["employee_id", employee.id],
      ["phone", (!row.phone.trim() && employee.phone) || row.phone],
      ["telegram", (!row.telegram.trim() && employee.telegram) || row.telegram],
      ["status", (takesLevel && levelOf(employee)) || row.status],
    ];
    const changes = filled.filter(([field, value]) => row[field] !== value);
    for (const [field, value] of changes) write(card, row, field, value);
    return changes.length > 0;
  }

  const personCalled = (name: string) => employeeCalled(context.state.empDir, name);

  function photographerCalled(name: string, row: WorkdayRow): EmployeeRosterEntry | null {
    const out = context.state.rows.flatMap((other) => (other === row ? [] : other.employee_id));
    return photographerMeant(context.state.empDir, name, out);
  }

  function loadRoster(): Promise<unknown> {
    return globals.ensureDirectory().catch(() => undefined);
  }

  /** Whoever was hired, moved here or had their first day since the list was read: an older one does not say so. */
  async function loadRosterWith(name: string): Promise<void> {
    await loadRoster();
    const known = globals.findEmployeeByIdentity(name);
    if (!name || !context.isOnline() || (known && !isLevelUndecided(known.level_code))) return;
    const timeUp = new Promise<void>((resolve) => context.setTimer(resolve, NEWER_ROSTER_MS));
    // Each read disowns the one before.
    newerRoster ??= globals
      .ensureDirectory(true)
      .catch(() => undefined)
      .finally(() => {
        newerRoster = undefined;
      });
    await Promise.race([newerRoster, timeUp]);
  }

  /** A newcomer has no card of their own yet, and stands in the day's plan. */
  async function warnUnlessPlanned(name: string): Promise<void> {
    const { host, state } = context;
    const path = withQuery("/api/operations/day-plan", { city: host.city.code(), date: state.date });
    const roster = await requestJson(context, path).then(
      ({ data }) => asRecords(data.roster),
      () => [],
    );
    if (roster.some(({ person }) => nameKey(asText(asRecord(person).name)) === nameKey(name))) return;
    host.toast("Сотрудник не найден однозначно. Выбери ФИО, @Telegram или телефон из списка.", "warn");
  }

  /** Whom the name means that was typed last. */
  async function findPerson(row: WorkdayRow, isCurrent: StillCurrent, card: HTMLElement | null = null): Promise<void> {
    const isSought = () => row._personBefore && !row.employee_id && row._identityEditPending === undefined;
    while (isSought()) {
      const typed = row.employee;
      const name = typed.trim();
      await loadRosterWith(name);
      if (!isCurrent()) return;
      if (!isSought() || row.employee !== typed) continue;
      const employee = photographerCalled(name, row);
      if (employee || !keepPerson(card, row, name)) write(card, row, "employee", employee?.full_name || name);
      if (employee) write(card, row, "employee_id", employee.id);
      // Of several the card asks which one it is.
      else if (name && !employeesCalled(context.state.empDir, name).length) {
        void warnUnlessPlanned(name);
      }
      return;
    }
  }

  /** Ends what the first key of another name has begun. Each save asks here first, so whoever waits for it waits for this, too. */
  async function settlePerson(
    row: WorkdayRow,
    isCurrent: StillCurrent,
    card: HTMLElement | null = null,
  ): Promise<Halt> {
    await findPerson(row, isCurrent, card);
    if (!isCurrent() || row._identityEditPending !== undefined) return "stopped";
    const halt = await askForChecks(row, isCurrent);
    if (halt) return halt;
    const employee = row._personBefore && globals.findEmployeeById(row.employee_id);
    if (employee) autofillFromEmployee(card, row, employee);
    if (employee?.id === row.referrer_employee_id) {
      clearReferral(row);
      context.host.toast(OWN_REFERRER, "warn");
    }
    delete row._personBefore;
    return undefined;
  }

  function typePhotographer({ card, row, control }: FieldEdit): void {
    if (control.value === row.employee && !row.employee_id && !row.phone && !row.telegram) return;
    // The suggestions may have been emptied, or never have arrived, since the day was opened.
    if (row._identityEditPending === undefined) {
      rememberPerson(row);
      // For a card without a name it was noted when the card was added: the others that waited came with it.
      if (row.employee || !row._beside) noteBeside(context, row);
      loadRoster();
    }
    row.employee = control.value;
    row._identityEditPending = control.value;
    unbind(card, row);
    steps.commit(row);
  }

  async function editPhotographer(edit: FieldEdit): Promise<void> {
    const { card, row, committed } = edit;
    if (!committed || row._identityEditPending === undefined) typePhotographer(edit);
    if (!committed || row._identityEditPending === undefined) return;
    delete row._identityEditPending;
    const mayWrite = steps.captureEditorWrite();
    const isCurrent = () => mayWrite() && context.state.rows.includes(row);
    if ((await settlePerson(row, isCurrent, card)) === "stopped") return;
    steps.commit(row);
    render(context);
  }

  function editTrainee({ row, control, committed }: FieldEdit): void {
    const { host, view } = context;
    if (!committed) {
      Object.assign(row, { trainee: control.value, trainee_employee_id: "", _traineeLinkKnown: true });
      row._traineeEditPending = true;
      steps.keepOnDevice();
      view.paintCardsSoon();
      return;
    }
    const name = control.value.trim();
    const trainee = personCalled(name);
    delete row._traineeEditPending;
    row.trainee = trainee?.full_name ?? name;
    row.trainee_employee_id = trainee?.id ?? "";
    row._traineeLinkKnown = true;
    setValue(control, row.trainee);
    steps.commit(row);
    if (name && !trainee) {
      host.toast("Стажировщик не найден однозначно. Выбери ФИО, @Telegram или телефон из списка.", "warn");
    }
  }

  /** The name's field shows again whose shift it is. */
  function dropUnknownName(rowId: string): void {
    const row = context.state.rows.find(({ id }) => id === rowId);
    delete row?._unknownName;
    render(context);
  }

  return { autofillFromEmployee, settlePerson, editPhotographer, editTrainee, dropUnknownName };
}

/**
 * Leaving a name field commits it even without a `change`: the browser sends none when the text was typed back to
 * what it was, or when a repaint has replaced the field.
 */
export function awaitsCommit(row: WorkdayRow, field: string | undefined): boolean {
  if (field === "employee") return row._identityEditPending !== undefined;
  return field === "trainee" && row._traineeEditPending === true;
}
