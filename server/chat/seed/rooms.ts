// The chat as the team left it: a long conversation in the home city, and some of everything that a message can be.

import { addDaysIso, cityWallClockToMs } from "../../../lib/domain/dates";
import { MINUTE_MS } from "../../../lib/durations";
import { DEFAULT_CITY } from "../../../lib/settings";
import type { City, World } from "../../ground/world";
import { randomFor } from "../../seed/random";
import { type ChatRecords, feedOf, newMessage, newRoom, type StoredMessage, type StoredRoom, tell } from "../records";
import { seededPhotos, seededRecording } from "./files";
import { EXCHANGES, type Line, LONG_TEXT } from "./talk";

const DAYS = 7;
/**
 * Counts the home team's main conversation, today's 13 messages included: `pastTalk` is asked for
 * 300 - 13 = 287.
 */
const MESSAGES = 300;
/** The latest messages, which nobody but their authors has read. */
const UNREAD = 4;
/**
 * Doubles as a key: the answers name their root by this exact text, and `say` looks it up among
 * the bodies already posted.
 */
const THREAD_TEXT = "Кто завтра может взять новенькую с собой на точку?";
/** "Оформить стенд у фонтана" among the seeded tasks. */
const STAND_TASK = 101;
const TASK_TEXT = "Примеры у фонтана выцвели, стенд пора оформить заново";

/** By the letters of `talk.ts`: the team in its order, and the city's manager. */
const SPEAKERS = ["А", "Т", "М", "Г", "С", "Д", "В", "И"];
const [OWNER, ADMINISTRATOR, MANAGER, REGIONAL] = ["t:1", "t:2", "t:3", "t:4"] as const;

/**
 * A message before it has an id. `at` is in milliseconds and becomes `createdAt`; `inThreadOf` and
 * `quotes` become ids in `say`, and the other fields go to `newMessage` as they are.
 */
interface Draft extends Partial<StoredMessage> {
  at: number;
  actorId: string;
  /** The text of an earlier message: the root of its thread, or the one that it quotes. */
  inThreadOf?: string;
  quotes?: string;
}

function minutesBefore(now: number, minutes: number, actorId: string, fields: string | Partial<Draft>): Draft {
  const content = typeof fields === "string" ? { body: fields } : fields;
  return { ...content, at: now - minutes * MINUTE_MS, actorId };
}

function systemRooms(world: World): StoredRoom[] {
  return [
    newRoom({ id: "staff", kind: "staff", title: "" }),
    ...world.cities.flatMap((city) => [
      newRoom({ id: `team:${city.code}`, kind: "team", title: "", city }),
      newRoom({ id: `management:${city.code}`, kind: "management", title: "", city }),
    ]),
  ];
}

/**
 * A letter outside `SPEAKERS`, such as "О", has index -1, so no employee is found and the manager
 * speaks. The same happens when the team is shorter than the letter's place.
 */
function speakerIn({ seed }: City, letter: string): string {
  const employee = seed.team[SPEAKERS.indexOf(letter)];
  return employee ? `e:${employee.id}` : MANAGER;
}

/** The exchanges of the days before, each a few minutes long, none twice on one day. */
function pastTalk(city: City, count: number): Draft[] {
  const random = randomFor(`${city.code} chat`);
  const drafts: Draft[] = [];
  const pools = { morning: [] as Line[][], day: [] as Line[][], evening: [] as Line[][] };
  const next = (part: keyof typeof pools, saidToday: Set<Line[]>) => {
    // An empty pool is filled again in a new order, without what was said today. This keeps an
    // exchange from coming twice on a day when the pool runs out halfway. If nothing is left,
    // `pop` finds nothing and the slot stays silent.
    if (!pools[part].length) pools[part] = random.shuffled(EXCHANGES[part]).filter((lines) => !saidToday.has(lines));
    const lines = pools[part].pop() ?? [];
    saidToday.add(lines);
    return lines;
  };
  const plan = [
    ...Array.from({ length: 4 }, (_unused, place) => ({ part: "morning" as const, hour: 9 + place * 0.4 })),
    ...Array.from({ length: 7 }, (_unused, place) => ({ part: "day" as const, hour: 11.2 + place })),
    ...Array.from({ length: 3 }, (_unused, place) => ({ part: "evening" as const, hour: 19.5 + place * 0.7 })),
  ];
  for (let daysBack = DAYS; daysBack > 0; daysBack--) {
    const midnight = cityWallClockToMs(addDaysIso(city.seed.today, -daysBack), "00:00", city.timezone);
    const saidToday = new Set<Line[]>();
    for (const { part, hour } of plan) {
      // For hour 9.4 and a draw of 5 this is 564 + 5 = 569 minutes after the city's midnight, or
      // 9:29. The lines of the exchange then follow 20 to 170 seconds apart.
      let at = midnight + (hour * 60 + random.between(0, 12)) * MINUTE_MS;
      for (const { speaker, text } of next(part, saidToday)) {
        drafts.push({ at, actorId: speakerIn(city, speaker), body: text });
        at += random.between(20, 170) * 1000;
      }
    }
  }
  // Drops the oldest. `count` must be above 0, since `slice(-0)` returns the whole list.
  return drafts.slice(-count);
}

