// The two Telegram chats of every city. No bot is started here: a restart only remembers that it was asked for.
import type { CityChats, CityChatsReply } from "../../contracts/rates";
import { asRecord, asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { demandUnmoved } from "../ground/fields";
import { Refusal } from "../ground/http";
import { cityRecords, worldRecords } from "../ground/records";
import { isAdministrator, namedCity, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";

const CHAT_ID = /^(-100\d{5,15}(:\d{1,10})?)?$/;
const SEEDED_ID = 1_700_000_000;

interface Chats {
  adminChat: string;
  workChat: string;
}

/**
 * City 3 starts with -1001700000030 and -1001700000031: ids lie ten apart, so the pairs of two
 * cities do not meet. A city whose seed has no points starts without chats.
 */
const chatsOf = cityRecords(
  "rates.chats",
  ({ id, seed }): Chats =>
    seed.points.length
      ? { adminChat: `-100${SEEDED_ID + Number(id) * 10}`, workChat: `-100${SEEDED_ID + Number(id) * 10 + 1}` }
      : { adminChat: "", workChat: "" },
);

/** By the city's code the administrators' chat that the bot started with. It goes on with that one until its restart. */
const chatsOfBot = worldRecords("rates.chatsOfBot", () => new Map<string, string>());

const chatsTrail = auditTrail<City>({
  entity: "tg_chats",
  right: isAdministrator,
  // The spread copies the chats. PUT writes into the stored object, so a description holding that
  // object itself would change along with it.
  describe: (city) => ({
    id: city.id,
    city,
    fields: { ...chatsOf(city) },
    target: { route: "settings", recordLabel: city.title },
  }),
});

const botTrail = auditTrail<null>({
  entity: "tg_chats",
  right: isAdministrator,
  // A restart belongs to no city and changes no field, hence a fixed id and empty fields.
  describe: () => ({ id: "bot", city: null, fields: {}, target: { route: "settings", recordLabel: "Бот" } }),
});

/**
 * A field left out keeps the stored chat, while empty text clears it.
 */
function readChat(value: unknown, current: string): string {
  const chat = value === undefined ? current : asText(value).trim();
  if (!CHAT_ID.test(chat)) throw new Refusal(422, "Чат — это -100 и цифры, а после двоеточия номер темы");
  return chat;
}

/**
 * The titles are made up from the city's name, without asking Telegram, and only on request and
 * for a chat that is set.
 */
function chatsRow(city: City, withTitles: boolean): CityChats {
  const chats = chatsOf(city);
  return {
    key: city.code,
    title: city.title,
    ...chats,
    adminTitle: withTitles && chats.adminChat ? city.title : "",
    workTitle: withTitles && chats.workChat ? `Рабочий чат ${city.title}` : "",
  };
}

export const chatRoutes = [
  read("GET /api/admin/tg-chats", {
    who: isAdministrator,
    find: noCity,
    reply: ({ world, account, input }): CityChatsReply => ({
      ok: true,
      note: "",
      cities: visibleCities(world, account).map((city) => chatsRow(city, input.titles === "1")),
    }),
  }),
  write("PUT /api/admin/tg-chats", {
    who: isAdministrator,
    find: namedCity,
    apply(call, { city }) {
      const chats = chatsOf(city);
      const wanted = {
        adminChat: readChat(call.input.adminChat, chats.adminChat),
        workChat: readChat(call.input.workChat, chats.workChat),
      };
      // Only the fields named in `before` are compared: a form that sends just `workChat` there is
      // not held up by a moved `adminChat`.
      const names = Object.keys(asRecord(call.input.before)) as (keyof Chats)[];
      const only = (all: Chats) => Object.fromEntries(names.map((name) => [name, all[name]]));
      demandUnmoved(call.input, only(chats), only(wanted), chats, chatsTrail.lastChange(call, city.id));
      const inUse = chatsOfBot(call.world);
      // Must run before the change, and only the first change since a restart is noted. After A,
      // B, C the map still holds A, the chat the bot runs with; going back to A makes
      // `adminNeedsRestart` false again.
      if (!inUse.has(city.code)) inUse.set(city.code, chats.adminChat);
      chatsTrail.changed(call, city, { action: "city.chats" }, () => Object.assign(chats, wanted));
      // `chats` is the object just written to, so this compares the new chat with the bot's. The
      // work chat plays no part.
      return { ok: true, adminNeedsRestart: inUse.get(city.code) !== chats.adminChat };
    },
  }),
  write("POST /api/admin/tg-bot-restart", {
    who: isAdministrator,
    find: noCity,
    apply(call) {
      botTrail.noted(call, null, { action: "city.bot_restart" });
      // With the map empty, the next change takes the chat stored at that time as the one in use.
      chatsOfBot(call.world).clear();
      return { ok: true };
    },
  }),
];
