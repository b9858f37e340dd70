// Asks where the files from the phone's share sheet belong.
import type { ExpenseFileRecord } from "../../../contracts/expense-files";
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import { MAX_EXPENSE_FILES, TOO_MANY_FILES } from "../files/limits";
import { fileIcon, shortName } from "../files/records";
import { withProblems } from "../files/summaries";
import { readStaged, type SharedFileDownload, shareDownloadStaged } from "./staged";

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
  let items: ExpenseFileRecord[] = [];

  async function choose(kind: string): Promise<void> {
    targets.disabled = true;
    const { downloaded, problems } = await shareDownloadStaged(host, items.slice(0, MAX_EXPENSE_FILES));
    targets.disabled = false;
    if (!modal.isOpen()) return;
    if (!downloaded.length) return host.toast(...withProblems(["Не удалось получить файлы", "error"], problems));
    modal.close();
    place(downloaded, kind, items.length > MAX_EXPENSE_FILES ? [...problems, TOO_MANY_FILES] : problems);
  }

  bindActions(host, dialog, { click: { "share-target": choose } });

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
