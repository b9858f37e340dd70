// «Команда»: who runs the region's cities, with the ways to change that and to give them a task.
import { isReadOnlyProfile } from "../../../lib/domain/offline-actor";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import type { Part, Region } from "../context";
import { createMonthView } from "../month/view";
import { teamHtml } from "./view";

declare global {
  interface Globals {
    /** The city's team dialog, for those who do not manage users. Absent until its area is built. */
    openCityTeam?(city: string, cityId: string, cityTitle: string): unknown;
  }
  interface WindowEventMap {
    /** The city's team dialog has saved. */
    "tarkel:city-team-saved": CustomEvent<{ city: string }>;
  }
}

export function createTeam(region: Region): Part {
  const { host, root } = region;
  const { state } = host;
  const managesUsers = () => state.profile?.can_manage_users === true && !state.profile.read_only_admin;
  const canWrite = () => state.profile !== null && !isReadOnlyProfile(state.profile);

  async function manage(city: string, { dataset }: HTMLElement): Promise<unknown> {
    if (managesUsers()) return globals.openTeamAccessCity(city, { section: "appointments" });
    return globals.openCityTeam?.(city, dataset.regManageTeamId ?? "", dataset.regManageTeamTitle ?? "");
  }

  function createTask(title: string, { dataset }: HTMLElement): unknown {
    const { regTaskAssigneeId: id, regTaskAssigneeName: name, regTaskCity: city } = dataset;
    return globals.openTaskDialogWith?.({ title, ...(id && { assignee: { id, name, city } }) });
  }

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
      "reg-manage-team": (city, button) => whileBusy(button, () => manage(city, button)),
      "reg-create-task": createTask,
    },
  });
  addEventListener("tarkel:city-team-saved", () => state.route === "regional" && void region.readAgain(), {
    signal: host.signal,
  });

  return createMonthView({
    view: "team",
    section: "team",
    label: "Команда региона",
    loading: () => ["Загружаю команду", "Администраторы городов региона"],
    html: ({ leaders = [] }, { canSelectRegional }) =>
      teamHtml(leaders, {
        managesTeams: canSelectRegional && (managesUsers() || (canWrite() && globals.openCityTeam !== undefined)),
        givesTasks: mayGiveTasks(state),
      }),
  });
}
