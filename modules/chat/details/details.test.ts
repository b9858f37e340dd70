import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { find, openTeamRoom } from "../chat.fixture";

const panel = () => find("[data-chat-place=details]");
const conversation = () => find(".tq-conversation");

beforeEach(() => page.viewport(1440, 900));

test("over the conversation the panel keeps the keyboard, beside it everything stays within reach", async () => {
  await openTeamRoom();
  await page.viewport(1000, 800);
  const opener = find("[data-act=details]");
  opener.focus();
  opener.click();
  await vi.waitFor(() => expect(panel().getAttribute("aria-modal")).toBe("true"));
  expect([conversation().inert, panel().contains(document.activeElement)]).toEqual([true, true]);

  await page.viewport(1440, 900);
  await vi.waitFor(() => expect(panel().hasAttribute("aria-modal")).toBe(false));
  expect([conversation().inert, panel().hidden]).toEqual([false, false]);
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
  await vi.waitFor(() => expect(conversation().inert).toBe(true));
  if (home) surface?.show(home);
  expect([conversation().inert, panel().hidden]).toEqual([false, false]);
  dock.remove();
});

test("a voice note plays on while the library changes around it", async () => {
  const { chat } = await openTeamRoom();
  find("[data-act=details]").click();
  find("[data-details-tab=library]").click();
  find("[data-library-type=audio]").click();
  const sound = await vi.waitFor(() => find<HTMLAudioElement>(".tq-library audio"));
  chat.news.tell("personal");
  chat.news.tell("rooms");
  expect(find(".tq-library audio")).toBe(sound);
});
