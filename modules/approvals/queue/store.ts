// The queue as last read, and what is being decided in it.

import { decidedFacts } from "../../../lib/domain/expenses";
import { globals } from "../../../lib/globals";
import { keepFinanceGround } from "../../../lib/net/finance-ground";
import { asRecords } from "../../../lib/parse";
import { createJustChanged } from "../../../lib/screen/just-changed";
import { createRead } from "../../../lib/screen/read";
import { QUEUE_PATH, setApprovalsBadge } from "../badge";
import type { Approvals } from "../context";
import { parseItem, type QueueItem } from "./items";

export type Decision = "approved" | "rejected";

/** On its way to the server, decided so and leaving the screen, or out of the queue and still at its place. */
export type Progress = "sending" | Decision | "gone";

export type Queue = ReturnType<typeof createQueue>;

/** `onNews` hears that the server holds other expenses than the screen did. */
export function createQueue({ host, repaint }: Approvals, notice: HTMLElement, onNews: () => void) {
  const progress = new Map<string, Progress>();
  const decided = new Map<string, string>();
  const justChanged = createJustChanged<QueueItem>(decidedFacts);
  let listed = new Set<string>();
  let knownIds = "";

  const idsOf = (items: readonly QueueItem[] = []) => items.map(({ id }) => id).join();
  const read = createRead(host, {
    url: () => (globals.canViewApprovals() ? QUEUE_PATH : undefined),
    parse: (reply) => asRecords(reply.items).map((item) => parseItem(item, host.state.cities)),
    paint(items) {
      listed = new Set(items?.map(({ id }) => id));
      // Of an approval of all, some may have been left out.
      for (const id of listed) decided.delete(id);
      justChanged.note(items ?? []);
      if (idsOf(items) !== knownIds) onNews();
      knownIds = idsOf(items);
      changed();
      if (items) keepFinanceGround("expenses", "personal");
    },
    onNews: repaint,
    notice: () => notice,
    failure: "Не удалось загрузить одобрения",
  });

  const all = () => read.data ?? [];
  /** Every count, total and bulk decision goes by these. */
  const waiting = () => all().filter(({ id }) => !progress.has(id));

  function changed(): void {
    if (read.data) setApprovalsBadge(waiting().length);
    repaint();
  }

  return {
    read,
    all,
    waiting,
    progressOf: (id: string): Progress | undefined => progress.get(id) ?? (listed.has(id) ? undefined : "gone"),
    /** What has been decided here, for the cards that have gone and stay in sight. */
    decided,
    /** Nobody can have read it yet as it stands. */
    isJustChanged: justChanged.has,
    mark(id: string, step: Progress | undefined): void {
      if (step) progress.set(id, step);
      else progress.delete(id);
      changed();
    },
    /** A reply that is on its way may still hold the expense, and is dropped. */
    remove(id: string): void {
      const others = (items: QueueItem[]) => items.filter((item) => item.id !== id);
      progress.delete(id);
      knownIds = idsOf(others(all()));
      read.amend(others);
    },
  };
}
