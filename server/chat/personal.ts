// What belongs to one person: drafts, the rooms' preferences, the workspace document, texts that wait for their time.
import type {
  ChatDraftFields,
  ChatDraftReply,
  ChatPreferenceReply,
  ChatPreferencesReply,
  ChatReminder,
  ChatScheduledReply,
  ChatScheduledText,
  ChatWorkspace,
  ChatWorkspaceReply,
} from "../../contracts/chat";
import { DAY_MS } from "../../lib/durations";
import { asRecord, asRecords, asText } from "../../lib/parse";
import type { RequestCall } from "../ground/call";
import type { DueWork } from "../ground/due-work";
import { decimalOf, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { newId, removeWhere } from "../ground/records";
import { noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { timestamp, type World } from "../ground/world";
import { cardFor } from "./cards";
import { chatOf } from "./chat";
import { echo, type InRoom, inRoom, MOST_TEXT, readKey, readTexts } from "./fields";
import { addMessage } from "./messages";
import { hasChat, hasRoom, type Reader, readerFor, readerOf, refuse } from "./people";
import { belongingsOf, personalOf, type ScheduledText, type StoredDraft, tell } from "./records";
import { fileView, messageView, personView, replyView } from "./views";

/**
 * The cap for folders, saved rows, notes, reminders, archived room ids and the room ids of one
 * folder.
 */
const MOST_ROWS = 500;
const MOST_TEMPLATES = 50;
/**
 * Counts 366 days, and schedule compares with a strict "less than", so a moment exactly that far
 * ahead is already refused.
 */
const YEAR_MS = 366 * DAY_MS;

/**
 * The two fields isRepeat needs. Drafts, room preferences and the workspace carry them, so one
 * check serves all three writes.
 */
interface Revisioned {
  revision: number;
  lastKey: string;
}

/** True for the repeat of the latest write, which is answered as it was. */
function isRepeat(body: Body, stored: Revisioned): boolean {
  // With revision 4 and lastKey "k9" stored, a body with "k9" is a repeat. A new key expecting 4
  // goes on, and its caller stores 5. A new key expecting 3 gets the 409, which carries revision
  // 4.
  const key = readKey(body);
  // The key must be compared before the revision: a repeat still expects the revision from before
  // its first success and would otherwise be refused as a conflict. Only the latest key is kept,
  // so a repeat of an older write falls through to the revision check.
  if (key === stored.lastKey) return true;
  // A missing expectedRevision counts as 0, which fits only a record that was never written.
  if (readWhole(body.expectedRevision ?? 0, "Ревизия", 0, Number.MAX_SAFE_INTEGER) === stored.revision) return false;
  throw new Refusal(409, "Данные уже изменены на другом устройстве", {
    code: "state_conflict",
    revision: stored.revision,
  });
}

/**
 * Shared by all slots without a draft, so it must only be read or spread, never changed. Its
 * revision 0 makes the first stored draft number 1.
 */
const NO_DRAFT: StoredDraft = {
  revision: 0,
  lastKey: "",
  body: "",
  replyToId: null,
  attachmentIds: [],
  sendMode: "album",
  mentionActorIds: [],
  cardRefs: [],
  requireAcknowledgement: false,
};

/**
 * The main feed of room "r1" has the slot "r1", its thread 42 the slot "r1 42". Reading and
 * writing both take the slot from here, or a saved draft would not be found again.
 */
function draftSlot({ room }: InRoom, { threadRootId }: Body): string {
  return threadRootId ? `${room.id} ${decimalOf(threadRootId)}` : room.id;
}

/**
 * A save replaces the whole draft, so a field left out falls back instead of keeping its old
 * value: no replyToId gives null, and a sendMode other than "separate" gives "album".
 */
function readDraft(body: Body): ChatDraftFields {
  return {
    body: readText(body.body, "Черновик", MOST_TEXT),
    replyToId: body.replyToId ? readWhole(body.replyToId, "Сообщение", 1, Number.MAX_SAFE_INTEGER) : null,
    attachmentIds: readTexts(body.attachmentIds, "Вложения", 20),
    sendMode: body.sendMode === "separate" ? "separate" : "album",
    mentionActorIds: readTexts(body.mentionActorIds, "Упоминания", 20),
    cardRefs: readTexts(body.cardRefs, "Карточки", 5),
    requireAcknowledgement: body.requireAcknowledgement === true,
  };
}

/**
 * The draft is stored as ids, and the views are looked up anew for each reply, so they show the
 * present state of the files, people and cards.
 */
function draftReply(found: InRoom, slot: string): ChatDraftReply & { ok: true } {
  const { reader, room } = found;
  const { lastKey: _key, ...stored } = belongingsOf(reader.world, reader.me.id).drafts.get(slot) ?? NO_DRAFT;
  // Only the person's own uploads in this room count. An id that is no longer among them yields no
  // attachment, though attachmentIds still lists it. The order follows the draft, not the uploads.
  const files = room.uploads.filter(({ ownerId }) => ownerId === reader.me.id);
  return {
    ...echo(found),
    draft: {
      ...stored,
      reply: stored.replyToId ? replyView(reader, room, stored.replyToId) : null,
      attachments: stored.attachmentIds.flatMap((id) =>
        files.filter((file) => file.id === id).map((file) => fileView(room, file)),
      ),
      mentions: stored.mentionActorIds.flatMap((id) => (reader.people.has(id) ? personView(reader, id) : [])),
      cards: stored.cardRefs.map((ref) => cardFor(reader, ref)),
    },
  };
}

/**
 * The time is stored in the server's own format, whatever form the client sent. That matters
 * because remind uses the stored text as part of the key by which it knows a past occasion.
 */
function readReminder(row: Body): ChatReminder {
  const dueAt = Date.parse(asText(row.dueAt));
  // Date.parse answers NaN for text it cannot read. No comparison with the clock would catch that
  // later, as NaN is neither before nor after any time.
  if (Number.isNaN(dueAt)) throw refuse(400, "bad_request", "Укажи время напоминания");
  return {
    id: asText(row.id),
    roomId: asText(row.roomId),
    messageId: readWhole(row.messageId, "Сообщение", 1, Number.MAX_SAFE_INTEGER),
    dueAt: timestamp(dueAt),
    status: row.status === "done" ? "done" : "pending",
  };
}

/**
 * A list that is too long is refused whole, not cut: the workspace is replaced by what was sent,
 * so a silent cut would lose rows. 50 templates pass, 51 do not.
 */
function readRows(value: unknown, most = MOST_ROWS): Body[] {
  const rows = asRecords(value);
  if (rows.length <= most) return rows;
  throw refuse(400, "bad_request", `Список: не больше ${most} записей`);
}

/**
 * Folders, templates and reminders are rebuilt from named fields, so other fields in their rows
 * are dropped. Saved rows and notes have only their number checked here and keep their fields.
 */
function readWorkspace(value: unknown): ChatWorkspace {
  const sent = asRecord(value);
  const { density, fontSize } = asRecord(sent.settings);
  return {
    folders: readRows(sent.folders).map((row) => ({
      id: asText(row.id),
      name: readText(row.name, "Папка", 100),
      roomIds: readTexts(row.roomIds, "Переписки", MOST_ROWS),
    })),
    archivedRoomIds: readTexts(sent.archivedRoomIds, "Архив", MOST_ROWS),
    saved: readRows(sent.saved),
    notes: readRows(sent.notes),
    templates: readRows(sent.templates, MOST_TEMPLATES).map((row) => ({
      id: asText(row.id),
      title: readText(row.title, "Название шаблона", 300),
      body: readText(row.body, "Текст шаблона", MOST_TEXT),
    })),
    reminders: readRows(sent.reminders).map(readReminder),
    settings: { density: asText(density) || "comfortable", fontSize: decimalOf(fontSize) || 16 },
  };
}

function workspaceReply(reader: Reader): ChatWorkspaceReply & { ok: true } {
  const { revision, data } = belongingsOf(reader.world, reader.me.id).workspace;
  const reminders = data.reminders.map((reminder) => {
    const room = chatOf(reader.world).rooms.get(reminder.roomId);
    // The room id comes from the person's own document, so access is checked anew before a message
    // is shown. If the room or message cannot be had, the reminder still goes out, without its
    // message.
    const message = room && hasRoom(reader.me, room) && room.messages.find(({ id }) => id === reminder.messageId);
    return { ...reminder, ...(message && { message: messageView(reader, room, message) }) };
  });
  return { ok: true, actorId: reader.me.id, revision, workspace: { ...data, reminders } };
}

function scheduledView(reader: Reader, text: ScheduledText): ChatScheduledText {
  const { id, roomId, body, sendAt, mentionActorIds, error } = text;
  const mentions = mentionActorIds.map((mentioned) => personView(reader, mentioned));
  return { id, roomId, body, sendAt: timestamp(sendAt), mentions, error };
}

function scheduledReply(found: InRoom): ChatScheduledReply & { ok: true } {
  const { reader, room } = found;
  // The filter makes a new array, so sorting by time leaves the shared list in its own order.
  const own = personalOf(reader.world)
    .scheduled.filter(({ roomId, actorId }) => roomId === room.id && actorId === reader.me.id)
    .sort((a, b) => a.sendAt - b.sendAt);
  return { ...echo(found), items: own.map((text) => scheduledView(reader, text)) };
}

function schedule({ world, body }: RequestCall, found: InRoom): void {
  const { reader, room } = found;
  const { scheduledKeys } = belongingsOf(world, reader.me.id);
  const clientKey = readKey(body);
  // A known key ends the call before the rest of the body is read. Keys stay after the text is
  // sent or cancelled, so a late repeat does not schedule it again.
  if (scheduledKeys.has(clientKey)) return;
  const text = readText(body.body, "Сообщение", MOST_TEXT).trim();
  const sendAt = Date.parse(asText(body.sendAt));
  if (!text) throw refuse(400, "bad_request", "Сообщение пустое");
  // Written as a negated range on purpose: an unreadable date is NaN, fails both comparisons and
  // is refused together with times that are past or too far off.
  if (!(sendAt > world.now() && sendAt < world.now() + YEAR_MS))
    throw refuse(400, "bad_request", "Выбери время отправки в будущем");
  const mentionActorIds = readTexts(body.mentionActorIds, "Упоминания", 20);
  // The key is noted only after the checks that can refuse the text, so a corrected request may
  // use the same key.
  scheduledKeys.add(clientKey);
  const waiting = { id: newId(world), roomId: room.id, actorId: reader.me.id, clientKey, error: "" };
  personalOf(world).scheduled.push({ ...waiting, body: text, mentionActorIds, sendAt });
}

export const personalRoutes = [
  read("GET /api/team-chat/rooms/:room/draft", {
    who: hasChat,
    find: inRoom,
    reply: ({ input }, found) => draftReply(found, draftSlot(found, input)),
  }),
  write("POST /api/team-chat/rooms/:room/draft", {
    who: hasChat,
    find: inRoom,
    ignoresKey: true,
    apply({ world, body }, found) {
      const { drafts } = belongingsOf(world, found.reader.me.id);
      const slot = draftSlot(found, body);
      const stored = drafts.get(slot) ?? NO_DRAFT;
      // For a repeat nothing is stored and the reply below shows the draft as it is. A conflict
      // leaves by the exception in isRepeat, before the map is touched.
      if (!isRepeat(body, stored))
        drafts.set(slot, { ...readDraft(body), revision: stored.revision + 1, lastKey: readKey(body) });
      return draftReply(found, slot);
    },
  }),
  read("GET /api/team-chat/preferences", {
    who: hasChat,
    find: noCity,
    reply(call): ChatPreferencesReply & { ok: true } {
      const { me } = readerOf(call);
      // Only rooms with a saved preference are listed. The key of the last write is taken out, as
      // it is not part of the answer.
      const items = [...belongingsOf(call.world, me.id).preferences].map(([roomId, { lastKey: _key, ...stored }]) => ({
        roomId,
        ...stored,
      }));
      return { ok: true, actorId: me.id, items };
    },
  }),
  write("POST /api/team-chat/rooms/:room/preferences", {
    who: hasChat,
    find: inRoom,
    ignoresKey: true,
    apply({ world, body }, found): ChatPreferenceReply & { ok: true } {
      const { preferences } = belongingsOf(world, found.reader.me.id);
      const roomId = found.room.id;
      let stored = preferences.get(roomId) ?? { revision: 0, lastKey: "", pinned: false, muted: false };
      if (!isRepeat(body, stored)) {
        // Both flags are replaced together, and only a literal true sets one: a body with pinned
        // alone also unmutes the room.
        const [pinned, muted] = [body.pinned === true, body.muted === true];
        stored = { pinned, muted, revision: stored.revision + 1, lastKey: readKey(body) };
        preferences.set(roomId, stored);
      }
      const { lastKey: _key, ...preference } = stored;
      return { ...echo(found), preference: { roomId, ...preference } };
    },
  }),
  read("GET /api/team-chat/workspace", {
    who: hasChat,
    find: noCity,
    reply: (call) => workspaceReply(readerOf(call)),
  }),
  write("POST /api/team-chat/workspace", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call) {
      const reader = readerOf(call);
      const own = belongingsOf(call.world, reader.me.id);
      if (!isRepeat(call.body, own.workspace)) {
        const data = readWorkspace(call.body.workspace);
        // A new object takes the place of the old one. The data must not be changed in place,
        // because people who have saved nothing share one empty document.
        own.workspace = { data, revision: own.workspace.revision + 1, lastKey: readKey(call.body) };
      }
      return workspaceReply(reader);
    },
  }),
  read("GET /api/team-chat/rooms/:room/scheduled", {
    who: hasChat,
    find: inRoom,
    reply: (_call, found) => scheduledReply(found),
  }),
  write("POST /api/team-chat/rooms/:room/scheduled", {
    who: hasChat,
    find: inRoom,
    ignoresKey: true,
    apply(call, found) {
      // Nothing comes back from here, so a new text and a repeated key are answered alike, with
      // the list as it now stands.
      schedule(call, found);
      return scheduledReply(found);
    },
  }),
  write("POST /api/team-chat/rooms/:room/scheduled/:id/cancel", {
    who: hasChat,
    find: inRoom,
    ignoresKey: true,
    apply({ world, input }, found) {
      const { scheduled, sent } = personalOf(world);
      // A sent text is no longer in the list, so without this check a late cancel would remove
      // nothing and still look like a success.
      if (sent.has(asText(input.id))) throw refuse(409, "already_sent", "Сообщение уже отправлено");
      // Only the person's own text goes. An id that matches nothing changes nothing, so cancelling
      // twice gives the same list. A text that failed with an error is cleared this way too.
      removeWhere(scheduled, ({ id, actorId }) => id === input.id && actorId === found.reader.me.id);
      return scheduledReply(found);
    },
  }),
];

