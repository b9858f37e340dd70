import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { type Actions, bindActions } from "../../../lib/screen/actions";
import { createModal, type Modal } from "../../../lib/screen/modal";
import type { OpenChat } from "../service/service";

interface DialogPage {
  title: string;
  /** Called at every `repaint`; what is typed in its fields stays. */
  content(): Html;
  actions?: Actions;
  isWide?: boolean;
  /** While true, closing asks whether what was typed may be thrown away. */
  isDirty?(): boolean;
  closed?(): void;
}

/** The chat's one dialog. Another page takes the place of the one that is shown. */
export interface ChatDialog extends Pick<Modal, "dismiss" | "isOpen"> {
  /** Answers the dialog's element, to focus a field in it. */
  show(page: DialogPage): HTMLDialogElement;
  repaint(): void;
  close(): void;
  /** Taken before a wait: true while the same page is shown, or still none. */
  capture(): StillCurrent;
}

export function createDialog({ host }: OpenChat, element: HTMLDialogElement, signal: AbortSignal): ChatDialog {
  let page: DialogPage | undefined;
  let ending = new AbortController();

  function end(): void {
    const { closed } = page ?? {};
    page = undefined;
    ending.abort();
    patch(element, html``);
    closed?.();
  }

  const modal = createModal({ state: host.state, confirm: host.confirm, signal }, element, {
    isDirty: () => page?.isDirty?.() ?? false,
    closed: end,
  });

  function repaint(): void {
    if (!page) return;
    element.ariaLabel = page.title;
    patch(
      element,
      html`<div class="dialog-body"><div class="dialog-head"><h2 class="title">${page.title}</h2>
        <button class="btn btn-quiet btn-icon" type="button" aria-label="Закрыть" data-dialog-dismiss>${icon("x")}</button></div>
        ${page.content()}</div>`,
    );
  }

  signal.addEventListener("abort", () => element.open && modal.close());

  return {
    show(next) {
      if (page) end();
      patch(element, html``);
      page = next;
      ending = new AbortController();
      element.classList.toggle("dialog-wide", next.isWide === true);
      repaint();
      if (next.actions) bindActions(host, element, next.actions, AbortSignal.any([ending.signal, signal]));
      modal.open();
      return element;
    },
    repaint,
    dismiss: modal.dismiss,
    isOpen: modal.isOpen,
    close: () => element.open && modal.close(),
    capture() {
      const shown = page;
      return () => page === shown;
    },
  };
}
