// Texts that people write in the app. To everybody else a note is a file like any other.
import { sha256 } from "@noble/hashes/sha2";
import type { NoteReply } from "../../contracts/documents";
import { safeFileName } from "../../lib/zip";
import { toHex } from "../ground/bytes";
import type { Call } from "../ground/call";
import { readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { isManagement } from "../ground/rights";
import { read, write } from "../ground/route";
import { addDocument, creation, documentEntity, documentTrail } from "./changes";
import { namedPlace } from "./listing";
import { documentBaseline, documentNamed, type FoundDocument, foundDocument, newDriveId } from "./records";
import { documentRecord, leasesOf } from "./views";

/**
 * Bounds the text before it is encoded. The stored content can have more bytes than this, since a
 * Cyrillic letter takes two in UTF-8.
 */
const LONGEST_TEXT = 200_000;

/**
 * Shared by folders, notes and document titles. A name of spaces alone is empty after trimming and
 * is refused.
 */
export function readName(value: unknown): string {
  const name = readText(value, "Название", 255).trim();
  if (!name) throw new Refusal(422, "Название не может быть пустым");
  return name;
}

/** The file of a note is named after it. */
export const noteFileName = (title: string) => `${safeFileName(title)}.txt`;

/**
 * Title, file name, content and hash are made together, so that creating and editing cannot leave
 * one of them behind. The version of a document is built from the hash and the name, so a new text
 * gives a new version.
 */
function readNote({ title: sentTitle, body }: Body) {
  const title = readName(sentTitle);
  const content = new Uint8Array(new TextEncoder().encode(readText(body, "Текст", LONGEST_TEXT)));
  return { title, name: noteFileName(title), type: "text/plain", content, sha256: toHex(sha256(content)) };
}

/**
 * `foundDocument` has already refused an unknown id or a reader without the right. An ordinary
 * file is then answered as if there were no such note.
 */
function foundNote(call: Call): FoundDocument {
  const found = foundDocument(call);
  if (!found.record.isNote) throw new Refusal(404, "Заметка не найдена");
  return found;
}

function noteReply(call: Call, found: FoundDocument): NoteReply {
  const { id, title, content } = found.record;
  // Undoes the UTF-8 encoding of `readNote`.
  const text = new TextDecoder().decode(content);
  return { ok: true, id, title, text, _offlineCurrent: documentBaseline(found), ...leasesOf(call, found.city) };
}

export const noteRoutes = [
  read("GET /api/documents/:id/note", { who: isManagement, find: foundNote, reply: noteReply }),
  write("POST /api/documents/note", {
    who: isManagement,
    find: namedPlace,
    offline: {
      ...creation,
      name: "document.note.create",
      entityKey: () => /^documents:/,
      created: ({ id }, { world }) => documentBaseline({ record: documentNamed(world, id) }),
    },
    apply(call, { city, folder }) {
      // A note in a folder takes the folder's city through `namedPlace`; an empty `folderId` puts
      // it at the root.
      const record = addDocument(call, {
        ...readNote(call.input),
        id: newDriveId(),
        city,
        folderId: folder?.id ?? "",
        isNote: true,
        category: "",
        employeeId: "",
        expiresAt: "",
      });
      return { ok: true, id: record.id, document: documentRecord(record) };
    },
  }),
  write("POST /api/documents/:id/note", {
    who: isManagement,
    find: foundNote,
    offline: { ...documentEntity, name: "document.note.edit" },
    apply(call, { record }) {
      // Read before the trail is called, so a refused title or text changes nothing. The
      // assignment replaces what `readNote` returns and leaves id, city, folder and expiry alone.
      const note = readNote(call.input);
      documentTrail.changed(call, { world: call.world, record }, { action: "document.note.edit" }, () =>
        Object.assign(record, note),
      );
      return { ok: true, id: record.id, document: documentRecord(record) };
    },
  }),
];
