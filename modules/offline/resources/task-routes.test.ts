/*
 * Runs task commands from one device's queue against the in-process server, to show that writes
 * made offline or answered with lost replies are applied once, in order and with proof. Each test
 * starts a device, queues commands, lets `flushUntil` pass over the outbox until the expected
 * number of entries is left, and then reads the server's state. Two tests cover refusals: a
 * changed checklist item, and an edit whose task somebody else has edited.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { TaskAction } from "../../../contracts/offline-resources";
import type { TaskListReply, TaskRecord, TaskRulesReply, TaskTemplatesReply } from "../../../contracts/tasks";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_NOW } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { startClock } from "../../../tests/support/running-clock";
import { flushUntil, present, pwa, waiting } from "./resources.fixture";

/**
 * A function, so `PIXEL`, declared below it, is set by the time a test calls it.
 */
const photo = () =>
  new File([Uint8Array.from(atob(PIXEL), (sign) => sign.charCodeAt(0))], "стенд.png", { type: "image/png" });
const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/** One device against the server's own tasks. */
async function startDevice(login: string) {
  // The clock is set before the server and the page are made, so both start from the same time.
  startClock(TEST_NOW);
  onTestFinished(() => void vi.restoreAllMocks());
  const server = startInProcess();
  const page = await mountScreen("offline.stored-files", login, { server });
  const path = login === "photographer" ? "/api/my/tasks" : "/api/tasks";
  const list = async () => (await (await pwa().readTasks(path)).json()) as TaskListReply;
  const titled = async (title: string) => present((await list()).tasks.find((task) => task.title === title));
  const resources = present(await globals.offlineResources());
  // Read once before any test goes offline, so that the device has a saved list for
  // `resources.listTasks` to answer from.
  await list();
  return { ...page, server, switches: server.switches, list, titled, resources };
}

test("a photographer's work without a network arrives whole and in order, though replies are lost", async () => {
  const { setOnline, switches, titled, resources, server } = await startDevice("photographer");
  const title = "Снять витрину после монтажа";
  setOnline(false);
  // Looked up afresh for each command, so each one starts from the task as the device shows it
  // after the commands before.
  const shown = async () => present((await resources.listTasks()).find((task) => task.title === title));
  const command = async (action: TaskAction, fields?: object) => pwa().commandTask(await shown(), action, fields);
  await command("check", { index: 1, done: true });
  await command("comment", { comment: "Снимаю" });
  const upload = await pwa().enqueueTaskFile(await shown(), photo());
  // The photo has no id from the server yet, so the hand-in names it by the client key of its
  // waiting upload.
  await command("submit", { photo_ids: [`local-${upload.clientKey}`], comment: "Готово" });
  // Every second write loses its reply, so the queue has to send writes again whose outcome it did
  // not learn.
  const lost = switches.dropReply({ method: "WRITE", every: 2 });
  setOnline(true);
  await flushUntil(0);
  // At least two replies must have been lost; otherwise the test would pass without having met the
  // trouble it is about.
  expect(lost.hits).toBeGreaterThan(1);
  const task = await titled(title);
  expect(task).toMatchObject({
    status: "review",
    checklist_done: 2,
    photos: [{ name: "стенд.png", mime: "image/png" }],
  });
  const { body } = await server.api("manager").get<{ events: { kind: string }[] }>(`/api/tasks/${task.id}/events`);
  // One comment and one hand-in show that repeated sends were not applied twice. The tick has no
  // event of its own in this list.
  expect(body.events.map(({ kind }) => kind)).toEqual(["created", "take", "comment", "submit"]);
});

