import type { StillCurrent } from "../../../contracts/globals/shell";
import type { ServerId } from "../../../contracts/workday";
import { hasConflict } from "../../../lib/domain/workday-row";
import { errorMessage } from "../../../lib/parse";
import { stillGoing } from "../commands/outbox";
import type { Timer, WorkdayContext } from "../context";
import { readDay, takeDayIdentity } from "../day-read";
import { TransientError } from "../writes";
import { createConflictResolution } from "./conflicts";

const SETTLE_LIMIT_MS = 20_000;
/** While a question is open, the time left stands still. */
const SHORTEST_WAIT_MS = 100;

/** Decides when the day's edits are safely on the server. It writes nothing itself; it orders and waits. */
export function createSettlement(context: WorkdayContext) {
  const { state, parts } = context;

  async function ensureBusinessDayId(
    scope = context.getActiveWorkdayScope(),
    isCurrent: StillCurrent = () => true,
  ): Promise<ServerId> {
    context.demandWriteRight();
    const isWanted = () => isCurrent() && context.isActiveWorkdayScope(scope);
    const knownId = () => (state._workdayDayScope === scope ? state.dayId : null);
    if (!isWanted()) return "";
    if (knownId() === null) {
      if (!context.isOnline())
        throw new TransientError("Без связи новый рабочий день не открыть. Черновик сохранён на устройстве.");
      const reply = await readDay(context);
      if (!isWanted()) return "";
      // A merge that came first may already know a later revision.
      if (knownId() === null) takeDayIdentity(context, reply, scope);
    }
    return knownId() ?? "";
  }

  function hasPendingWorkdayWrites(): boolean {
    return (
      parts.drafts.hasUnconfirmedPlan() || parts.rowCommands.timerCount() > 0 || state.rows.some((row) => row._unsynced)
    );
  }

  function pendingSaveError(): string {
    const rows = state.rows.filter((row) => row._unsynced && row._workdayScope === context.getActiveWorkdayScope());
    // Which only a person can end.
    const inConflict = rows.find(hasConflict);
    const row = inConflict ?? rows[0];
    if (!row) return parts.drafts.pendingPlanError();
    const waiting =
      row._identityEditPending === undefined ? "сохранение не подтверждено" : "дождитесь проверки сотрудника";
    const why = inConflict ? "выбери на карточке, что оставить" : (row._saveError ?? waiting);
    const reason = why.replace(/\.?( Черновик[^.]*\.?)?$/, "");
    return `${row.employee || "Выход"}: ${reason}. Черновик сохранён на устройстве.`;
  }

  function cancelPendingDebounces(): void {
    parts.editor.invalidatePendingEdits();
    parts.rowCommands.cancelDebounces();
    parts.drafts.cancelDraftSave();
  }

  /** A refused command waits for a person, on whichever day they look. */
  const isSettled = async () => !hasPendingWorkdayWrites() && stillGoing(await parts.commands.ofDay()).length === 0;

  /** A person who is asked about a row, or writes why its sum is lowered, keeps nobody waiting but themselves. */
  function startTimeLimit(): () => number {
    const spent = () => context.now() - parts.rowCommands.questions.elapsed();
    const end = spent() + SETTLE_LIMIT_MS;
    return () => end - spent();
  }

  async function settle(isTimeUp: () => boolean): Promise<boolean> {
    context.demandWriteRight();
    const isCurrent = context.captureWriteOwner();
    // A version in conflict is compared with fresh facts, never sent again on a guessed revision.
    if (state.rows.some(hasConflict)) await parts.merge.compareWithServer();
    while (isCurrent()) {
      const endings = parts.commands.endingCount();
      await Promise.all([parts.rowCommands.flushRowSaves(isTimeUp, isCurrent), parts.drafts.savePlan(isCurrent)]);
      await parts.commands.whenDelivered(isTimeUp);
      if (isCurrent() && (await isSettled())) return true;
      // Another round only for what was typed behind a command that has ended now.
      if (parts.commands.endingCount() === endings || isTimeUp()) break;
    }
    return false;
  }

  /**
   * Sends what is typed, and finishes nothing for the person: the caret may stand behind the first digit. When the time is
   * up the saves go on in the background; only the answer is no.
   */
  async function sendWorkdayPending(): Promise<boolean> {
    if (state.route !== "today" || state.dayClosedPersisted) return true;
    let timer: Timer | undefined;
    try {
      if (!hasPendingWorkdayWrites() && (await isSettled())) return true;
      if (!context.isActiveWorkdayScope()) {
        cancelPendingDebounces();
        return false;
      }
      const timeLeft = startTimeLimit();
      const isTimeUp = () => timeLeft() <= 0;
      const timeUp = new Promise<false>((resolve) => {
        const wait = () => {
          timer = context.setTimer(
            () => (isTimeUp() ? resolve(false) : wait()),
            Math.max(timeLeft(), SHORTEST_WAIT_MS),
          );
        };
        wait();
      });
      return await Promise.race([settle(isTimeUp), timeUp]);
    } catch (error) {
      context.view.reportSaveError(context.host, errorMessage(error));
      return false;
    } finally {
      context.clearTimer(timer);
    }
  }

  /** For whoever leaves the day or closes it: what stands in the field with the caret is meant as it is. */
  function flushWorkdayPending(): Promise<boolean> {
    const field = document.activeElement;
    if (field instanceof HTMLElement && field.closest("[data-row-id]")) field.blur();
    return sendWorkdayPending();
  }

  return {
    ensureBusinessDayId,
    hasPendingWorkdayWrites,
    pendingSaveError,
    sendWorkdayPending,
    flushWorkdayPending,
    cancelPendingDebounces,
    ...createConflictResolution(context),
  };
}
