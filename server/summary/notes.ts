// A short text on one date of a city.
import type { SummaryNoteReceipt, SummaryNotesReply } from "../../contracts/summary";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readDate, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { replyAsReceipt } from "../ground/offline/receipts";
import { cityRecords } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { seedNotes } from "./seed";

const MAX_NOTE_LENGTH = 300;
const CONFLICT_CODE = "NOTE_CONFLICT";

interface NotedDate {
  city: City;
  date: string;
}

/** By date. A removed note has no entry. */
export const notesOf = cityRecords("summary.notes", seedNotes);

/**
 * Null stands for no note, and both the conflict test and the offline baseline compare against it.
 */
function noteOn({ city, date }: NotedDate): string | null {
  return notesOf(city).get(date) ?? null;
}

const noteTrail = auditTrail<NotedDate>({
  entity: "summary_note",
  right: isManagement,
  // The id joins city and date, because the same date can have a note in several cities. The text
  // is read from the store at the moment of the call, not from the request.
  describe: (noted) => ({
    id: `${noted.city.code}:${noted.date}`,
    city: noted.city,
    fields: { note: noteOn(noted) },
    target: { route: "summary", businessDate: noted.date },
  }),
});

function namedDate(call: Call): NotedDate {
  return { ...namedCity(call), date: readDate(call.input.date) };
}

/**
 * A request without a note is refused here, so leaving the field out can't delete one. The length
 * check gets the text before it is trimmed.
 */
function readNote({ note }: Body): string {
  if (typeof note !== "string") throw new Refusal(400, "Заметка должна быть текстом");
  return readText(note, "Заметка", MAX_NOTE_LENGTH).trim();
}

/** The outbox's writes are compared by their baseline; this is the same test for one that comes directly. */
function demandExpectedNote({ input }: Call, noted: NotedDate): void {
  // An `expectedNote` that is left out counts as null, meaning that the sender saw no note. If the
  // date has one by now, the write is refused instead of replacing it unseen.
  const currentNote = noteOn(noted);
  if (currentNote === (input.expectedNote ?? null)) return;
  const versions = { currentNote, requestedNote: input.note };
  throw conflict("Заметку уже изменил другой пользователь", { errorCode: CONFLICT_CODE, ...versions });
}

export const noteRoutes = [
  read("GET /api/summary-notes", {
    who: isManagement,
    find: namedCity,
    // Sends the city's notes for all dates, not for one month; a date without a note is simply
    // absent.
    reply: (_call, { city }): SummaryNotesReply => ({
      ok: true,
      city: city.code,
      notes: Object.fromEntries(notesOf(city)),
      offlineWriteProtocol: 1,
    }),
  }),
  write("POST /api/summary-notes", {
    who: isManagement,
    find: namedDate,
    guard: demandExpectedNote,
    offline: {
      name: "summary.note",
      protocol: 1,
      entityKey: ({ date }) => date,
      baseline: noteOn,
      conflictCode: CONFLICT_CODE,
      // Carries the same two fields as the conflict of a direct write, so a client can show both
      // alike.
      conflictDetails: (currentNote, { note }) => ({ currentNote, requestedNote: note }),
      receipt: replyAsReceipt,
    },
    // The text is read before the trail is opened, so a refused one changes nothing. An empty text
    // removes the entry instead of storing a blank, under the same action name, and the reply then
    // carries an empty `note`.
    apply(call, noted): SummaryNoteReceipt {
      const { city, date } = noted;
      const note = readNote(call.input);
      noteTrail.changed(call, noted, { action: "summary_note.set" }, () => {
        if (note) notesOf(city).set(date, note);
        else notesOf(city).delete(date);
      });
      return { ok: true, city: city.code, date, note };
    },
  }),
];