test("a tick whose item was reworded meanwhile is refused, and the photo and the hand-in behind it arrive", async () => {
  const { setOnline, titled, resources, server } = await startDevice("photographer");
  const title = "Снять витрину после монтажа";
  setOnline(false);
  const shown = async () => present((await resources.listTasks()).find((task) => task.title === title));
  const { id } = await shown();
  await pwa().commandTask(await shown(), "check", { index: 1, done: true });
  const upload = await pwa().enqueueTaskFile(await shown(), photo());
  await pwa().commandTask(await shown(), "submit", { photo_ids: [`local-${upload.clientKey}`], comment: "Готово" });
  // Both items are reworded while the tick, the photo and the hand-in wait on the device.
  await server.api("manager").send("PATCH", `/api/tasks/${id}`, { checklist: ["Другое", "Совсем другое"] });
  setOnline(true);
  // One entry is left on purpose: the refused tick stays in the queue, and the two behind it must
  // still go out.
  await flushUntil(1);
  expect(await waiting()).toMatchObject([{ status: "failed" }]);
  // No item counts as done, so the old tick was not carried over to the new wording.
  expect(await titled(title)).toMatchObject({ status: "review", checklist_done: 0, photos: [{ name: "стенд.png" }] });
});

test("a manager's commands of every kind are each applied once and proven", async () => {
  const { list, resources, switches } = await startDevice("manager");
  const engine = present(globalThis.TarkelOfflineOperations);
  const read = async <Reply>(path: string) => (await (await engine.read(path)).json()) as Reply;
  const readRules = async () => (await read<TaskRulesReply>("/api/tasks/recurring")).rules;
  const readTemplates = async () => (await read<TaskTemplatesReply>("/api/tasks/templates")).templates;
  const lost = switches.dropReply({ method: "WRITE", every: 2 });
  const named = async (title: string) => (await list()).tasks.filter((task) => task.title === title);
  // `about` is spread last, so a caller can replace the city, the current state and the entity
  // key; the template calls put "personal" in place of the city.
  const send = (method: string, path: string, body: object, operation: string, about: object) =>
    engine.request(path, { method, body }, { operation, city: "severogorsk", current: null, entityKey: "", ...about });
  // Commands on an existing record carry the state that the read attached to it as
  // `_offlineCurrent`.
  const of = ({ id, _offlineCurrent: current }: Pick<TaskRecord, "id" | "_offlineCurrent">) => ({
    current,
    entityKey: String(id),
  });
  // The catalogue of assignees must be saved first, because creating a task with files is refused
  // when the catalogue does not match.
  await fetch("/api/tasks/assignees");
  await globalThis.TarkelOfflineReads?.whenReadSaved("/api/tasks/assignees");

  const deadline = { descr: "", due_date: "2026-07-20", due_time: "", priority: "normal", need_photo: false };
  const body = { ...deadline, expectedCities: ["severogorsk"], checklist: ["Свет"], attachment_ids: [] };
  await pwa().enqueueTask({
    ...body,
    title: "Двое",
    assignee_employee_ids: ["101", "102"],
    clientKey: "new-task-1",
  });
  await resources.createTaskWithFiles(
    { ...body, title: "Снимок", assignee_employee_ids: ["101"], clientKey: "new-task-2" },
    [photo()],
  );
  await flushUntil(0);
  // Two assignees make two tasks, each with a group total of 2. A repeat applied twice would show
  // more rows.
  expect(await named("Двое")).toMatchObject([{ group_total: 2 }, { group_total: 2 }]);
  const [task] = await named("Снимок");
  expect(present(task)).toMatchObject({ photos: [{ mime: "image/png" }], checklist: [{ text: "Свет", done: 0 }] });

  // Both commands are given the same `task`, fetched before either, so the second has to build on
  // the edit still waiting in the queue.
  await pwa().commandTask(present(task), "edit", { due_date: "2026-07-21", checklist: [{ text: "Свет", done: 1 }] });
  await pwa().commandTask(present(task), "reassign", { assignee_employee_id: "102" });
  await flushUntil(0);
  const [changed] = await named("Снимок");
  expect(changed).toMatchObject({ due_date: "2026-07-21", checklist_done: 1, assignee: { id: "102" } });

  // This read goes through the command engine, which keeps the leases that the reminder and the
  // deletion below need.
  await read("/api/tasks");
  await send("POST", `/api/tasks/${changed?.id}/action`, { action: "nudge" }, "task.nudge", of(present(changed)));
  await send("DELETE", `/api/tasks/${changed?.id}`, {}, "task.delete", of(present(changed)));
  const rule = {
    ...deadline,
    title: "Размен",
    checklist: [],
    schedule_kind: "weekly",
    schedule_days: [4],
    assignee_mode: "city_lead",
    city_code: "severogorsk",
  };
  await readRules();
  await send("POST", "/api/tasks/recurring", rule, "task.recurring.create", { entityKey: "recurring:new:1" });
  await readTemplates();
  const template = { title: "Открытие", descr: "", priority: "normal", need_photo: true, checklist: ["Свет"] };
  await send("POST", "/api/tasks/templates", template, "task.template.create", {
    city: "personal",
    entityKey: "template:new:1",
  });
  await flushUntil(0);
  // The empty list shows that the deletion arrived, and the single task under the rule's title
  // that the rule took effect once.
  expect([await named("Снимок"), (await named("Размен")).length]).toEqual([[], 1]);

  // Takes the first rule of the list; the title checked after the update confirms that it is the
  // one made here.
  const [made] = await readRules();
  await send(
    "PATCH",
    `/api/tasks/recurring/${made?.id}`,
    { enabled: false },
    "task.recurring.update",
    of(present(made)),
  );
  await flushUntil(0);
  const [off] = await readRules();
  expect(off).toMatchObject({ title: "Размен", enabled: false });
  await send("DELETE", `/api/tasks/recurring/${off?.id}`, {}, "task.recurring.delete", of(present(off)));
  const [kept] = await readTemplates();
  expect(kept?.title).toBe("Открытие");
  await send("DELETE", `/api/tasks/templates/${kept?.id}`, {}, "task.template.delete", {
    city: "personal",
    ...of(present(kept)),
  });
  await flushUntil(0);
  // Two rules and two templates remain once those made in this test are deleted, so no second copy
  // came from a repeated send.
  expect([(await readRules()).length, (await readTemplates()).length]).toEqual([2, 2]);
  expect(lost.hits).toBeGreaterThan(3);
});

