// A month is closed only from a preview that was read for this very opening of the dialog.
import type { MonthClosureStatus } from "../../../contracts/director";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { asRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { enterCity } from "../../../lib/screen/enter-city";
import { createModal } from "../../../lib/screen/modal";
import { report } from "../../../lib/screen/outcome";
import type { Read } from "../../../lib/screen/read";
import { closureDialogHtml } from "./preview";
import { CLOSURE_PATH, createStatusRead, mayBeClosed } from "./status";

interface DialogOptions {
  isReadOnly(): boolean;
  /** A closure was sent; whatever came of it, the card must read its month again. */
  sent(): unknown;
  /** Shows another month on the card. */
  choose(month: string): void;
}

/**
 * Made anew each time the dialog opens. Comparing the object itself shows after a wait whether the
 * dialog is still on the same opening.
 */
interface Opening {
  month: string;
  preview: Read<MonthClosureStatus>;
  isCurrent: StillCurrent;
}

/**
 * A closure without a report is still a closure, so the text says that the month is closed either
 * way. Any format other than "pdf" is called HTML.
 */
function closedText(reply: Reply): string {
  const { ok, format } = asRecord(reply.report);
  if (!ok) return "Месяц закрыт · отчёт не сгенерировался (см. Документы позже)";
  return `Месяц закрыт · 📄 отчёт (${format === "pdf" ? "PDF" : "HTML"}) в Документах`;
}

/**
 * The dialog's contents depend on `opening` alone, and each change goes through `paint`. Closing
 * the modal ends in `forget`, whichever way it was closed.
 */
export function createClosureDialog(host: Host, { isReadOnly, sent, choose }: DialogOptions) {
  const { mclDialog } = findElements({ mclDialog: "dialog" });
  const closing = createCommand(host, { failure: "Ошибка", keyField: false });
  const modal = createModal(host, mclDialog, { isLocked: closing.isSending, closed: forget });
  let opening: Opening | undefined;

  // Data marked with `savedAt` may be looked at but not confirmed. The rights are asked each time,
  // as they can change while the dialog is open.
  function canConfirm({ preview }: Opening): boolean {
    return (
      !isReadOnly() && preview.status.savedAt === undefined && preview.data !== undefined && mayBeClosed(preview.data)
    );
  }

  function paint(): void {
    if (!opening) return void patch(mclDialog, html``);
    const { month, preview } = opening;
    const shown = { status: preview.data, error: preview.status.failure?.message };
    patch(
      mclDialog,
      closureDialogHtml({ month, ...shown, canConfirm: canConfirm(opening), isClosing: closing.isSending() }),
    );
  }

  // The opening is dropped before its read is cleared, so a repaint in between finds nothing to
  // draw and leaves the dialog empty.
  function forget(): void {
    const ended = opening;
    opening = undefined;
    ended?.preview.clear();
  }

  // The opening must exist before the first paint, which then shows the waiting text until the
  // preview arrives. The read repaints through the same `paint`.
  function mclOpenDialog(month: string): Promise<boolean> {
    opening = { month, preview: createStatusRead(host, month, paint, "1"), isCurrent: host.capture() };
    paint();
    modal.open();
    return opening.preview.load();
  }

  // The opening is held in `asked` across the wait, because `opening` may by then be gone or
  // belong to another month.
  async function mclConfirmClose(): Promise<unknown> {
    const asked = opening;
    if (!asked?.isCurrent() || !canConfirm(asked))
      return host.toast("Статус месяца изменился. Открой подтверждение заново.", "error");
    const { preview: expectedPreview, preconditions } = asked.preview.data ?? {};
    // What the person saw travels with the request. If the figures have moved since, the closure
    // is refused and the new ones are shown for another confirmation.
    const seen = { expectedPreview, expectedPending: preconditions?.pending_expenses };
    const sending = closing.send({ path: CLOSURE_PATH, body: { month: asked.month, ...seen } });
    // Painted after the send has begun, so that both the confirm and the cancel buttons are drawn
    // disabled while it runs.
    paint();
    const outcome = await sending;
    paint();
    const isCurrent = opening === asked && asked.isCurrent() && !isReadOnly();
    if (outcome.kind !== "accepted") {
      report(host, outcome);
      // A closure whose reply was lost may have been made, and a refused one has a new reason to show.
      return isCurrent && Promise.all([asked.preview.refresh(), sent()]);
    }
    // An accepted closure is not presented as this dialog's success once the context has changed.
    // The modal is left alone, since it may already show another opening.
    if (!isCurrent)
      return host.toast("Закрытие отправлено — контекст изменился, проверьте результат после обновления", "warn");
    modal.close();
    host.toast(closedText(outcome.reply));
    return sent();
  }

  // The city and date come from the button's data attributes. The dialog is closed before the move
  // to that day.
  function goToDay({ city = "", date }: DOMStringMap): Promise<boolean> {
    modal.close();
    return enterCity(host, city, "today", date);
  }

  function goToMonth(month: string): void {
    modal.close();
    choose(month);
  }

  bindActions(host, mclDialog, {
    click: {
      "mcl-confirm": mclConfirmClose,
      "mcl-first": goToMonth,
      "mcl-go": (_value, button) => goToDay(button.dataset),
    },
  });
  return { mclOpenDialog, close: modal.close };
}
