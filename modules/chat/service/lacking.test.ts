// A server may speak the chat's main language only: rooms, messages, threads, drafts.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ChatBootstrapReply, ChatRoom } from "../../../contracts/chat";
import { startInProcess } from "../../../server/in-process";
import { find, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";

const API = "/api/team-chat";
const LACKING = "На этом сервере такой возможности чата пока нет.";
/**
 * The closing `$` belongs to the rooms branch only: `/rooms/5` and `/rooms/5/library` match, while
 * `/rooms?includeMembers=0` and `/rooms/5/messages` do not.
 */
const EXTRAS = new RegExp(
  `^${API}/(direct|attention|cards|workspace|messages/|rooms/[^/?]+(/(library|scheduled).*)?$)`,
);

const textOf = (selector: string) => document.querySelector(selector)?.textContent?.replace(/\s+/g, " ").trim() ?? "";
/**
 * Tries again until the lookup and the click both succeed, so a test may press what is drawn
 * later. `dm="5"` gives the selector `[data-dm="5"]`.
 */
const press = (mark: string) => vi.waitFor(() => find(`[data-${mark}]`).click());

/** As a server answers that knows neither the address nor any Russian. */
function startWithoutExtras() {
  const server = startInProcess();
  // The error must not be "not_found": request takes a 404 with that code for a message or room
  // that is gone, not for an address that the server lacks.
  server.switches.refuse({ path: EXTRAS }, 404, { detail: "Not Found", error: "Not Found" });
  return server;
}

test("without the chat's extras the person reads so in Russian, and nothing is asked for without end", async () => {
  const server = startWithoutExtras();
  const { toasts } = await openTeamRoom("manager", { server });
  await press("room-folder=attention");
  await vi.waitFor(() => expect(textOf(".tq-dialog")).toContain(LACKING));
  await press("dialog-dismiss");

  await userEvent.fill(find("[data-room-query]"), "Вера Зим");
  await press("dm");
  await vi.waitFor(() => expect(toasts).toContain(LACKING));
  expect(document.body.textContent).not.toContain("Not Found");

  // Only the date jumps; the timers stay real. The 2.5 seconds below give timed work the chance to
  // ask again, and a single workspace request shows that the refusal was taken as final.
  vi.setSystemTime(Date.now() + 60_000);
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect(server.switches.requests({ path: `${API}/workspace` })).toHaveLength(1);
});

test("members come from the list of rooms where no single room can be asked for", async () => {
  const server = startWithoutExtras();
  await openTeamRoom("manager", { server });
  await press("act=details");
  await vi.waitFor(() => expect(document.querySelectorAll(".tq-members [data-profile]").length).toBeGreaterThan(3));
});

test("a conversation that is there already opens without the address that begins one", async () => {
  const server = startInProcess();
  const { body } = await server.api("manager").get<{ items: { id: string; name: string }[] }>(`${API}/people`);
  const peer = body.items.find(({ name }) => name === "Вера Зимина");
  await server.api("manager").post(`${API}/direct`, { peerId: peer?.id });
  // Set after the conversation was begun, since the pattern refuses `/direct` as well.
  server.switches.refuse({ path: EXTRAS }, 404, { error: "Not Found" });
  await openTeamRoom("manager", { server });
  await press("act=directory");
  await press(`dm="${peer?.id}"`);
  await vi.waitFor(() => expect(textOf(".tq-heading h2")).toBe("Вера Зимина"));
});

test.each(["unread_count", "unread", "unreadMessages"])("unread messages are counted by «%s», too", async (name) => {
  const server = startInProcess();
  // The manager needs something unread: with a count of 0, a name that nobody reads could pass
  // unnoticed.
  await server.api("owner").post(`${TEAM_API}/messages`, { body: "Завтра съёмка", clientKey: crypto.randomUUID() });
  const { body } = await server.api("manager").get<ChatBootstrapReply>(`${API}/rooms?includeMembers=0`);
  // The usual field is taken out, since numberOf looks at it first: `unreadCount: 1` becomes
  // `unread: 1` alone.
  const items = body.items?.map(({ unreadCount, ...room }: ChatRoom) => ({ ...room, [name]: unreadCount }));
  const unread = body.items?.find(({ id }) => id === TEAM)?.unreadCount;
  server.switches.refuse({ path: /rooms\?includeMembers=0/ }, 200, { ...body, items });
  // Both addresses that carry the rooms get the renamed field, or the usual name could still come
  // in through the other.
  server.switches.refuse({ path: `${API}/bootstrap` }, 200, { ...body, rooms: items });
  const { chat } = await openTeamRoom("manager", { server });
  expect(unread).toBeGreaterThan(0);
  expect(chat.rooms.of(TEAM)?.unreadCount).toBe(unread);
});
