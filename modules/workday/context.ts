import type { Bridge } from "../../contracts/bridge";
import type { DayChecksSnapshot } from "../../contracts/checks";
import type { StillCurrent } from "../../contracts/globals/shell";
import type { ChecksReadOptions, OptionalReadOptions } from "../../contracts/globals/workday";
import type { OutboxEntry, WriteBody } from "../../contracts/outbox";
import type { Reply } from "../../contracts/reply";
import type { AppState } from "../../contracts/state";
import type {
  ConfirmedLevel,
  ReadContext,
  ServerId,
  WorkdayReadStatus,
  WorkdayRow,
  WorkdayScope,
  WorkdayWrite,
} from "../../contracts/workday";
import type { BoardPaintOptions } from "../../contracts/workday-view";
import type { DayCommand } from "./commands/outbox";
import type { WorkdayElements } from "./elements";

/** Everything that the workday screen asks of the rest of the app. */
export interface WorkdayBridge
  extends Bridge<
    | "getState"
    | "getDocument"
    | "storage"
    | "currentCity"
    | "currentCityTitle"
    | "cityCurrencySymbol"
    | "cityOperationalDateIso"
    | "readJsonSafe"
    | "formatMoney"
    | "showToast"
    | "askConfirm"
    | "askDangerAction"
    | "ensureDirectory"
    | "findEmployeeById"
    | "findEmployeeByIdentity"
    | "normalizeCamera"
    | "rememberCamera"
    | "setWorkdaySaveState"
    | "presenceTouch"
  > {
  /** Ends what the engine listens to. */
  readonly signal: AbortSignal;
  getElements(): Partial<WorkdayElements>;
  focusLastWorkdayRow(): void;
  clearWorkdayChecks(): void;
  renderBetaView(options?: BoardPaintOptions): void;
  refreshRevenueChecksBadges(): void;
  renderCheckDeliveryAttention(): void;
  renderChecksMismatch(): void;
  loadWorkdayReceipts(city: string): Promise<void>;
  updateFinanceMetrics(): void;
  updateDayStatusBadge(status: string | null | undefined, storedShifts: number): void;
  /** Pending while drafts that a killed browser lost are being brought back. */
  draftsRestoring(): Promise<unknown> | undefined;
  /** Ends when the drafts written so far would survive a killed browser: with true if the last one is on the disk. */
  draftsKept(): Promise<unknown>;
  /** The start-up holds the first frame for this day, whose answer is all but here. */
  isDayNear(): boolean;
  /** Pending while somebody types, but never for long: what only brings news had better wait for it. */
  typingPause(): Promise<unknown> | undefined;
  /** Ends when what has been drawn so far is on screen. */
  nextPaint(): Promise<unknown>;
  fetch(url: string, init?: RequestInit): Promise<Response>;
  /** For what every tick reads: the same text gives the very same record, which nobody may change. */
  readLiveReply(response: Response): Promise<Reply>;
  isOnline(): boolean;
  createId(): string;
  canWriteWorkday(operation: WorkdayWrite): boolean;
  /** Tied to the route's render and, for a live read, to the running tick. */
  captureWorkdayChecksReadContext(live?: boolean): ReadContext;
  /** True when the board was painted and `canContinue` still holds. */
  renderChecksBoard(data: DayChecksSnapshot, canContinue?: StillCurrent): Promise<boolean>;
  /** The amount of a recorded check is being edited in place. */
  workdayCheckEditing(): boolean;
  withPreservedFocus<Result>(repaint: () => Result): Result;
  renderWorkdayMetrics(): void;
  updateWorkdayLabels(): void;
  updateWorkdayHistoryButtons(): void;
  renderWorkdayComputedCells(card: HTMLElement, row: WorkdayRow): void;
  updateWorkdayMobileCardLabels(card: HTMLElement, row: WorkdayRow): void;
  paintRevenueTiles(): void;
  setRouteTitle(title: string): void;
  notifyWorkdayClosed(): void;
  celebrateWorkdayGame(game: unknown, identity: string): void;
  reportWorkdayReadError(area: string, error: unknown): void;
  reportWorkdaySaveError(message: string): void;
}

export type Timer = ReturnType<typeof setTimeout>;

export interface JsonAnswer {
  response: Response;
  data: Reply;
}

/**
 * What the controller hands each owner. An owner's `create(context)` only keeps it: it starts nothing, and it
 * reaches a sibling through `context.owners` at the moment of a call, so the order of creation never matters.
 */
export interface WorkdayContext {
  readonly bridge: WorkdayBridge;
  readonly state: AppState;
  readonly elements: Partial<WorkdayElements>;
  readonly owners: WorkdayOwners;

  now(): number;
  setTimer(callback: () => void, ms: number): Timer;
  clearTimer(timer: Timer | undefined): void;

