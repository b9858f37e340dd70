/*
 * Drives the details panel of a team room in a browser page and checks keyboard focus, what is out
 * of reach under the panel, the library's repaints, the feed's scroll position and the loading of
 * members. Layout is real here, so the viewport's width decides whether the panel lies over the
 * conversation or beside it. The tests act by clicking marked elements and wait where the panel
 * answers later.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { ChatRoomReply } from "../../../contracts/chat";
import { globals } from "../../../lib/globals";
import { find, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";

const panel = () => find("[data-chat-place=details]");
const feed = () => find(".tq-feed");

// Wide enough for the panel to stand beside the conversation; the first test narrows the page
// itself.
beforeEach(() => page.viewport(1440, 900));

test("over the conversation the panel keeps the keyboard, beside it everything stays within reach", async () => {
  await openTeamRoom();
  await page.viewport(1000, 800);
  const opener = find("[data-act=details]");
  // A scripted click moves no focus, and the panel gives the keyboard back to whatever was active
  // when it opened.
  opener.focus();
  opener.click();
  // The panel is fitted in the animation frame after it is shown, so its attributes have to be
  // awaited.
  await vi.waitFor(() => expect(panel().getAttribute("aria-modal")).toBe("true"));
  expect([feed().inert, panel().contains(document.activeElement)]).toEqual([true, true]);

  await page.viewport(1440, 900);
  await vi.waitFor(() => expect(panel().hasAttribute("aria-modal")).toBe(false));
  expect([feed().inert, panel().hidden]).toEqual([false, false]);
  expect(opener.getAttribute("aria-expanded")).toBe("true");
  find("[data-details-close]").click();
  expect(document.activeElement).toBe(opener);
});

test("what the panel covered in the dock is within reach again on the page", async () => {
  await openTeamRoom();
  const surface = await globals.teamChat();
  const home = surface?.place;
  const dock = document.createElement("div");
  document.body.append(dock);
  surface?.show(dock, { isDocked: true });
  find("[data-act=details]").click();
  await vi.waitFor(() => expect(feed().inert).toBe(true));
  // The check below does not wait, so the move itself has to lift `inert`, not a later frame.
  if (home) surface?.show(home);
  expect([feed().inert, panel().hidden]).toEqual([false, false]);
  dock.remove();
});

test("a voice note plays on while the library changes around it", async () => {
  const { chat } = await openTeamRoom();
  find("[data-act=details]").click();
  find("[data-details-tab=library]").click();
  find("[data-library-type=audio]").click();
  const sound = await vi.waitFor(() => find<HTMLAudioElement>(".tq-library audio"));
  // Both kinds of news make the panel paint again. A new audio element in place of the old one
  // would cut the sound off, hence the check for the same node.
  chat.news.tell("personal");
  chat.news.tell("rooms");
  expect(find(".tq-library audio")).toBe(sound);
});

test("whoever is at the newest message stays there when the panel takes its width", async () => {
  const { chat } = await openTeamRoom();
  const toEnd = () => feed().scrollHeight - feed().scrollTop - feed().clientHeight;
  feed().scrollTop = feed().scrollHeight;
  // The place must be noted as the bottom before the panel narrows the feed.
  await vi.waitFor(() => expect(chat.positions.of(TEAM)?.bottom).toBe(true));
  const width = feed().clientWidth;
  find("[data-act=details]").click();
  await vi.waitFor(() =>
    expect(document.querySelectorAll("[data-details-page=people] [data-profile]").length).toBeGreaterThan(3),
  );
  expect(feed().clientWidth).toBeLessThan(width);
  await vi.waitFor(() => expect(toEnd()).toBeLessThan(2));
});

test("a server that leaves a room's members out is not asked for them without end", async () => {
  const { server } = await openTeamRoom();
  const own = { path: TEAM_API };
  const { body } = await server.api("manager").get<ChatRoomReply>(TEAM_API);
  server.switches.refuse(own, 200, { ...body, room: { ...body.room, members: undefined } });
  // Counted once the room is open, so that only the panel's own request makes the difference.
  const before = server.switches.requests(own).length;
  find("[data-act=details]").click();
  await vi.waitFor(() => find("[data-members-retry]"));
  expect(server.switches.requests(own)).toHaveLength(before + 1);
});
