import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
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
  find("[data-details-close]").click();
  expect(document.activeElement).toBe(opener);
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
