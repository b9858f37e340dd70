// The settings' tab «Академия»: the course and who is studying it.
import type { LiveReloadContext } from "../../contracts/live";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { tabsHtml } from "../../lib/screen/look/controls";
import { createEditor } from "./editor";
import { createTeamProgress } from "./team/progress";

declare global {
  interface Globals {
    /** At every opening of the tab. */
    setupAcademyAdmin(): Promise<true>;
    /** The live refresh of the tab. Never repaints the editor: that would wipe an open form. */
    refreshTeamLive(context: LiveReloadContext): unknown;
  }
}

export default defineEntry({
  offers: ["setupAcademyAdmin"],
  ifLoaded: ["refreshTeamLive"],
  mount(host) {
    const { academyAdminBlock, academyAdminTabs, academyAdminContent, academyAdminTeam } = findElements({
      academyAdminBlock: "element",
      academyAdminTabs: "element",
      academyAdminContent: "element",
      academyAdminTeam: "element",
    });
    // Both panes are created at mounting, but a pane's `open` runs only when `show` picks it. The
    // first one doubles as the fallback for an unknown name.
    const panes = [
      { value: "content", label: "Контент", box: academyAdminContent, pane: createEditor(host, academyAdminContent) },
      {
        value: "team",
        label: "Прогресс команды",
        box: academyAdminTeam,
        pane: createTeamProgress(host, academyAdminTeam),
      },
    ];
    let shown = panes[0];

    // Without a name it opens the current pane again, so a repeated `setupAcademyAdmin` comes back
    // to the tab that was last chosen and not to the first.
    function show(name = shown?.value): void {
      shown = panes.find(({ value }) => value === name) ?? panes[0];
      const choices = panes.map(({ value, label }) => ({ value, label }));
      const chosen = shown?.value ?? "";
      patch(academyAdminTabs, tabsHtml({ label: "Разделы Академии", mark: "data-acad-adm-tab", chosen, choices }));
      // The boxes are switched before `open`, so that the pane starts its work in a box that is no
      // longer hidden.
      for (const { box } of panes) box.hidden = box !== shown?.box;
      shown?.pane.open();
    }

    bindActions(host, academyAdminBlock, { click: { "acad-adm-tab": show } });
    return {
      async setupAcademyAdmin() {
        show();
        return true;
      },
      // Only the pane on screen is refreshed. The hidden one gets its turn through `open` when it
      // is chosen.
      refreshTeamLive: (context) => shown?.pane.refresh?.(context),
    };
  },
});
