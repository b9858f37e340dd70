// What the panels and commands of «Финансы» share: who acts, on which month, and which records they see.
import type { DirectorExpenseItem, SettlementHistory, SettlementPaymentRecord } from "../../../contracts/director";
import { actorRefOf } from "../../../lib/domain/identity";
import type { Failed } from "../../../lib/screen/outcome";
import type { Director } from "../context";
import type { FailedHistory } from "../reads/data";
import { dirFinanceReadOnly } from "./access";

export type Finance = ReturnType<typeof createFinance>;

export function createFinance(director: Director) {
  const { host, reads } = director;
  let lastHistory: { about: string; history: SettlementHistory } | undefined;

  const actor = () => (host.state.profile ? actorRefOf(host.state.profile) : "");

  /**
   * Every month read empties the history and reads it again. Meanwhile the last one stands in, as long as the new
   * month has the same paid totals: else the list would blink, and a button pressed just then would find no record.
   */
  function history(): SettlementHistory | FailedHistory | undefined {
    const { dirSummary, _dirbSettleHist, _dirRefreshError } = reads.data;
    const paid = Object.entries(dirSummary?.settlement ?? {}).map(([key, entry]) => [key, entry.paid]);
    const about = JSON.stringify([actor(), director.month(), paid]);
    const read = _dirbSettleHist[director.month()];
    if (read) lastHistory = read.ok ? { about, history: read } : undefined;
    else if (!dirSummary || _dirRefreshError || lastHistory?.about !== about) lastHistory = undefined;
    return read ?? lastHistory?.history;
  }

  /** After a write. False when the read failed; one that another has overtaken did not. */
  async function reread(): Promise<boolean> {
    if (!director.isOpen()) return true;
    await reads.loadDir(true);
    return !reads.data._dirRefreshError;
  }

  return {
    director,
    host,
    reads,
    actor,
    history,
    isReadOnly: (payload?: object | null) => dirFinanceReadOnly(host.state, reads.data, payload),
    expense: (id: string): DirectorExpenseItem | undefined =>
      reads.data.dirExpenses?.items.find((item) => String(item.id) === id),
    payment: (id: string): SettlementPaymentRecord | undefined =>
      history()?.items.find((item) => String(item.id) === id),

    /** True while the same person is signed in. What the server has recorded is finished and told under this alone. */
    captureActor(): () => boolean {
      const acting = actor();
      return () => actor() === acting;
    },
    /** True while the same person has the same month before them. */
    captureMonth(): () => boolean {
      const [acting, month] = [actor(), director.month()];
      return () => actor() === acting && director.month() === month;
    },
    /** After a dialog's write that failed: a colleague, or the write that got no answer, has changed the record. */
    rereadAfter({ kind }: Failed): void {
      if (kind !== "refused") void reread();
    },
    reread,
  };
}
