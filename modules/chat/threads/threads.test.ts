/*
 * Drives the discussion panel in a browser against an in-process server, from opening a message's
 * answers to making a task out of one. Each test opens the team room, takes the seeded message
 * that has answers or posts one, and then acts by clicks, keys, the send queue or the server's
 * API. Sends and news arrive with a delay, so results are polled with `vi.waitFor`, and a check
 * that something is absent counts only after a wait has shown that the news is in.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { ChatMessage, ChatSentReply } from "../../../contracts/chat";
import { newClientKey } from "../../../lib/net/client-key";
import type { InProcessServer } from "../../../server/in-process";
import { find, messagesOf, openTeamRoom, TEAM_API } from "../chat.fixture";

/**
 * Ids in the order of the page. The root stands in the same list as its answers, so a thread with
 * two answers gives three ids; hence the `1 +` in the counts below.
 */
const shown = () =>
  [...document.querySelectorAll(".tq-discussion-messages [data-message-id]")].map((entry) =>
    Number(entry.getAttribute("data-message-id")),
  );

/**
 * Posts straight to the server as the photographer, past the page's own queue, so the page learns
 * of the answer only through its news. The stored message is returned for its id.
 */
async function answer(server: InProcessServer, threadRootId: number, body: string): Promise<ChatMessage> {
  const sent = { clientKey: newClientKey(), body, threadRootId, mentionActorIds: [], cardRefs: [] };
  return (await server.api("photographer").post<ChatSentReply>(`${TEAM_API}/messages`, sent)).body.message;
}

/**
 * Takes the first message that has answers. Its `replyCount` is a snapshot: answers sent later in
 * a test have to be added to it by hand.
 */
async function rootOf(server: InProcessServer): Promise<ChatMessage> {
  const root = (await messagesOf(server)).find(({ replyCount }) => replyCount > 0);
  if (!root) throw new Error("The seed has no thread");
  return root;
}

test("a thread shows new answers as they come, sends one's own, and keeps its own draft", async () => {
  const { server } = await openTeamRoom();
  const root = await rootOf(server);
  await vi.waitFor(() => find(`[data-act="open-thread:${root.id}"]`).click());
  await vi.waitFor(() => expect(shown()).toHaveLength(1 + root.replyCount));
  const { id } = await answer(server, root.id, "Я тоже могу");
  await vi.waitFor(() => expect(shown()).toContain(id));

  const field = () => find<HTMLTextAreaElement>(".tq-discussion-compose textarea");
  await userEvent.fill(field(), "Договорились");
  // The two composers hold separate drafts, so what is typed in the discussion must not show up in
  // the room's field.
  expect(find<HTMLTextAreaElement>("[data-chat-place=composer] textarea").value).toBe("");
  await userEvent.keyboard("{Enter}");
  // Three on top of the seeded answers: the root, the photographer's answer and the one just
  // typed.
  await vi.waitFor(() => expect(shown()).toHaveLength(3 + root.replyCount));
  expect(field().value).toBe("");
  // An answer belongs to its thread and must not appear among the room's own messages.
  expect((await messagesOf(server)).some(({ body }) => body === "Договорились")).toBe(false);
});

test("whoever opens the discussion from a message's menu types the answer at once, and closes it to go on in the room", async () => {
  const { server } = await openTeamRoom();
  const { id } = await rootOf(server);
  const more = await vi.waitFor(() => find(`[data-act="actions:${id}"]`));
  await userEvent.hover(find(`[data-message-id="${id}"]`));
  await userEvent.click(more);
  await userEvent.click(page.getByRole("menuitem", { name: "Обсуждение" }));
  // No field is clicked first, so the text lands only if opening the discussion has moved the
  // focus there.
  await userEvent.keyboard("Я за него");
  expect(find<HTMLTextAreaElement>(".tq-discussion-compose textarea").value).toBe("Я за него");
  // Escape and the text go out in one call: the focus has to be back in the room's composer before
  // the next key falls.
  await userEvent.keyboard("{Escape}И я");
  expect(find<HTMLTextAreaElement>("[data-chat-place=composer] textarea").value).toBe("И я");
});

test("an unread answer leads into its discussion until it was read, on whichever device", async () => {
  const { server } = await openTeamRoom();
  const manager = server.api("manager");
  await manager.post(`${TEAM_API}/messages`, { clientKey: newClientKey(), body: "Кто завтра на Причале?" });
  // The newest message is the one just posted, which has no answers yet.
  const rootId = (await messagesOf(server)).at(-1)?.id ?? 0;
  const { id } = await answer(server, rootId, "Могу я");
  await vi.waitFor(() => find(".tq-new-answer").click());
  await vi.waitFor(() => expect(shown()).toContain(id));
  // With the panel closed the next answer is not in sight, so it has to raise the mark again.
  find("[data-details-close]").click();
  const { id: next } = await answer(server, rootId, "Или Глеб");
  await vi.waitFor(() => find(".tq-new-answer"));
  // This read goes to the server directly, as from another device; the mark must vanish without a
  // click in this page.
  await manager.post(`${TEAM_API}/read`, { messageIds: [next] });
  await vi.waitFor(() => expect(document.querySelector(".tq-new-answer")).toBe(null));
});

test("an answer that was refused keeps the room's own messages from nothing", async () => {
  const { server, chat } = await openTeamRoom();
  const { id: threadRootId, roomId } = await rootOf(server);
  // Set up before the send, and for one request only: the answer meets the 409, while the room's
  // message after it goes through.
  const refusal = server.switches.refuse({ method: "POST", path: `${TEAM_API}/messages`, times: 1 }, 409);
  chat.queue.send({ roomId, threadRootId, body: "С фотографией, которой больше нет" });
  await refusal.hit;
  // The refused answer stays in the queue of its thread, marked as blocked. The message sent next
  // must reach the server although this one is still waiting.
  await vi.waitFor(() => expect(chat.queue.waiting(roomId, threadRootId)).toMatchObject([{ blocked: true }]));
  chat.queue.send({ roomId, body: "Начинаем в 18:00" });
  await vi.waitFor(async () => expect((await messagesOf(server)).at(-1)?.body).toBe("Начинаем в 18:00"));
});

