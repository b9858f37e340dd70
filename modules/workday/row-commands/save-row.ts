import type { DangerDecision } from "../../../contracts/dialogs";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { OutboxEntry } from "../../../contracts/outbox";
import type { ServerId, ShiftRevision, UnansweredSave, WorkdayRow } from "../../../contracts/workday";
import { hasConflict, rowIsEmpty } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { asNumber, asRecord, asText, errorMessage } from "../../../lib/parse";
import { areHandsFree, handsAreFree } from "../../../lib/screen/free-hands";
import { whyLowered } from "../../../lib/screen/shift-question";
import { hasBeenRefused, isOpenToChange, offlineDayReady, stillGoing } from "../commands/outbox";
import { isTypedSince, mayReplace, releaseRow, showCommandOnRow } from "../commands/rows";
import type { JsonAnswer, WorkdayContext } from "../context";
import { render, showSaveState } from "../controller/painting";
import { noteBeside, noteTold } from "../editor/people";
import { ARRIVED_LATE, holdAgainstLateSave, savesThatMayStillArrive } from "../late-saves";
import { joinShift } from "../merge/join-shift";
import { shownVersion } from "../merge/shown-version";
import { isSameAmount, moneyClaims, referralFingerprint, rowFingerprint } from "../row-codec/compare";
import { rowToShiftPayload, type WorkShiftPayload } from "../row-codec/payload";
import { amountText, contentOf } from "../row-codec/read-row";
import {
  asTransient,
  describeTakings,
  formatMoney,
  markSettled,
  postTimed,
  queueOffline,
  showNotice,
  TransientError,
  WAIT_FOR_QUEUE,
} from "../writes";
import { areTakingsHalfTyped, meantTakings, noteMeant, noteSentHalfTyped } from "./half-typed";
import { applyAcknowledgement, judgeSaveReply, type SentRow } from "./save-reply";

const PATH = "/api/work-day/shift";
/** No word of a colleague: most often it was a check. The card tells which. */
const CHANGED_MEANWHILE = "Выход тем временем изменился на сервере. Выбери на его карточке, что оставить.";
const NO_CONNECTION = "Нет связи с сервером. Черновик выхода сохранён на устройстве.";
const REMEMBERED_SAVES = 5;
const TAKEN_BACK: DangerDecision = { reason: "Исправлено при наборе", proof: null };
const QUICK_READ_MS = 4000;

/**
 * "saved": the server holds what was sent. "again": the row has changed and goes out anew. "retry": worth another
 * try later. "stopped": it waits for the operator or the outbox, or is no longer this screen's business.
 * "held": a question about it waits until nobody types.
 */
export type SaveOutcome = "saved" | "again" | "retry" | "stopped" | "held";

interface SaveAttempt {
  row: WorkdayRow;
  isStillTheirs: StillCurrent;
  /** Compare with a fresh read of the day before anything is sent. */
  readFirst: boolean;
  levelChoices(): number;
  /** On its way from 1900 to 2500 a sum is 2 for a moment, and a question would take the keyboard away. */
  isBeingTyped(): boolean;
  /** A key since this attempt began has a pause of its own. */
  hasNewerKeys(): boolean;
  /** While it is true, a merge leaves the row to the reply. */
  setSending(isSending: boolean): void;
}

/** Runs while anything is open that was begun. */
function createStopwatch(now: () => number) {
  let [open, since, before] = [0, 0, 0];
  const elapsed = () => before + (open > 0 ? now() - since : 0);
  return {
    elapsed,
    begin() {
      if (open === 0) since = now();
      open += 1;
    },
    end() {
      before = elapsed();
      since = now();
      open -= 1;
    },
  };
}

/** A command that waits for the network may have lowered the takings already, and says why. */
function loweringOf({ body }: OutboxEntry): { takings: number; decision: DangerDecision } | undefined {
  const { name, data } = asRecord(body.proof);
  const proof = data ? { name: asText(name), data: asText(data) } : null;
  return body.reason
    ? { takings: asNumber(body.revenue), decision: { reason: asText(body.reason), proof } }
    : undefined;
}

