// «Одобрения»: the expenses that wait in all of the person's cities, and the journals of approvals and of penalties.
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { bindLook } from "../../lib/screen/look/keyboard";
import { revealOpenTab } from "../../lib/screen/look/open-tab";
import { createApprovedView } from "./approved";
import { refreshApprovalsBadge } from "./badge";
import type { Approvals, ViewName } from "./context";
import { createPenaltiesView } from "./penalties";
import { createQueueView } from "./queue";
import { createReceipts } from "./receipts";
import { canViewPenalties } from "./rights";

/**
 * Mounts three views that share one page and one receipts store, with at most one of them open.
 * `openView` steers everything: opening closes the former view, resolves the visit to a permitted
 * one, sets the frame and starts the load. Views ask for drawing through `repaint`, which paints
 * the open one and then drops previews whose cards are gone.
 */
export default defineScreen({
  routes: ["approvals"],
  mount(host) {
    const {
      approvalsPage: page,
      approvalsSubtabs,
      approvalsPenaltiesTab,
    } = findElements({
      approvalsPage: "element",
      approvalsSubtabs: "element",
      approvalsPenaltiesTab: "element",
    });
    let openView: ViewName | undefined;
    let revealedView: ViewName | undefined;

    const receipts = createReceipts(host, page, repaint);
    const approvals: Approvals = { host, receipts, repaint, openView: () => openView };
    // The callback looks up `views` only when called, since the object does not exist yet while
    // the queue is being created.
    const views = {
      expenses: createQueueView(approvals, (): unknown => openView && views[openView].refresh()),
      approved: createApprovedView(approvals),
      penalties: createPenaltiesView(approvals),
    };

    function repaint(): void {
      if (!openView) return;
      // Reveals the tab once per change of view, so ordinary repaints do not move the strip.
      if (revealedView !== openView) void revealOpenTab(approvalsSubtabs);
      revealedView = openView;
      views[openView].paint();
      receipts.releaseUndrawn();
    }

    function viewOf({ name }: Visit): ViewName {
      if (name === "approvals-approved") return "approved";
      if (name !== "approvals-penalties") return "expenses";
      if (canViewPenalties(host)) return "penalties";
      // Replacing the entry corrects the address without adding a step to the history or firing
      // `hashchange`.
      history.replaceState(history.state, "", "#approvals");
      return "expenses";
    }

    function showFrame(view: ViewName): void {
      approvalsPenaltiesTab.hidden = !canViewPenalties(host);
      // Tabs and panels carry the same attribute; a tab is marked as selected, a panel is shown or
      // hidden.
      for (const part of page.querySelectorAll<HTMLElement>("[data-approvals-view]")) {
        const isOwn = part.dataset.approvalsView === view;
        if (part.role === "tab") part.ariaSelected = String(isOwn);
        else part.hidden = !isOwn;
      }
    }

    function close(): void {
      const left = openView;
      // Cleared before `leave` runs, so a repaint asked for during the leaving does nothing.
      openView = undefined;
      receipts.releaseAll();
      if (left) views[left].leave?.();
    }

    function open(visit: Visit): Promise<boolean> {
      close();
      const view = viewOf(visit);
      openView = view;
      // In the app's state too, for the count in the menu.
      host.state.approvalsView = view;
      showFrame(view);
      if (view !== "expenses") void refreshApprovalsBadge(host);
      return views[view].load(visit);
    }

    bindLook(page, host.signal);

    return {
      open,
      close,
      reload(context) {
        // The queue's own read keeps the count.
        if (openView !== "expenses" && context.moved) void refreshApprovalsBadge(host);
        return openView && views[openView].refresh(context);
      },
      liveCity: () => "",
      selection: () => openView,
      // Nothing here belongs to the open city.
      cityChanged: repaint,
      edits: "#approvalsPage input",
      // Goes to the queue whichever view is open, with the id as text.
      reveal: ({ id }) => views.expenses.reveal(String(id)),
    };
  },
});