  /** The city and date that the operator has chosen. */
  currentWorkdayScope(): WorkdayScope;
  /** The city and date whose rows the screen holds; empty before the first load. */
  getActiveWorkdayScope(): WorkdayScope;
  setActiveWorkdayScope(scope: WorkdayScope): void;
  isActiveWorkdayScope(scope?: WorkdayScope): boolean;
  /** Raised by every fresh load and every acknowledged write: a read begun before may lack that write. */
  getWorkdayAckGeneration(): number;
  advanceWorkdayAckGeneration(): void;

  /** The write gate: throws, in words for the person, unless this write may start. */
  writeRuntime(operation: WorkdayWrite): void;
  canWriteWorkday(operation: WorkdayWrite): boolean;
  canDeleteRow(): boolean;
  canWriteManualCheck(): boolean;
  /** True while the same person, with the same rights, has the same day open. */
  captureWriteOwner(scope?: WorkdayScope): StillCurrent;

  requestJson(url: string, init?: RequestInit): Promise<JsonAnswer>;
  /** Gives up after 20 s unless told otherwise; the caller's own signal works too. */
  requestJsonTimed(url: string, init?: RequestInit, timeoutMs?: number): Promise<JsonAnswer>;
  offlineDayReady(): boolean;

  /** Repaints the day and keeps the caret. Unless told not to, it also stores the draft a moment later. */
  render(options?: { persistDraft?: boolean; isNews?: boolean }): void;
  showRowSaveError(message: string): void;
  /** Good news for the save badge, unless another row or the plan is still worse off. */
  showSaveState(status: "draft-saved" | "pending" | "saved" | "loaded" | "saved-copy"): void;
}

export interface WorkdayOwners {
  readonly codec: RowCodec;
  readonly drafts: DraftPlanOwner;
  readonly rowCommands: RowCommands;
  readonly commands: DayCommands;
  readonly merge: MergeOwner;
  readonly settlement: WriteSettlement;
  readonly initialLoad: InitialLoadOwner;
  readonly editor: Editor;
  readonly checks: ChecksReadOwner;
  readonly manualChecks: ManualChecks;
  readonly reads: OptionalReadOwner;
}

interface RowCodec {
  newRow(): WorkdayRow;
  normalizeRow(stored: unknown, scope?: WorkdayScope): WorkdayRow;
  dbShiftToRow(shift: unknown, scope?: WorkdayScope): WorkdayRow;
}

export interface DraftPlanOwner {
  workdayActorKey(): string;
  loadDraft(scope?: WorkdayScope): void;
  hasStoredDraft(scope?: WorkdayScope): boolean;
  /** Never throws: a full storage warns once and stops nothing. */
  persistDraft(scope?: WorkdayScope): void;
  persistAfterPaint(): void;
  followOtherTabs(scope: WorkdayScope): void;
  saveDraft(): void;
  /** Stores the draft in 250 ms. */
  scheduleSave(): void;
  /** Answers whether the device took the copy. */
  keepRecoveryCopy(row: WorkdayRow): boolean;
  /** Names, once each, the other cities and dates whose edits still wait on this device. */
  tellOfUnsentDays(): void;
  cancelDebounces(): void;
  /** The screen now holds a write that no read has shown yet, or is level with a live read again. */
  noteAheadOfReads(isAhead: boolean): void;
  /** The revision of the day that the screen holds, if a saved copy of the given revision may lack some of it. */
  revisionAheadOf(copyRevision: number): number | undefined;

  schedulePlanSave(): boolean;
  beginPlanSave(isCurrent?: StillCurrent): Promise<boolean>;
  retryPlan(): void;
  takeServerPlan(amount: number): void;
  takePlanReceipt(command: WriteBody, receipt: Reply): void;
  takePlanRemoval(): void;
  /** Answers whether the plan has something new to say. */
  showPlanCommand(entry: OutboxEntry, isStuck: boolean): boolean;
  /** What stands under the plan's field; nothing while the plan is confirmed or simply on its way. */
  planNote(): SaveNote | undefined;
  /** The amount on screen, unless an older version's draft shows it and nobody has edited it. */
  planToClose(): number;
  hasUnconfirmedPlan(): boolean;
  hasPendingPlanWrites(): boolean;
  hasPlanFailed(): boolean;
  pendingPlanError(): string;
}

export interface SaveNote {
  message: string;
  /** "queue": the server refused the command, and it has to be taken out of the device's queue. */
  waitsFor: "server" | "operator" | "queue";
}

export interface DayCommands {
  /** Hands a write of the open day to the device's outbox. Only while `offlineDayReady()`. */
  queue(command: DayCommand): Promise<Response>;
  /** Waiting and failed, oldest first. Without an outbox there are none. */
  ofDay(): Promise<OutboxEntry[]>;
  takeConfirmation(command: WriteBody, receipt: Reply): void;
  /** Looks up what became of the commands that the rows and the plan wait for. */
  follow(): void;
  noteOutboxChange(): void;
  /** Ends when none of the day's commands waits, or when waiting is of no use. */
  whenDelivered(isTimeUp: () => boolean): Promise<void>;
  /** Rises whenever a command of the day is confirmed or removed. */
  endingCount(): number;
}

