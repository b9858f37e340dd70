// The buttons of a card.
import type { RosterEmployee } from "../../../contracts/team";
import { globals } from "../../../lib/globals";
import { createCommand } from "../../../lib/screen/command";
import { bindFoldMenus } from "../../../lib/screen/look/fold-menu";
import { report } from "../../../lib/screen/outcome";
import { holdingsText } from "../card/holdings";
import { rosterChanged } from "../changes";
import type { Team } from "../context";
import { createAutumnDialog } from "./autumn-dialog";
import { createDocumentsDialog } from "./documents-dialog";
import type { TeamReads } from "./reads";

/**
 * Creates the dialogs once per screen and returns a single handler for the presses on all cards.
 */
export function createCardActions(team: Team, reads: TeamReads) {
  const { host, page } = team;
  const removal = createCommand(host, { failure: "Ошибка" });
  // The keys are the data-team-action values that the cards put on their buttons. Deletion is
  // absent because it is handled by id before this table is consulted.
  const actions: Record<string, (employee: RosterEmployee) => unknown> = {
    analyze: (employee) => globals.openEmployeeAnalytics(employee),
    // The task gets the city chosen on the page at the moment of the press, not the employee's own
    // city.
    assign: ({ id, full_name: name }) => globals.openTaskDialogWith({ assignee: { id, name, city: host.city.code() } }),
    portal: ({ id }) => globals.openEmployeePortalPreview(id),
    onboarding: (employee) => globals.openOnboarding(employee),
    autumn: createAutumnDialog(host, reads),
    docs: createDocumentsDialog(host),
    edit: (employee) => globals.openEmployeeDialog(employee),
  };

  async function remove(id: string, name: string, control: HTMLElement): Promise<void> {
    // Fetched before the question is asked, because the confirmation text includes what the person
    // still holds.
    const holdings = await holdingsText(host, id, host.city.code());
    if (!(await host.confirm(`Удалить сотрудника «${name}»? ${holdings}`))) return;
    const outcome = await removal.send({ method: "DELETE", path: `/api/employees/${encodeURIComponent(id)}`, control });
    // The roster is refreshed only when report returns a truthy result for the outcome.
    if (report(host, outcome)) await rosterChanged();
  }

  bindFoldMenus(page, host.signal);

  return function handleTeamAction(action: string, button: HTMLElement): unknown {
    // The id comes from the nearest ancestor marked by cardMarks, so a button outside a card
    // yields undefined and nothing happens.
    const id = button.closest<HTMLElement>("[data-emp-id]")?.dataset.empId;
    const employee = team.employees().find((known) => known.id === id);
    // Deletion needs only the id, so it still goes ahead when the employee is not found in the
    // current list; the question then shows an empty name.
    if (id && action === "delete") return remove(id, employee?.full_name ?? "", button);
    // Unknown employees and unknown actions are both ignored silently.
    return employee && actions[action]?.(employee);
  };
}
