/*
 * Sends broadcasts through the routes of a server started in process, as manager, owner or
 * observer, and checks whom they reach, how they are counted and who sees them afterwards. Each
 * test calls setUp for its own server and helpers. Sending follows the world's clock, so a test
 * has to move the clock on before it can expect messages to have arrived.
 */
import { expect, test } from "vitest";
import type {
  BroadcastCreated,
  BroadcastReply,
  BroadcastsReply,
  BroadcastTargetsReply,
} from "../../contracts/broadcasts";
import { startInProcess } from "../in-process";

/**
 * The default body; send lays a test's own fields over it, so a test names only what differs.
 */
const PERSONAL = {
  text: "Завтра в десять",
  mode: "personal",
  channels: ["telegram"],
  options: {},
  scope: { kind: "all" },
};

function setUp() {
  const server = startInProcess();
  const send = (login: string, body: object) =>
    server.api(login).post<BroadcastCreated>("/api/broadcasts", { ...PERSONAL, ...body });
  const targets = async (login: string) =>
    (await server.api(login).get<BroadcastTargetsReply>("/api/broadcasts/targets")).body;
  const detail = async (login: string, id: number) =>
    (await server.api(login).get<BroadcastReply>(`/api/broadcasts/${id}`)).body;
  return { server, send, targets, detail };
}

test("everybody with Telegram gets a personal message, and its figures are those of its rows", async () => {
  const { server, send, targets, detail } = setUp();
  const people = (await targets("manager")).targets;
  const { id, queued, blocked } = (await send("manager", {})).body;
  expect([queued, blocked]).toEqual([people.filter(({ tg }) => tg).length, people.filter(({ tg }) => !tg).length]);
  // A message takes 1.5 seconds of the queue, so a minute is enough for 40 people with Telegram.
  // The first of them has read it after 13.5 seconds.
  server.switches.setClock(server.world.now() + 60_000);
  const { broadcast, recipients } = await detail("manager", id);
  expect(broadcast).toMatchObject({ total: people.length, queued: 0, sent: queued, blocked });
  expect(broadcast.read).toBe(recipients.filter(({ readAt }) => readAt).length);
  expect(broadcast.read).toBeGreaterThan(0);
});

test("work chats get a delivery per city and channel, and pictures only of the right kind", async () => {
  const { server, send, detail } = setUp();
  const upload = async (start: string) => {
    const body = new FormData();
    // One character becomes one byte, so the strings below are the first bytes of a file. The name
    // "a" has no extension that could tell its type.
    body.set("image", new File([Uint8Array.from(start, (letter) => letter.charCodeAt(0))], "a"));
    return (await server.connect("owner")("/api/broadcasts/media", { method: "POST", body })).json();
  };
  expect(await upload("GIF89a")).toMatchObject({ ok: false });
  // The bytes with which a JPEG begins.
  const { id: mediaId } = await upload("\xff\xd8\xff\xe0");
  const scope = { kind: "cities", cities: ["severogorsk", "primorsk", "zarechye"] };
  const { body } = await send("owner", { mode: "workchats", channels: ["vk", "telegram"], scope, mediaId });
  // Three cities times two channels.
  expect((await detail("owner", body.id)).deliveries).toHaveLength(6);
});

test("nobody writes beyond their cities, and others' broadcasts are not listed", async () => {
  const { server, send, targets } = setUp();
  const stranger = (await targets("owner")).targets.find(({ city }) => city !== "severogorsk");
  const people = { kind: "people", employee_ids: [stranger?.id] };
  // A picked person from elsewhere gives 422, since people may move while a message waits; a
  // foreign city gives 403.
  expect((await send("manager", { scope: people })).status).toBe(422);
  expect((await send("manager", { scope: { kind: "cities", cities: [stranger?.city] } })).status).toBe(403);
  expect((await send("observer", {})).status).toBe(403);
  await send("owner", { text: "Всем городам" });
  const { items } = (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body;
  expect(items.map(({ text }) => text)).not.toContain("Всем городам");
});

test("what colleagues have sent stays in the history after one of its cities was archived", async () => {
  const { server } = setUp();
  const shown = async () =>
    (await server.api("owner").get<BroadcastsReply>("/api/broadcasts")).body.items.map(({ text }) => text);
  const before = await shown();
  expect(before).toHaveLength(2);
  // Both seeded broadcasts reach the first city, so they would vanish if archived cities did not
  // count as the reader's own.
  for (const city of server.world.cities.slice(0, 1)) city.isArchived = true;
  expect(await shown()).toEqual(before);
});
