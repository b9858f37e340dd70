import { expect, test, vi } from "vitest";
import type { TaskAction } from "../../../contracts/offline-resources";
import { asRecord } from "../../../lib/parse";
import { HOME } from "../../../server/testing/resources-domain";
import { setHoursAhead } from "../../../tests/support/wrong-clock";
import { fillDevice, flushUntil, present, pwa, startDevice, waiting } from "./resources.fixture";

const photo = () => new File(["photo"], "стенд.jpg", { type: "image/jpeg" });
const NEW_TASK = { title: "Новая", assignee_employee_ids: [4], expectedCities: [HOME], clientKey: "new-task-1" };

/** The list and the catalog were read, and then the network went. */
async function offlineWithTask(login = "manager") {
  const device = await startDevice(login);
  await pwa().readTasks(login === "photographer" ? "/api/my/tasks" : "/api/tasks");
  await fetch("/api/tasks/assignees");
  await globalThis.TarkelOfflineReads?.whenReadSaved("/api/tasks/assignees");
  device.setOnline(false);
  const shown = async () => present((await device.resources.listTasks())[0]);
  const command = async (action: TaskAction, fields?: object) => pwa().commandTask(await shown(), action, fields);
  return { ...device, shown, command };
}

test.each(["manager", "photographer"])(
  "%s works through a task offline, and a lost reply repeats nothing",
  async (login) => {
    const { shown, command, setOnline, switches, applied, tasks } = await offlineWithTask(login);
    await command("take");
    await command("check", { index: 0, done: true });
    const upload = await pwa().enqueueTaskFile(await shown(), photo());
    // As after a reload, where the form brings the file back.
    expect((await pwa().enqueueTaskFile(await shown(), photo())).id).toBe(upload.id);
    expect((await shown()).pendingPhotoIds).toEqual([`local-${upload.clientKey}`]);
    await command("submit", { comment: "Готово", photo_ids: [`local-${upload.clientKey}`] });
    expect(await shown()).toMatchObject({
      pendingActions: ["take", "check", "submit"],
      localStatus: "Сдан · ожидает подтверждения",
      checklist: [{ done: true, localPending: true }],
    });
    expect((await shown()).pendingPhotoIds).toBeUndefined();

    const lost = switches.dropReply({ method: "WRITE", every: 2 });
    setOnline(true);
    await flushUntil(0);
    expect(lost.hits).toBeGreaterThan(1);
    expect(applied).toEqual(["take", "check", "upload стенд.jpg", "submit"]);
    expect(tasks[0]?.photos).toEqual([expect.stringMatching(/^\d+$/)]);
    await vi.waitFor(async () => expect((await shown()).history).toEqual(["take", "check", "submit"]));
  },
);

test("a list that repeats itself is not written again, until it changes or the device has lost it", async () => {
  const { tasks } = await startDevice();
  const put = vi.spyOn(IDBObjectStore.prototype, "put");
  async function readAndCount(): Promise<number> {
    put.mockClear();
    await pwa().readTasks("/api/tasks");
    return put.mock.calls.filter(([row]) => row.id.startsWith("resource-read|") && "value" in row).length;
  }
  expect([await readAndCount(), await readAndCount()]).toEqual([1, 0]);
  present(tasks[0]).title = "Чужая правка";
  expect([await readAndCount(), await readAndCount()]).toEqual([1, 0]);
  const { transactOutbox, OFFLINE } = pwa();
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", ({ store }) => void store(OFFLINE.SNAPSHOTS).clear());
  expect(await readAndCount()).toBe(1);
});

test("a chain goes on after a fresh list shows what its first command made", async () => {
  const { shown, command, setOnline, switches, applied } = await offlineWithTask();
  const first = await command("take");
  await command("edit", { title: "Стенд у моря" });
  const refusal = switches.refuse({ method: "PATCH" });
  setOnline(true);
  await vi.waitFor(async () => expect((await shown()).history).toEqual(["take"]));
  expect(await shown()).toMatchObject({ title: "Стенд у моря", pendingActions: ["edit"] });
  const third = await command("comment", { comment: "Иду" });
  expect(third.body.expectedBaseline).toBe(first.body.expectedBaseline);
  refusal.off();
  await flushUntil(0);
  expect(applied).toEqual(["take", "edit", "comment"]);
});

test("somebody else's change fails the command, holds its chain, and both can be removed", async () => {
  const { command, setOnline, tasks, applied, shown } = await offlineWithTask();
  const first = await command("take");
  await command("comment", { comment: "Иду" });
  present(tasks[0]).title = "Чужая правка";
  setOnline(true);
  await expect.poll(waiting).toEqual(
    expect.arrayContaining([
      { status: "failed", lastError: "Запись изменена на сервере. Сверь данные и повтори" },
      { status: "pending", lastError: "Ожидает подтверждения предыдущего действия по задаче" },
    ]),
  );
  expect((await shown()).localPending).toBe(true);
  await pwa().discardWithFollowers(present((await pwa().queuedEntries()).find(({ id }) => id === first.id)));
  expect([await waiting(), applied]).toEqual([[], []]);
});