test("a colleague's comment stops no waiting edit, and a colleague's edit does", async () => {
  const { server, setOnline, titled } = await startDevice("manager");
  const title = "Заказать фотобумагу";
  const { id } = await titled(title);
  const colleague = server.api("admin");
  // Reads the task while online, queues the edit offline, and lets `change` happen on the server
  // before the device reconnects. The edit therefore waits with the baseline from before the
  // change.
  const edit = async (descr: string, change: () => Promise<unknown>) => {
    const task = await titled(title);
    setOnline(false);
    await pwa().commandTask(task, "edit", { descr });
    await change();
    setOnline(true);
  };
  // A comment leaves the edit's baseline valid, so the queue empties.
  await edit("Матовую", () => colleague.post(`/api/tasks/${id}/action`, { action: "comment", comment: "Какую?" }));
  await flushUntil(0);
  await edit("Глянцевую", () => colleague.send("PATCH", `/api/tasks/${id}`, { descr: "Чужая" }));
  // Polled by status, because a count of one would already be true while the edit is merely
  // waiting.
  await expect.poll(waiting).toMatchObject([{ status: "failed", lastError: expect.stringContaining("изменена") }]);
  expect((await titled(title)).descr).toBe("Чужая");
  // The refused entry stays until it is discarded, and the last wait for an empty queue could not
  // end with it there.
  await pwa().discardRejected(present((await pwa().queuedEntries())[0]));
  // The same text with nothing changed meanwhile goes through, so the refusal came from the
  // colleague's edit and not from the text.
  await edit("Глянцевую", async () => {});
  await flushUntil(0);
  expect((await titled(title)).descr).toBe("Глянцевую");
});
