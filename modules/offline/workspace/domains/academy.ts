/*
 * Draws saved academy replies as text to read, with controls for the files that can be kept. The
 * fields of a reply decide what appears, so one reply may give a certificate, a lesson and a list
 * together; the editor's read is the exception and gives a single button. The media store is
 * loaded when a lesson has a manifest, is told of that lesson before its controls are added, and
 * is revoked when the drawing is released.
 */
import { html } from "../../../../lib/dom/html";
import { globals } from "../../../../lib/globals";
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import { lessonTextHtml } from "../../../../lib/screen/lesson-text";
import { buttonHtml } from "../../../../lib/screen/look/controls";
import type { Desk, SectionForms } from "../desk";
import { addEntry, addLine, type Row } from "./listing";
import { addFileControls, type FileTexts } from "./stored-file";
import { momentText } from "./words";

const EDITOR_READ = "/api/academy/admin/content";

const FILE_TEXTS: FileTexts = {
  labels: {
    save: "Сохранить файл урока",
    open: "Открыть сохранённый файл урока",
    remove: "Удалить местную копию файла урока",
  },
  done: {
    save: "Файл урока сохранён",
    open: "Открыта сохранённая версия урока",
    remove: "Местная копия удалена",
  },
  failure: "Файл недоступен",
  download: () => ({ label: "Скачать сохранённый файл", extension: "" }),
};

function addEditorDoor(place: Element, desk: Desk): void {
  const entry = addEntry(place, "Редактор учебных материалов");
  entry.insertAdjacentHTML("beforeend", buttonHtml({ label: "Открыть сохранённый редактор" }).markup);
  entry.querySelector("button")?.addEventListener("click", () => {
    void desk.leaveFor(() => globals.openOfflineAdmin?.(), "Сохранённый редактор недоступен для этого аккаунта");
  });
}

async function addLesson(place: Element, lesson: Row, desk: Desk): Promise<void> {
  const entry = addEntry(place, asText(lesson.title) || "Урок");
  const text = html`<div class="acad-text">${lessonTextHtml(asText(lesson.body))}</div>`;
  entry.insertAdjacentHTML("beforeend", text.markup);
  for (const { title } of asRecords(lesson.externalMedia)) {
    addEntry(entry, asText(title) || "Внешний видеоплеер", ["Просмотр через внешний плеер доступен при подключении"]);
  }
  // Either manifest may be missing. With neither the store is not loaded at all, and if none comes
  // back the lesson keeps its text and video titles but gets no file controls.
  const manifests = [lesson.mediaOffline, lesson.mediaExternalOffline].filter(Boolean);
  const store = manifests.length ? await globals.academyMediaOffline() : undefined;
  if (!store) return;
  store.observeLesson(lesson);
  desk.onRelease(store.revoke);
  for (const manifest of manifests) {
    for (const file of asRecords(asRecord(manifest).files)) {
      const key = asText(file.key);
      // A file is addressed by its manifest together with its key, since the key alone does not
      // tell which of the two manifests it is from.
      addFileControls(addEntry(entry, asText(file.title) || "Файл урока"), desk, FILE_TEXTS, {
        isKept: () => store.has(manifest, key),
        save: () => store.save(manifest, key),
        open: () => store.open(manifest, key),
        remove: () => store.remove(manifest, key),
      });
    }
  }
}

/** Saved lessons to read, with the files that the device may keep, and the way into the editor's saved catalogue. */
export const academyForms: SectionForms = async (place, { path, value }, desk) => {
  if (path === EDITOR_READ) return addEditorDoor(place, desk);
  const { certificate, lesson } = value;
  if (certificate) {
    const { title, issued_at, issuedAt } = asRecord(certificate);
    addEntry(place, asText(title) || "Сохранённый сертификат", [momentText(issued_at ?? issuedAt)]);
  }
  if (lesson) await addLesson(place, asRecord(lesson), desk);
  // `items` counts only when `modules` is absent or null; an empty `modules` list is not replaced
  // by it.
  for (const row of asRecords(value.modules ?? value.items)) {
    const entry = addEntry(place, asText(row.title) || "Учебный материал");
    for (const { title } of asRecords(row.lessons)) addLine(entry, asText(title));
  }
};
