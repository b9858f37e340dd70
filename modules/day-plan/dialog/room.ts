// The one dialog and the editor in it: opening, changing the date and closing.
import type { DayPlanTarget } from "../../../contracts/day-plan";
import { sleep, warnOnFailure } from "../../../lib/async";
import { isCalendarDate } from "../../../lib/domain/dates";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import { createModal } from "../../../lib/screen/modal";
import { createAfterwork } from "../afterwork";
import { endEditor, flush } from "../autosave";
import { editingField, fieldOf } from "../editing";
import { currentActorKey, planOptions } from "../options";
import { discardRefused } from "../outbox";
import { failureText, readOwner } from "../reads";
import { type DayPlanEditorState, type EditorPlace, hasUnconfirmed, isCurrent, newEditor } from "../state";
import { persist } from "../stored";
import { directory } from "../view/directory";
import { showLoadError, showLoading } from "../view/loading";
import { weather } from "../view/weather";
import { loadEditor } from "./load";
import { createStyleCheck } from "./styles";

const LOOK_AGAIN_MS = 50;
const NOT_APPROVED = "Одобрение плана не изменено: изменения ещё сохраняются. Открой план позже и отметь снова";

export interface PlanRoom {
  editor(): DayPlanEditorState | undefined;
  /** False when it was refused, overtaken or failed. */
  open(target: DayPlanTarget): Promise<boolean>;
  changeDate(state: DayPlanEditorState, date: string): Promise<void>;
  /** As the person would. Answers whether the dialog is closed. */
  close(): Promise<boolean>;
  closeWithoutWaiting(state: DayPlanEditorState): void;
  /** Goes on sending what closed editors have left on the device. */
  sendKept(): Promise<void>;
}

function askBeforeLeaving(state: DayPlanEditorState): void {
  editingField(state)?.blur();
  state.closePrompt = true;
  persist(state);
  state.view.render(state);
  state.dialog.querySelector<HTMLElement>("[data-dp-keep-editing]")?.focus();
}

/** Leaving the field sends what was typed into it. On a good line it arrives before there is anything to ask about. */
async function finishTyping(state: DayPlanEditorState): Promise<void> {
  editingField(state)?.blur();
  state.refresh?.abort();
  if (state.timer) await flush(state);
  const end = performance.now() + AT_ONCE_MS;
  const isOnItsWay = () => navigator.onLine && isCurrent(state) && state.pending?.queued && performance.now() < end;
  while (state.running || isOnItsWay()) await (state.running ?? sleep(LOOK_AGAIN_MS));
}

export function createRoom(place: EditorPlace): PlanRoom {
  const { host, dialog } = place;
  const isStyleReady = createStyleCheck(dialog);
  const afterwork = createAfterwork(host, open);
  let editor: DayPlanEditorState | undefined;
  let newestRequest = 0;
  let opener: Element | null = null;

  /** An editor that never showed its plan has nothing to ask about: the device's record stays as it is. */
  const holdsWork = () => Boolean(editor && !editor.opening && hasUnconfirmed(editor));

  const modal = createModal(host, dialog, {
    backdrop: false,
    isDirty: holdsWork,
    async mayClose() {
      const state = editor;
      if (!state) return true;
      await finishTyping(state);
      if (state !== editor) return false;
      if (holdsWork()) askBeforeLeaving(state);
      return !holdsWork();
    },
    closed() {
      if (editor) endEditor(editor);
      if (typeof editor?.approvalAsked === "boolean") host.toast(NOT_APPROVED, "warn");
      editor = undefined;
      void afterwork.resume();
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true });
    },
  });
  host.signal.addEventListener("abort", () => editor && endEditor(editor));

  /** A queued command alone is safe on the device and does not keep its editor. */
  function mustStay(state: DayPlanEditorState): boolean {
    return !state.opening && !state.workdayBlocked && Boolean(state.drafts.size || state.replacement || state.failure);
  }

  async function show(state: DayPlanEditorState, isOwned: () => boolean): Promise<boolean> {
    const isWanted = () => isCurrent(state) && isOwned();
    showLoading(state);
    try {
      await loadEditor(state, isWanted, (options) => afterwork.giveUp(options, state.life.signal));
    } catch (error) {
      if (isWanted()) {
        showLoadError(state, failureText(error));
        return false;
      }
    }
    if (state.opening && editor === state) modal.close();
    if (state.opening) return false;
    // A sum that is typed at once would go nowhere, and the Enter after it would close the plan.
    if (state.options.focus === "city-plan") fieldOf(dialog, "teamPlan")?.focus({ preventScroll: true });
    void directory(state);
    void weather(state);
    // The editor before this one may have left something.
    void afterwork.resume();
    return true;
  }

  async function open(target: DayPlanTarget): Promise<boolean> {
    const options = planOptions(target);
    if (!options.city) return false;
    const request = ++newestRequest;
    const isOwned = readOwner(host, () => options.actorKey === currentActorKey());
    const isStyled = await isStyleReady();
    while (editor?.running) await editor.running;
    if (request !== newestRequest || !isOwned()) return false;
    if (editor && mustStay(editor)) {
      askBeforeLeaving(editor);
      return false;
    }
    if (!isStyled) {
      host.toast("Не удалось загрузить оформление плана. Обновите CRM и повторите.", "error");
      return false;
    }

    if (editor) endEditor(editor);
    else opener = document.activeElement;
    editor = newEditor(place, options);
    modal.open();
    return show(editor, isOwned);
  }

  async function changeDate(state: DayPlanEditorState, date: string): Promise<void> {
    if (date === state.options.date) return;
    if (isCalendarDate(date)) {
      await finishTyping(state);
      if (!isCurrent(state)) return;
      if (!hasUnconfirmed(state)) return void (await open({ ...state.options, date, afterClose: false }));
      state.cardError = state.pending?.durableAttempt
        ? "Дождитесь подтверждения команды или закройте форму с сохранением очереди."
        : "Сначала сохраните изменения или выйдите без сохранения.";
      state.view.render(state);
    }
    const field = fieldOf(dialog, "planDate");
    if (field) field.value = state.options.date;
  }

  /** A command in the outbox may have been applied already. Only the queue can cancel it, so everything stays. */
  function closeWithoutWaiting(state: DayPlanEditorState): void {
    if (!state.pending?.durableAttempt) {
      warnOnFailure("[day plan] a refused command stays in the queue", () => discardRefused(state));
      state.drafts.clear();
      Object.assign(state, { pending: null, refused: null, replacement: null });
    }
    modal.close();
  }

  return {
    editor: () => editor,
    open,
    changeDate,
    close: modal.dismiss,
    closeWithoutWaiting,
    sendKept: afterwork.resume,
  };
}
