/*
 * Drives templates and reminders through the painted page of a team room, with the workspace data
 * as the starting state. Helpers open the room, store templates and walk through the attach menu
 * to their list. The tests then click the `data-` marks and compare the field, the error line or
 * the stored data. Steps that wait for a load or a save are wrapped in `vi.waitFor`.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { setHoursAhead } from "../../../tests/support/wrong-clock";
import { find, openTeamRoom, TEAM } from "../chat.fixture";
import { clockTime, roomTime } from "../view/words";

const field = () => find<HTMLTextAreaElement>("[data-compose-text]");
const problem = () => find(".tq-dialog .field-error").textContent;

/**
 * The list appears only after the workspace has been loaded again, hence the wait for its button
 * for a new template.
 */
async function openTemplates(): Promise<void> {
  find("[data-act=attach]").click();
  await page.getByText("Шаблоны", { exact: true }).click();
  await vi.waitFor(() => find("[data-template-new]"));
}

/**
 * Ids and titles count from zero: `t0` is "Время 0", and `t7` is the eighth. All share one body.
 */
async function withTemplates(count: number, body = "в десять") {
  const mounted = await openTeamRoom();
  const templates = Array.from({ length: count }, (_, place) => ({ id: `t${place}`, title: `Время ${place}`, body }));
  await mounted.chat.workspace.change((data) => ({ ...data, templates }));
  return mounted;
}

test("a template takes the place of the selected words", async () => {
  await withTemplates(1);
  await userEvent.fill(field(), "Сбор потом у фонтана");
  // Positions 5 to 10 hold "потом", the word that the template replaces.
  field().setSelectionRange(5, 10);
  await openTemplates();
  find("[data-template-use]").click();
  expect(field().value).toBe("Сбор в десять у фонтана");
  expect(find<HTMLDialogElement>(".tq-dialog").open).toBe(false);
});

test("the selected words make room for a template", async () => {
  await withTemplates(1, "я".repeat(11));
  // One selected letter goes and eleven come: 11,990 - 1 + 11 = 12,000, which still fits.
  await userEvent.fill(field(), "ю".repeat(11_990));
  field().setSelectionRange(0, 1);
  await openTemplates();
  find("[data-template-use]").click();
  expect(field().value).toBe("я".repeat(11) + "ю".repeat(11_989));
});

test("a template is refused where the draft has changed meanwhile, or the message would get too long", async () => {
  const { chat } = await withTemplates(1, "я".repeat(11));
  // Nothing is selected here, so the sum is 11,990 + 11 = 12,001, one more than in the test above,
  // and it is refused.
  await userEvent.fill(field(), "я".repeat(11_990));
  await openTemplates();
  find("[data-template-use]").click();
  expect(problem()).toBe("В сообщении не помещается шаблон. Сократи черновик и повтори.");
  // The draft changes under the open list. The second click therefore gets another answer: the
  // comparison with the remembered text comes before the attempt to insert.
  chat.drafts.change({ roomId: TEAM }, { body: "Из другой вкладки" });
  find("[data-template-use]").click();
  expect(problem()).toBe("Черновик изменился. Открой шаблоны заново, чтобы выбрать место вставки.");
  expect(field().value).toBe("Из другой вкладки");
});

test("of fifty templates each can still be changed, but no further one made", async () => {
  const { chat } = await withTemplates(50);
  await openTemplates();
  find("[data-template-new]").click();
  expect(problem()).toBe("Можно сохранить до 50 шаблонов. Удали ненужный.");
  find("[data-template-edit=t7]").click();
  // Two spaces are trimmed to an empty title, so the save is refused although the text is still
  // there.
  await userEvent.fill(find("[data-template-title]"), "  ");
  find("[data-template-save]").click();
  expect(problem()).toBe("Укажи название и текст шаблона.");
  await userEvent.fill(find("[data-template-title]"), "Начало");
  find("[data-template-save]").click();
  await vi.waitFor(() => expect(chat.workspace.data.templates[7]?.title).toBe("Начало"));
  expect(chat.workspace.data.templates).toHaveLength(50);
});

test("a reminder whose time has come stands among the folders and leads to its message", async () => {
  const { chat } = await openTeamRoom();
  const message = chat.feeds.of(TEAM)?.messages.at(-30);
  const due = { id: "r1", roomId: TEAM, messageId: message?.id ?? 0, status: "pending" } as const;
  const dueAt = new Date(Date.now() - 60_000).toISOString();
  await chat.workspace.change((data) => ({ ...data, reminders: [{ ...due, dueAt }] }));
  expect(find("[data-room-folder=reminders]").textContent).toContain("Пора ответить · 1");
  find("[data-room-folder=reminders]").click();
  await vi.waitFor(() => find(`[data-found="${message?.id}"]`).click());
  await vi.waitFor(() => find(`.tq-feed [data-message-id="${message?.id}"].tq-highlight`));
});

test("on a device whose clock is a day ahead no reminder is due early, and a message of today is no older", async () => {
  const { chat, server } = await openTeamRoom();
  // By the device's clock the reminder below would be almost 26 hours late, by the server's it is
  // still five minutes away.
  setHoursAhead(server, 26);
  const message = chat.feeds.of(TEAM)?.messages.at(-1);
  const in5Minutes = new Date(server.world.now() + 300_000).toISOString();
  const reminder = {
    id: "r1",
    roomId: TEAM,
    messageId: message?.id ?? 0,
    dueAt: in5Minutes,
    status: "pending",
  } as const;
  await chat.workspace.change((data) => ({ ...data, reminders: [reminder] }));
  // The length is compared too, so that an empty `due()` cannot come from a reminder that was
  // never stored.
  expect([chat.workspace.data.reminders.length, chat.workspace.due()]).toEqual([1, []]);
  const now = new Date(server.world.now()).toISOString();
  expect(roomTime(now)).toBe(clockTime(now));
});
