// The leads' page: the board, the classic list with its rail, and the conversion view with the rules.
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { countedSource } from "../../../lib/domain/staff-tables";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { tabsHtml } from "../../../lib/screen/look/controls";
import { bindFoldMenus } from "../../../lib/screen/look/fold-menu";
import type { Hiring, Part } from "../context";
import { bindLeadActions } from "./actions";
import { createLeadDialog } from "./dialog";
import { createFunnel } from "./funnel";
import { createLeadList } from "./list";
import { registerLeadsRail } from "./rail";
import { createRules, createStuckLeads } from "./rules";
import "./leads.css";

const MODES = [
  { value: "list", label: "Лиды" },
  { value: "funnel", label: "Конверсия" },
];

/**
 * Creates the parts of the page and wires them together. They share the leads in `hiring.leads`
 * and the waiting times in `stuck`; paint() decides which of them are visible.
 */
export function createLeads(hiring: Hiring) {
  const { host, presentation } = hiring;
  const { leadsBody, leadsBar, leadsModes, leadsBoard, leadsBlocksEditor, clearLeadsButton, funnelView } = findElements(
    {
      leadsBody: "element",
      leadsBar: "element",
      leadsModes: "element",
      leadsBoard: "element",
      leadsBlocksEditor: "element",
      clearLeadsButton: "button",
      funnelView: "element",
    },
  );
  const openLeadDialog = createLeadDialog(hiring);
  const stuck = createStuckLeads(host, hiring.repaint);
  // The list gets a function and not the data, so it looks up the days as they are when it paints.
  // Before `stuck` has been read it finds none.
  const list = createLeadList(hiring, (id) => stuck.data?.[id]?.days);
  const funnel = createFunnel(host);
  const rules = createRules(host, () => stuck.reload());
  let mode = "list";
  // The board overrides the mode without changing it: whoever leaves the board finds the
  // conversion view again if it was chosen before.
  const showsFunnel = () => mode === "funnel" && !presentation.isBoard();

  function paint(): void {
    const { profile } = host.state;
    const isBoard = presentation.isBoard();
    const showsRail = !isBoard && !showsFunnel();
    const modes = !isBoard && tabsHtml({ label: "Лиды", mark: "data-lead-mode", chosen: mode, choices: MODES });
    patch(leadsModes, html`${presentation.html()}${modes}`);
    // Shown only to an admin who is not limited to hiring, and only while at least one lead is
    // loaded.
    clearLeadsButton.toggleAttribute(
      "hidden",
      !(profile?.is_admin && !isHiringOnly(profile) && hiring.leads.data?.leads.length),
    );
    leadsBlocksEditor.toggleAttribute("hidden", !showsRail);
    leadsBoard.toggleAttribute("hidden", showsFunnel() || !hiring.leads.data);
    leadsBoard.classList.toggle("is-board", isBoard);
    // Must be read before the next line changes `hidden`. It is true only on the paint that brings
    // the view in, so later repaints do not request the figures and rules again.
    const entersFunnel = showsFunnel() && funnelView.hidden;
    funnelView.toggleAttribute("hidden", !showsFunnel());
    leadsBar.classList.toggle("folds", !showsFunnel());
    if (entersFunnel) void Promise.all([funnel.load(), rules.load()]);
    list.paint();
    if (showsRail) globals.layoutSweep("leads");
  }

  function setLeadMode(chosen: string): void {
    mode = chosen;
    paint();
  }

  bindActions(host, leadsModes, { click: { "lead-mode": setLeadMode } });
  bindLeadActions(hiring, leadsBody, openLeadDialog);
  bindFoldMenus(leadsBody, host.signal);
  // Evaluated when the rail asks, so it sees the lists of that moment. The leads are copied with
  // their counted source, and the stored records stay unchanged.
  registerLeadsRail(() => ({
    leads: hiring.leads.data?.leads.map((lead) => ({ ...lead, source: countedSource(lead) })),
    counts: hiring.leads.data?.counts,
    stuck: stuck.data,
  }));

  const part: Part = {
    routes: ["leads"],
    // Both reads are tied to the visit before a paint can start them. Only the waiting times are
    // loaded here.
    open(visit) {
      funnel.belongTo(visit);
      rules.belongTo(visit);
      // After a change of city the conversion view is entered anew, and so reads again.
      funnelView.hidden = true;
      return stuck.load(visit);
    },
    reset: list.reset,
    paint,
    // The waiting times are refreshed without being waited for. The answer is that of the funnel
    // while it is shown, and true otherwise.
    refresh(context) {
      void stuck.refresh(context);
      return !showsFunnel() || funnel.refresh(context);
    },
    /** `isEdited` also opens the card's form, where what was refused comes back. */
    reveal({ kind, id, text, isEdited }) {
      // Other kinds are left to other parts. The list has to be shown first, as the row or the
      // search lives in it; the form opens only if the lead is among those loaded.
      if (kind !== "lead" && kind !== "search") return false;
      setLeadMode("list");
      const edited = isEdited ? hiring.leads.data?.leads.find((lead) => lead.id === String(id)) : undefined;
      if (edited) void openLeadDialog(edited);
      return kind === "lead" ? list.reveal(String(id)) : list.search.open(text);
    },
  };
  return { part, openLeadDialog };
}