function homeTalk(city: City, now: number): Draft[] {
  const by = (letter: string) => speakerIn(city, letter);
  const everybody = (letters: string) => [...letters].map(by);
  const said = (minutes: number, letter: string, fields: string | Partial<Draft>) =>
    minutesBefore(now, minutes, by(letter), fields);
  const question = "Когда соберёмся на общую фотографию?";
  // Option ids start at 1. The five voters below alternate between 1 and 2, which gives three
  // votes, two votes and none.
  const options = ["В субботу утром", "В воскресенье вечером", "Мне всё равно"];
  // Must stay in order of time, because `lastRead` is taken by position from the end.
  const today = [
    said(520, "О", {
      body: "Расписание на неделю готово, посмотрите свои смены до вечера",
      pinnedAt: now - 515 * MINUTE_MS,
    }),
    said(505, "О", LONG_TEXT),
    said(430, "О", {
      body: "С понедельника новые цены на магниты. Прочитайте и подтвердите.",
      acknowledgedBy: new Set(everybody("АМС")),
    }),
    said(360, "О", {
      body: question,
      poll: {
        question,
        options: options.map((text, place) => ({ id: place + 1, text })),
        votes: new Map(everybody("АТГСВ").map((id, place) => [id, (place % 2) + 1])),
      },
    }),
    said(250, "Д", { deletedAt: now - 248 * MINUTE_MS, revision: 2, textRevision: 2 }),
    said(180, "М", { body: TASK_TEXT, taskIds: [STAND_TASK] }),
    said(95, "В", THREAD_TEXT),
    said(18, "А", {
      body: "На Набережной очередь",
      files: seededPhotos(by("А")),
      reactions: new Map([
        ["🔥", new Set(everybody("ТМСО"))],
        ["👍", new Set(everybody("ГВ"))],
      ]),
    }),
    said(16, "О", { body: "Отлично! Нужен второй фотограф?", quotes: "На Набережной очередь" }),
    said(5, "Т", { files: [seededRecording(by("Т"))] }),
    said(3, "Г", "На Причале пусто"),
    said(2.5, "Г", "Могу перейти"),
    said(1, "А", { body: "Ольга, да, второй очень нужен", mentions: [MANAGER] }),
  ];
  // Kept out of `today`, so that the answers neither use up the 300 nor shift the place of
  // `lastRead`.
  const thread = [
    said(90, "Т", { body: "Могу я, буду на Сквере с десяти", inThreadOf: THREAD_TEXT }),
    said(88, "В", { body: "Спасибо! Её зовут Дарья, она уже снимала", inThreadOf: THREAD_TEXT }),
    said(80, "О", { body: "Тимур, покажи ей, как пробивать чеки", inThreadOf: THREAD_TEXT }),
  ];
  // The sort decides the ids, which `say` hands out in this order. It also puts a root or a quoted
  // message before what refers to it, without which the lookup by text would find nothing.
  const drafts = [...pastTalk(city, MESSAGES - today.length), ...today, ...thread].sort((a, b) => a.at - b.at);
  // The last to be read has been read by some, like all before it.
  const lastRead = today.at(-UNREAD - 1)?.at ?? 0;
  return drafts.map((draft) => {
    const readers = draft.at > lastRead ? [] : everybody("АТО").filter((id) => id !== draft.actorId);
    // Nobody confirms what they have not read.
    const all = [...readers, ...(draft.acknowledgedBy ?? [])];
    return { ...draft, readers: new Map(all.map((id) => [id, draft.at + 2 * MINUTE_MS])) };
  });
}

