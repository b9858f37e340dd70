// Another name on a card hands the shift to somebody else, and with it the checks that its photographer has taken.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { FIRST_DAY_LEVEL } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { areHandsFree } from "../../../lib/screen/free-hands";
import { askWhoseChecks, isSomebodyElse } from "../../../lib/screen/whose-checks";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { shownVersion } from "../merge/shown-version";
import { contentOf } from "../row-codec/read-row";
import { formatMoney } from "../writes";
import type { EditSteps } from "./edit-steps";
import { noteBeside } from "./people";

type Person = Pick<ShiftContent, "employee_id" | "employee">;

/** Fields that come and go with the name. */
const OF_NAME = ["employee", "employee_id", "phone", "telegram"];

/** As the card was for them. */
const cardOfFormer = (row: WorkdayRow) => row._personBefore ?? shownVersion(row);

function pick(content: ShiftContent, names: readonly string[]): Partial<ShiftContent> {
  return Object.fromEntries(Object.entries(content).filter(([name]) => names.includes(name)));
}

/**
 * Makes the card again what it was before the other name. Answers what has been typed since: it was meant for that person. What
 * colleagues and checks have changed meanwhile stays.
 */
function takeBackName(row: WorkdayRow): Partial<ShiftContent> {
  const now = contentOf(row);
  const before = contentOf(cardOfFormer(row) ?? row);
  const known = [before, contentOf(shownVersion(row) ?? before)].map((version) => new Map(Object.entries(version)));
  const isHeld = ([name, value]: [string, unknown]) =>
    known.some((version) => JSON.stringify(version.get(name)) === JSON.stringify(value));
  const typed = Object.entries(now).flatMap((field) => (isHeld(field) ? [] : field[0]));
  Object.assign(row, pick(before, [...OF_NAME, ...typed]));
  row._dirtyMoney = { ...row._personBefore?._dirtyMoney };
  row._levelTouched = row._personBefore?._levelTouched;
  delete row._personBefore;
  delete row._identityEditPending;
  return pick(now, typed);
}

/** Not what has come with the name by itself, such as that person's level. */
function holdsWork(typed: Partial<ShiftContent>, isLevelChosen = false): boolean {
  const followed = isLevelChosen ? OF_NAME : [...OF_NAME, "status"];
  return Object.keys(typed).some((name) => !followed.includes(name));
}

/** "held": the question waits for free hands. "again": the shift is again whose it was. "stopped": its name has changed meanwhile. */
export type Halt = "held" | "again" | "stopped" | undefined;
export type Handover = ReturnType<typeof createHandover>;

export function createHandover(context: WorkdayContext, steps: EditSteps) {
  const { host, state, parts } = context;
  /** To whom how many checks may go. One more is another question. */
  const agreed = new WeakMap<WorkdayRow, string>();

  function addShiftOf(person: Person, typed: Partial<ShiftContent>, isLevelChosen = false): void {
    const row = Object.assign(parts.codec.newRow(), typed, person);
    if (isLevelChosen) row._levelTouched = true;
    else row.status = FIRST_DAY_LEVEL;
    state.rows.push(row);
    noteBeside(context, row);
    parts.editor.autofillFromEmployee(null, row, globals.findEmployeeById(row.employee_id));
    state._betaOpen.add(row.id);
    steps.commit(row);
  }

  /** Nothing when the row may go on to whom it names. After a reload the roster may not know them yet. */
  async function askForChecks(row: WorkdayRow, isCurrent: StillCurrent): Promise<Halt> {
    const { employee_id: id, employee: to } = row;
    const former = cardOfFormer(row);
    const question = `${id} ${row._checkCount}`;
    if (row.savedId === null || !row._checkCount || !former || agreed.get(row) === question) return undefined;
    if (!isSomebodyElse({ id: former.employee_id, name: former.employee }, { id, name: to })) return undefined;
    if (!areHandsFree()) return "held";
    const sum = formatMoney(host, row._checkTotal);
    const { questions } = parts.rowCommands;
    questions.begin();
    const answer = await askWhoseChecks(host, { from: former.employee || "Выход", to, sum }).finally(questions.end);
    if (!isCurrent() || row.employee_id !== id) return "stopped";
    if (answer === "over") {
      agreed.set(row, question);
      return undefined;
    }
    const isLevelChosen = row._levelTouched;
    const typed = takeBackName(row);
    if (answer === "apart") addShiftOf({ employee_id: id, employee: to }, typed, isLevelChosen);
    else if (holdsWork(typed, isLevelChosen)) host.toast("Введённое после нового имени не сохранено", "warn");
    steps.commit(row);
    render(context);
    return "again";
  }

  return { askForChecks };
}