export interface RowCommands {
  scheduleRowSave(row: WorkdayRow): boolean;
  /** True when no row of the day is left unconfirmed. */
  flushRowSaves(isTimeUp: () => boolean, isCurrent: StillCurrent): Promise<boolean>;
  /** How long people have taken in this page to answer the questions about lowered takings. */
  askedForMs(): number;
  /** Arms the retry of every unconfirmed row that nothing else will send and that does not need the operator. */
  retryTransientRows(): void;
  /** Sends the unconfirmed rows without waiting for their retry. */
  resumeRows(): void;
  /** Its command has left the outbox and the row is still unconfirmed. */
  saveAnew(row: WorkdayRow): void;
  /** Lowered takings wait while their field has the focus; now they are asked about. */
  noteTakingsLeft(rowId: string): void;
  deleteRow(rowId: string): Promise<boolean>;
  /** Names the rows that were deleted in this page and that a read has brought back. */
  tellOfReturnedRows(): void;
  recordStatusInteraction(row: WorkdayRow): void;
  cancelScheduledSave(rowId: string): void;
  cancelDebounces(): void;
  /** Whether a save of this row is in flight. */
  hasPending(rowId: string): boolean;
  /** The save in flight has fixed what it sends: only its reply may settle the row now. */
  isSending(row: WorkdayRow): boolean;
  /** How many saves are in flight. */
  pendingCount(): number;
  timerCount(): number;
}

export interface MergeOwner {
  /** Never rejects. True when a fresh snapshot of the day was admitted. */
  mergeServerShifts(force?: boolean): Promise<boolean>;
  /** A forced merge that reads again when another write's acknowledgement retired it: false means no contact. */
  compareWithServer(): Promise<boolean>;
  /** For a press that can come before the day itself. False when the day could not be read. */
  untilDayIsKnown(): Promise<boolean>;
  captureWorkdayReadContext(withRoute?: boolean): ReadContext;
  beginWorkdayReadDisplay(preview?: boolean): WorkdayReadStatus;
  /** Retires the reads that may lack the write, and reads the day's finance again. */
  noteAcknowledgedWrite(): void;
  /** A read went through within the last seconds, whatever the device says about its connection. */
  wasServerJustReached(): boolean;
  /** The repaint that a merge put off while the operator was in a card's field. */
  renderIfDue(): void;
}

export interface WriteSettlement {
  ensureBusinessDayId(scope?: WorkdayScope, isCurrent?: StillCurrent): Promise<ServerId>;
  hasPendingWorkdayWrites(): boolean;
  pendingSaveError(): string;
  flushWorkdayPending(): Promise<boolean>;
  cancelPendingDebounces(): void;
  resolveConflicts(): Promise<boolean>;
  /** `choice` is "own" or "server"; the revision is that of the server's sum on the card. */
  chooseTakings(rowId: string, choice: string, shownRevision: string): void;
}

export interface InitialLoadOwner {
  /** The business date in force, or the empty text when there is none. */
  ensureWorkdayDate(): string;
  loadWorkDay(): Promise<boolean>;
  /** The operator asks again after the retries were used up. */
  retryLoad(): Promise<boolean>;
  refreshDayStatus(force?: boolean): Promise<boolean>;
}

export interface Editor {
  markDirty(): void;
  checkpoint(): void;
  addRow(): void;
  autofillFromEmployee(
    card: HTMLElement | null,
    row: WorkdayRow,
    employee?: ReturnType<WorkdayBridge["findEmployeeById"]>,
    fillLevel?: boolean,
  ): boolean;
  refreshWorkdaySummary(confirmedLevel?: ConfirmedLevel): void;
  /** The name's field shows again whose shift it is. */
  dropUnknownName(rowId: string): void;
  handleTableInput(event: Event): Promise<void>;
  handleRouteAction(event: Event): boolean;
  handleCameraCommit(event: Event): void;
  invalidatePendingEdits(): void;
}

interface ChecksReadOwner {
  loadCityChecks(options?: boolean | ChecksReadOptions): Promise<boolean>;
  invalidateChecksRequest(): void;
}

interface ManualChecks {
  openManualCheck(): Promise<void>;
  renderManualCheck(): void;
}

interface OptionalReadOwner {
  loadCityDuels(options?: OptionalReadOptions): Promise<boolean>;
  loadWorkdayEmployeeRatings(force?: boolean): Promise<boolean>;
  loadCheckDeliveryInbox(force?: boolean): Promise<unknown>;
  /** A fresh load: retires the running reads and empties the duels and ratings of the previous day. */
  resetForDay(scope: WorkdayScope): void;
  cityGeneration(): number;
  /** Takes the duels that came with an admitted day read, which began in the given city generation. */
  admitDayDuels(reply: Reply, scope: WorkdayScope, requestGeneration: number): void;
}