/**
 * The rooms share `lastMessageId`, so a message id is unique in the whole chat and not just in its
 * room. Without a home city the system rooms are still returned, but empty.
 */
export function seedChat(world: World): ChatRecords {
  const chat: ChatRecords = { rooms: new Map(), events: [], lastMessageId: 0 };
  const now = world.startedAt;
  for (const room of systemRooms(world)) chat.rooms.set(room.id, room);

  function say(room: StoredRoom, { at, inThreadOf, quotes, ...fields }: Draft): void {
    // Takes the first message in this room with exactly that body. No text, or no match, gives 0,
    // which stands for no root and no quote.
    const idOf = (text?: string) => (text ? room.messages.find(({ body }) => body === text)?.id : undefined) ?? 0;
    chat.lastMessageId += 1;
    const message = newMessage({
      ...fields,
      id: chat.lastMessageId,
      createdAt: Math.round(at),
      threadRootId: idOf(inThreadOf),
      replyToId: idOf(quotes),
    });
    for (const file of message.files) Object.assign(file, { messageId: message.id, storedAt: at });
    room.messages.push(message);
    tell(chat, { room, kind: "message", actorId: message.actorId, message, isCreation: true });
  }

  /** All but the last few are read. */
  function fill(room: StoredRoom | undefined, drafts: readonly Draft[], unread: number): void {
    if (!room) return;
    chat.rooms.set(room.id, room);
    for (const draft of drafts) say(room, draft);
    // The mark for people without one of their own. With four messages in the feed and one unread,
    // `at(-2)` is the third, so the fourth is new. If the feed is no longer than `unread`, the
    // mark is 0 and nothing counts as read.
    room.firstMark = feedOf(room).at(-unread - 1)?.id ?? 0;
  }

  const home = world.cities.find(({ code }) => code === DEFAULT_CITY.code);
  if (!home) return chat;
  const [anna, timur, ilya] = [speakerIn(home, "А"), speakerIn(home, "Т"), speakerIn(home, "И")];
  const said = (minutes: number, actorId: string, text: string) => minutesBefore(now, minutes, actorId, text);

  const staff = [
    said(1560, OWNER, "Коллеги, план на месяц утверждён. Спасибо за цифры."),
    said(1548, REGIONAL, "Принято, разошлю по городам"),
    said(130, ADMINISTRATOR, "Кто ведёт обучение новых фотографов в пятницу?"),
    said(8, REGIONAL, "Проверьте план на завтра и напишите, кого не хватает"),
  ];
  const management = [
    said(1300, ADMINISTRATOR, "Аренда точки на Причале продлена до осени"),
    said(1290, MANAGER, "Отлично, внесла в документы"),
  ];
  const mentors = [
    said(1700, MANAGER, "Здесь договариваемся, кто ведёт новичков"),
    said(1500, ilya, "Завтра беру новичка"),
    said(1490, anna, "А я в четверг"),
  ];
  const withAnna = [
    said(60, MANAGER, "Анна, сможешь выйти в воскресенье?"),
    said(42, anna, "Да, смогу с утра"),
    said(30, anna, "И возьму запасную вспышку"),
  ];
  const withOwner = [said(114, MANAGER, "Отправку за вчера сделала")];

  // Rooms are filled one after another, so ids follow time within a room but not between rooms.
  fill(chat.rooms.get("staff"), staff, 1);
  fill(chat.rooms.get(`management:${home.code}`), management, 0);
  fill(chat.rooms.get(`team:${home.code}`), homeTalk(home, now), UNREAD);
  const group = { id: "group:1", kind: "group", title: "Наставники" } as const;
  // `mayDelete` lets a group's first member delete the messages of others, so the order of
  // `memberIds` matters.
  fill(newRoom({ ...group, memberIds: [MANAGER, anna, timur, ilya] }), mentors, 0);
  fill(newRoom({ id: "dm:1", kind: "dm", title: "", memberIds: [MANAGER, anna] }), withAnna, 2);
  fill(newRoom({ id: "dm:2", kind: "dm", title: "", memberIds: [OWNER, MANAGER] }), withOwner, 0);
  return chat;
}
