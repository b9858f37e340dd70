import type { StillCurrent } from "../../../contracts/globals/shell";
import type { WorkdayRow } from "../../../contracts/workday";
import { retryPauseMs } from "../../../lib/async";
import { hasConflict } from "../../../lib/domain/workday-row";
import { handsAreFree, isTyping } from "../../../lib/screen/free-hands";
import type { Timer, WorkdayContext } from "../context";
import { SAVE_PAUSE_MS } from "../writes";
import { hasCaretInTakings, noteMeant } from "./half-typed";
import { createRowSaver, type SaveOutcome } from "./save-row";

/** What the page remembers about a row besides the marks that go into the draft. */
interface RowNotes {
  /** Who edited the row in this page. Nobody else's sign-in ever sends it. */
  editedBy?: string;
  failures: number;
  levelChoices: number;
  beingDeleted: boolean;
  /** Its last save stopped before a question. */
  isHeld?: boolean;
}

interface Flight {
  row: WorkdayRow;
  outcome: Promise<SaveOutcome>;
  isSending: boolean;
}

export type SaveQueue = ReturnType<typeof createSaveQueue>;

/** When a row is saved: one timer and at most one request per row, 800 ms after its last edit. */
export function createSaveQueue(context: WorkdayContext) {
  const { state, parts } = context;
  const { performSave, explainLowering, questions } = createRowSaver(context);
  const timers = new Map<string, { timer: Timer; readFirst: boolean }>();
  const flights = new Map<string, Flight>();
  const notes = new WeakMap<WorkdayRow, RowNotes>();
  let awaitsFreeHands = false;

  function notesOf(row: WorkdayRow): RowNotes {
    const rowNotes = notes.get(row) ?? { failures: 0, levelChoices: 0, beingDeleted: false };
    notes.set(row, rowNotes);
    return rowNotes;
  }

  const mayWriteNow = () => state.route === "today" && !state.dayClosedPersisted;
  const unsyncedRows = () =>
    state.rows.filter((row) => row._unsynced && context.isActiveWorkdayScope(row._workdayScope));

  /** A save begun for an earlier record of the same row, before the draft was loaded anew, is not this row's. */
  function flightOf(row: WorkdayRow): Flight | undefined {
    const flight = flights.get(row.id);
    return flight?.row === row ? flight : undefined;
  }

  const isBeingTyped = (row: WorkdayRow) => hasCaretInTakings(row) || isTyping();

  function cancelScheduledSave(rowId: string): void {
    context.clearTimer(timers.get(rowId)?.timer);
    timers.delete(rowId);
  }

  function saveIn(ms: number, row: WorkdayRow, readFirst: boolean): void {
    cancelScheduledSave(row.id);
    const fire = () => void saveRow(row, readFirst);
    timers.set(row.id, { timer: context.setTimer(fire, ms), readFirst });
  }

  function scheduleRowSave(row: WorkdayRow): boolean {
    if (!mayWriteNow()) return false;
    if (!context.getActiveWorkdayScope()) context.setActiveWorkdayScope(context.currentWorkdayScope());
    row._workdayScope ||= context.getActiveWorkdayScope();
    if (!context.isActiveWorkdayScope(row._workdayScope)) return false;
    context.demandWriteRight();
    Object.assign(notesOf(row), { editedBy: parts.drafts.workdayActorKey(), failures: 0 });
    delete row._retryableSaveError;
    delete row._legacyRecovery;
    delete row._isTakenBack;
    delete row._saveError;
    row._unsynced = row._pendingSave = true;
    parts.drafts.persistAfterPaint();
    saveIn(SAVE_PAUSE_MS, row, false);
    return true;
  }

  function armRetry(row: WorkdayRow): void {
    if (!timers.has(row.id)) saveIn(retryPauseMs(++notesOf(row).failures), row, true);
  }

  function followUp(row: WorkdayRow, outcome: SaveOutcome): void {
    const isWanted = outcome === "again" || row._resaveRequested;
    delete row._resaveRequested;
    notesOf(row).isHeld = outcome === "held";
    if (outcome === "held") void resumeHeldRows();
    if (outcome === "saved") notesOf(row).failures = 0;
    if (!state.rows.includes(row)) return;
    if (!row._unsynced) cancelScheduledSave(row.id);
    else if (isWanted) saveIn(SAVE_PAUSE_MS, row, false);
    else if (outcome === "retry") armRetry(row);
    // The conflict may be with this row's own earlier write, and the operator's choice needs the server's version.
    if (hasConflict(row)) void parts.merge.mergeServerShifts(true);
  }

  /** Starts a save, or joins the one in flight and asks for one more after it. Never rejects. */
  function saveRow(row: WorkdayRow, readFirst = false): Promise<SaveOutcome> {
    const hadTimer = timers.has(row.id);
    cancelScheduledSave(row.id);
    const running = flightOf(row);
    if (running) {
      row._resaveRequested ||= hadTimer;
      return running.outcome;
    }
    const rowNotes = notesOf(row);
    const actor = parts.drafts.workdayActorKey();
    if (rowNotes.beingDeleted || (rowNotes.editedBy ?? actor) !== actor) return Promise.resolve("stopped");
    const outcome = performSave({
      row,
      readFirst,
      isStillTheirs: context.captureWriteOwner(row._workdayScope),
      levelChoices: () => rowNotes.levelChoices,
      isBeingTyped: () => isBeingTyped(row),
      hasNewerKeys: () => timers.get(row.id)?.readFirst === false,
      setSending: (isSending) => {
        flight.isSending = isSending;
      },
    }).then((result) => {
      if (flights.get(row.id) === flight) flights.delete(row.id);
      followUp(row, result);
      return result;
    });
    const flight: Flight = { row, outcome, isSending: false };
    flights.set(row.id, flight);
    return outcome;
  }

  /** Without the pause for the next key. Answers whether the server holds it. */
  async function saveAtOnce(row: WorkdayRow): Promise<boolean> {
    let outcome = await saveRow(row);
    while (outcome === "again") outcome = await saveRow(row);
    return outcome === "saved";
  }

  /** Asks what has waited for the person to leave the fields. */
  async function resumeHeldRows(): Promise<void> {
    state.rows.forEach(noteMeant);
    if (awaitsFreeHands) return;
    awaitsFreeHands = true;
    await handsAreFree();
    awaitsFreeHands = false;
    for (const row of sendableRows()) if (notesOf(row).isHeld) void saveRow(row);
  }

  /** True when no row of the day is left unconfirmed. */
  async function flushRowSaves(isTimeUp: () => boolean, isCurrent: StillCurrent): Promise<boolean> {
    context.demandWriteRight();
    while (isCurrent() && !isTimeUp()) {
      const rows = unsyncedRows();
      if (rows.length === 0) return true;
      const goesOn = await Promise.all(
        rows
          .filter((row) => !hasConflict(row))
          .map(async (row) => {
            const outcome = await saveRow(row);
            if (outcome !== "held") return outcome === "saved" || outcome === "again";
            return !isBeingTyped(row) && handsAreFree().then(() => true);
          }),
      );
      // Another pass only after progress: a row edited in flight is sent again, a failed, queued or half-typed one is not.
      if (!goesOn.includes(true)) return false;
    }
    return false;
  }

  /** Rows that nobody edited are never unsynced, and a conflict waits for the operator. */
  function sendableRows(): WorkdayRow[] {
    if (!mayWriteNow() || !context.canWriteWorkday()) return [];
    return unsyncedRows()
      .filter((row) => !hasConflict(row) && !flightOf(row))
      .filter((row) => !(notesOf(row).isHeld && isBeingTyped(row)));
  }

  /** Arms the retry of every unconfirmed row that nothing else will send and that does not need the operator. */
  function retryTransientRows(): void {
    for (const row of sendableRows()) if (!row._saveError || row._retryableSaveError) armRetry(row);
  }

  /** Sends the unconfirmed rows without waiting for their retry. */
  function resumeRows(): void {
    for (const row of sendableRows()) {
      // What was typed a moment ago goes out by itself, and must not wait for a read that may be stuck.
      if (timers.get(row.id)?.readFirst !== false) saveIn(SAVE_PAUSE_MS, row, true);
    }
  }

  /** A timer that is already set belongs to the operator's typing, and will do. */
  function saveAnew(row: WorkdayRow): void {
    if (!timers.has(row.id)) saveIn(0, row, true);
  }

  /** A save that met the cancellation half-way would create the shift anew. */
  async function withSavesHeld<Result>(row: WorkdayRow, request: () => Promise<Result>): Promise<Result> {
    notesOf(row).beingDeleted = true;
    try {
      await flightOf(row)?.outcome;
      return await request();
    } finally {
      notesOf(row).beingDeleted = false;
    }
  }

  return {
    scheduleRowSave,
    saveAtOnce,
    explainLowering,
    flushRowSaves,
    /** How long people take in this page to answer what is asked about a row. */
    questions,
    retryTransientRows,
    resumeRows,
    saveAnew,
    resumeHeldRows,
    withSavesHeld,
    cancelScheduledSave,
    cancelDebounces() {
      for (const rowId of timers.keys()) cancelScheduledSave(rowId);
    },
    recordStatusInteraction(row: WorkdayRow) {
      notesOf(row).levelChoices += 1;
    },
    /** The save in flight has fixed what it sends: only its reply may settle the row now. */
    isSending: (row: WorkdayRow) => flightOf(row)?.isSending === true,
    /** Whether a save of this row is in flight. */
    hasPending: (rowId: string) => flights.has(rowId),
    /** How many saves are in flight. */
    pendingCount: () => state.rows.filter(flightOf).length,
    timerCount: () => timers.size,
  };
}
