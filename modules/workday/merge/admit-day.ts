/*
 * Puts the server's reply for a day into the shared state. A reply that is behind what the page
 * holds gives little more than the day's identity, and the rows and plan stay. Otherwise the
 * flags, rates and identity go in first, then the rows: a closed day takes the server's and
 * reports what was unsent, an open one reconciles both sides. Finance, addons and deleted shifts
 * follow, and the draft is stored last.
 */
import type { Reply } from "../../../contracts/reply";
import type { WorkdayRow, WorkdayScope } from "../../../contracts/workday";
import { parseAddonDay } from "../../../lib/domain/addons";
import { parseMoney } from "../../../lib/domain/money";
import { parseSalaryRates } from "../../../lib/domain/salary-rates";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import { asRecord, asRecords } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { readDayFinance, revisionAheadOf, takeDayIdentity } from "../day-read";
import { describeTakings, showNotice, typedMoney } from "../writes";
import { reconcileRows, rowsOfClosedDay } from "./reconcile";

/** A colleague closed the day under the operator's hands: nothing can be sent any more, so say what is left. */
function reportUnsent({ host, parts }: WorkdayContext, rows: readonly WorkdayRow[], plan: string | undefined): void {
  // Maps before it tests, so that one failed copy does not stop the attempts for the rows after
  // it.
  const allKept = rows.map((row) => parts.drafts.keepRecoveryCopy(row)).every(Boolean);
  const unsent = rows.map((row) => describeTakings(host, row));
  if (plan !== undefined) unsent.push(`План дня — ${typedMoney(host, plan)}`);
  if (unsent.length === 0) return;
  // With no rows `allKept` is true as well, yet an unsent plan has no copy; hence the length
  // check.
  const advice =
    allKept && rows.length > 0
      ? "Копия осталась на этом устройстве. Чтобы внести правки, попроси открыть смену."
      : "Запиши эти суммы. Чтобы внести правки, попроси открыть смену.";
  showNotice(host, "Смену закрыли, а эти правки не отправлены", unsent, advice);
}

/** The rows and the plan stay as they are; such a copy only tells which day this is and brings its lease. */
function admitOutdatedCopy(context: WorkdayContext, reply: Reply, scope: WorkdayScope): void {
  const { state } = context;
  if (state._workdayDayScope !== scope) {
    state.addonDay = parseAddonDay(reply.addonDay);
    state.deletedShifts = asRecords(reply.deletedShifts);
  }
  takeDayIdentity(context, reply, scope);
  state.dayFinance = null;
  state._workdayFinanceState = "";
}

/** Applies an accepted day read in one step, so that no edit can fall between its parts. */
export function admitDay(context: WorkdayContext, reply: Reply, scope: WorkdayScope): void {
  const { state, parts } = context;
  // Stands before any change to state, so an outdated reply cannot reopen, close or reprice the
  // day.
  if (revisionAheadOf(context, reply) !== undefined) {
    admitOutdatedCopy(context, reply, scope);
    return;
  }
  parts.drafts.noteAheadOfReads(false);
  const shifts = asRecords(reply.shifts).map((shift) => parts.codec.dbShiftToRow(shift, scope));
  // Read before `takeDayIdentity`, because the closed branch compares this text with the plan that
  // state holds afterwards.
  const typedPlan = parts.drafts.hasUnconfirmedPlan() ? state.plan : undefined;
  const before = state.rows;

  state.dayClosedPersisted = asRecord(reply.day).status === "closed";
  state.dayStatus = state.dayClosedPersisted ? "closed" : "open";
  state.dayRates = parseSalaryRates(reply.salaryRates);
  takeDayIdentity(context, reply, scope);
  if (state.dayClosedPersisted) {
    const { rows, unsent } = rowsOfClosedDay(before, shifts);
    const unsentPlan =
      typedPlan !== undefined && parseMoney(typedPlan) !== parseMoney(state.plan) ? typedPlan : undefined;
    // A new row that is still empty loses nothing. A saved row is named even when empty, since
    // clearing it was an edit too.
    reportUnsent(
      context,
      unsent.filter((row) => row.savedId !== null || !rowIsEmpty(row)),
      unsentPlan,
    );
    parts.rowCommands.cancelDebounces();
    state.rows = rows;
  } else {
    state.rows = reconcileRows(before, shifts, parts.rowCommands.isSending, parts.drafts.isDeletedHere);
    // Rows with nothing left to send lose their timer; those still `_unsynced` keep theirs.
    for (const row of before) if (!row._unsynced) parts.rowCommands.cancelScheduledSave(row.id);
  }
  state.dayFinance = readDayFinance(reply.finance);
  state._workdayFinanceState = "";
  state.addonDay = parseAddonDay(reply.addonDay);
  state.deletedShifts = asRecords(reply.deletedShifts);
  // Where nothing typed waits, the paint goes first.
  if (parts.settlement.hasPendingWorkdayWrites()) parts.drafts.persistDraft(scope);
  else void context.nextPaint().then(() => parts.drafts.persistDraft(scope));
  parts.rowCommands.tellOfReturnedRows();
}
