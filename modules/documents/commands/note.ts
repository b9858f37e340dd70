// Short texts that are written in the app and lie on the drive like any other file.
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { accepted, exchange } from "../../../lib/net/api";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { createFormDialog, type FormDialog } from "../../../lib/screen/form-dialog";
import { askBeforeUnload } from "../../../lib/screen/unload";
import type { Drive, Part } from "../context";
import { cityOfBaseline } from "../record";
import { createReceipt } from "./receipt";
import type { Change, Road } from "./road";

/** Without an id it is a new one, which gets its id and baseline from the server's receipt. */
interface Note {
  id: string;
  city: string;
  _offlineCurrent: unknown;
  /** Where a new one is put. */
  folder: string;
}

interface Values {
  title: string;
  body: string;
}

const SAVED = "Заметка сохранена";
const WAITS = "Заметка сохранена на устройстве · ожидает сервера";

export function createNotes(drive: Drive, road: Road): Part {
  const { host } = drive;
  const elements = findElements({
    noteEditorDialog: "dialog",
    noteEditorTitle: "h2",
    noteEditorName: "input",
    noteEditorBody: "textarea",
    noteEditorHint: "p",
    noteEditorSave: "button",
  });
  const { noteEditorHint: hint, noteEditorName: name, noteEditorBody: body } = elements;
  const receipt = createReceipt(host, road, {
    line: hint,
    refused: ({ message }) => dialog.showProblem(message),
  });

  function changeOf({ id, city, folder, _offlineCurrent }: Note, { title, body }: Values): Change {
    const shared = { title, failure: "Не удалось сохранить заметку" };
    if (id) {
      const offline = drive.commandOn("document.note.edit", { id, city, _offlineCurrent });
      return { ...shared, path: `/api/documents/${id}/note`, body: { title, body, city }, offline };
    }
    const offline = drive.creationOf("document.note.create", `documents:${city}:${folder}`);
    return {
      ...shared,
      path: "/api/documents/note",
      body: { title, body, folder, ...(city && { city }) },
      offline: { ...offline, city: city || "common" },
    };
  }

  const dialog: FormDialog<Note> = createFormDialog<Note, Values>(host, elements.noteEditorDialog, {
    fill({ id }) {
      receipt.begin();
      paintText(elements.noteEditorTitle, id ? "Заметка" : "Новая заметка");
      lock(id !== "");
      if (id) paintText(hint, "Загрузка…");
    },
    read: (fields) => ({ title: fields.text("title", "Впиши название заметки"), body: fields.exact("body") }),
    async send(values, note) {
      if (receipt.isWaiting()) return void host.toast("Заметка уже сохранена в очереди.", "info");
      if (receipt.isConfirmed() && !dialog.isDirty()) {
        dialog.close();
        return void host.toast(SAVED, "success");
      }
      return road.send(changeOf(note, values));
    },
    success: false,
    staysOpen: (outcome) => outcome.kind === "queued" || dialog.isDirty(),
    done(outcome, { isLate }) {
      const note = dialog.subject;
      if (outcome.kind === "queued") {
        return isLate || !note || receipt.wait([outcome.key], WAITS, ({ id, baseline }) => adopt(note, id, baseline));
      }
      const { id, document } = outcome.reply;
      if (note && !isLate) host.toast(adopt(note, asText(id), asRecord(document)._offlineCurrent), "info");
      else host.toast(SAVED, "success");
      return drive.reload();
    },
    closed: receipt.begin,
  });
  askBeforeUnload(host, () => dialog.isOpen() && dialog.isDirty());

  /** The next save is of the note that the server holds now. Answers what to say of it. */
  function adopt(note: Note, id: string, baseline: unknown): string {
    dialog.adopt({ ...note, id: note.id || id, city: cityOfBaseline(baseline), _offlineCurrent: baseline });
    if (dialog.isDirty()) return "Сохранённая версия подтверждена. Новые изменения остались в редакторе";
    return note.id ? SAVED : "Заметка создана";
  }

  function lock(isLocked: boolean): void {
    for (const field of [name, body, elements.noteEditorSave]) field.disabled = isLocked;
  }

  async function load(note: Note): Promise<void> {
    const isShown = () => dialog.isOpen() && dialog.subject === note;
    try {
      const answer = await exchange(drive.transport, `/api/documents/${note.id}/note`, { cache: "no-store" });
      if (!isShown()) return;
      const { title, text, _offlineCurrent } = accepted(answer, "Не удалось открыть");
      dialog.adopt({ ...note, _offlineCurrent, city: cityOfBaseline(_offlineCurrent) });
      name.value = asText(title);
      body.value = asText(text);
      dialog.markClean();
      paintText(hint, "");
      lock(!drive.rights().write);
      body.focus();
    } catch (error) {
      if (isShown()) paintText(hint, errorMessage(error, "Нет связи"));
    }
  }

  /** A new one at the root belongs to the city that is shown; only an administrator's is common under all cities. */
  function cityOfNew(): string {
    const { folder, city } = drive.view;
    if (folder || city) return folder ? "" : city;
    return host.state.profile?.is_admin ? "" : host.city.code();
  }

  return {
    onDrive: {
      newNote() {
        const { folder } = drive.view;
        if (dialog.open({ id: "", city: cityOfNew(), folder, _offlineCurrent: null })) name.focus();
      },
    },
    onDocument: {
      note({ id, city, _offlineCurrent }) {
        const note = { id, city, _offlineCurrent, folder: "" };
        if (dialog.open(note)) void load(note);
      },
    },
    mayLeave: dialog.dismiss,
  };
}
