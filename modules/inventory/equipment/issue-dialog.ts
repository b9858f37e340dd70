// Who takes a unit home.

import type { InventoryUnit, IssueBody } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { byName } from "../../../lib/domain/people";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import type { Outcome } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import type { Inventory } from "../context";

interface Person {
  id: string;
  name: string;
}

const WORKING = ["active", "intern"];

export function createIssueDialog(
  { host }: Inventory,
  issue: (unit: InventoryUnit, body: IssueBody) => Promise<Outcome>,
): (unit: InventoryUnit) => void {
  const elements = findElements({
    equipIssueDialog: "dialog",
    equipIssueName: "element",
    equipIssueNotice: "element",
    equipIssueEmployee: "select",
  });

  // Nothing is requested on creation; the opener at the end calls load for every opening. The url
  // is a function, so the city code is taken when it is called.
  const people = createRead<Person[]>(host, {
    url: () => withQuery("/api/employees", { city: host.city.code(), projection: "directory" }),
    parse({ employees }: Reply) {
      // People with another status, or with none, are dropped before sorting, so they cannot be
      // chosen.
      const team = asRecords(employees).filter(({ status }) => WORKING.includes(asText(status)));
      const named = team.map((person) => ({ id: asText(person.id), name: asText(person.full_name) }));
      return byName(named, ({ name }) => name);
    },
    // Without data the team defaults to an empty list, which leaves just the placeholder option.
    // Its empty value stands for nobody chosen.
    paint: (team = []) =>
      patch(
        elements.equipIssueEmployee,
        html`<option value="">— выбери фотографа —</option>${team.map(({ id, name }) => html`<option value="${id}" data-i18n-skip>${name}</option>`)}`,
      ),
    notice: () => elements.equipIssueNotice,
    skeletonLines: 0,
    failure: "Не удалось загрузить команду",
  });

  const dialog = createFormDialog<InventoryUnit, IssueBody>(host, elements.equipIssueDialog, {
    fill: ({ name }) => paintText(elements.equipIssueName, name),
    // The employee carries a message for a missing choice; the note has none.
    read: (fields) => ({ employee_id: fields.text("employee_id", "Выбери фотографа"), note: fields.text("note") }),
    // The request belongs to the function passed in; the dialog swaps the arguments and hands back
    // its Outcome.
    send: (body, unit) => issue(unit, body),
    success: "Техника выдана",
  });

  // The dialog opens first and the team is not awaited, so a slow directory does not delay it; the
  // select is patched when the answer comes.
  return (unit) => {
    dialog.open(unit);
    void people.load();
  };
}
