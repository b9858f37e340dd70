/**
 * The ways out of a dialog: Escape, the backdrop, a `data-dialog-dismiss` button and Back. For one with a form, use
 * `createFormDialog`.
 *
 *   const modal = createModal(host, elements.receiptsDialog, { isLocked: () => uploads.isBusy() });
 *   modal.open();
 */
import type { Host } from "../../contracts/host";
import { closest, onBackdropClick } from "../dom/dom";
import { noteOpening } from "../dom/hands";
import { holdPlace, WORK_DONE } from "../dom/hold-place";
import { ignoreOpeningPress } from "../dom/opening-press";
import type { Form } from "./form";
import { hearOfAddresses } from "./kept-dialogs";
import { askBeforeUnload, type UnloadHost } from "./unload";

export type ModalHost = Pick<Host, "confirm"> & UnloadHost;

export interface ModalOptions {
  /** While true, nothing that the person does in the dialog closes it. */
  isLocked?(): boolean;
  /** While what was typed is being made into a write, its end. Another address waits for it. */
  preparation?(): Promise<void> | undefined;
  /** While true, closing asks first, and so do another address and a reload. */
  isDirty?(): boolean;
  /**
   * For a dialog that asks in its own way: takes the place of the question, dirty or not. It has to keep its input on the
   * device, since neither another address nor a reload asks for it.
   */
  mayClose?(): Promise<boolean>;
  /** False: a click beside the dialog does nothing. */
  backdrop?: boolean;
  /** Once per opening, however it was closed. */
  closed?(): void;
}

export interface Modal {
  open(): void;
  /** At once, without a question: what it was opened for is done. The next Enter does not open it again. */
  close(): void;
  /** As the person would. Answers whether it is closed, so it serves as a screen's `mayLeave`. */
  dismiss(): Promise<boolean>;
  isOpen(): boolean;
}

export const DISCARD_QUESTION = "Закрыть без сохранения? Введённые данные будут потеряны.";

/** For a form that stands in its screen, before it shows another record. False when the person would rather keep what is typed. */
export async function mayDiscard(
  { confirm }: Pick<Host, "confirm">,
  form: Pick<Form, "isDirty" | "isSending"> & Partial<Pick<Form, "preparation">>,
): Promise<boolean> {
  await form.preparation?.();
  return form.isSending() || !form.isDirty() || confirm(DISCARD_QUESTION);
}

export function createModal(host: ModalHost, dialog: HTMLDialogElement, options: ModalOptions = {}): Modal {
  const { signal } = host;
  let opening: { address: string; returnFocus(isDone: boolean): void; endHearing(): void } | undefined;
  /** The browser is closing it against our will. */
  let forcedShut = false;

  function finish(): void {
    if (!opening) return;
    const { returnFocus, endHearing } = opening;
    opening = undefined;
    endHearing();
    // The browser itself knows only the control that opened the dialog, and that may be gone.
    returnFocus(dialog.returnValue === WORK_DONE);
    options.closed?.();
  }

  function open(): void {
    if (dialog.open && opening) return;
    opening = { address: location.href, returnFocus: holdPlace(), endHearing: hearOfAddresses(giveWay) };
    dialog.returnValue = "";
    if (dialog.open) return;
    noteOpening(dialog);
    dialog.showModal();
  }

  function shut(ending: string): void {
    forcedShut = false;
    dialog.close(ending);
    finish();
  }

  const close = () => shut(WORK_DONE);

  async function dismiss(): Promise<boolean> {
    const asked = opening;
    if (!dialog.open) return true;
    if (options.isLocked?.()) return false;
    if (options.mayClose) {
      if (!(await options.mayClose())) return false;
    } else if (options.isDirty?.() && !(await host.confirm(DISCARD_QUESTION))) return false;
    if (opening === asked) shut("");
    return !dialog.open;
  }

  // A page may refuse only one Escape in a row, and a phone's back gesture likewise: the next closes the dialog.
  function onCancel(event: Event): void {
    // A file field's cancelled picker bubbles up under the same name.
    if (event.target !== dialog) return;
    event.preventDefault();
    if (event.cancelable) void dismiss();
    else forcedShut = Boolean(options.isLocked?.() || options.isDirty?.());
  }

  function onClose(): void {
    // The report comes some time after the close; by then the dialog may be open for another record.
    if (dialog.open) return;
    if (!forcedShut) return void finish();
    forcedShut = false;
    dialog.showModal();
    void dismiss();
  }

  const wouldLose = () => !options.mayClose && options.isDirty?.() === true;

  /**
   * Back, or a notice that opens its screen or city, works under a modal dialog, which would stay open inside a hidden
   * screen and lock the page. One that the new address itself has opened stays.
   */
  function giveWay(address?: string): Promise<boolean> | undefined {
    if (signal.aborted || opening?.address === address) return undefined;
    const asked = opening;
    const preparation = options.preparation?.();
    if (preparation) return preparation.then(() => (opening === asked && giveWay(address)) || true);
    if (wouldLose()) return dismiss();
    close();
    return undefined;
  }

  /** Spares the flicker of closing and opening again. */
  function holdEscape(event: KeyboardEvent): void {
    if (event.key === "Escape" && options.isLocked?.()) event.preventDefault();
  }

  function onClick(event: Event): void {
    if (closest(event, "[data-dialog-dismiss]")?.closest("dialog") !== dialog) return;
    event.stopPropagation();
    void dismiss();
  }

  ignoreOpeningPress(dialog, signal);
  dialog.addEventListener("cancel", onCancel, { signal });
  dialog.addEventListener("close", onClose, { signal });
  dialog.addEventListener("keydown", holdEscape, { signal });
  dialog.addEventListener("click", onClick, { signal });
  if (options.backdrop !== false) onBackdropClick(dialog, dismiss, signal);
  askBeforeUnload(host, () => dialog.open && (wouldLose() || options.isLocked?.() === true));

  return { open, close, dismiss, isOpen: () => dialog.open };
}
