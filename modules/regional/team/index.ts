// «Команда»: who runs the region's cities, with the ways to change that and to give them a task.
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import type { Part, Region } from "../context";
import { createMonthView } from "../month/view";
import { teamHtml } from "./view";

export function createTeam(region: Region): Part {
  const { host, root } = region;
  const { state } = host;
  // A read-only administrator may not manage users even when the profile grants it; without a
  // profile the answer is false.
  const managesUsers = () => state.profile?.can_manage_users === true && !state.profile.read_only_admin;

  // Reads the attributes written by taskMarks in the view. Without an assignee's id the dialog
  // gets the title alone.
  function createTask(title: string, { dataset }: HTMLElement): unknown {
    const { regTaskAssigneeId: id, regTaskAssigneeName: name, regTaskCity: city } = dataset;
    return globals.openTaskDialogWith({ title, ...(id && { assignee: { id, name, city } }) });
  }

  // The busy mark is removed also when the action fails, and the failure still reaches the caller.
  async function whileBusy(button: HTMLElement, action: () => unknown): Promise<void> {
    button.setAttribute("aria-busy", "true");
    try {
      await action();
    } finally {
      button.removeAttribute("aria-busy");
    }
  }

  bindActions(host, root, {
    click: {
      "reg-manage-team": (city, button) =>
        whileBusy(button, () => globals.openTeamAccessCity(city, { section: "appointments" })),
      "reg-create-task": createTask,
    },
  });
  // Reads again after a team was saved, but only while the regional route is the current one.
  addEventListener("tarkel:city-team-saved", () => state.route === "regional" && void region.readAgain(), {
    signal: host.signal,
  });

  return createMonthView({
    view: "team",
    section: "team",
    label: "Команда региона",
    loading: () => ["Загружаю команду", "Администраторы городов региона"],
    // Runs at drawing time, so the rights follow the current profile. Managing teams needs both
    // the reply's canSelectRegional and the person's own right.
    html: ({ leaders = [] }, { canSelectRegional }) =>
      teamHtml(leaders, {
        managesTeams: canSelectRegional && managesUsers(),
        givesTasks: mayGiveTasks(state),
      }),
  });
}
