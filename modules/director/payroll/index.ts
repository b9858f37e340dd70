// «Зарплаты»: the regional managers' cards, and the city leaders' with their two commands.
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import type { Director, Part } from "../context";
import { dirFinanceReadOnly } from "../finance/access";
import { createLeaderCommands } from "./commands";
import { leaderPayrollHtml } from "./leader-cards";
import { regionalPayrollHtml } from "./regional-cards";

/**
 * Looks up the two grids and binds the clicks once, at creation; `paint` may then run as often as
 * needed.
 */
export function createPayroll(director: Director): Part {
  const { host, reads } = director;
  const elements = findElements({ dirbRegionalPayroll: "element", dirbLeaderPayroll: "element" });
  const commands = createLeaderCommands(director);

  function paint(): void {
    const summary = director.summary();
    // Until the payroll is merged into it, a summary would show every city without a leader.
    if (!summary?.regionalPayroll) {
      // Both grids are emptied, so cards of an earlier summary do not linger.
      for (const grid of Object.values(elements)) patch(grid, html``);
      return;
    }
    // Worked out at each paint, so a change of access shows at the next one.
    const writes = !dirFinanceReadOnly(host.state, reads.data);
    const { canAssignCityLeader, canMarkLeaderSalary } = summary.capabilities;
    // Without write access both controls are off, whatever the capabilities say. With it, a user
    // who manages users gets the link to the team editor and others get the list on the card.
    const leaders = leaderPayrollHtml(summary, {
      assigns: writes && canAssignCityLeader && (commands.managesUsers() ? "in-access" : "here"),
      canMark: writes && canMarkLeaderSalary,
      isBusy: commands.isBusy,
    });
    patch(elements.dirbRegionalPayroll, regionalPayrollHtml(summary.regionalPayroll));
    patch(elements.dirbLeaderPayroll, leaders);
  }

  // Bound to the grid and not to the buttons, which are redrawn with the cards.
  bindActions(host, elements.dirbLeaderPayroll, {
    click: {
      "dirb-leader-assign": (_value, button) => commands.assignDirbCityLeader(button),
      "dirb-leader-salary-mark": (_value, button) => commands.markDirbLeaderSalary(button),
    },
  });
  return { views: ["payroll"], paint };
}
