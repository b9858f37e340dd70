// Copies on the device: of one file, or of a folder with all that is in it. They are used for a day.
import { accepted, exchange } from "../../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { saveFile } from "../../../lib/screen/files/download";
import { folderArchive } from "../../../lib/screen/files/saved-archive";
import type { Drive, Part } from "../context";
import { type DriveDocument, type DriveFolder, titleOf } from "../record";
import type { Works } from "./works";

/**
 * The storage is looked up at each use, so its absence fails the action that needs it and not the
 * building of the screen.
 */
function device() {
  const outbox = globalThis.TarkelPWA;
  if (!outbox) throw new Error("Оффлайн-хранилище недоступно");
  return outbox;
}

export function createCopies(drive: Drive, works: Works): Part {
  const { host, page } = drive;

  // The browser cache is bypassed, because keepFolder asks twice and compares the versions: a
  // cached second answer would hide a change. A manifest of another folder, or one not marked
  // complete, is refused.
  async function folderManifest(id: string) {
    const answer = await exchange(drive.transport, `/api/document-folders/${id}/offline-manifest`, {
      cache: "no-store",
    });
    const manifest = accepted(answer, "Полная папка недоступна");
    if (manifest.id !== id || manifest.complete !== true) throw new Error("Полная папка недоступна");
    return manifest;
  }

  function keepDocument(document: DriveDocument): Promise<unknown> {
    return works.run(`keep ${document.id}`, `Сохраняю «${titleOf(document)}» на устройство`, async () => {
      if (!(await device().keepDocumentFile(document.id))) throw new Error("Файл недоступен");
      host.toast("Файл сохранён на устройстве на 24 часа", "success");
    });
  }

  // The order matters: manifest, every file, manifest again, and only then the folder itself. A
  // folder is thus recorded only after all its files were stored in the versions that the manifest
  // lists.
  function keepFolder({ id, name }: DriveFolder): Promise<unknown> {
    return works.run("keep folder", `Сохраняю папку «${name}» на устройство`, async (step) => {
      if (!navigator.onLine) throw new Error("Для сохранения полной папки нужно подключение");
      const manifest = await folderManifest(id);
      const files = asRecords(manifest.files);
      for (const [done, file] of files.entries()) {
        step({ done, total: files.length });
        const saved = await device().keepDocumentFile(asText(file.id));
        // A missing copy fails here too: its version is undefined, and should the manifest have
        // none either, the second half still catches it.
        if (saved?.manifest.version !== file.version || !saved?.valid()) {
          throw new Error("Файл изменился или недоступен. Полная папка не сохранена");
        }
      }
      // Files may be added or removed while the copying runs, which the checks of single files
      // cannot notice. A different folder version stops the saving.
      if ((await folderManifest(id)).version !== manifest.version) {
        throw new Error("Содержимое папки изменилось. Повторите сохранение");
      }
      const folder = await device().keepDocumentFolder(manifest);
      if (!folder?.valid()) throw new Error("Полная папка не сохранена");
      host.toast("Полная папка с подпапками сохранена на устройстве на срок до 24 часов", "success");
    });
  }

  // A copy that is absent and one that is no longer valid end in different messages, and neither
  // reaches the download.
  async function openSavedFile(id: string): Promise<void> {
    const saved = await device().savedDocumentFile(id);
    if (!saved) throw new Error("Файл не сохранён или истёк срок оффлайн-доступа");
    if (!saved.valid()) throw new Error("Истёк срок оффлайн-доступа");
    saveFile(saved.file, asText(saved.manifest.name) || "документ");
  }

  function downloadSavedFolder(id: string): Promise<unknown> {
    return works.run("archive", "Готовим архив…", async () => {
      const folder = await device().savedDocumentFolder(id);
      if (!folder?.valid()) throw new Error("Полная папка не сохранена или срок доступа истёк");
      saveFile(await folderArchive(folder), folder.manifest.name);
    });
  }

  bindActions(host, page, {
    click: {
      /** With a network the link leads to the server as any other. */
      "docs-file"(kind, link, event) {
        // The id is the fourth piece of the path: "/api/documents/42/download" splits into "",
        // "api", "documents", "42", "download".
        const id = link.getAttribute("href")?.split("/")[3];
        if (navigator.onLine || !id) return undefined;
        // This must come before any waiting, as the browser follows the link once the event has
        // been handled.
        event.preventDefault();
        if (kind === "folder") return downloadSavedFolder(id);
        // Opening a single file does not pass through works.run, so its errors are turned into a
        // toast here.
        return openSavedFile(id).catch((error) => host.toast(errorMessage(error, "Ошибка"), "error"));
      },
    },
  });

  return { onDocument: { keep: keepDocument }, onFolder: { keep: keepFolder } };
}