/** Who has lost the room or the right to write meanwhile finds the text with the reason, not in the room. */
function sendScheduled(world: World): void {
  const { scheduled, sent } = personalOf(world);
  // The filter gives a copy, so the loop may remove from the real list. Texts with an error are
  // passed over: they are not tried again and wait for their owner to cancel them.
  for (const text of scheduled.filter(({ sendAt, error }) => sendAt <= world.now() && !error)) {
    const room = chatOf(world).rooms.get(text.roomId);
    const reader = readerFor(world, text.actorId);
    // Rights are judged at the time of sending, since they may have changed after the text was
    // scheduled.
    const mayWrite = room && reader && hasRoom(reader.me, room) && reader.me.role !== "observer";
    if (!mayWrite) {
      text.error = "Нет доступа к этой переписке";
      continue;
    }
    const { clientKey, body, mentionActorIds } = text;
    // Taken off the list before it is posted, so that the next run cannot find it again. From the
    // next line on, a cancel gets the 409.
    removeWhere(scheduled, (waiting) => waiting === text);
    sent.add(text.id);
    addMessage({ city: null, reader, room }, { clientKey, fingerprint: "", body, mentionActorIds });
  }
}

/**
 * The reminder's status is not changed here. It stays pending in the person's document, and the
 * reminded set alone keeps it from firing at each run.
 */
function remind(world: World): void {
  for (const [actorId, { workspace, reminded }] of personalOf(world).people) {
    for (const { id, roomId, messageId, dueAt, status } of workspace.data.reminders) {
      const due = Date.parse(dueAt);
      // A reminder that was put off has its event again.
      const occasion = `${id} ${dueAt}`;
      if (status !== "pending" || due > world.now() || reminded.has(occasion)) continue;
      // Noted before the message is looked up, so a reminder whose room or message is gone is used
      // up too.
      reminded.add(occasion);
      const room = chatOf(world).rooms.get(roomId);
      const message = room?.messages.find((known) => known.id === messageId);
      // Because of onlyFor, tell adds the event without moving the room's or the message's last
      // event id.
      if (room && message && !message.deletedAt)
        tell(chatOf(world), { room, kind: "reminder", actorId, message, onlyFor: actorId, dueAt: due });
    }
  }
}

export const dueWork: DueWork[] = [
  {
    name: "chat: scheduled texts and reminders",
    everyMs: 1000,
    // Both passes take whatever is due by now, not what fell due within the last second, so work
    // missed between runs is caught up.
    run({ world }) {
      sendScheduled(world);
      remind(world);
    },
  },
];
