// The board's commands without a form. Each takes its week once, so that what a question counts is what is sent.
import type { Reply } from "../../contracts/reply";
import type { ShiftSlot } from "../../contracts/shifts";
import { SHIFT_STATUS_MAP } from "../../lib/domain/shift-board";
import { asNumber, asText } from "../../lib/parse";
import { tellDone } from "../../lib/screen/ending";
import type { Board } from "./context";
import { weekEntityKey } from "./week";

/**
 * Changes the status of one slot, deletes chosen slots or clears a week, and sends each of these
 * through the board's shared writes. A pressed status is held in a map and laid over the slot when
 * the board repaints, so it shows before the write ends. The two deletions first make sure that no
 * edit of the same slots is still waiting, then ask the person, and end in the same way. A write
 * that is queued instead of answered triggers no reload.
 */
export function createSlotCommands(board: Board) {
  const { host, writes } = board;
  /** Statuses from the press until the command is queued or answered. */
  const proposed = new Map<string, string>();

  async function quickSetSlotStatus(id: string, status: string): Promise<void> {
    const [week, slot] = [board.week(), board.slotById(id)];
    if (!week || !slot) return;
    const { name, phone, _offlineCurrent: current } = slot;
    const label = SHIFT_STATUS_MAP[status]?.label ?? status;
    proposed.set(id, status);
    board.repaint();
    await writes.run(
      week,
      {
        path: "/api/shift-slots",
        body: { id, name, phone, status },
        operation: "shift.slot.update",
        current,
        entityKey: `slot:${id}`,
        title: name,
      },
      async (_reply, queuedKey) => {
        // A queued change has not been answered yet, so neither the success toast nor the reload
        // applies.
        if (queuedKey) return;
        host.toast(`Статус: ${label}`);
        await board.reload();
      },
    );
    // Another status may have been pressed for this slot meanwhile. If A was sent and B pressed
    // since, the map holds B, and the end of A must leave it there.
    if (proposed.get(id) === status) proposed.delete(id);
    board.repaint();
  }

  /** Their own change would arrive first, and the deletion be refused as if a colleague had made it. */
  function stillChange(ids: string[]): boolean {
    const waiting = writes.waitingSlotIds();
    const isWaiting = ids.some((id) => waiting.has(id));
    if (isWaiting) host.toast("Правки этих смен ещё не отправлены. Повтори удаление, когда они уйдут", "warn");
    return isWaiting;
  }

  function tellDeleted(reply: Reply, queuedKey: string): unknown {
    tellDone(host, queuedKey, `Удалено: ${asNumber(reply.deleted)}`);
    return queuedKey || board.reload();
  }

  async function deleteSelectedShiftSlots(ids: string[], leaveSelection: () => void): Promise<void> {
    const week = board.week();
    // The order matters: an empty selection ends silently, and waiting edits are reported before
    // the person is asked anything.
    if (!week || !ids.length || stillChange(ids) || !(await host.confirm(`Удалить выбранные смены (${ids.length})?`)))
      return;
    // The baseline is narrowed to the chosen rows: 3 ids out of 40 rows send at most 3, with the
    // week's own revision.
    const { rows, auditRevision } = week.baseline;
    await writes.run(
      week,
      {
        path: "/api/shift-slots/bulk-delete",
        body: { ids },
        operation: "shift.slot.bulk-delete",
        current: { rows: rows.filter(({ id }) => ids.includes(asText(id))), auditRevision },
        entityKey: `slots-selected:${week.city}`,
        title: "Удаление выбранных смен",
      },
      (reply, queuedKey) => {
        // Declining the question never gets here, so the selection is kept then.
        leaveSelection();
        return tellDeleted(reply, queuedKey);
      },
    );
  }

  async function clearShiftWeek(): Promise<void> {
    const week = board.week();
    if (!week) return;
    if (!week.slots.length) return void host.toast("На этой неделе нет смен");
    if (stillChange(week.slots.map(({ id }) => id))) return;
    if (!(await host.confirm(`Очистить всю неделю? Будет удалено смен: ${week.slots.length}.`))) return;
    await writes.run(
      week,
      {
        path: "/api/shift-slots/clear-week",
        body: { week: week.monday },
        operation: "shift.slot.clear-week",
        current: week.baseline,
        entityKey: weekEntityKey(week),
        title: "Очистка недели",
      },
      tellDeleted,
    );
  }

  return {
    quickSetSlotStatus,
    deleteSelectedShiftSlots,
    clearShiftWeek,
    // Returns a copy, so the slot keeps its own status to fall back on once the proposed one is
    // removed.
    withProposedStatus: (slot: ShiftSlot): ShiftSlot => ({ ...slot, status: proposed.get(slot.id) ?? slot.status }),
  };
}