test("a full edit, a move, and new tasks with and without files are each proven", async () => {
  const { command, resources, setOnline, applied, shown } = await offlineWithTask();
  await command("edit", { title: "Иное", checklist: [] });
  expect((await shown()).title).toBe("Стенд");
  const move = await command("reassign", { assignee_employee_id: "4" });
  expect(move.body).toMatchObject({ offlineOperation: "task.reassign-city", expectedDestinationCity: HOME });
  await resources.createTaskWithFiles(NEW_TASK, [photo(), photo()]);
  await pwa().enqueueTask({ ...NEW_TASK, clientKey: "new-task-2" });
  setOnline(true);
  await flushUntil(0);
  expect(applied).toEqual(["edit", "reassign", "task with 2", "task with 0"]);
});

test("what cannot be proven later is refused now", async () => {
  const { command, resources, shown } = await offlineWithTask();
  const task = await shown();
  const sized = (bytes: number) => new Blob([new Uint8Array(bytes)]);
  const refusals: [() => Promise<unknown>, string][] = [
    [() => command("cancel"), "Откройте доступную задачу"],
    [() => command("comment", { comment: "я".repeat(1001) }), "Текст превышает лимит"],
    [() => command("edit", { title: "  " }), "Текст превышает лимит"],
    [() => command("comment", { comment: " " }), "Введите комментарий"],
    [() => command("check", { index: -1, done: true }), "Некорректный пункт"],
    [() => command("check", { index: 0, done: true, title: "x" }), "нельзя безопасно сохранить"],
    [() => command("reassign", { assignee_employee_id: 9 }), "Сначала сохраните текущий каталог"],
    [() => resources.commandTask({ ...task, id: 8 }, "take"), "Исходная задача недоступна"],
    [() => resources.commandTask({ ...task, offlineBaseline: "0".repeat(64) }, "take"), "Задача обновилась"],
    [() => resources.commandTask({ ...task, offlineActions: ["done"] }, "done"), "недоступно без свежей задачи"],
    [() => resources.uploadTask(task, sized(20 * 2 ** 20 + 1)), "превышает 20 МБ"],
    [() => resources.createTaskWithFiles(NEW_TASK, [sized(8 * 2 ** 20), sized(1)]), "Максимум 10 вложений"],
    [() => resources.createTaskWithFiles(NEW_TASK, [sized(0)]), "Пустое вложение"],
    [() => resources.createTaskWithFiles({ ...NEW_TASK, expectedCities: ["x"] }, [photo()]), "Каталог исполнителей"],
    [() => resources.taskDraftFiles("short"), "Не подтверждён черновик"],
  ];
  for (const [attempt, text] of refusals) await expect(attempt()).rejects.toThrow(text);
  expect(await waiting()).toEqual([]);
});

test("a receipt with any wrong member proves nothing", async () => {
  const { command, resources, server, shown } = await offlineWithTask();
  const entries = [await pwa().enqueueTaskFile(await shown(), photo()), await command("take")];
  for (const entry of entries) {
    const { body: reply } = await server.api("manager").post(entry.path, await resources.wireBody(entry));
    const receipt = asRecord(reply.offlineReceipt);
    expect(await resources.acknowledged(entry, reply)).toBe(true);
    for (const member of Object.keys(receipt)) {
      const offlineReceipt = { ...receipt, [member]: member === "employeeId" ? "9" : "" };
      expect([member, await resources.acknowledged(entry, { ...reply, offlineReceipt })]).toEqual([member, false]);
    }
    expect(await resources.acknowledged(entry, { ...reply, id: 1, task: { id: 7 } })).toBe(false);
  }
});

test("a damaged attachment fails its entry and is never sent", async () => {
  const { shown, setOnline, switches } = await offlineWithTask();
  const { clientKey: _, ...entry } = await pwa().enqueueTaskFile(await shown(), photo());
  await pwa().putQueued({ ...entry, body: { ...entry.body, file: new Blob(["PHOTO"]) } });
  setOnline(true);
  await expect
    .poll(waiting)
    .toEqual([{ status: "failed", lastError: "Локальный файл повреждён. Отправка остановлена" }]);
  expect(switches.requests({ method: "WRITE" })).toEqual([]);
});

test("a full device refuses the new write and keeps the earlier ones", async () => {
  const { command, resources, setOnline, applied } = await offlineWithTask();
  await command("take");
  await resources.taskDraftFiles("draft-0001", [photo()]);
  const makeRoom = fillDevice();
  await expect(command("comment", { comment: "Иду" })).rejects.toThrow("Память устройства заполнена");
  await expect(resources.taskDraftFiles("draft-0001", [])).rejects.toThrow("Память устройства заполнена");
  makeRoom();
  expect((await resources.taskDraftFiles("draft-0001")).map(({ size }) => size)).toEqual([5]);
  setOnline(true);
  await flushUntil(0);
  expect(applied).toEqual(["take"]);
});

