import type { WorkdayRow, WorkdayScope } from "../../../contracts/workday";
import { draftKey, legacyDraftKey } from "../../../lib/domain/workday-drafts";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, asRecords, asText, isCount, isRecord, parseJson } from "../../../lib/parse";
import type { Timer, WorkdayContext } from "../context";
import { showSaveState } from "../controller/painting";
import { noteShown } from "../merge/shown-version";
import { createDraftStore, serializeDraftRow } from "./draft-store";
import { createOtherDaysNotice } from "./other-days";
import { editKey, planOfOtherTab, splitVersions, withEditsOfOtherTabs } from "./other-tabs";
import type { PlanAutosave } from "./plan-autosave";
import { isUnconfirmed, type Plan } from "./plan-state";
import { readStoredPlan, storedPlan } from "./stored-plan";

const DRAFT_PAUSE_MS = 250;

/** What a stored draft holds that the server has not confirmed. */
interface UnsentWork {
  rows: WorkdayRow[];
  plan?: Plan;
}

const readDeleted = ({ deleted }: Record<string, unknown>) => [deleted ?? []].flat().map((id) => asText(id));

/** The rows and the plan of one person, city and date on the device: shown first, and what survives a reload. */
export function createDrafts(context: WorkdayContext, plan: PlanAutosave) {
  const { host, state, parts } = context;
  const store = createDraftStore(context);
  let timer: Timer | undefined;
  let hasPruned = false;
  /** The day that `state.rows` and `state.plan` were loaded for. They are never stored under another. */
  let heldScope = "";
  /** The unsent edits that this tab last saw in the draft as its own: all others there belong to another tab. */
  let ownEdits = new Set<string>();
  let ownPlan: string | undefined;
  /** While the draft is still the text that this tab wrote, it need not be parsed again at every keystroke. */
  let lastWrite: { text: string; content?: string; foreign: UnsentWork } | undefined;

  /** The shifts that this person has deleted here, in whichever tab: their own older edit must not bring one back. */
  let deleted: string[] = [];

  /** How far the confirmed part of the rows and the plan has come, so that an older saved copy cannot undo it. */
  let standing: { dayRevision?: number; isAheadOfReads?: true } = {};

  const workdayActorKey = () => asText(state.profile?.id ?? state.profile?.uid).trim();
  const defaultScope = () => context.getActiveWorkdayScope() || context.currentWorkdayScope();
  const storageKey = (scope = defaultScope()) => draftKey(workdayActorKey(), scope);

  function parseDraft(text: string | null): Record<string, unknown> {
    const draft = asRecord(parseJson(text));
    return asText(draft.actorKey) === workdayActorKey() ? draft : {};
  }

  function restoreRows(draft: Record<string, unknown>, scope: WorkdayScope): WorkdayRow[] {
    return asRecords(draft.rows).map((stored) => {
      const row = parts.codec.normalizeRow(stored, scope);
      row._pendingSave = row._unsynced === true;
      if (!row._unsynced) noteShown(row, row);
      else if (stored._shown) noteShown(row, parts.codec.normalizeRow(stored._shown, scope));
      return row;
    });
  }

  function migrateLegacyDraft(scope: WorkdayScope): string | null {
    const legacySourceKey = legacyDraftKey(scope);
    const legacy = workdayActorKey() && parseJson(store.read(legacySourceKey));
    if (!isRecord(legacy)) return null;
    const marks = { _unsynced: false, _pendingSave: false, _legacyRecovery: true };
    const text = JSON.stringify({
      ...legacy,
      actorKey: workdayActorKey(),
      legacyRecovery: true,
      legacySourceKey,
      planUnsynced: false,
      rows: asRecords(legacy.rows).map((row) => ({ ...row, ...marks })),
      migratedAt: context.now(),
    });
    store.writeDraft(storageKey(scope), text);
    return text;
  }

  function noteOwnWork(rows: readonly WorkdayRow[], held: Plan): void {
    ownEdits = new Set(rows.filter((row) => row._unsynced).map(editKey));
    ownPlan = isUnconfirmed(held) ? held.text : undefined;
  }

  function loadDraft(scope = defaultScope()): void {
    const draft = parseDraft(store.read(storageKey(scope)) || migrateLegacyDraft(scope));
    heldScope = scope;
    lastWrite = undefined;
    deleted = readDeleted(draft);
    standing = {
      dayRevision: isCount(draft.dayRevision) ? draft.dayRevision : undefined,
      isAheadOfReads: draft.isAheadOfReads === true || undefined,
    };
    const { shown, waiting } = splitVersions(restoreRows(draft, scope));
    state.rows = shown;
    plan.restorePlan(readStoredPlan(draft));
    noteOwnWork(state.rows, plan.currentPlan());
    if (draft.legacyRecovery === true) {
      host.toast(
        "Найден локальный черновик прошлой версии. Он сохранён отдельно и не перезапишет сервер без вашего изменения.",
      );
    }
    for (const name of new Set(waiting.map((row) => row.employee || "Выход"))) {
      host.toast(
        `В другой вкладке осталась ещё одна правка: ${name}. Когда выход сохранится, обнови страницу.`,
        "warn",
      );
    }
    if (!hasPruned) store.prune();
    hasPruned = true;
  }

  function workOfOtherTabs(text: string | null, scope: WorkdayScope): UnsentWork {
    if (text === lastWrite?.text) return lastWrite.foreign;
    const draft = parseDraft(text);
    const other = readStoredPlan(draft);
    deleted = [...new Set([...deleted, ...readDeleted(draft)])];
    return {
      rows: restoreRows(draft, scope).filter((row) => row._unsynced && !ownEdits.has(editKey(row))),
      plan: isUnconfirmed(other) && other.text !== ownPlan ? other : undefined,
    };
  }

  /** Answers whether the device took the draft. */
  function persistDraft(scope = context.getActiveWorkdayScope() || heldScope): boolean {
    if (!scope || (heldScope && scope !== heldScope)) return false;
    const key = storageKey(scope);
    const before = store.read(key);
    const foreign = workOfOtherTabs(before, scope);
    const rows = withEditsOfOtherTabs(
      state.rows,
      foreign.rows.filter((row) => !deleted.includes(String(row.savedId))),
    );
    if (foreign.plan) plan.noteOtherTab(foreign.plan);
    const myPlan = plan.currentPlan();
    const foreignPlan = planOfOtherTab(myPlan, foreign.plan);
    standing.dayRevision = state.dayRevision ?? standing.dayRevision;
    const content = JSON.stringify({
      actorKey: workdayActorKey(),
      rows: rows.map(serializeDraftRow),
      ...storedPlan(foreignPlan ? { ...foreignPlan, sent: [...myPlan.sent, myPlan.base] } : myPlan),
      deleted: deleted.length ? deleted : undefined,
      legacyRecovery: myPlan.stage === "recovered" || rows.some((row) => row._legacyRecovery),
      ...standing,
    });
    // Every live read comes here, and an unchanged day is not worth a write to the disk.
    if (before === lastWrite?.text && content === lastWrite.content) return true;
    const text = `${content.slice(0, -1)},"savedAt":${context.now()}}`;
    const isStored = store.writeDraft(key, text);
    noteOwnWork(state.rows, myPlan);
    const stillForeign = { rows: foreign.rows.filter((edit) => rows.includes(edit)), plan: foreignPlan };
    lastWrite = { text, content: isStored ? content : undefined, foreign: stillForeign };
    return isStored;
  }

  /** The typed character is seen first. Whoever hides or leaves the page sooner writes the draft as well. */
  function persistAfterPaint(): void {
    const isCurrent = context.captureWriteOwner();
    void context.nextPaint().then(() => isCurrent() && persistDraft());
  }

  function noteDeleted({ savedId }: WorkdayRow): void {
    if (savedId !== null) deleted.push(String(savedId));
  }

  /** Another tab may have deleted it since this one looked. */
  function isDeletedHere(row: WorkdayRow): boolean {
    workOfOtherTabs(store.read(storageKey(row._workdayScope)), row._workdayScope);
    return deleted.includes(String(row.savedId));
  }

  /** After a read that changed nothing here: only another tab may have written meanwhile. */
  function followOtherTabs(scope: WorkdayScope): void {
    const isOwn = lastWrite?.content !== undefined && store.read(storageKey(scope)) === lastWrite.text;
    if (!isOwn) persistDraft(scope);
  }

  function saveDraft(): void {
    if (!persistDraft()) return;
    const written = lastWrite;
    // A later write has its own news for the badge.
    void context.draftsKept().then(() => lastWrite === written && showSaveState(context, "draft-saved"));
  }

  /** The revision of the day that the screen holds, if a saved copy of the given revision may lack some of it. */
  function revisionAheadOf(copyRevision: number): number | undefined {
    const held = state.dayRevision ?? standing.dayRevision;
    return held !== undefined && (standing.isAheadOfReads || held > copyRevision) ? held : undefined;
  }

  function cancelDraftSave(): void {
    context.clearTimer(timer);
  }

  /** Stores the draft in 250 ms. */
  function scheduleSave(): void {
    const isCurrent = context.captureWriteOwner();
    cancelDraftSave();
    timer = context.setTimer(() => isCurrent() && saveDraft(), DRAFT_PAUSE_MS);
  }

  /** A page that was hidden before the day was read leaves an empty one, which counts for nothing. */
  function hasStoredDraft(scope = defaultScope()): boolean {
    const draft = parseDraft(store.read(storageKey(scope)));
    return asText(draft.plan).trim() !== "" || restoreRows(draft, scope).some((row) => !rowIsEmpty(row));
  }

  function holdsUnsentWork(scope: WorkdayScope): boolean {
    const text = store.read(storageKey(scope));
    // Weeks of confirmed drafts are not parsed at every change of the day.
    if (!text || !/(_u|planU)nsynced":true/.test(text)) return false;
    const draft = parseDraft(text);
    const isUnsent = (row: WorkdayRow) => row._unsynced && (row.savedId !== null || !rowIsEmpty(row));
    return isUnconfirmed(readStoredPlan(draft)) || restoreRows(draft, scope).some(isUnsent);
  }

  const copied = new WeakMap<WorkdayRow, string>();

  /** For the operator's sake only: the app never reads a copy back, and never deletes one. */
  function keepRecoveryCopy(row: WorkdayRow): boolean {
    if (copied.get(row) === editKey(row)) return true;
    const scope = row._workdayScope;
    const copy = { actorKey: workdayActorKey(), scope, row: serializeDraftRow(row), savedAt: context.now() };
    const key = `${storageKey(scope)}:conflict:${row.savedId ?? "new"}:${newClientKey()}`;
    const isStored = store.tryWrite(key, JSON.stringify(copy));
    if (isStored) copied.set(row, editKey(row));
    return isStored;
  }

  return {
    workdayActorKey,
    storageKey,
    loadDraft,
    hasStoredDraft,
    persistDraft,
    noteDeleted,
    isDeletedHere,
    persistAfterPaint,
    followOtherTabs,
    saveDraft,
    scheduleSave,
    cancelDraftSave,
    keepRecoveryCopy,
    revisionAheadOf,
    /** The screen now holds a write that no read has shown yet, or is level with a live read again. */
    noteAheadOfReads(isAhead: boolean) {
      standing.isAheadOfReads = isAhead || undefined;
    },
    /** Names, once each, the other cities and dates whose edits still wait on this device. */
    tellOfUnsentDays: createOtherDaysNotice(context, () => store.storedScopes().filter(holdsUnsentWork)),
  };
}
