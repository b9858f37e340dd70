// Whom the typed texts and the checks of a shift are meant for, once its form and the server name different people.
import type { WorkShiftFields } from "../../../contracts/workday-api";
import { globals } from "../../../lib/globals";
import type { ShownForm } from "../../../lib/screen/drafts";
import { askWhoseChecks, isSomebodyElse } from "../../../lib/screen/whose-checks";
import type { Region } from "../context";
import { money } from "../format";
import type { ListedShift } from "../workday/shift-list";

export function createOwnerQuestions({ host, drafts, shifts, people, openShifts, repaint }: Region) {
  function releaseAll(key: string, fields: readonly string[]): void {
    for (const field of fields) drafts.release(key, field);
    people.follow(key);
    repaint();
  }

  /**
   * What was typed for Anna is not meant for Egor, whom the city's manager has put on the shift since. Answers whether the save may
   * go on.
   */
  async function settlePerson(key: string): Promise<boolean> {
    const [listed, form] = [shifts.find(key), drafts.read(key)];
    if (!listed || !form || form.typed.includes("employee_name")) return true;
    const now = listed.shift.employee_name;
    const seen = form.typed.map((field) => drafts.seen(key, field)?.employee_name);
    const former = seen.find((name) => name && name !== now);
    if (!former) return true;
    const question = `На этом выходе теперь другой сотрудник. Записать ему введённое?\n${former} → ${now || "—"}`;
    const isMeant = await host.confirm(question, {
      okLabel: "Да, записать",
      cancelLabel: "Нет, убрать введённое",
      declined: () => releaseAll(key, form.typed),
    });
    // Where a typed field has changed, too, the save is refused, and the form then shows both values beside this person.
    if (isMeant && !drafts.read(key)?.isOvertaken) drafts.noteShown(key);
    return isMeant;
  }

  /** What is typed becomes a new shift, and the saved one is again as it is stored. */
  function moveApart({ key, city, date }: ListedShift, { typed, values }: ShownForm): string {
    const added = shifts.add(city, date);
    openShifts.add(added.key);
    // Once it is drawn, it takes texts.
    repaint();
    for (const field of typed) drafts.type(added.key, field, values[field] ?? "");
    releaseAll(key, typed);
    return added.key;
  }

  /** Answers which form is to be saved: none without an answer, a new one if whoever is named now gets a shift of their own. */
  async function settleOwner(
    listed: ListedShift,
    form: ShownForm,
    { employee_id, employee_name: to }: Pick<WorkShiftFields, "employee_id" | "employee_name">,
  ): Promise<string | undefined> {
    const { employee_id: id, employee_name: from, check_count, check_total } = listed.shift;
    if (!check_count || !isSomebodyElse({ id, name: from }, { id: employee_id, name: to })) return listed.key;
    const currency = globals.cityMoneyMeta(listed.city).currency;
    const answer = await askWhoseChecks(host, { from, to, sum: money(check_total, currency) });
    if (answer === "apart") return moveApart(listed, form);
    return answer && listed.key;
  }

  return { settlePerson, settleOwner };
}
