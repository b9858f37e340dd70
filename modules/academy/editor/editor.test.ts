/*
 * Drives the course editor in a browser page against a server running in the same process, then
 * mostly reads the catalogue back through that server's API to check what was stored. Each editor
 * test mounts the settings screen, opens the academy tab and works by the labels a person sees, so
 * a changed label breaks the tests. The server's switches hold or cut single requests, and
 * setOnline takes the whole page off the network; both fix the order in which replies and clicks
 * meet. A press on save returns before the server has answered, so each test must wait for the
 * form to go or for a message before it goes on.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { AcademyCatalogue, AcademyKnowledgeRead } from "../../../contracts/academy";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { type ApiClient, type InProcessServer, startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";
import { CATALOGUE } from "./catalogue";
import { readCorrect } from "./forms";

const button = (name: string) => page.getByRole("button", { name, exact: true });
const inForm = () => page.getByRole("form");
const field = (name: string) => inForm().getByLabelText(name);
const save = () => inForm().getByRole("button", { name: "Сохранить" }).click();
/**
 * The same text can stand on the page more than once, for instance in the list and in a message,
 * and a locator that matches several elements would fail.
 */
const shows = (text: string) => expect.element(page.getByText(text).first()).toBeVisible();

/**
 * A call without a server starts a fresh one, so tests share no data. Passing a server mounts the
 * screen again over what it already holds. Waiting for a known module makes sure that the
 * catalogue has been drawn before the first click.
 */
async function openEditor(server: InProcessServer = startInProcess(), login = "owner") {
  const screen = await mountScreen("settings", login, { server });
  find("#academyTabBtn").click();
  await expect.element(button("Свет на точке")).toBeVisible();
  return screen;
}

const catalogueFor = async (api: ApiClient) => (await api.get<AcademyCatalogue>(CATALOGUE)).body;

/** The form goes with the server's word. */
const isOver = () => expect.element(inForm()).not.toBeInTheDocument();

/**
 * Makes the client key of each rename different, so that one rename cannot pass for a repeat of
 * another.
 */
let colleaguesKeys = 0;

/** Another device of the owner's changes the first module. */
async function colleagueRenames(server: InProcessServer, title: string): Promise<void> {
  // The post must name the actor and the state it starts from, so the catalogue is read straight
  // before it; with older values the rename could itself be refused.
  const api = server.api("owner");
  const { modules, offlineOperations, offlineCurrent } = await catalogueFor(api);
  const { status } = await api.post("/api/academy/admin/module", {
    ...modules[0],
    title,
    offlineProtocol: 3,
    offlineOperation: "academy.admin.module",
    entityKey: "academy-admin:content",
    expectedActor: offlineOperations.actor,
    expectedCity: "global",
    expectedCurrent: offlineCurrent,
    clientKey: `op:colleague-${++colleaguesKeys}`,
  });
  // Stops the test here if the rename did not happen. The tests that call this wait for a
  // conflict, which would then never come.
  expect(status).toBe(200);
}

test("right answers are counted from 1 in the form and from 0 on the wire", () => {
  // The pieces become 1, NaN, -1 and 2. NaN and -1 both fail the comparison with 0, which leaves
  // [1, 2].
  expect([readCorrect("2, x, 0, 3"), readCorrect("")]).toEqual([[1, 2], []]);
});

