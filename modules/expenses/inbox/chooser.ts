// Asks where the files from the phone's share sheet belong.
import type { ExpenseFileRecord } from "../../../contracts/expense-files";
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import { MAX_EXPENSE_FILES, TOO_MANY_FILES } from "../files/limits";
import { fileIcon, shortName } from "../files/records";
import { withProblems } from "../files/summaries";
import { readStaged, type SharedFileDownload, shareDeleteStaged, shareDownloadStaged } from "./staged";

/**
 * Called once the dialog has closed, with at least one downloaded file and a kind other than
 * "docs". The problems are passed on for the receiver to show.
 */
type Place = (downloaded: readonly SharedFileDownload[], kind: string, problems: string[]) => void;

function chipHtml({ name, mime }: ExpenseFileRecord) {
  return html`<li class="expense-file">${fileIcon(mime)}<span class="expense-file-name">${typed(shortName(name))}</span></li>`;
}

export function createChooser(host: Host, place: Place): () => Promise<boolean> {
  const elements = findElements({
    shareStagedDialog: "dialog",
    shareStagedTitle: "element",
    shareStagedHint: "element",
    shareStagedFiles: "element",
    shareStagedTargets: "fieldset",
  });
  const { shareStagedDialog: dialog, shareStagedTargets: targets } = elements;
  const modal = createModal(host, dialog);
  // What the latest offer has read. A choice works from this list and does not read the staged
  // files again.
  let items: ExpenseFileRecord[] = [];

  /** The screen shows where they land, and there what did not get through is sent again. */
  async function shareFilesToDocuments(downloaded: readonly SharedFileDownload[], problems: string[]): Promise<void> {
    await host.navigate("documents");
    // Only files handed back here count as uploaded. Without an answer the list is empty, so none
    // of them is deleted from the staged ones.
    const safe = (await globals.docsUploadFiles(downloaded.map(({ file }) => file))) ?? [];
    if (problems.length) host.toast(problems.join(" · "), "error");
    // Offered again with the next shared file, they would be uploaded twice.
    const uploaded = downloaded.filter(({ file }) => safe.includes(file));
    await shareDeleteStaged(
      host,
      uploaded.map(({ stagedId }) => stagedId),
    );
  }

  async function choose(kind: string): Promise<void> {
    const isExpense = kind !== "docs";
    // No second target can be pressed while the files are being downloaded.
    targets.disabled = true;
    // An expense takes only the first files up to its limit, so the rest are not even downloaded.
    // Documents take them all.
    const taken = isExpense ? items.slice(0, MAX_EXPENSE_FILES) : items;
    const { downloaded, problems } = await shareDownloadStaged(host, taken, isExpense);
    targets.disabled = false;
    // Closing the dialog during the download cancels the choice: nothing is placed, and nothing is
    // deleted here.
    if (!modal.isOpen()) return;
    // The dialog stays open with its targets enabled again, so the person can retry. If only some
    // files came through, the choice goes on with those.
    if (!downloaded.length) return host.toast(...withProblems(["Не удалось получить файлы", "error"], problems));
    modal.close();
    if (!isExpense) return shareFilesToDocuments(downloaded, problems);
    // The limit is checked against the whole offer, since the taken files are already cut to it.
    // Nothing is deleted on this path: the staged ids travel with the files, and the submit
    // deletes them once the files are uploaded or queued.
    place(downloaded, kind, items.length > MAX_EXPENSE_FILES ? [...problems, TOO_MANY_FILES] : problems);
  }

  bindActions(host, dialog, { click: { "share-target": choose } });

  // Answers whether there was anything to ask about. It resolves as soon as the dialog is open and
  // does not wait for the choice.
  return async function offerSharedFiles() {
    items = await readStaged(host);
    if (!items.length) return false;
    paintText(elements.shareStagedTitle, items.length > 1 ? "Прикрепить файлы" : "Прикрепить файл");
    paintText(elements.shareStagedHint, `Из «Поделиться» пришло файлов: ${items.length}. Куда прикрепить?`);
    paint(elements.shareStagedFiles, html`${items.map(chipHtml)}`);
    modal.open();
    return true;
  };
}
