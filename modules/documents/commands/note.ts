// Short texts that are written in the app and lie on the drive like any other file.
import type { OutboxEntry } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { accepted, exchange } from "../../../lib/net/api";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { tellDone } from "../../../lib/screen/ending";
import { createFormDialog, type FormDialog } from "../../../lib/screen/form-dialog";
import { report } from "../../../lib/screen/outcome";
import { replaceRefused } from "../../../lib/screen/refused-writes";
import { changeIn } from "../../../lib/screen/theirs";
import { cityOfNew } from "../access";
import type { Drive, Part } from "../context";
import { cityOfBaseline } from "../record";
import { createReceipt } from "./receipt";
import type { Change, Road } from "./road";

/** Without an id it is a new one. */
interface Note {
  id: string;
  city: string;
  _offlineCurrent: unknown;
  /** Where a new one is put. */
  folder: string;
  /** Once the server's text is known. */
  text?: Values;
}

interface Values {
  title: string;
  body: string;
}

interface NoteText extends Values {
  baseline: unknown;
}

const EDIT = "document.note.edit";
const RENAME = "document.rename";
const SAVED = "Заметка сохранена";
const CREATED = "Заметка создана";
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
  /** A save that the server has refused. Its text stands in the editor. */
  let refused: OutboxEntry | undefined;
  const receipt = createReceipt(host, road, {
    line: hint,
    refused: ({ message, entry }) => settleRefusal(message, entry),
  });

  function changeOf({ id, city, folder, _offlineCurrent }: Note, { title, body }: Values): Change {
    const shared = { title, failure: "Не удалось сохранить заметку", replaces: refused };
    if (id) {
      const offline = drive.commandOn(EDIT, { id, city, _offlineCurrent });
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
    fill({ id, text }) {
      if (text) return show(text);
      receipt.begin();
      refused = undefined;
      paintText(elements.noteEditorTitle, id ? "Заметка" : "Новая заметка");
      lock(id !== "");
      if (id) paintText(hint, "Загрузка…");
    },
    read: (fields) => ({ title: fields.text("title", "Впиши название заметки"), body: fields.exact("body") }),
    async send(values, note) {
      if (receipt.isWaiting() && !dialog.isDirty()) return void host.toast("Заметка уже сохранена в очереди.", "info");
      if (receipt.isConfirmed() && !dialog.isDirty()) {
        dialog.close();
        return void host.toast(SAVED, "success");
      }
      return road.send(changeOf(note, values));
    },
    success: false,
    keptAs: ({ id, city, folder }) => id || `new:${city}:${folder}`,
    adds: ({ id }) => !id,
    staysOpen: (outcome) => outcome.kind === "queued" || dialog.isDirty(),
    done(outcome, { isLate }, note) {
      if (!isLate) refused = undefined;
      if (outcome.kind === "queued") {
        if (!note.id) return report(host, outcome, undefined, WAITS);
        return isLate || receipt.wait([outcome.key], WAITS, ({ baseline }) => adopt(note, baseline));
      }
      if (dialog.isOpen() && !isLate) host.toast(adopt(note, asRecord(outcome.reply.document)._offlineCurrent), "info");
      else tellDone(host, outcome.key, note.id ? SAVED : CREATED);
      return drive.reload();
    },
    closed() {
      receipt.begin();
      // Closing has asked whether the text may go. Left in the queue, it would hold back every other change of the note.
      const about = refused?.body.entityKey;
      if (refused) void replaceRefused(({ body }) => body.entityKey === about && body.offlineOperation === EDIT);
      refused = undefined;
    },
  });

  /** The next save is of the note that the server holds now. Answers what to say of it. */
  function adopt(note: Note, baseline: unknown): string {
    dialog.adopt({ ...note, city: cityOfBaseline(baseline), _offlineCurrent: baseline });
    return dialog.isDirty() ? "Сохранённая версия подтверждена. Новые изменения остались в редакторе" : SAVED;
  }

  function show(text: Values): void {
    name.value = text.title;
    body.value = text.body;
  }

  function lock(isLocked: boolean): void {
    for (const field of [name, body, elements.noteEditorSave]) field.disabled = isLocked;
  }

  async function readNote(id: string): Promise<NoteText> {
    const answer = await exchange(drive.transport, `/api/documents/${id}/note`, { cache: "no-store" });
    const { title, text, _offlineCurrent } = accepted(answer, "Не удалось открыть");
    return { title: asText(title), body: asText(text), baseline: _offlineCurrent };
  }

  /** What the server has not taken of the note, oldest first: its own edits, and the name that it has by now. */
  async function queuedOf(id: string): Promise<{ edits: OutboxEntry[]; title: unknown }> {
    const queue = (await globalThis.TarkelPWA?.queuedEntries().catch(() => [])) ?? [];
    const changes = queue.filter(({ body }) => body.entityKey === `document:${id}`);
    const isEdit = ({ body }: OutboxEntry) => body.offlineOperation === EDIT;
    const isNamed = (entry: OutboxEntry) =>
      isEdit(entry) || (entry.body.offlineOperation === RENAME && entry.status !== "failed");
    return { edits: changes.filter(isEdit), title: changes.findLast(isNamed)?.body.title };
  }

  /** What becomes of an edit that was waiting when the editor was opened again. */
  function followQueued({ id }: Note, edits: readonly OutboxEntry[]): void {
    for (const { body: sent } of edits)
      road.follow(asText(sent.clientKey), (write) => {
        const note = dialog.subject?.id === id ? dialog.subject : undefined;
        const isNewest = sent === edits.at(-1)?.body && !receipt.isWaiting();
        if (write.state === "confirmed" && isNewest && note) paintText(hint, adopt(note, write.baseline));
        if (write.state !== "refused") return undefined;
        return note ? settleRefusal(write.message, write.entry) : host.toast(write.message, "error");
      });
  }

  async function load(note: Note): Promise<void> {
    const isShown = () => dialog.isOpen() && dialog.subject === note;
    try {
      const [{ title, body: text, baseline }, queued] = await Promise.all([readNote(note.id), queuedOf(note.id)]);
      if (!isShown()) return;
      // The next edit goes on from the own newest text and name, or it would undo them.
      const { edits } = queued;
      const newest = edits.at(-1)?.body;
      const overtaken = edits.find(({ status }) => status === "failed");
      const current = overtaken?.body.expectedCurrent ?? baseline;
      dialog.adopt({ ...note, _offlineCurrent: current, city: cityOfBaseline(baseline) });
      show({ title: asText(queued.title) || title, body: newest ? asText(newest.body) : text });
      paintText(hint, newest && !overtaken ? WAITS : "");
      lock(!drive.rights().write);
      dialog.markClean();
      body.focus();
      // Over which text it was written, nobody knows any more.
      if (overtaken) await settleRefusal(overtaken.conflict?.message || overtaken.lastError, overtaken, true);
      else followQueued(note, edits);
    } catch (error) {
      if (isShown()) paintText(hint, errorMessage(error, "Нет связи"));
    }
  }

  /** A colleague may have changed the note meanwhile: then both texts show. */
  async function settleRefusal(message: string, entry: OutboxEntry, isUnseen = false): Promise<void> {
    const { subject: note } = dialog;
    if (!note) return;
    refused = entry;
    // What was saved after it stands behind it, and goes with it at the next save.
    receipt.begin();
    const theirs = note.id ? await readNote(note.id).catch(() => undefined) : undefined;
    if (refused !== entry || dialog.subject !== note) return;
    const isOvertaken = theirs && !isCanonicallyEqual(theirs.baseline, note._offlineCurrent);
    if (!isOvertaken) return dialog.refuse(message);
    const { baseline, ...text } = theirs;
    const subject = { ...note, text, _offlineCurrent: baseline, city: cityOfBaseline(baseline) };
    dialog.refuse(message, { subject, isUnseen, ...changeIn(asRecord(entry.conflict)) });
  }

  return {
    onDrive: {
      newNote() {
        const { folder } = drive.view;
        const city = folder ? "" : cityOfNew(host, drive.view);
        if (dialog.open({ id: "", city, folder, _offlineCurrent: null })) name.focus();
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