test("the answers to a message stay within reach after it was deleted", async () => {
  const { server, chat } = await openTeamRoom("admin");
  const { id, replyCount } = await rootOf(server);
  await server.api("admin").post(`/api/team-chat/messages/${id}/delete`, {});
  // The page has to know of the deletion first, as the button is then looked for inside the
  // deleted message.
  await vi.waitFor(() => expect(chat.feeds.find(id)?.deletedAt).toBeTruthy());
  await vi.waitFor(() => find(`.tq-deleted [data-act="open-thread:${id}"]`).click());
  await vi.waitFor(() => expect(shown()).toHaveLength(1 + replyCount));
});

test("a thread opened at an old answer stands there, and the newest are a press away", async () => {
  const { server, chat } = await openTeamRoom();
  const root = await rootOf(server);
  const answers: number[] = [];
  // Sixty answers are more than the thread's page of 50, so no single page can hold both the first
  // and the last. They are sent one after another to keep their order certain.
  for (let count = 0; count < 60; count++) answers.push((await answer(server, root.id, `Ответ ${count}`)).id);
  const [first = 0, last = 0] = [answers[0], answers.at(-1)];
  const link = document.createElement("button");
  link.dataset.chatJump = String(first);
  link.dataset.thread = String(root.id);
  document.querySelector(".tq-chat")?.append(link);
  link.click();
  await vi.waitFor(() => expect(shown()).toContain(first));
  // The page was asked for with `beforeId` at the target's id plus one, so it ends with the target
  // and nothing newer is in it.
  expect(shown()).not.toContain(last);
  // What arrives would leave a hole after the stretch.
  const { id } = await answer(server, root.id, "Самый новый");
  // Once the root's count has risen by 61, the news of the last answer has arrived; before that
  // its absence would prove nothing.
  await vi.waitFor(() => expect(chat.feeds.find(root.id)?.replyCount).toBe(root.replyCount + 61));
  expect(shown()).not.toContain(id);
  find("[data-discussion=latest]").click();
  await vi.waitFor(() => expect(shown()).toContain(id));
  find("[data-act=thread-more]").click();
  // The newest page holds 50 answers and the press fetches those before it: the root, the seeded
  // answers, the sixty and the newest one.
  await vi.waitFor(() => expect(shown()).toHaveLength(1 + root.replyCount + 61));
  link.remove();
});

test("an answer that is gone is said to be, and the newest can be opened", async () => {
  const { server } = await openTeamRoom();
  const root = await rootOf(server);
  const link = document.createElement("button");
  // No answer has this id, so the reply lacks the sought one and the load ends in an error instead
  // of showing other answers.
  Object.assign(link.dataset, { chatJump: "999999", thread: String(root.id) });
  document.querySelector(".tq-chat")?.append(link);
  link.click();
  await vi.waitFor(() =>
    expect(find(".tq-discussion-error").textContent).toContain(
      "Ответ больше недоступен. Можно открыть последние ответы.",
    ),
  );
  find("[data-discussion=latest]").click();
  // Going to the latest drops the sought id, so the same thread now loads.
  await vi.waitFor(() => expect(shown()).toHaveLength(1 + root.replyCount));
  link.remove();
});

test("after a jump the thread is read on at the same height", async () => {
  const { server } = await openTeamRoom();
  const root = await rootOf(server);
  for (let count = 0; count < 40; count++) await answer(server, root.id, `Ответ ${count}`);
  const list = () => find(".tq-discussion-messages");
  await vi.waitFor(() => find(`[data-act="open-thread:${root.id}"]`).click());
  // The root and forty new answers make at least 41 entries, enough to scroll.
  await vi.waitFor(() => expect(shown().length).toBeGreaterThan(40));
  // A list at its end stays there, whatever is painted, until the browser has told it of the scroll.
  await vi.waitFor(async () => {
    list().scrollTop = 700;
    await new Promise(requestAnimationFrame);
    expect(list().scrollTop).toBe(700);
  });
  const [other] = await messagesOf(server);
  const link = document.createElement("button");
  link.dataset.chatJump = String(other?.id);
  find(".tq-chat").append(link);
  link.click();
  await vi.waitFor(() => find(".tq-return"));
  // Spoils the position on purpose: 700 can then come back only from what was remembered at the
  // jump.
  list().scrollTop = 0;
  find(".tq-return").click();
  await vi.waitFor(() => expect(Math.abs(list().scrollTop - 700)).toBeLessThan(2));
});

test("a task can be made from an answer, with the way back to it", async () => {
  const { server } = await openTeamRoom();
  const root = await rootOf(server);
  const { id } = await answer(server, root.id, "Купить лампу");
  await vi.waitFor(() => find(`[data-act="open-thread:${root.id}"]`).click());
  await vi.waitFor(() => find(`[data-act="actions:${id}"]`).click());
  await page.getByText("Создать задачу", { exact: true }).click();
  await vi.waitFor(() => find("#taskDialog[open]"));
  expect(find<HTMLInputElement>("#taskTitle").value).toBe("Купить лампу");
  // The link in the description carries the id of the answer, not that of its root.
  expect(find<HTMLTextAreaElement>("#taskDescr").value).toContain(`chatMessage=${id}#chats`);
});
