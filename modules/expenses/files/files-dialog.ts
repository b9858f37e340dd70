// The files of a saved expense: the dialog that lists them, and uploads from it or from a card.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { asNumber } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { bindFileIntake } from "../../../lib/screen/files/intake";
import { createModal } from "../../../lib/screen/modal";
import { report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { askBeforeUnload } from "../../../lib/screen/unload";
import { MAX_EXPENSE_FILES, RECEIPT_TYPES, TOO_MANY_FILES } from "./limits";
import { filesHtml } from "./list";
import { announceFileChange, filesPath, parseFiles } from "./records";
import { boardSummary, classicSummary, withProblems } from "./summaries";
import type { ExpenseUploader } from "./upload";
import { countQueuedExpenseFiles } from "./waiting";

/**
 * The parts share three variables: whose files are shown, how far an upload is, and what waits on
 * the device. Uploads, reads and outbox changes set their own piece and end in `repaint`, which
 * builds the whole body from all three.
 */
export function createFilesDialog(host: Host, uploader: ExpenseUploader) {
  const { finbFilesDialog: dialog, finbFilesBody: body } = findElements({
    finbFilesDialog: "dialog",
    finbFilesBody: "element",
  });
  const remove = createCommand(host, { failure: "Не удалось удалить файл" });
  // Asked anew at every paint and intake. Where no observer mode is present the answer is true.
  const mayChange = () => !globalThis.TarkelObserverMode?.isReadOnly();
  /** Empty while the dialog is closed. */
  let shownId = "";
  // Not empty exactly while an upload runs. It is the add button's text, the lock against a second
  // upload and the reason to ask before the page is left.
  let progress = "";
  let waitingCounts = new Map<string, number>();

  const list = createRead(host, {
    url: () => (shownId ? filesPath(shownId) : undefined),
    bare: true,
    parse: (reply) => ({ items: parseFiles(reply.items), missing: asNumber(reply.missing) }),
    // Only warns about broken links; the list itself is drawn by `repaint`. The check passes over
    // both absent data and a count of 0.
    paint(data) {
      if (!data?.missing) return;
      host.toast("Повреждённая старая привязка чека убрана из списка. Файл можно прикрепить повторно.", "warn");
    },
    onStatus: repaint,
    failure: "Не удалось загрузить файлы",
  });

  const modal = createModal(host, dialog, {
    // The id is emptied first, so a reply or an outbox event that comes late finds nothing to
    // paint.
    closed() {
      shownId = "";
      list.clear();
    },
  });

  function repaint(): void {
    if (!shownId) return;
    // A list already held wins over a failed status, so the failure text appears only when there
    // is nothing to show.
    const items = list.data?.items ?? (list.status.failure ? "failed" : "loading");
    const waiting = waitingCounts.get(shownId) ?? 0;
    patch(body, filesHtml({ expenseId: shownId, items, waiting, progress, mayChange: mayChange() }));
  }

  async function refresh(): Promise<void> {
    if (!shownId) return;
    // Started before the count is awaited, so both run together and the waiting note need not wait
    // for the network. Awaited last, so callers go on only when both are in.
    const listing = list.reload();
    waitingCounts = await countQueuedExpenseFiles();
    repaint();
    await listing;
  }

  function showProgress(text: string): void {
    progress = text;
    repaint();
  }

  /** The files stay with the expense that they began with, whichever the dialog shows meanwhile. */
  async function upload(expenseId: string, files: readonly File[], summaryOf: typeof boardSummary) {
    if (!expenseId || !files.length) return undefined;
    // No `await` comes before this check, and the uploader reports the first place as soon as it
    // is called, so two quick calls cannot both pass. The second gets undefined, as an empty
    // choice does.
    if (progress) return void host.toast("Дождись окончания загрузки файла", "warn");
    const taken = files.slice(0, MAX_EXPENSE_FILES);
    const result = await uploader
      .finbUploadFilesFor(expenseId, taken, {
        onFile: (place) => showProgress(taken.length > 1 ? `Загружаю ${place}/${taken.length}…` : "Загружаю…"),
      })
      .finally(() => showProgress(""));
    const leftOut = taken.length < files.length ? [TOO_MANY_FILES] : [];
    host.toast(...withProblems(summaryOf(result), [...result.problems, ...leftOut]));
    // Reads the expense that is on view now, which need not be the one the files went to.
    await refresh();
    return result;
  }

  async function deleteFile(fileId: string, control: HTMLElement): Promise<void> {
    // Path and name are taken before the question is asked, since the dialog may show another
    // expense by the time it is answered.
    const path = filesPath(shownId, fileId);
    const name = list.data?.items.find(({ id }) => id === fileId)?.name;
    if (!(await host.confirm(`Удалить файл чека «${name || "файл"}»?`))) return;
    const outcome = await remove.send({ path, method: "DELETE", control });
    if (!report(host, outcome, "Файл удалён")) return;
    if (outcome.kind === "accepted") announceFileChange(outcome.reply);
    await refresh();
  }

  const intake = bindFileIntake(host, dialog, {
    limits: RECEIPT_TYPES,
    isAllowed: mayChange,
    take: (files) => upload(shownId, files, boardSummary),
  });
  bindActions(host, dialog, {
    click: {
      "finb-file-add": () => intake.choose(),
      "finb-file-del": deleteFile,
      "finb-file-retry": () => globalThis.TarkelPWA?.flushQueue(),
    },
  });
  // Something was stored, sent or refused, so both the count and the list may be out of date.
  // While the dialog is closed `refresh` returns at once.
  addEventListener("tarkel:pwa-outbox-changed", refresh, { signal: host.signal });
  askBeforeUnload(host, () => progress !== "");

  return {
    // The id has to be set first: the list's address and `repaint` both depend on it.
    finbOpenFiles(id: string): Promise<void> {
      shownId = id;
      modal.open();
      return refresh();
    },
    // Files that wait on the device count as taken, failed ones do not. With 3 attached, 1 queued
    // and 1 failed the answer is 4; an upload that did not start gives 0.
    async finbUploadFiles(id: string, files: readonly File[]): Promise<number> {
      const result = await upload(id, files, boardSummary);
      return result ? result.uploaded.length + result.queued.length : 0;
    },
    // True when no file failed, even if some still wait. An upload that did not start gives
    // undefined, which is not 0, hence false.
    uploadExpenseReceiptFile: async (id: string, files: readonly File[]) =>
      (await upload(id, files, classicSummary))?.failed.length === 0,
  };
}
