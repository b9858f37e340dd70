// Suggestions for a field that names an employee: the options of its `<datalist>`.
import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { nameKey } from "../domain/checks";
import { byName } from "../domain/people";
import { isWorking } from "../domain/roster";

/** Drops empty texts and repeats in another letter case; the first spelling wins. */
export function distinctBy<Entry>(entries: readonly Entry[], textOf: (entry: Entry) => string): Entry[] {
  const seen = new Set([""]);
  return entries.filter((entry) => {
    const key = nameKey(textOf(entry));
    return !seen.has(key) && seen.add(key);
  });
}

/** A person can be picked by name, Telegram handle or phone: the last two tell namesakes apart. */
export function employeeOptionsHtml(roster: readonly EmployeeRosterEntry[]): Html {
  const team = roster.filter((employee) => isWorking(employee) && employee.full_name);
  const choices = byName(team, ({ full_name }) => full_name).flatMap(({ full_name: name, telegram, phone }) =>
    [name, telegram, phone].map((value) => ({ value, name })),
  );
  return html`${distinctBy(choices, (choice) => choice.value).map(
    ({ value, name }) => html`<option value="${value}" label="${name}"></option>`,
  )}`;
}
