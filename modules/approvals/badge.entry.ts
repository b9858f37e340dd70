// The count alone, for those who may see the queue and have not opened it.
import { defineEntry } from "../../lib/define-entry";
import { onExpenseNotice } from "../../lib/net/expense-notice";
import { recountApprovals, refreshApprovalsBadge } from "./badge";

/** A bulk action sends a notice for each expense. */
const GATHER_MS = 150;

export default defineEntry({
  offersQuietly: ["refreshApprovalsBadge"],
  mount(host) {
    let timer: ReturnType<typeof setTimeout> | undefined;

    function onNotice(): void {
      // The open queue counts for itself.
      if (host.state.route === "approvals" && host.state.approvalsView === "expenses") return;
      clearTimeout(timer);
      timer = setTimeout(() => host.signal.aborted || recountApprovals(host), GATHER_MS);
    }

    onExpenseNotice(onNotice, host.signal);
    return { refreshApprovalsBadge: () => refreshApprovalsBadge(host) };
  },
});

declare global {
  interface Globals {
    /** The number of waiting expenses; nothing when it could not be read. */
    refreshApprovalsBadge(): Promise<number | null | undefined>;
  }
}