test("a lesson keeps its brackets and reaches the learner; bad media change nothing", async () => {
  const { server } = await openEditor();
  await button("Подход к клиенту").click();
  await button("Урок").click();
  await userEvent.fill(field("Название"), "Скобки <b>как есть</b>");
  await userEvent.fill(field("Текст урока"), "Первая\n\nвторая <i>строка</i>");
  // In typed text a doubled bracket stands for a single one, so the field receives {} and [. The
  // first is valid JSON but no list, the second is broken JSON, and each has its own message.
  for (const [media, problem] of [
    ["{{}", "Медиа должны быть списком. Вложения не изменены."],
    ["[[", "Медиа: исправь JSON перед сохранением. Вложения не изменены."],
  ] as const) {
    await userEvent.clear(field("Медиа (JSON, необязательно)"));
    await userEvent.type(field("Медиа (JSON, необязательно)"), media);
    await save();
    await shows(problem);
  }
  // A bare address and an item of an unknown kind must both lead to the same proposed list. The
  // replace doubles the one curly bracket that the typing syntax would otherwise take for a key
  // name.
  for (const typed of ["/photos/a.jpg", `[[{"type":"pictur","url":"/photos/a.jpg"}]`]) {
    await userEvent.clear(field("Медиа (JSON, необязательно)"));
    await userEvent.type(field("Медиа (JSON, необязательно)"), typed.replace("{", "{{"));
    await save();
    await shows("Правильная запись");
    await button("Подставить").click();
    await expect
      .element(field("Медиа (JSON, необязательно)"))
      .toHaveValue(JSON.stringify([{ type: "image", url: "/photos/a.jpg" }]));
  }
  await userEvent.clear(field("Медиа (JSON, необязательно)"));
  await save();
  await isOver();
  await shows("Скобки <b>как есть</b>");
  const { lessons } = await catalogueFor(server.api("owner"));
  const saved = lessons.find(({ title }) => title.startsWith("Скобки"));
  const module = lessons.filter(({ moduleId }) => moduleId === saved?.moduleId);
  // The form was sent with its starting order of 0, yet the new lesson must stand last in its
  // module. The check on the length makes sure there are other lessons to stand behind.
  expect([saved?.ord, module.length > 1]).toEqual([Math.max(...module.map(({ ord }) => ord)), true]);
  // No other lesson of the module may share the new one's order number.
  expect(module.filter(({ ord }) => ord === saved?.ord)).toEqual([saved]);
  // Another account searches, which shows that the lesson has reached learners. In the snippet the
  // blank line between paragraphs has become one space and the brackets are still text.
  const found = await server.api("photographer").get<AcademyKnowledgeRead>("/api/academy/knowledge?q=скобки");
  expect(found.body.results).toMatchObject([
    { title: "Скобки <b>как есть</b>", snippet: "Первая вторая <i>строка</i>" },
  ]);
});

test("of two windows the second is refused, keeps its text, sees the other's, and may save then", async () => {
  const { server } = await openEditor();
  await button("Изменить").first().click();
  await userEvent.fill(field("Название"), "Моё название");
  // The rename lands after the form was opened, so the form now starts from a state that the
  // server has left.
  await colleagueRenames(server, "Название коллеги");
  // Holding the refusal leaves time to put a hold on the catalogue read that follows it. Without
  // this the read could be over before the next switch is set.
  const refusal = server.switches.holdReply({ method: "POST", path: "/api/academy/admin/module" });
  await save();
  await refusal.hit;
  const reading = server.switches.hold({ method: "GET", path: CATALOGUE });
  refusal.off();
  await shows("Запись изменена на сервере");
  // Before the catalogue has come, another press would only be refused again.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  // The disabled check passes at the first moment it is true. The pause gives a button that is
  // wrongly enabled a little later the time to show it.
  await sleep(300);
  await expect.element(inForm().getByRole("button", { name: "Сохранить" })).toBeDisabled();
  // Once the newer catalogue is in, the form shows the other title beside the typed one and starts
  // from the new state, so the next save is accepted.
  reading.off();
  await shows("Коллега: Название коллеги");
  await expect.element(field("Название")).toHaveValue("Моё название");
  expect((await catalogueFor(server.api("owner"))).modules[0]?.title).toBe("Название коллеги");
  await save();
  await isOver();
  expect((await catalogueFor(server.api("owner"))).modules[0]?.title).toBe("Моё название");
});

test("a confirmed change that was not read again is not undone by the next form", async () => {
  const { server, host } = await openEditor();
  const reads = { method: "GET", path: CATALOGUE };
  const loseReads = () => void server.switches.cut(reads);
  // The catalogue reads are cut at the moment of confirmation: the change is on the server, but
  // the page cannot fetch the result.
  addEventListener("tarkel:offline-actions-confirmed", loseReads, { once: true, signal: host.signal });
  await button("Изменить").first().click();
  await userEvent.fill(field("Название"), "Новое имя");
  await save();
  await isOver();
  await shows("Сохранённые данные");
  await button("Изменить").first().click();
  await userEvent.fill(field("Порядок"), "7");
  await save();
  // The list may still show the old title, so a form built on it could send that title back. The
  // save has to stop until the catalogue can be read.
  await shows("Откройте каталог с интернетом для подтверждения исходной версии");
  server.switches.heal();
  expect((await catalogueFor(server.api("owner"))).modules.map(({ title }) => title)).toContain("Новое имя");
});

