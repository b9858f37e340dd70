// The routes' common ways to the room or the message that a call is about.
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { decimalOf, readText } from "../ground/fields";
import type { Body } from "../ground/http";
import { chatOf } from "./chat";
import { hasRoom, type Reader, readerOf, refuse } from "./people";
import type { StoredMessage, StoredRoom } from "./records";

/** No city: the room itself says who has it. */
export interface InRoom {
  city: null;
  reader: Reader;
  room: StoredRoom;
}

export interface OfMessage extends InRoom {
  message: StoredMessage;
}

export const MOST_TEXT = 12_000;

/** 403 tells the client to drop the room, so it stands for that and nothing else. */
export function ownRoom(reader: Reader, id: unknown): StoredRoom {
  const room = chatOf(reader.world).rooms.get(asText(id));
  if (!room || !hasRoom(reader.me, room)) throw refuse(403, "forbidden", "Нет доступа к этой переписке");
  return room;
}

export function inRoom(call: Call): InRoom {
  const reader = readerOf(call);
  return { city: null, reader, room: ownRoom(reader, call.input.room) };
}

export function messageIn(room: StoredRoom, id: unknown): StoredMessage {
  const message = room.messages.find((known) => known.id === decimalOf(id));
  if (!message) throw refuse(404, "not_found", "Сообщение не найдено");
  return message;
}

/** The message that a call names by `id` alone. */
export function ofMessage(call: Call): OfMessage {
  const reader = readerOf(call);
  const id = decimalOf(call.input.id);
  for (const room of chatOf(call.world).rooms.values()) {
    const message = room.messages.find((known) => known.id === id);
    if (message) return { city: null, reader, room: ownRoom(reader, room.id), message };
  }
  throw refuse(404, "not_found", "Сообщение не найдено");
}

export function readKey({ clientKey }: Body): string {
  const key = readText(clientKey, "Ключ операции", 100);
  if (!/^[\w-]{8,100}$/.test(key)) throw refuse(400, "bad_request", "Нет ключа операции. Обнови страницу и повтори");
  return key;
}

/** Texts of a list, each once. */
export function readTexts(value: unknown, label: string, most: number): string[] {
  const list = value ?? [];
  if (
    !Array.isArray(list) ||
    list.length > most ||
    !list.every((item) => typeof item === "string" && item.length <= 200)
  )
    throw refuse(400, "bad_request", `${label}: нужен список не длиннее ${most} записей`);
  return [...new Set<string>(list)];
}

export function echo({ reader, room }: InRoom) {
  return { ok: true as const, actorId: reader.me.id, roomId: room.id };
}