/** One save of one row, from the first check to the reply. */
export function createRowSaver(context: WorkdayContext) {
  const { host, view, state, parts } = context;
  /** A retry of the same reduction does not ask for its reason again. */
  const reasons = new WeakMap<WorkdayRow, { change: string; decision: DangerDecision }>();
  /** The takings that somebody was about to lower, and has kept. */
  const unlowered = new WeakMap<WorkdayRow, number>();

  const changeOf = ({ _revision }: WorkdayRow, from: number, to: number) => `${_revision} ${from} ${to}`;

  /** For a press that says by itself why the takings go down. */
  function explainLowering(row: WorkdayRow, to: number, reason: string): void {
    reasons.set(row, { change: changeOf(row, meantTakings(row), to), decision: { reason, proof: null } });
  }

  const questions = createStopwatch(context.now);

  const isReachable = () => context.isOnline() || parts.merge.wasServerJustReached();

  function store(row: WorkdayRow): void {
    parts.drafts.persistDraft(row._workdayScope);
    try {
      view.refreshSummary();
    } catch (error) {
      console.warn("[workday summary]", error);
    }
  }

  /** The card says "saved on the device" only once a killed browser would still have the edit. */
  async function park(row: WorkdayRow): Promise<SaveOutcome> {
    await context.draftsKept();
    if (!row._unsynced) return "saved";
    Object.assign(row, { _pendingSave: true, _retryableSaveError: true, _saveError: NO_CONNECTION });
    store(row);
    return "retry";
  }

  /** What was typed since the shift's command was queued stays in the draft, and follows that command's receipt. */
  function awaitCommand(row: WorkdayRow, key: string, entry?: OutboxEntry): SaveOutcome {
    if (row._offlinePendingClientKey !== key) delete row._offlineSentFingerprint;
    row._offlinePendingClientKey = key;
    showCommandOnRow(row, entry);
    store(row);
    showSaveState(context, "pending");
    // It may have ended before the row knew its key.
    parts.commands.follow();
    return "stopped";
  }

  async function replacesRefused(row: WorkdayRow, own: OutboxEntry, commands: OutboxEntry[]): Promise<boolean> {
    const outbox = globalThis.TarkelPWA;
    const isKnown = [undefined, own.body.clientKey].includes(row._offlinePendingClientKey);
    if (!outbox || !isKnown || !mayReplace(row, own) || outbox.chainedTo(own, commands).length > 0) return false;
    if (!(await outbox.discardRejected(own))) return false;
    releaseRow(row);
    return true;
  }

  function fail(row: WorkdayRow, error: unknown): SaveOutcome | Promise<SaveOutcome> {
    const isTransient = error instanceof TransientError;
    if (isTransient && !context.isOnline() && !offlineDayReady(context)) return park(row);
    row._pendingSave = false;
    row._saveError = errorMessage(error, "Не удалось сохранить выход");
    row._retryableSaveError = isTransient;
    store(row);
    view.reportSaveError(host, row._saveError);
    return isTransient ? "retry" : "stopped";
  }

  /** Answers with the reason to send, or with nothing when the row has to be looked at again. */
  async function confirmReduction(
    { row, isBeingTyped }: SaveAttempt,
    to: number,
    isCurrent: StillCurrent,
    replaced?: OutboxEntry,
  ): Promise<DangerDecision | "held" | null> {
    const lowered = replaced && loweringOf(replaced);
    const from = Math.min(meantTakings(row), lowered?.takings ?? Number.POSITIVE_INFINITY);
    if (to >= from) return lowered?.decision ?? TAKEN_BACK;
    const change = changeOf(row, from, to);
    const given = reasons.get(row);
    if (given?.change === change) return given.decision;
    const reason = areTakingsHalfTyped(row) ? "" : whyLowered(row._checksInQuestion, to);
    if (reason) return { reason, proof: null };
    if (isBeingTyped()) return "held";
    // Once another question is answered, the sums may be others.
    if (!areHandsFree()) {
      await handsAreFree();
      return null;
    }
    const asked = rowFingerprint(row);
    const askedRevenue = row.revenue;
    // A quick «Отмена» would find the card as it was before the typing, and leave the typed sum in the field.
    render(context, { persistDraft: false });
    questions.begin();
    const decision = await host
      .danger({
        title: "Уменьшить сбор выхода?",
        detail: `${row.employee || "Выход"}: ${formatMoney(host, from)} → ${formatMoney(host, to)}. Причина сохранится в истории.`,
        okText: "Уменьшить сбор",
      })
      .finally(questions.end);
    if (!isCurrent()) return null;
    // A refusal is about the takings alone: what else has come into the row meanwhile does not keep them lowered.
    if (decision ? rowFingerprint(row) !== asked : row.revenue !== askedRevenue) {
      host.toast("Выход изменился во время подтверждения. Проверь новую сумму.", "warn");
      return null;
    }
    if (decision) {
      reasons.set(row, { change, decision });
      return decision;
    }
    row.revenue = amountText(from);
    if (from === row._serverRevenue) delete row._dirtyMoney?.revenue;
    unlowered.set(row, from);
    parts.drafts.persistDraft(row._workdayScope);
    render(context);
    return null;
  }

  function send(row: WorkdayRow, payload: WorkShiftPayload, hasQueue: boolean): Promise<JsonAnswer> {
    const body = { ...payload, city: host.city.code(), date: state.date };
    if (offlineDayReady(context) && (hasQueue || !context.isOnline())) {
      const title = `Выход · ${row.employee || "фотограф"}`;
      const insteadOf = row._offlinePendingClientKey;
      return queueOffline(context, { path: PATH, body, operation: "workday.shift", title, insteadOf });
    }
    return postTimed(context, PATH, body);
  }

  /** Stored before the request leaves: the page may be gone by the time the server applies it. */
  function noteUnanswered(row: WorkdayRow, save: UnansweredSave): () => void {
    const before = row._unansweredSaves;
    const others = before?.filter(({ content }) => rowFingerprint(content) !== rowFingerprint(save.content)) ?? [];
    row._unansweredSaves = [...others, save].slice(-REMEMBERED_SAVES);
    parts.drafts.persistDraft(row._workdayScope);
    return () => {
      row._unansweredSaves = before;
    };
  }

  function accept(
    attempt: SaveAttempt,
    answer: JsonAnswer,
    shift: Record<string, unknown>,
    sent: SentRow,
  ): SaveOutcome | Promise<SaveOutcome> {
    const { row } = attempt;
    const server = parts.codec.dbShiftToRow(shift, row._workdayScope);
    if (holdAgainstLateSave(row, server)) {
      parts.merge.noteAcknowledgedWrite();
      return fail(row, new Error(ARRIVED_LATE));
    }
    const lateSaves = savesThatMayStillArrive(row, server);
    const { identityChanged } = applyAcknowledgement(row, shift, sent);
    if (lateSaves) row._unansweredSaves = lateSaves;
    const employee = globals.findEmployeeById(row.employee_id) ?? globals.findEmployeeByIdentity(row.employee);
    if (employee && !identityChanged) parts.editor.autofillFromEmployee(null, row, employee, false);
    row._savedAt = context.now();
    reasons.delete(row);
    parts.merge.noteAcknowledgedWrite();

    store(row);
    const takings = row._serverRevenue ?? 0;
    const isAsBefore = unlowered.get(row) === takings;
    unlowered.delete(row);
    view.noteStored(
      row.employee || "Выход",
      isAsBefore ? "сбор не изменён" : `сбор ${formatMoney(host, takings)} сохранён`,
    );
    showSaveState(context, "saved");
    if (answer.data.game) globals.celebrateWorkdayGame(answer.data.game, `${row.savedId}:${asNumber(shift.revenue)}`);
    return "saved";
  }

  /**
   * The other writer may be this row itself: an earlier save that arrived late, this very one if the browser
   * repeated it over a broken connection, or the same draft in another tab. So a quick read comes before the alarm.
   */
  async function meetConflict(
    attempt: SaveAttempt,
    revision: ShiftRevision,
    isCurrent: StillCurrent,
  ): Promise<SaveOutcome> {
    const { row } = attempt;
    const refusedRevision = row._revision;
    attempt.setSending(false);
    const timeUp = new Promise<void>((resolve) => context.setTimer(resolve, QUICK_READ_MS));
    await Promise.race([parts.merge.compareWithServer(), timeUp]);
    if (!isCurrent()) return "stopped";
    if (!row._unsynced) return "saved";
    if (!hasConflict(row) && row._revision !== refusedRevision) return "again";
    row._conflictRevision = revision;
    throw new Error(CHANGED_MEANWHILE);
  }

  /** This page's own second shift of the person was saved while the first was on its way: both are meant. */
  function hasLearnt(row: WorkdayRow, shiftId: ServerId): boolean {
    const other = state.rows.find(({ savedId }) => String(savedId) === String(shiftId));
    if (!other || !row._beside?.includes(other.id) || row._beside.includes(String(shiftId))) return false;
    row._beside.push(String(shiftId));
    return true;
  }

  async function transmit(attempt: SaveAttempt, isCurrent: StillCurrent): Promise<SaveOutcome> {
    const { row } = attempt;
    await parts.settlement.ensureBusinessDayId(row._workdayScope, isCurrent);
    const commands = await parts.commands.ofDay().catch(asTransient);
    const hasQueue = stillGoing(commands).length > 0;
    const own = commands.find(({ body }) => body.client_key === row.id);
    if (own || row._offlinePendingClientKey) await context.draftsKept();
    if (!isCurrent() || row._identityEditPending !== undefined) return "stopped";
    if (!row._unsynced) return "saved";
    if (own && hasBeenRefused(own) && (await replacesRefused(row, own, commands))) return "again";
    const awaitedKey = row._offlinePendingClientKey ?? asText(own?.body.clientKey);
    const isChangeable = own !== undefined && isTypedSince(row) && isOpenToChange(context, own);
    if (awaitedKey && !isChangeable) return awaitCommand(row, awaitedKey, own);
    // A direct write never overtakes the queued ones of its day.
    if (hasQueue && !offlineDayReady(context)) throw new TransientError(WAIT_FOR_QUEUE);

    // The waits before this line can be long, and would send half of what is being typed.
    if (attempt.hasNewerKeys()) return "again";
    attempt.setSending(true);
    const payload = rowToShiftPayload(row, state.dayId);
    const content = contentOf(row);
    const referral = referralFingerprint(row);
    const levelChoices = attempt.levelChoices();
    const isHalfTyped = payload.revenue !== undefined && areTakingsHalfTyped(row);
    if (row.savedId !== null && payload.revenue !== undefined && payload.revenue < (row._serverRevenue ?? 0)) {
      // Only who has been shown the newer sum is asked why it goes down.
      const shown = shownVersion(row);
      const isNews = shown && !isSameAmount(shown.revenue, row._serverRevenue ?? 0);
      if (isNews && !attempt.isBeingTyped()) return meetConflict(attempt, row._revision ?? "", isCurrent);
      const decision = await confirmReduction(attempt, payload.revenue, isCurrent, own);
      if (decision === "held") return decision;
      if (!decision) return isCurrent() ? "again" : "stopped";
      Object.assign(payload, decision);
    }
    context.demandWriteRight();
    const noteAnswered = noteUnanswered(row, { content, claims: moneyClaims(row) });
    const answer = await send(row, payload, hasQueue).catch(asTransient);
    if (!isCurrent()) return "stopped";

    const verdict = judgeSaveReply(row, answer.response.status, answer.data);
    if (verdict.kind === "unanswered") throw new TransientError(verdict.message);
    if (verdict.kind === "conflict") {
      if (verdict.shiftId !== null && hasLearnt(row, verdict.shiftId)) return "again";
      if (verdict.shiftId !== null && row.savedId !== null) {
        // Two saved shifts with their checks do not become one. The other has to be on screen before the name is typed again.
        noteAnswered();
        noteTold(row, verdict.shiftId);
        void parts.merge.mergeServerShifts(true);
        throw new Error(verdict.message);
      }
      if (verdict.shiftId !== null) joinShift(context, row, verdict.shiftId);
      return meetConflict(attempt, verdict.revision, isCurrent);
    }
    if (verdict.kind !== "queued") noteAnswered();
    switch (verdict.kind) {
      case "accepted": {
        const carried = { revenue: "revenue" in payload, bonus: "bonus" in payload };
        const levelChosenSince = attempt.levelChoices() !== levelChoices;
        const meantBefore = meantTakings(row);
        const outcome = accept(attempt, answer, verdict.shift, { content, carried, referral, levelChosenSince });
        if (isHalfTyped) noteSentHalfTyped(row, meantBefore);
        else noteMeant(row);
        return outcome;
      }
      case "queued":
        row._offlinePendingClientKey = verdict.clientKey;
        row._offlineSentFingerprint = rowFingerprint(content);
        return awaitCommand(row, verdict.clientKey);
      case "gone":
        if (row._isTakenBack || parts.drafts.isDeletedHere(row)) {
          markSettled(row);
          attempt.setSending(false);
          await parts.merge.compareWithServer();
          return "saved";
        }
        // With it come back the takings that the deletion took out of the day.
        showNotice(
          host,
          "Выход удалили, а твоя правка создаёт его заново",
          [describeTakings(host, row)],
          "Если выход не нужен, удали его ещё раз.",
        );
        Object.assign(row, { savedId: null, _revision: "", _serverRevenue: 0, _conflictRevision: "" });
        noteBeside(context, row);
        return "again";
      default:
        // It may be the reason or its proof that was refused.
        reasons.delete(row);
        throw new Error(verdict.message);
    }
  }

  async function performSave(attempt: SaveAttempt): Promise<SaveOutcome> {
    const { row, isStillTheirs } = attempt;
    const read = parts.merge.captureWorkdayReadContext();
    const isCurrent = () =>
      isStillTheirs() &&
      read.current() &&
      state.route === "today" &&
      !state.dayClosedPersisted &&
      state.rows.includes(row);
    if (!isCurrent() || row._identityEditPending !== undefined) return "stopped";
    // The server would refuse it again. It waits for the choice on its card, which sends what was typed last.
    if (hasConflict(row) && row._serverConflict) return "stopped";
    if (row.savedId === null && rowIsEmpty(row) && !row._unansweredSaves) {
      markSettled(row);
      store(row);
      showSaveState(context, "draft-saved");
      return "saved";
    }
    try {
      const isAwaiting = row._offlinePendingClientKey !== undefined;
      const goesToOutbox = isAwaiting || (offlineDayReady(context) && !context.isOnline());
      const mustRead = (attempt.readFirst || row._unansweredSaves !== undefined) && !goesToOutbox;
      const hadConflict = hasConflict(row);
      const isCompared = !mustRead || (await parts.merge.compareWithServer());
      if (!isCurrent()) return "stopped";
      if (!row._unsynced) return "saved";
      if (hasConflict(row) && !hadConflict) return "stopped";
      if (!isReachable() && !offlineDayReady(context) && !isAwaiting) return park(row);
      if (!isCompared) return row._saveError ? "retry" : park(row);
      const halt = await parts.editor.settlePerson(row, isCurrent);
      if (halt) return halt;
      return await transmit(attempt, isCurrent);
    } catch (error) {
      return isCurrent() ? fail(row, error) : "stopped";
    }
  }

  return { performSave, explainLowering, questions };
}