test("straight after a confirmed change, or one that has changed nothing, the next form goes on from the newer catalogue", async () => {
  const { server } = await openEditor();
  await button("Изменить").first().click();
  // Nothing was edited here, but the save still goes to the server, and the following form must
  // start from whatever catalogue comes after it.
  await save();
  await isOver();
  await button("Изменить").first().click();
  await userEvent.fill(field("Название"), "Первая правка");
  await save();
  await isOver();
  await button("Изменить").nth(1).click();
  // This form is opened and filled before the test waits for the first title to appear in the
  // list, so the newer catalogue may arrive under an open form.
  await userEvent.fill(field("Название"), "Вторая правка");
  await shows("Первая правка");
  await save();
  await isOver();
  const [first, second] = (await catalogueFor(server.api("owner"))).modules;
  expect([first?.title, second?.title]).toEqual(["Первая правка", "Вторая правка"]);
});

test("what was typed without a network and refused later is still there after a reload", async () => {
  const { server, setOnline } = await openEditor();
  // The forms start from the device's copy once the network is gone, so the copy must be stored
  // before going offline.
  await globalThis.TarkelOfflineOperations?.whenReadSaved(CATALOGUE);
  setOnline(false);
  for (const title of ["Первый", "Второй"]) {
    await button("Модуль").click();
    await userEvent.fill(field("Название"), title);
    await userEvent.fill(field("Код (латиницей)"), title === "Первый" ? "one" : "two");
    await save();
    await expect.element(inForm().getByText("Предложение сохранено на устройстве.")).toBeVisible();
    await inForm().getByRole("button", { name: "Закрыть" }).click();
  }
  // The server's state moves on while both proposals wait on the device, so each is refused when
  // the network returns.
  await colleagueRenames(server, "Название коллеги");
  setOnline(true);
  // A second such button means that both refused proposals are shown, not just the first.
  await expect.element(button("Открыть").nth(1)).toBeVisible();

  // Mounting again over the same server stands for the reload; the proposals must come from what
  // the device has kept.
  await openEditor(server);
  for (const left of [1, 0]) {
    await button("Открыть").first().click();
    await save();
    await isOver();
    await expect.poll(() => button("Открыть").elements().length).toBe(left);
  }
  const titles = (await catalogueFor(server.api("owner"))).modules.map(({ title }) => title);
  expect(titles).toEqual(expect.arrayContaining(["Название коллеги", "Первый", "Второй"]));
});

test("a second edit without a network goes on from the first", async () => {
  const { server, setOnline } = await openEditor();
  await globalThis.TarkelOfflineOperations?.whenReadSaved(CATALOGUE);
  setOnline(false);
  // Both rounds edit the same module. The second form must already hold the first round's title,
  // or sending the order would bring the old title back.
  for (const [label, text] of [
    ["Название", "Новое название"],
    ["Порядок", "7"],
  ] as const) {
    await button("Изменить").first().click();
    await userEvent.fill(field(label), text);
    await save();
    await expect.element(inForm().getByText("Предложение сохранено на устройстве.")).toBeVisible();
    await inForm().getByRole("button", { name: "Закрыть" }).click();
  }
  setOnline(true);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  const { modules } = await catalogueFor(server.api("owner"));
  expect(modules.find(({ ord }) => ord === 7)?.title).toBe("Новое название");
});

test("the saved catalogue is edited offline in a workspace of its own, which nobody else gets", async () => {
  const { server, setOnline } = await openEditor();
  await globalThis.TarkelOfflineOperations?.whenReadSaved(CATALOGUE);
  setOnline(false);
  // Usually the copy is older than the page.
  vi.setSystemTime(Date.now() + 3 * 3_600_000);
  // The clock now stands three hours on, and the copy must still count as unexpired.
  expect(await globals.openOfflineAdmin()).toBe(true);
  const workspace = page.getByRole("main", { name: "Редактор Академии без связи" });
  await workspace.getByRole("button", { name: "Удалить" }).last().click();
  await page.getByRole("dialog").getByRole("button", { name: "Удалить" }).click();
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(1);
  setOnline(true);
  // The deletion was queued on the device, so the server shows five modules only after it has been
  // sent.
  await expect.poll(async () => (await catalogueFor(server.api("owner"))).modules.length).toBe(5);
  await workspace.getByRole("button", { name: "Вернуться" }).click();
  await expect.element(workspace).not.toBeInTheDocument();

  await mountScreen("settings", "admin", { server });
  // The device still keeps the owner's copy, but another account must not be let into it.
  expect(await globals.openOfflineAdmin()).toBe(false);
  expect(find("#academyTabBtn").hidden).toBe(true);
});
