/*
 * Lets management write to the staff, personally or in work chats, and look at what was sent. A
 * new broadcast passes through readMessage for its content and reachOf for its audience;
 * createBroadcast then stores both as one record, whose progress is later computed from the clock.
 * A picture comes either by an earlier upload, named by its id, or inside the request itself.
 * Reading goes through visibleTo, so the list and the single broadcast follow the same rule.
 */
import type {
  BroadcastCreated,
  BroadcastReply,
  BroadcastRequest,
  BroadcastScope,
  BroadcastsReply,
  BroadcastTargetsReply,
} from "../../contracts/broadcasts";
import { asRecord, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readChoice, readText } from "../ground/fields";
import { MEGABYTE, PICTURE_TYPES, readUpload, type StoredFile, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { newId } from "../ground/records";
import { demandInUse, isManagement, noCity, ownCity, seesCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { type Recipient, recipientsIn } from "./recipients";
import { type Broadcast, broadcastsOf, broadcastTrail, deliveriesOf, itemOf, recipientsOf } from "./records";

/**
 * Filtering this list by the wanted channels gives a fixed order, drops unknown names and lists no
 * channel twice.
 */
const CHANNELS = ["telegram", "vk"] as const;
const MEDIA_RULES = {
  maxBytes: 8 * MEGABYTE,
  only: { types: PICTURE_TYPES, refusal: "Можно прикрепить JPG, PNG или WebP" },
};

/** Whom somebody reaches has read it or not: others' cities stay out of sight. Archived ones hide nothing. */
function visibleTo({ world, account }: Call, { recipients, deliveries, author }: Broadcast): boolean {
  const own = new Set(world.cities.filter((city) => seesCity(account, city)).map(({ code }) => code));
  // One row in a foreign city hides the whole broadcast, except from its author, who keeps seeing
  // it even after losing a city.
  return author.id === account.id || [...recipients, ...deliveries].every(({ city }) => own.has(city));
}

function findBroadcast(call: Call): { city: null; record: Broadcast } {
  // A broadcast out of the reader's sight gets the same 404 as one that does not exist, so the
  // answer does not tell them apart.
  const record = broadcastsOf(call.world).sent.find(({ id }) => String(id) === asText(call.input.id));
  if (!record || !visibleTo(call, record)) throw new Refusal(404, "Рассылка не найдена");
  return { city: null, record };
}

/**
 * Repeats are dropped: a city named twice would otherwise get its messages twice. Anything but an
 * array counts as an empty list.
 */
const texts = (value: unknown) => (Array.isArray(value) ? [...new Set(value.map((each) => asText(each)))] : []);

/**
 * The scope is what the record keeps. Work chats are written from the cities, personal messages
 * from the people.
 */
interface Reach {
  scope: BroadcastScope;
  cities: City[];
  /** The whole cities unless some people were picked. */
  people: Recipient[];
}

/** Judged when it arrives, whatever the list was when it was written. */
function reachOf(call: Call): Reach {
  const { world, account, input } = call;
  const { kind, cities, employee_ids } = asRecord(input.scope);
  const own = visibleCities(world, account);
  const everybody = own.flatMap(recipientsIn);
  switch (readChoice(kind, "Кому", ["all", "cities", "people"])) {
    case "all":
      return { scope: { kind: "all" }, cities: own, people: everybody };
    case "cities": {
      const chosen = texts(cities).map((code) => ownCity(call, code));
      // It may have been archived while the message waited.
      for (const city of chosen) demandInUse(city);
      const codes = chosen.map(({ code }) => code);
      return { scope: { kind: "cities", cities: codes }, cities: chosen, people: chosen.flatMap(recipientsIn) };
    }
    case "people": {
      // An id ends in one of three ways. An active person in the sender's cities is reached,
      // somebody who works only in other cities refuses the whole message, and an id that is
      // inactive in an own city or known nowhere is left out silently.
      const ids = texts(employee_ids);
      const isElsewhere = (id: string) =>
        world.cities.some(({ employees }) => employees.some((each) => each.id === id));
      const people = everybody.filter(({ employeeId }) => ids.includes(employeeId));
      const strangers = ids.filter((id) => !own.some(({ employees }) => employees.some((each) => each.id === id)));
      // Not 403: somebody may have been moved while the message waited, and the device may keep its saved reads.
      if (strangers.some(isElsewhere)) throw new Refusal(422, "Сотрудник работает в другом городе");
      // The scope keeps only those who are really reached: of three ids with one inactive, two are
      // stored.
      return {
        scope: { kind: "people", employee_ids: people.map(({ employeeId }) => employeeId) },
        cities: own,
        people,
      };
    }
  }
}

function readMessage({ input }: Call): Pick<Broadcast, "text" | "mode" | "channels" | "options"> {
  const text = readText(input.text, "Текст сообщения", 2000).trim();
  if (!text) throw new Refusal(400, "Напиши текст сообщения");
  const mode = readChoice(input.mode, "Способ отправки", ["personal", "workchats"]);
  const { pin, mention_all } = asRecord(input.options);
  const isForChats = mode === "workchats";
  const wanted = texts(input.channels);
  // A personal message goes by Telegram whatever channels were asked for, so only work chats can
  // end up without a channel.
  const channels: BroadcastRequest["channels"] = isForChats
    ? CHANNELS.filter((channel) => wanted.includes(channel))
    : ["telegram"];
  if (!channels.length) throw new Refusal(422, "Выбери хотя бы один канал");
  // Pinning and mentioning everybody belong to chats. For a personal message both are stored as
  // false, even if the request set them.
  return {
    text,
    mode,
    channels,
    options: { pin: isForChats && pin === true, mention_all: isForChats && mention_all === true },
  };
}

/**
 * Without an id there is simply no picture. An id that is not among the uploads is refused, so a
 * message never goes out without the picture its author chose.
 */
function uploadedMedia({ world, input }: Call): StoredFile | undefined {
  const id = asText(input.mediaId);
  const media = broadcastsOf(world).media.get(id);
  if (id && !media) throw new Refusal(422, "Изображение не найдено. Выбери его заново");
  return media;
}

/**
 * The refusals come before the record is pushed, so a refused message leaves no broadcast in the
 * history.
 */
function createBroadcast(call: Call, queuedMedia?: StoredFile): BroadcastCreated {
  const { world, account } = call;
  const message = readMessage(call);
  const { scope, cities, people } = reachOf(call);
  const isForChats = message.mode === "workchats";
  if (isForChats && scope.kind === "people") throw new Refusal(422, "В рабочие чаты пишут городам, а не людям");
  const recipients = isForChats ? [] : people;
  // One person with Telegram is enough. The others stay among the recipients and are counted as
  // blocked.
  if (!isForChats && !recipients.some(({ hasTelegram }) => hasTelegram)) {
    throw new Refusal(422, "В выбранном охвате некому отправить (нет Telegram-привязок)");
  }
  // One delivery for each pair of city and channel, city by city: two cities with two channels
  // give four, and this order is also the order of sending.
  const deliveries = isForChats
    ? cities.flatMap(({ code }) => message.channels.map((channel) => ({ city: code, channel })))
    : [];
  if (isForChats && !deliveries.length) throw new Refusal(422, "Выбери города");
  // Recipients are stored as they are now, so somebody who joins a city later does not appear in
  // an older broadcast.
  const record: Broadcast = {
    ...message,
    id: Number(newId(world)),
    scope,
    media: isForChats ? (queuedMedia ?? uploadedMedia(call)) : undefined,
    author: { id: account.id, fullName: account.fullName },
    createdAt: world.now(),
    recipients,
    deliveries,
  };
  broadcastsOf(world).sent.push(record);
  broadcastTrail.created(call, { city: null, record }, { action: "broadcast.create" });
  // Counted by the same rule as the card in the history. Right after creation nobody's turn has
  // come, so those with Telegram are queued.
  const { queued, blocked } = itemOf(record, world.now());
  return { ok: true, id: record.id, queued, blocked };
}

export const routes = [
  read("GET /api/broadcasts/targets", {
    who: isManagement,
    find: noCity,
    reply(call): BroadcastTargetsReply {
      const cities = visibleCities(call.world, call.account);
      const targets = cities.flatMap(recipientsIn).map(({ employeeId, name, city, photo, hasTelegram }) => ({
        id: employeeId,
        name,
        city,
        photo,
        tg: hasTelegram,
      }));
      return {
        ok: true,
        targets,
        offlineOperations: leaseOf(call, "personal"),
        offlineCurrent: { cities: cities.map(({ code, title }) => [code, title]) },
      };
    },
  }),
  read("GET /api/broadcasts", {
    who: isManagement,
    find: noCity,
    reply(call): BroadcastsReply {
      // Read once, so that the cards show the state of one and the same moment.
      const now = call.world.now();
      const own = broadcastsOf(call.world).sent.filter((broadcast) => visibleTo(call, broadcast));
      return { ok: true, items: own.map((broadcast) => itemOf(broadcast, now)).reverse() };
    },
  }),
  read("GET /api/broadcasts/:id", {
    who: isManagement,
    find: findBroadcast,
    reply({ world }, { record }): BroadcastReply {
      // One moment for the rows and for the card, otherwise its counts could differ from the rows
      // beside it.
      const now = world.now();
      const [recipients, deliveries] = [recipientsOf(record, now), deliveriesOf(record, now)];
      return { ok: true, broadcast: itemOf(record, now), recipients, deliveries };
    },
  }),
  write("POST /api/broadcasts/media", {
    who: isManagement,
    find: noCity,
    prepare: ({ input: { image } }) => readUpload(image instanceof File ? image.name : "", image, MEDIA_RULES),
    // Only stores the picture and answers with its id; the broadcast that uses it comes in a later
    // request and finds it through uploadedMedia.
    apply({ world }, _found, upload) {
      const media = storeFile(world, upload);
      broadcastsOf(world).media.set(media.id, media);
      return { ok: true, id: media.id };
    },
  }),
  write("POST /api/broadcasts", {
    who: isManagement,
    find: noCity,
    // A message may carry its picture in its own data instead of naming an upload. It is held to
    // the same rules of size and type.
    prepare: async ({ input }) =>
      input.data ? readUpload(asText(input.name) || "изображение", input.data, MEDIA_RULES) : undefined,
    // A picture stored here goes before one named by mediaId, which is then not looked up. For a
    // personal message neither is kept.
    apply: (call, _found, upload) => createBroadcast(call, upload && storeFile(call.world, upload)),
    offline: {
      name: "broadcast.create",
      entityKey: () => "broadcast:create",
      baseline: null,
      conflictCode: "BROADCAST_CONFLICT",
      city: () => "personal",
    },
  }),
];
