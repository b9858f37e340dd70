/*
 * Drives the point directory in a browser page against an in-process server and checks what is
 * left after a lost reply, a wrong proof, an outage, a conflict and a failed list refresh. Each
 * test opens the directory through the regional plan editor and waits for its first status. It
 * then makes the server misbehave through server.switches and reads the result from the status
 * line, the buttons, the cards and the recorded requests. A switch has to be set before the click
 * it is meant for, and one that would also catch the next request is taken off first.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { InProcessServer } from "../../../server/in-process";
import { fieldOf, find, openEditor, press, shows } from "../editor.fixture";

const COMMAND = { method: "POST", path: "/api/points" };
const READ = { method: "GET", path: "/api/points" };
/**
 * Both texts repeat session.ts word for word: READY follows a read with no command waiting, SAVED
 * a commit whose reread succeeded.
 */
const READY = "История выходов и расчёты не изменяются.";
const SAVED = "Справочник сохранён. История выходов не переписана.";

const directory = () => page.getByRole("dialog", { name: "точки" });
const button = (name: string) => directory().getByRole("button", { name });
const says = (text: string) => expect.element(directory().getByRole("status")).toHaveTextContent(text);
/**
 * Takes the names as painted at this moment and does not retry, so await a status or a button
 * first.
 */
const cards = () => [...document.querySelectorAll("[data-pd-card] b")].map((name) => name.textContent);

/**
 * Passing the earlier server keeps its data and recorded requests, which is how a reload is
 * played. Waiting for the status makes sure that the first read is over.
 */
async function openDirectory(server?: InProcessServer, status = READY) {
  await page.viewport(1440, 900);
  const editor = await openEditor("regional", server);
  await shows("", "Справочник точек");
  await press("manage-points");
  await says(status);
  return editor;
}

async function rename(from: string, to: string): Promise<void> {
  await button(from).click();
  await directory().getByRole("textbox", { name: "Название", exact: true }).fill(to);
  await button("Сохранить").click();
}

test("a rename whose reply is lost outlives a reload, is applied once, and the old name still finds the point", async () => {
  const { server } = await openDirectory();
  const loss = server.switches.dropReply(COMMAND);
  await rename("Причал", "Речной порт");
  // An unanswered command offers its repeat and shuts every other write.
  await expect.element(button("Проверить сохранение")).toBeEnabled();
  await expect.element(button("Новая точка")).toBeDisabled();
  loss.off();

  const { first } = await openDirectory(server, "Есть неподтверждённое изменение.");
  await button("Проверить сохранение").click();
  await says(SAVED);
  // Exactly two requests with equal bodies: the repeat carries the first one's commandKey and
  // expectedRevision, not fresh ones.
  const [lost, repeated, ...more] = server.switches.requests(COMMAND).map(({ body }) => body);
  expect([repeated, more]).toEqual([lost, []]);
  await directory().getByRole("searchbox").fill("причал");
  expect(cards()).toEqual(["Речной порт"]);

  await button("Закрыть справочник точек").click();
  // The plan's own list must have followed as well: the old name typed into the row offers the new
  // one.
  await press("point-toggle");
  await userEvent.fill(fieldOf(first.id, "locationName"), "причал");
  expect(find("[data-dp-point-list]").textContent).toBe("Речной порт");
});

test("only a final refusal ends a command; after a conflict the list must be read again", async () => {
  const { server } = await openDirectory();
  // Right city and right shape, but no commandKey, so it proves a directory and not this change.
  // The command stays pending.
  const proof = { ok: true, city: "severogorsk", revision: 7, items: [], points: [], idempotentReplay: false };
  const wrongProof = server.switches.refuse(COMMAND, 200, proof);
  await rename("Причал", "Порт");
  await says("Сервер не подтвердил именно это изменение.");
  wrongProof.off();

  const outage = server.switches.refuse(COMMAND, 503);
  await button("Проверить сохранение").click();
  await says("Сервер временно недоступен");
  outage.off();

  // This change is applied first, so the waiting rename carries an outdated revision and its
  // repeat meets a conflict.
  const colleagues = { city: "severogorsk", action: "create", name: "Маяк", expectedRevision: 1, commandKey: "other" };
  await server.api("owner").post("/api/points", colleagues);
  await button("Проверить сохранение").click();
  await says("Справочник уже изменён.");
  // The conflict is a final answer: the command is forgotten, yet saving stays shut until the list
  // is read again.
  await expect.element(button("Проверить сохранение")).not.toBeInTheDocument();
  await expect.element(button("Сохранить")).toBeDisabled();

  // What was typed is still in the form.
  await button("Обновить").click();
  await says(READY);
  await button("Сохранить").click();
  await says(SAVED);
  // Both names are there: the second save was built on the fresh revision and kept the colleague's
  // point.
  expect(cards()).toEqual(expect.arrayContaining(["Порт", "Маяк"]));
});

test("a merge needs its confirmation, and nothing more is written until the plan's list has followed", async () => {
  const { server } = await openDirectory();
  await button("Причал").click();
  await directory().getByRole("combobox", { name: "Действие" }).selectOptions("merge");
  await directory().getByRole("combobox", { name: "Оставить основную точку" }).selectOptions("Набережная");
  await button("Сохранить").click();
  await says("Выберите основную точку и подтвердите, что это одно место.");
  // changeOf() gave nothing, so the session was never asked to send.
  expect(server.switches.requests(COMMAND)).toEqual([]);

  // The directory's own read comes first, the plan's second.
  server.switches.refuse({ ...READ, nth: 2 }, 500);
  await directory().getByRole("checkbox", { name: "Подтверждаю" }).click();
  await button("Сохранить").click();
  await says("Изменение сохранено, но обновить список не удалось.");
  // The merge is confirmed and the directory itself was reread, but the plan's list is still owed
  // its refresh, which alone keeps writing shut.
  await expect.element(button("Новая точка")).toBeDisabled();
  await button("Обновить").click();
  await expect.element(button("Новая точка")).toBeEnabled();
  // A merged point is dropped when the directory is read, so it does not even count as archived.
  expect(cards()).not.toContain("Причал");
});
