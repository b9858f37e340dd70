// The dialog of one field: names of folders and files, and how long a document is valid.
import type { StillCurrent } from "../../../contracts/globals/shell";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { asRecord } from "../../../lib/parse";
import { tellDone } from "../../../lib/screen/ending";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { report } from "../../../lib/screen/outcome";
import { changeIn } from "../../../lib/screen/theirs";
import { cityOfNew } from "../access";
import type { Drive, Part } from "../context";
import type { Listing } from "../listing";
import { type DriveDocument, type DriveFolder, titleOf } from "../record";
import { presentIn } from "./present";
import { closeOnceSaved, createReceipt } from "./receipt";
import type { Change, Road } from "./road";

/**
 * What the dialog is asking: the text to show and how an answer becomes a write. One form serves
 * names and dates because these differences live here.
 */
interface Question {
  title: string;
  value: string;
  /** Of a folder that does not exist yet. */
  isNew?: boolean;
  /** Asks for a day, which may be left empty, in place of a name. */
  isDate?: boolean;
  /** Said before anything is sent. */
  hint?: string;
  /**
   * Called at the moment of sending, with the value as read from the form.
   */
  changeTo(value: string): Change;
  /** The same question about the record as a colleague has left it. */
  again?(conflict: unknown): Promise<Question | "gone" | undefined>;
}

const SAVED = "Сохранено";
const ALL_SEE = "Файлы в ней увидят все города.";
const ALL_SEE_AT_ROOT = "Файлы в ней увидят все города. Для папки одного города сначала выбери его над списком.";

