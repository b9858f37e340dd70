/*
 * Checks the ways between the chat and the rest of the CRM: a task's description that leads back
 * to its message, a page address that names a message, and a payout's card that opens the history
 * of payouts. The first two call plain functions with fixed input. The third mounts the payroll as
 * a manager, takes a real card from the server's reply and opens it through the signed-in chat.
 */
import { expect, test, vi } from "vitest";
import type { ChatCardsReply } from "../../../contracts/chat";
import { chatMessageLink } from "../../../lib/domain/chat-link";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../chat.fixture";
import { linkOf } from "./launch";
import { openCard, taskDescription } from "./workflow";

test("a task's description keeps its source whole, whatever the message's length", () => {
  const link = chatMessageLink("r:1", 7);
  const description = taskDescription("я".repeat(3000), link);
  // The body gives way, not the link: 3000 letters are cut to 2000 less the length of the source
  // line, so the sum is exactly 2000.
  expect(description).toHaveLength(2000);
  expect(description.endsWith(`\n\nИсточник: ${link}`)).toBe(true);
});

// A text as the expected value means a refusal with that message. A space in the room, a leading
// zero in the message's number and a second push actor are each refused.
test.each([
  ["chatRoom=r%3A1&chatMessage=7", { roomId: "r:1", messageId: 7 }],
  ["chatRoom=r&chatMessage=7&chatPushActor=e%3A5", { roomId: "r", messageId: 7, expectedActorId: "e:5" }],
  ["chatRoom=r%201&chatMessage=7", "Не удалось определить исходное сообщение"],
  ["chatRoom=r&chatMessage=07", "Не удалось определить исходное сообщение"],
  ["chatRoom=r&chatMessage=7&chatPushActor=e%3A5&chatPushActor=e%3A6", "Некорректное уведомление чата"],
  ["chatRoom=r&chatMessage=7&chatPushActor=a%3A5", "Некорректное уведомление чата"],
])("the address %s", (search, expected) => {
  const read = () => linkOf(new URLSearchParams(search));
  if (typeof expected === "string") expect(read).toThrow(expected);
  else expect(read()).toEqual(expected);
});

test("a payout's card shows its month, and the payroll under it stays in the one that is being paid", async () => {
  const { server, reload } = await mountScreen("payroll", "manager");
  const path = `/api/team-chat/cards?city=${globals.state.summaryCity}&q=`;
  const { items } = (await server.api("manager").get<ChatCardsReply>(path)).body;
  const card = items.find(({ type }) => type === "payout")?.navigation;
  const surface = await globals.teamChat();
  const chat = await vi.waitFor(() => surface?.service.chat ?? expect.unreachable());
  const month = () => find("#payrollPeriodBar").textContent;
  find("[data-month='2026-06']").click();
  await vi.waitFor(() => expect(month()).toContain("Июнь"));
  // An impatient hand taps twice.
  await Promise.all([1, 2].map(() => openCard(chat, card ?? expect.unreachable())));
  // Promise.all rejects if either opening does, so the overtaken one has to end quietly. The
  // history is on the card's July although the payroll was set to June.
  expect(find("#payoutsSub").textContent).toContain("Июль");
  find("#payoutsDialog [data-dialog-dismiss]").click();
  await reload();
  expect(month()).toContain("Июнь");
});
