// One press of «Сохранить»: first the expense, then each of its files to the id that it got.

import type { ExpenseFields } from "../../../contracts/expenses";
import type { Host } from "../../../contracts/host";
import { filesText } from "../../../lib/domain/counts";
import { dottedDate } from "../../../lib/domain/dates";
import type { Outcome } from "../../../lib/screen/outcome";
import { pluralize } from "../../../lib/text";
import { withProblems } from "../files/summaries";
import type { ExpenseUploader } from "../files/upload";
import { shareDeleteStaged } from "../inbox/staged";
import { type Draft, filesOfCreation, mayHaveArrived, namedCity } from "./draft";
import { createEntryWriter } from "./entry-write";
import type { SentCreations } from "./sent-creation";

/** What a submit asks of the dialog, which may be edited, closed or opened anew while it waits. */
export interface SubmitView {
  isShown(): boolean;
  /** Shown, and its fields and files are those of the press. */
  isUnchanged(): boolean;
  /** The outbox has these. */
  handedOver(files: readonly File[]): void;
  /** From now on what the form holds is the saved record's. */
  adopt(): void;
  showUploading(): void;
  showFiles(files: readonly File[]): void;
  /** All else is saved, and the person hears of these. */
  savedWithout(files: readonly File[]): void;
  close(): void;
}

function successText({ kind, isOwn }: Draft, { date }: ExpenseFields, fileCount: number, city: string): string {
  if (!isOwn)
    return kind === "ad" ? "Расход Ад исправлен и отправлен повторно" : "Расход исправлен и отправлен повторно";
  const added = kind === "ad" ? `Расход Ад добавлен на ${dottedDate(date)}` : `Расход добавлен на ${dottedDate(date)}`;
  return [added, fileCount && filesText(fileCount), city].filter(Boolean).join(" · ");
}

function waitingText(count: number): string {
  return `Расход сохранён · ${count} ${pluralize(count, "чек ждёт", "чека ждут", "чеков ждут")} отправки`;
}

export function createSubmit(host: Host, uploader: ExpenseUploader, creations: SentCreations) {
  const writeEntry = createEntryWriter(host);

  /** Once the dialog is closed nobody can send its files again, so from then on they go on like a card's. */
  async function attachFiles(draft: Draft, files: readonly File[], view: SubmitView) {
    const result = await uploader.finbUploadFilesFor(draft.editId, files, {
      isHeld: view.isShown,
      isWanted: (file) => draft.files.includes(file),
      onFile: () => view.isShown() && view.showUploading(),
    });
    if (result.uploaded.length) draft.hasWritten = true;
    const stagedIds = [...result.uploaded, ...result.queued].flatMap((file) => draft.stagedIds.get(file) ?? []);
    void shareDeleteStaged(host, stagedIds);
    return result;
  }

  async function finish(draft: Draft, values: ExpenseFields, files: readonly File[], view: SubmitView): Promise<void> {
    // Those that the form still has go with the expense, should the page go now.
    const wanted = files.filter((file) => draft.files.includes(file));
    await uploader.hold(draft.editId, wanted);
    view.handedOver(wanted);
    if (view.isShown() && !view.isUnchanged()) {
      return host.toast("Расход сохранён; изменённый черновик и файлы оставлены", "info");
    }
    const { queued, failed, problems, uncertain } = await attachFiles(draft, files, view);
    if (!view.isShown()) {
      // Closing asked nothing, so what was added during the save goes with the expense as well.
      const isLate = (file: File) => !files.includes(file);
      const late = await attachFiles(draft, draft.files.filter(isLate), view);
      const count = queued.length + late.queued.length;
      const text = count ? waitingText(count) : "Расход сохранён; текущий черновик не изменён";
      return host.toast(...withProblems([text, "info"], [...problems, ...late.problems]));
    }
    if (uncertain) return host.toast("Расход сохранён; подтверждение файла не получено — файлы оставлены", "info");
    if (!view.isUnchanged()) {
      return host.toast(...withProblems(["Расход сохранён; текущий черновик и файлы не изменены", "info"], problems));
    }
    if (failed.length) {
      view.showFiles(failed);
      if (draft.hasWritten) view.savedWithout(failed);
      const text = draft.hasWritten
        ? `Расход сохранён, но не загрузилось файлов: ${failed.length}. Повтори сохранение — отправятся только они.`
        : "Не удалось прикрепить чек — расход не отправлен повторно";
      return host.toast(...withProblems([text, "error"], problems));
    }
    view.close();
    host.toast(successText(draft, values, files.length, namedCity(host.state, draft)), "success");
  }

  /** Answers only a write that failed, for the form to show. Every other end is told here. */
  return async function submitExpense(
    draft: Draft,
    values: ExpenseFields,
    view: SubmitView,
  ): Promise<Outcome | undefined> {
    let { files } = draft;
    // Closing the form takes nothing back: nobody would learn that the expense was never sent.
    const isCurrent = () => !view.isShown() || view.isUnchanged();
    async function holdFiles(): Promise<boolean> {
      if (!draft.editId) creations.leaving(draft, values);
      draft.restoredFiles = filesOfCreation(draft, values);
      await uploader.hold(draft.editId || `local-${draft.clientKey}`, draft.restoredFiles);
      view.handedOver(draft.restoredFiles);
      return isCurrent();
    }
    /** The earlier expense keeps its receipts: the outbox sends them to it. */
    async function partFiles(earlierId: string): Promise<void> {
      const unkept = await uploader.letGo(draft.restoredFiles, "handOver");
      const { problems } = await uploader.finbUploadFilesFor(earlierId, unkept);
      if (problems.length) throw new Error(problems.join(" · "));
      const isOfNext = (file: File) => !draft.restoredFiles.includes(file);
      files = files.filter(isOfNext);
      view.showFiles(draft.files.filter(isOfNext));
    }
    const written = await writeEntry(draft, values, { isCurrent, leaving: holdFiles, parting: partFiles });
    if (draft.hasWritten || !draft.unanswered.length) creations.settle(draft);
    if (draft.hasWritten) {
      view.adopt();
      void uploader.sendRefused(draft.clientKey);
    }
    if (written !== "unchanged" && written?.kind !== "accepted") {
      if (!mayHaveArrived(draft)) await uploader.letGo(draft.files, "drop");
      return written;
    }
    if (draft.hasWritten || files.length) await finish(draft, values, files, view);
    else host.toast("Измени сумму, дату, категорию, описание или добавь чек", "warn");
    return undefined;
  };
}
