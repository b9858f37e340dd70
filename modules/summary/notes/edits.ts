import { newClientKey } from "../../../lib/net/client-key";
import { asText, errorMessage, parseJson } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import type { Summary } from "../context";
import { asNote, NOTES_PATH, type SavedNotes } from "./saved";

const DRAFT_KIND = "summary-notes";
const MAX_LENGTH = 300;
const NOT_SAVED = "Не удалось сохранить заметку. Текст оставлен в форме";

/** A note from its first key until it is in the outbox. */
interface Edit {
  city: string;
  date: string;
  text: string;
  /** The note that the writer saw when they began. The server refuses the new one if it holds another. */
  expected: string | null;
  key: string;
  /** Still the account that began it. */
  isOwn(): boolean;
  /** What became of the text, for the field's title. */
  hint: string;
  hasFailed?: boolean;
  /** Typed since the last attempt to save: leaving the field saves it. */
  isTouched?: boolean;
  /** Its drafts are written in turn. */
  drafts: Promise<void>;
  saving?: Promise<void>;
  /** The one that was still being saved when the person typed on. */
  previous?: Edit;
}

function draftOf({ date, text, expected }: Edit) {
  return { date, note: text, expectedNote: JSON.stringify(expected) };
}

/** Keeps what is typed: as a draft on the device after every key, and in the outbox once it is committed. */
export function createEdits(
  { host, repaint, repaintSoon }: Summary,
  saved: SavedNotes,
  readNotes: () => Promise<void>,
) {
  const outbox = globalThis.TarkelPWA;
  const command = createCommand(host, { failure: NOT_SAVED });
  const edits = new Map<string, Edit>();
  const idOf = (date: string, city = host.city.code()) => `${city} ${date}`;
  const mayWrite = () => outbox?.canWriteCity(host.state.profile, host.city.code()) === true;

  function begin(start: Pick<Edit, "date" | "text" | "expected" | "key" | "hint" | "previous">): Edit {
    const fence = outbox?.accessFence();
    const isOwn = () => fence?.holds() === true;
    const edit = { ...start, city: host.city.code(), isOwn, drafts: Promise.resolve() };
    edits.set(idOf(edit.date), edit);
    return edit;
  }

  function tell(edit: Edit, hint: string, hasFailed = false): void {
    if (edit.hint === hint) return;
    Object.assign(edit, { hint, hasFailed });
    repaint();
  }

  async function writeDraft(edit: Edit): Promise<void> {
    try {
      if (edit.text.length > MAX_LENGTH) {
        return tell(edit, "Черновик не сохранён: в заметке допускается до 300 символов", true);
      }
      if (!edit.isOwn()) throw new Error("Аккаунт или город изменился — черновик не записан в другой аккаунт");
      await outbox?.saveDeviceDraft(DRAFT_KIND, edit.city, draftOf(edit), edit.key);
      tell(edit, "Черновик заметки сохранён на телефоне");
    } catch (error) {
      tell(edit, `Черновик не сохранён: ${errorMessage(error)}`, true);
    }
  }

  /** What is being saved keeps its text and its key; whoever types on begins the next note. */
  function type(date: string, text: string, seen: string | null): void {
    const known = edits.get(idOf(date));
    const previous = known?.saving && known;
    const expected = previous ? asNote(previous.text) : seen;
    const edit = known && !previous ? known : begin({ date, text, expected, key: newClientKey(), hint: "", previous });
    Object.assign(edit, { text, isTouched: true });
    edit.drafts = edit.drafts.then(() => writeDraft(edit));
  }

  async function enqueue(edit: Edit): Promise<void> {
    const { city, date, text: note, expected: expectedNote, key } = edit;
    if (!outbox || !mayWrite()) throw new Error("Нет доступа к редактированию заметок");
    if (!edit.isOwn()) throw new Error("Город или аккаунт изменился. Текст оставлен в черновике");
    if (!saved.isRead()) await readNotes();
    if (!edit.isOwn() || city !== host.city.code()) {
      throw new Error("Аккаунт или город изменился. Текст оставлен в исходном черновике");
    }
    if (!saved.isRead()) throw new Error("Для заметки сначала загрузите исходные записи этого города с интернетом");
    const body = { city, date, note, expectedNote };
    const queue = () => outbox.enqueueSummaryNote({ ...body, clientKey: key });
    const outcome = await command.send({ path: NOTES_PATH, body, about: date, key, enqueue: queue });
    if (outcome.kind === "refused") throw new Error(outcome.message);
  }

  const clearDraft = (edit: Edit) => outbox?.clearDeviceDraft(DRAFT_KIND, edit.city, edit.key, draftOf(edit));

  /** Whoever has typed on goes on from what the server has, and their draft holds this text too. */
  async function giveWay(edit: Edit): Promise<void> {
    const next = edits.get(idOf(edit.date, edit.city));
    if (next?.previous !== edit) return;
    next.expected = edit.expected;
    await clearDraft(edit)?.catch(() => {});
  }

  async function commit(edit: Edit): Promise<void> {
    await edit.previous?.saving;
    await edit.drafts;
    try {
      if (edit.text.length > MAX_LENGTH)
        throw new Error("В заметке допускается до 300 символов. Текст оставлен в форме");
      if (asNote(edit.text) !== edit.expected) await enqueue(edit);
    } catch (error) {
      const message = errorMessage(error, NOT_SAVED);
      host.toast(message, "error");
      tell(edit, `Текст не отправлен: ${message}`, true);
      return giveWay(edit);
    }
    await saved.replaceRefused(edit.city, edit.date, edit.key).catch(() => {});
    // A draft that stays behind does no harm: one whose key is in the outbox is not restored.
    await clearDraft(edit)?.catch(() => {});
    await saved.lookIntoOutbox();
    const id = idOf(edit.date, edit.city);
    if (edits.get(id) === edit) edits.delete(id);
  }

  function save(edit: Edit): Promise<void> {
    edit.isTouched = false;
    edit.saving ??= commit(edit).finally(() => {
      edit.saving = undefined;
      repaint();
    });
    repaint();
    return edit.saving;
  }

  /** The newest draft of each day, unless somebody is at that day's field. */
  async function restore(isFree: (date: string) => boolean): Promise<void> {
    const isCurrent = host.capture();
    const drafts = mayWrite() ? await outbox?.listDeviceDrafts(DRAFT_KIND, host.city.code()).catch(() => []) : [];
    if (!isCurrent()) return;
    const queued = new Set(saved.ofCity().map(({ body }) => body.clientKey));
    const dates = new Set<string>();
    for (const { fields, clientKey: key } of drafts ?? []) {
      const [date, text] = [asText(fields.date), asText(fields.note)];
      const isNewest = !dates.has(date);
      dates.add(date);
      if (!isNewest || queued.has(key) || edits.has(idOf(date)) || !isFree(date)) continue;
      const parsed = parseJson(asText(fields.expectedNote));
      const expected = typeof parsed === "string" ? parsed : null;
      if (expected === null && fields.expectedNote !== "null") continue;
      begin({ date, text, expected, key, hint: "Восстановлен локальный черновик заметки" });
    }
    repaintSoon();
  }

  return {
    mayWrite,
    type,
    save,
    restore,
    of: (date: string) => edits.get(idOf(date)),
    all: () => [...edits.values()],
    forget: () => edits.clear(),
  };
}