export function createMetadata(drive: Drive, road: Road): Part {
  const { host } = drive;
  const elements = findElements({
    docsMetadataDialog: "dialog",
    docsMetadataTitle: "h2",
    docsMetadataName: "label",
    docsMetadataDate: "label",
    docsMetadataStatus: "p",
  });
  const receipt = createReceipt(host, road, {
    line: elements.docsMetadataStatus,
    // Runs when a queued write is refused later. Reading the present record takes time, so the
    // subject is remembered first and compared afterwards; if the dialog has closed or moved on to
    // another question, the message goes to a toast and leaves the form alone.
    async refused({ message, entry }) {
      const { subject } = dialog;
      const present = await subject?.again?.(entry.conflict);
      if (!subject || dialog.subject !== subject) return host.toast(message, "error");
      // The colleague's version replaces the question's own fields, while isCurrent stays from the
      // first opening because Question has none. "gone" and undefined are handed on unchanged.
      const found =
        present && present !== "gone"
          ? { subject: { ...subject, ...present }, ...changeIn(asRecord(entry.conflict)) }
          : present;
      dialog.refuse(message, found);
    },
  });

  /** Asks about a shown record, and about the same one again after a colleague has changed it. */
  function about<Row extends DriveDocument | DriveFolder>(
    rowsOf: (listing: Listing) => readonly Row[],
    questionOn: (row: Row) => Question,
  ) {
    // Calls itself for the record as it is now, so the new question has its own again, and a
    // second conflict is handled like the first.
    const ask = (row: Row): Question => ({
      ...questionOn(row),
      async again(conflict) {
        const present = await presentIn(drive, rowsOf, row, conflict);
        return present && present !== "gone" ? ask(present) : present;
      },
    });
    return (row: Row) => open(ask(row));
  }

  const documents = (listing: Listing) => listing.documents;

  const dialog = createFormDialog<Question & { isCurrent: StillCurrent }, string>(host, elements.docsMetadataDialog, {
    fill({ title, value, isDate = false, hint = "" }) {
      // Drops the receipt of the previous question; otherwise its waiting state would make the
      // first unchanged press here send nothing.
      receipt.begin();
      paintText(elements.docsMetadataStatus, hint);
      paintText(elements.docsMetadataTitle, title);
      elements.docsMetadataName.hidden = isDate;
      elements.docsMetadataDate.hidden = !isDate;
      const field = (isDate ? elements.docsMetadataDate : elements.docsMetadataName).querySelector("input");
      if (field) field.value = value;
    },
    // An empty date is a valid answer and is read without a message; an empty name is refused with
    // one.
    read: (fields, { isDate }) => (isDate ? fields.text("date") : fields.text("name", "Название не может быть пустым")),
    async send(value, question) {
      // A press with nothing changed while the write waits must not queue it twice; once the write
      // is confirmed, the same press just closes the dialog. A changed value passes both checks
      // and is sent.
      if (receipt.isWaiting() && !dialog.isDirty()) return undefined;
      if (receipt.isConfirmed() && !dialog.isDirty()) return void dialog.close();
      // The capture was taken when the dialog opened. Throwing keeps the typed value in the form
      // instead of sending it from another context.
      if (!question.isCurrent()) throw new Error("Контекст изменился. Предложение сохранено в форме.");
      return road.send(question.changeTo(value));
    },
    success: false,
    adds: ({ isNew = false }) => isNew,
    staysOpen: ({ kind }) => kind === "queued",
    // An accepted write reloads the drive. A queued change of an existing record starts a receipt
    // that can close the dialog once the server confirms, whereas a new folder is only reported,
    // and a late outcome starts no receipt.
    done(outcome, { isLate }, { isNew }) {
      if (outcome.kind === "accepted") {
        tellDone(host, outcome.key, SAVED);
        return drive.reload();
      }
      if (isNew) return report(host, outcome);
      const confirmed = closeOnceSaved(host, dialog, SAVED);
      return isLate || receipt.wait([outcome.key], "Сохранено на устройстве — ждёт подтверждения сервера.", confirmed);
    },
    closed: receipt.begin,
  });

  function open(question: Question): void {
    // The capture belongs to this opening; send compares against it.
    dialog.open({ ...question, isCurrent: host.capture() });
    const field = elements.docsMetadataName.querySelector("input");
    if (!question.isDate) field?.select();
  }

  return {
    onDrive: {
      newFolder() {
        const { folder } = drive.view;
        // Inside a folder the listing's scope decides, at the root the city for new records; an
        // empty result becomes "common". The offline part keeps that word, while the request sends
        // an empty city for it.
        const place = (folder ? drive.listing()?.scope : cityOfNew(host, drive.view)) || "common";
        const offline = drive.creationOf("document.folder.create", `folders:${place}:${folder || "root"}`);
        const city = place === "common" ? "" : place;
        open({
          title: "Новая папка",
          isNew: true,
          value: "",
          hint: city ? "" : folder ? ALL_SEE : ALL_SEE_AT_ROOT,
          // The parent and city are fixed when the button is pressed, so moving to another folder
          // before saving does not change where the new one goes.
          changeTo: (name) => ({
            path: "/api/document-folders",
            body: { name, parentId: folder, city },
            offline: { ...offline, city: place },
            title: name,
            failure: "Не удалось создать папку",
          }),
        });
      },
    },
    onFolder: {
      rename: about(
        ({ folders }) => folders,
        (folder) => ({
          title: "Переименовать папку",
          value: road.held(`folder:${folder.id}`, "name") ?? folder.name,
          // The offline command is built from this question's row. After a conflict, again
          // supplies a newer row, and the next press is based on that one.
          changeTo: (name) => ({
            path: `/api/document-folders/${folder.id}`,
            body: { name, city: folder.city },
            offline: drive.commandOn("document.folder.rename", folder),
            title: name,
            failure: "Не удалось переименовать папку",
          }),
        }),
      ),
    },
    onDocument: {
      rename: about(documents, (document) => ({
        title: "Переименовать документ",
        value: road.held(`document:${document.id}`, "title") ?? titleOf(document),
        // The field starts from a title that still waits, if there is one, so opening the dialog
        // again does not bring back the older name.
        changeTo: (title) => ({
          path: `/api/documents/${document.id}`,
          body: { title, city: document.city },
          offline: drive.commandOn("document.rename", document),
          title,
          failure: "Не удалось переименовать документ",
        }),
      })),
      expiry: about(documents, (document) => ({
        title: "Срок действия документа",
        value: road.held(`document:${document.id}`, "date") ?? document.expiresAt,
        isDate: true,
        // An empty date goes out as it is. The entry is titled by the document's name, since a
        // bare date would not tell which file it concerns.
        changeTo: (date) => ({
          path: `/api/documents/${document.id}/expiry`,
          body: { date, city: document.city },
          offline: drive.commandOn("document.expiry", document),
          title: titleOf(document),
          failure: "Не удалось сохранить срок",
        }),
      })),
    },
  };
}
