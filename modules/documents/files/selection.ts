// What is done with many files at once. They may lie on pages that nobody has opened.
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { accepted, exchange } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { fetchFile, saveFile } from "../../../lib/screen/files/download";
import { MEGABYTE } from "../../../lib/screen/files/intake";
import { type SavedEntry, savedArchive } from "../../../lib/screen/files/saved-archive";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { pluralize } from "../../../lib/text";
import { distinctNames, safeFileName } from "../../../lib/zip";
import type { Drive, DriveAction, Part } from "../context";
import type { PickedDocument } from "../picked";
import { pageUrl } from "../view";
import type { Step, Works } from "./works";

/**
 * Holds for both roads of downloadPicked, and is checked before any request or any reading from
 * the device. Exactly 500 documents still pass.
 */
const MOST_IN_ARCHIVE = 500;
/**
 * Counts only for an archive made on the device. It is compared with the sum of the files' sizes,
 * not with the size of the finished zip.
 */
const MOST_SAVED_BYTES = 200 * MEGABYTE;
const CHANGED = "Список изменился. Повторите выбор";

export function createSelection(drive: Drive, works: Works): Part {
  const { host, picked, view } = drive;
  const { docbSelbar } = findElements({ docbSelbar: "element" });

  /** All that the filter or the search matches. Nothing once the person looks at something else. */
  async function readMatching(step: Step) {
    // The address is fixed before the first request and compared after each reply. Another filter
    // or search gives another address, and the reading then ends with undefined, which pickAll
    // takes as nothing to do.
    const query = pageUrl(view);
    const isCurrent = host.capture();
    const found = new Map<string, PickedDocument>();
    // A count of -1 says that no page has been read yet, so the first page may bring any number.
    // Later pages must repeat it.
    let [cursor, count] = ["", -1];
    do {
      const url = pageUrl(view, { idsOnly: "1", pageSize: "200", cursor });
      const reply = accepted(
        await exchange(drive.transport, url, { cache: "no-store" }),
        "Не удалось выбрать документы",
      );
      if (!isCurrent() || query !== pageUrl(view)) return undefined;
      const matched = asNumber(asRecord(reply.matched).count);
      // The pages make one list only while the total stands still. If the first page says 450 and
      // the second 449, nothing is picked.
      if (count >= 0 && count !== matched) throw new Error(CHANGED);
      // A cursor that comes back unchanged would ask for the same page forever. The first request
      // has an empty cursor and skips this check.
      if (cursor && cursor === reply.nextCursor) throw new Error("Курсор не продвинулся");
      for (const { id, _offlineCurrent } of asRecords(reply.offlineRecords))
        found.set(asText(id), { id: asText(id), _offlineCurrent });
      [cursor, count] = [asText(reply.nextCursor), matched];
      step({ done: found.size, total: count });
    } while (cursor);
    // The map keeps one record for each id, so a document that came on two pages counts once. With
    // 450 announced and 449 different ids the selection would be incomplete, and it fails as a
    // whole.
    if (found.size !== count) throw new Error(CHANGED);
    return [...found.values()];
  }

  async function pickAll(): Promise<void> {
    const all = await works.run("pick", "Выбираем файлы…", readMatching);
    if (!all?.length) return;
    // The button works both ways: when everything that matches is picked already, a second press
    // drops it. Only the matching ids are named, so one unpicked match is enough to pick again.
    if (all.every(({ id }) => picked.has(id))) picked.drop(all.map(({ id }) => id));
    else picked.pick(all);
    drive.repaint();
  }

  // All or nothing: one copy that is missing or no longer valid stops the archive. Each `valid`
  // goes along with its file, because savedArchive asks again before it reads the bytes and once
  // more while zipping.
  async function savedSelection(ids: readonly string[]): Promise<Blob> {
    const free = distinctNames();
    const entries: SavedEntry[] = [];
    let bytes = 0;
    for (const id of ids) {
      const saved = await globalThis.TarkelPWA?.savedDocumentFile(id);
      if (!saved?.valid()) throw new Error("Один из выбранных файлов недоступен оффлайн. Архив не создан.");
      // The sizes are summed before savedArchive reads any content into memory. Files of 150 and
      // 60 MB stop at the second one, with 210 MB.
      bytes += saved.file.size;
      if (bytes > MOST_SAVED_BYTES) throw new Error("Оффлайн-архив ограничен 200 МБ. Выберите меньше файлов.");
      entries.push({
        name: free(safeFileName(saved.manifest.name || "документ")),
        file: saved.file,
        valid: saved.valid,
      });
    }
    return savedArchive([], entries);
  }

  async function downloadPicked(): Promise<void> {
    const ids = picked.records().map(({ id }) => id);
    if (ids.length > MOST_IN_ARCHIVE) {
      return host.toast("Один архив поддерживает до 500 файлов. Выберите меньше документов", "error");
    }
    const name = "documents.zip";
    const init = { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify({ ids }) };
    // Errors of either road end up in the toast of works.run. saveFile gets its blob only after
    // the awaited road has succeeded, so a failure saves no file.
    await works.run("archive", "Готовим архив…", async () => {
      saveFile(
        await (navigator.onLine ? fetchFile(host, "/api/documents/zip", name, init) : savedSelection(ids)),
        name,
      );
    });
  }

  function barHtml(count: number): Html {
    const rights = drive.rights();
    const act = (action: DriveAction, label: string, icon: string, kind?: "main") =>
      buttonHtml({ label, icon, kind, marks: { "data-docs-drive": action } });
    return bulkBarHtml({
      title: html`${count} ${pluralize(count, "документ", "документа", "документов")}`,
      actions: html`${act("pickAll", "Выбрать всё", "list-checks")}${rights.write && act("movePicked", "Переместить", "folder-input")}${rights.remove && act("removePicked", "Удалить", "trash-2")}
        ${buttonHtml({ label: "Снять", icon: "x", kind: "quiet", marks: { "data-docs-unpick": true } })}${act("downloadPicked", "Скачать zip", "download", "main")}`,
    });
  }

  return {
    onDrive: { pickAll, downloadPicked },
    // With nothing picked, the empty markup takes the bar away.
    paint: () => patch(docbSelbar, picked.size() > 0 ? barHtml(picked.size()) : html``),
  };
}
