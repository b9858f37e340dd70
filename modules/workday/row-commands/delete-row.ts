import type { OutboxEntry } from "../../../contracts/outbox";
import type { WorkdayRow } from "../../../contracts/workday";
import { formatDayShort } from "../../../lib/domain/dates";
import { later } from "../../../lib/net/later";
import { errorMessage } from "../../../lib/parse";
import { hasBeenRefused, offlineDayReady } from "../commands/outbox";
import type { WorkdayContext } from "../context";
import { render, showSaveState } from "../controller/painting";
import { describeTakings, showNotice } from "../writes";
import type { SaveQueue } from "./save-queue";

const cancelShift = later(() => import("./cancel-shift"), "cancelShift");

/** A row that the server never saw goes at once. A saved shift goes only with a reason and the server's word. */
export function createRowDeletion(context: WorkdayContext, queue: SaveQueue) {
  const { host, state, parts } = context;
  const deletedIds = new Set<string>();

  function removeLocalRow(row: WorkdayRow): void {
    queue.cancelScheduledSave(row.id);
    deletedIds.add(row.id);
    parts.drafts.noteDeleted(row);
    state.rows = state.rows.filter((other) => other !== row);
    parts.drafts.persistDraft();
    render(context, { persistDraft: false });
  }

  /**
   * A save that was stuck in the network, or a colleague's, makes a deleted shift anew. It is not cancelled unasked:
   * checks may hang on it by now, and they would be voided with it.
   */
  function tellOfReturnedRows(): void {
    const returned = state.rows.filter((row) => deletedIds.delete(row.id));
    if (returned.length === 0) return;
    const shifts = returned.map((row) => describeTakings(host, row));
    const advice = "Правка дошла до сервера уже после удаления. Если выход не нужен, удали его ещё раз.";
    showNotice(host, "Удалённый выход вернулся", shifts, advice);
  }

  async function deleteRow(rowId: string): Promise<boolean> {
    context.demandWriteRight();
    const row = state.rows.find((candidate) => candidate.id === rowId);
    if (!row) return false;
    const read = parts.merge.captureWorkdayReadContext();
    // A first save that is on its way, or was never answered, may have made the shift already.
    const mayExist = () => row.savedId === null && row._unansweredSaves !== undefined;
    if (queue.hasPending(rowId) || mayExist()) {
      await queue.withSavesHeld(row, async () => mayExist() && parts.merge.compareWithServer());
      if (!read.current()) return false;
      if (!state.rows.includes(row)) return true;
    }
    const key = row._offlinePendingClientKey;
    const isRefused = (entry: OutboxEntry) => entry.body.clientKey === key && hasBeenRefused(entry);
    const refused = key ? (await parts.commands.ofDay()).find(isRefused) : undefined;
    // The command cannot be called back, and would make the shift anew.
    if (key && !refused) throw new Error("Выход ждёт отправки. Удалить его можно после ответа сервера");
    if (!read.current() || !state.rows.includes(row)) return false;
    /** The day would not close over it. */
    const takeOutRefused = async () => refused && globalThis.TarkelPWA?.discardRejected(refused);
    const { savedId } = row;
    if (savedId === null) {
      removeLocalRow(row);
      await takeOutRefused();
      showSaveState(context, "draft-saved");
      return true;
    }
    if (!context.isOnline() && !offlineDayReady(context)) {
      throw new Error("Сохранённый выход нельзя удалить без связи. Подключись и повтори");
    }
    const isCurrent = () =>
      read.current() &&
      !state.dayClosedPersisted &&
      context.canWriteWorkday() &&
      state.rows.includes(row) &&
      row.savedId === savedId;
    const [name, date] = [row.employee || "без имени", formatDayShort(state.date)];
    try {
      const isDeleted = isCurrent() && (await cancelShift({ context, queue, row, isCurrent, removeLocalRow }));
      if (isDeleted) await takeOutRefused();
      return isDeleted;
    } catch (error) {
      if (isCurrent()) throw error;
      // On another day nothing reminds of it, and whoever did not work would be paid.
      if (!read.current())
        throw new Error(`Удаление выхода «${name}» за ${date} не подтверждено: ${errorMessage(error)}`, {
          cause: error,
        });
      return false;
    }
  }

  return { deleteRow, tellOfReturnedRows };
}