test("another account neither sees nor sends the queue; its owner's next page does", async () => {
  const { command, signIn, resources, applied, server } = await offlineWithTask();
  await command("take");
  await signIn("admin");
  await flushUntil(1);
  expect(await resources.listTasks()).toEqual([]);

  // The manager's page, while the cookie belongs to somebody who signed in in another tab.
  const held = server.switches.cut({ method: "WRITE" });
  await signIn("manager");
  await held.hit;
  held.off();
  const foreign = vi.spyOn(globalThis, "fetch").mockImplementation(server.connect("admin"));
  await vi.waitFor(flushAgain);
  foreign.mockRestore();
  expect(applied).toEqual([]);

  await signIn("manager");
  await flushUntil(0);
  expect(applied).toEqual(["take"]);

  async function flushAgain() {
    vi.setSystemTime(Date.now() + 60_000);
    await pwa().flushQueue();
    expect(pwa().OFFLINE.paused).toBe(true);
  }
});

test.each([0, -2, 2, 30])(
  "%i hours ahead, a list is answered from the device only when the network fails, and only for a day",
  async (hours) => {
    const { resources, setOnline, switches } = await startDevice();
    if (hours) setHoursAhead({ switches }, hours);
    await resources.read("tasks", `/api/tasks?city=${HOME}&a=1`);
    await resources.read("tasks", "/api/tasks/7/events");
    await resources.read("tasks", "/api/tasks/9/events");
    await resources.read("tasks", "/api/tasks?as=12");
    const address = `/api/tasks?a=1&city=${HOME}`;
    switches.refuse({ path: "/api/tasks", times: 1 }, 500);
    expect((await resources.read("tasks", address)).status).toBe(500);
    setOnline(false);
    const saved = await resources.read("tasks", address);
    expect(saved.headers.get("X-Tarkel-Offline")).toBe("1");
    expect(await saved.json()).toMatchObject({ tasks: [{ id: 7 }], offlineSavedAt: expect.any(Number) });
    expect((await resources.read("tasks", "/api/tasks/7/events")).ok).toBe(true);
    for (const never of ["/api/tasks/9/events", "/api/tasks?as=12"])
      await expect(resources.read("tasks", never)).rejects.toThrow();
    vi.setSystemTime(Date.now() + 86_400_000);
    await expect(resources.read("tasks", address)).rejects.toThrow("Нет сети");
  },
);

test("a slow older reply does not replace a newer list, and the newer of city and network is the view", async () => {
  const { resources, switches, tasks } = await startDevice();
  const slow = switches.holdReply({ path: "/api/tasks", times: 1 });
  const older = resources.read("tasks", "/api/tasks");
  await slow.hit;
  present(tasks[0]).title = "Новее";
  await resources.read("tasks", "/api/tasks");
  slow.off();
  await older;
  expect(await resources.listTasks()).toMatchObject([{ title: "Новее" }]);
  tasks.length = 0;
  await resources.read("tasks", `/api/tasks?city=${HOME}`);
  expect(await resources.listTasks()).toEqual([]);
  expect(await resources.getSavedRead("tasks", "/api/tasks")).toMatchObject({ selectedForOfflineUI: false });
});

test("a reply for another account is withheld, and ends offline work", async () => {
  const { resources, server } = await startDevice();
  await resources.read("tasks", "/api/tasks");
  expect(await pwa().snapshotRow("resource-identity")).toBeDefined();
  vi.spyOn(globalThis, "fetch").mockImplementation(server.connect("admin"));
  await expect(resources.read("tasks", "/api/tasks")).rejects.toThrow("Ответ относится к другому аккаунту");
  expect(await resources.listTasks()).toEqual([]);
  await expect.poll(() => pwa().snapshotRow("resource-identity")).toBeUndefined();
});

test("a full device still shows what the server sends", async () => {
  const { resources } = await startDevice();
  fillDevice();
  expect(await (await resources.read("tasks", "/api/tasks")).json()).toMatchObject({ tasks: [{ id: 7 }] });
  expect((await resources.read("documents", `/api/documents?city=${HOME}`)).ok).toBe(true);
});

test("a device without room for the lists still takes what is done with a task", async () => {
  const { resources, applied } = await startDevice();
  fillDevice(({ id }) => !id.startsWith("resource-read|"));
  await resources.read("tasks", "/api/tasks");
  await pwa().commandTask(present((await resources.listTasks())[0]), "take");
  await flushUntil(0);
  expect(applied).toEqual(["take"]);
  expect(await resources.getSavedRead("tasks", "/api/tasks")).toBeNull();
});
