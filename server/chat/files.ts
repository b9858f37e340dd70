// Files of messages. Only the room's members get them, and until a message brings a file only who uploaded it.
import type { ChatTranscriptReply, ChatUploadReply } from "../../contracts/chat";
import { asText } from "../../lib/parse";
import { pictureResponse } from "../account/own-profile";
import { decimalOf } from "../ground/fields";
import { fileResponse, MEGABYTE, readUpload, storeFile, type Upload } from "../ground/files";
import { askedRange, Refusal } from "../ground/http";
import { noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { photoResponse } from "../team/photos";
import { echo, type InRoom, inRoom, readKey } from "./fields";
import { hasChat, knows, readerOf, refuse } from "./people";
import type { ChatFile } from "./records";
import { fileView } from "./views";

const MAX_BYTES = 20 * MEGABYTE;
/**
 * Counted per person and per room, for files that no message has brought yet.
 */
const MAX_WAITING = 100;
/**
 * Whatever does not match in full is sent as a download. SVG is absent from the list, since it can
 * carry scripts.
 */
const SHOWN_IN_PLACE = /^(image\/(a?png|jpeg|webp|gif|avif)|audio\/[\w.+-]+)$/;

/** The first bytes of a recording only tell its container, which films share. */
function typeOf({ type }: Upload, declared: string): string {
  // Cuts off parameters such as codecs. The declared type only decides whether this is a
  // recording: found video/webm declared as audio/ogg becomes audio/webm, while a declared
  // text/html changes nothing.
  const [found = ""] = type.split(";");
  return declared.startsWith("audio/") ? found.replace(/^(video|application)\/(webm|mp4|ogg)$/, "audio/$2") : found;
}

function sizeOf(value: unknown, most: number): number | undefined {
  // Zero, negative, too large and non-numeric values all become undefined, so a bad size is left
  // out and does not fail the upload. 0.4 rounds to 0 and is dropped too.
  const size = Math.round(decimalOf(value));
  return size > 0 && size <= most ? size : undefined;
}

function fileOf({ reader, room }: InRoom, id: unknown): ChatFile {
  // A waiting upload is found for its owner alone; a file in a message for whoever passed inRoom.
  // Anything else is the same 404.
  const own = room.uploads.find((file) => file.id === id && file.ownerId === reader.me.id);
  const file = own ?? room.messages.flatMap(({ files }) => files).find((known) => known.id === id);
  if (!file) throw refuse(404, "not_found", "Файл не найден");
  return file;
}

/** The browser asks anew each time, since the file may have been deleted or the room lost, but fetches it once. */
function fileAnswer(request: Request, file: ChatFile): Response {
  const { headers } = fileResponse(file, { download: !SHOWN_IN_PLACE.test(file.type) });
  const { content, sha256 } = file;
  const tag = `"${sha256}"`;
  headers.set("ETag", tag);
  headers.set("Cache-Control", "private, no-cache");
  headers.set("Accept-Ranges", "bytes");
  // A client that already holds these bytes gets an empty 304, but only after fileOf has found the
  // file again for this reader.
  if (request.headers.get("If-None-Match") === tag) return new Response(null, { status: 304, headers });
  const range = askedRange(request, content.length);
  if (!range) return new Response(content, { headers });
  // The end of the range is included while that of subarray is not: 0-9 becomes subarray(0, 10),
  // ten bytes, and the header still says 0-9.
  const piece = content.subarray(range[0], range[1] + 1);
  headers.set("Content-Range", `bytes ${range.join("-")}/${content.length}`);
  headers.set("Content-Length", String(piece.length));
  return new Response(piece, { status: 206, headers });
}

function repeatOf({ reader, room }: InRoom, clientKey: string): ChatFile | undefined {
  // Sent files are searched along with waiting ones, so a late repeat finds its file even after a
  // message took it.
  const files = [...room.uploads, ...room.messages.flatMap((message) => message.files)];
  return files.find((file) => file.clientKey === clientKey && file.ownerId === reader.me.id);
}

export const fileRoutes = [
  write("POST /api/team-chat/rooms/:room/attachments", {
    who: hasChat,
    find: inRoom,
    ignoresKey: true,
    async prepare({ body }, found) {
      // No upload tells apply that this was a repeat, and the data is not decoded a second time.
      if (repeatOf(found, readKey(body))) return undefined;
      try {
        return await readUpload(body.name, body.data, { maxBytes: MAX_BYTES });
      } catch (error) {
        // Only the size refusal gets the chat's own code; other errors pass unchanged.
        if (!(error instanceof Refusal) || error.status !== 413) throw error;
        throw refuse(413, "attachment_too_large", "Файл превышает разрешённый размер.");
      }
    },
    apply({ world, body }, found, upload): ChatUploadReply & { ok: true } {
      const { reader, room } = found;
      const clientKey = readKey(body);
      // Asked again because prepare awaits: the same key may have been stored meanwhile, or the
      // file that prepare saw may be gone. In the second case there are no bytes to store, hence
      // the 409.
      const known = repeatOf(found, clientKey);
      if (known || !upload) {
        if (!known) throw refuse(409, "attachment_gone", "Вложение больше недоступно. Прикрепи файл заново");
        return { ...echo(found), attachment: fileView(room, known) };
      }
      const file: ChatFile = {
        ...storeFile(world, { ...upload, type: typeOf(upload, asText(body.mime)) }),
        ownerId: reader.me.id,
        clientKey,
        messageId: 0,
        width: sizeOf(body.width, 100_000),
        height: sizeOf(body.height, 100_000),
        duration: sizeOf(body.duration, 86_400),
      };
      const isOwn = ({ ownerId }: ChatFile) => ownerId === reader.me.id;
      // Whoever never sends what they attach keeps only the latest.
      const oldest = room.uploads.filter(isOwn).slice(0, -MAX_WAITING + 1);
      // With 100 files waiting, slice(0, -99) names the oldest one, and the new file makes 100
      // again. With 99 or fewer it names none. Other people's uploads are kept.
      room.uploads = [...room.uploads.filter((waiting) => !oldest.includes(waiting)), file];
      return { ...echo(found), attachment: fileView(room, file) };
    },
  }),
  read("GET /api/team-chat/rooms/:room/attachments/:file", {
    who: hasChat,
    find: inRoom,
    reply: ({ input, http }, found) => fileAnswer(http.req.raw, fileOf(found, input.file)),
  }),
  read("GET /api/team-chat/rooms/:room/attachments/:file/transcript", {
    who: hasChat,
    find: inRoom,
    reply({ input }, found): ChatTranscriptReply & { ok: true } {
      // Called for its refusal: a file out of reach gives 404 here too.
      fileOf(found, input.file);
      return { ...echo(found), transcript: { status: "unavailable" } };
    },
  }),
  read("GET /api/team-chat/avatars/:actor", {
    who: hasChat,
    find: noCity,
    reply(call) {
      const { me, people } = readerOf(call);
      const person = people.get(asText(call.input.actor));
      const isKnown = person && (person === me || knows(me, person));
      // A person the reader does not know gets the same empty 204 as one without a picture.
      if (!isKnown) return new Response(null, { status: 204 });
      const { employee, account } = person;
      // The employee's photo goes before the account's picture.
      const ofAccount = account && !employee?.photo ? pictureResponse(account) : undefined;
      const response = ofAccount ?? (employee ? photoResponse(employee) : new Response(null, { status: 204 }));
      // An address with v may be kept for a day, so a new picture needs a new v; without it
      // nothing is stored.
      response.headers.set("Cache-Control", call.input.v === undefined ? "no-store" : "private, max-age=86400");
      return response;
    },
  }),
];
