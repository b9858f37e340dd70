import { expect, onTestFinished, test, vi } from "vitest";
import { routesOf } from "../../../lib/domain/offline-catalogue";
import { asRecord, asRecords } from "../../../lib/parse";
import { city, openDevice, POSTS } from "../../../tests/support/offline-device";
import { setHoursAhead } from "../../../tests/support/wrong-clock";

const PNG = new Blob([Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10, 1)], { type: "image/png" });

test("changes made without a network arrive in their order, a return to an earlier value too", async () => {
  const { leaveWith, editPost, deliver, applied, waiting } = await openDevice();
  await leaveWith(POSTS);
  const keys = await Promise.all(["а", "а", "б", "а"].map((text) => editPost(text)));
  expect(keys[0]).toBe(keys[1]);
  expect((await waiting()).map(({ body }) => body.previousClientKey).sort()).toEqual(
    [keys[0], keys[2], undefined].sort(),
  );
  await deliver();
  expect([applied, await waiting()]).toEqual([["а", "б", "а"], []]);
});

test.each([-2, 30])("a change arrives from a device whose clock is %i hours off", async (hours) => {
  const { server, leaveWith, editPost, deliver, applied } = await openDevice();
  setHoursAhead(server, hours);
  await leaveWith(POSTS);
  await editPost("а");
  await deliver();
  expect(applied).toEqual(["а"]);
});

test("what a laptop had read before a weekend's sleep is read again for a change, over which a colleague's stays seen", async () => {
  const { server, read, editPost, deliver, applied, waiting, baselineOnServer, engine } = await openDevice();
  await read(POSTS);
  await engine.whenReadSaved(POSTS);
  const monday = Date.now() + 60 * 3_600_000;
  vi.useFakeTimers({ toFake: ["Date"], now: monday });
  onTestFinished(() => void vi.useRealTimers());
  setHoursAhead(server, 0);
  await editPost("а");
  await deliver();
  expect(applied).toEqual(["а"]);

  const seen = await baselineOnServer();
  vi.setSystemTime(monday + 60 * 3_600_000);
  setHoursAhead(server, 0);
  await server.api("admin").post("/api/posts", { id: 7, text: "чужой" });
  await editPost("б", {}, { current: seen });
  await deliver();
  expect([applied, await waiting()]).toMatchObject([["а", "чужой"], [{ status: "failed" }]]);
});

test.each(["cut", "dropReply", "garbleReply", "refuse"] as const)(
  "whichever request meets %s, every command is applied once",
  async (fault) => {
    const { server, leaveWith, editPost, deliver, applied, baselineOnServer } = await openDevice();
    for (let nth = 1; nth <= 8; nth++) {
      const current = await baselineOnServer();
      await leaveWith(POSTS);
      await editPost(`а${nth}`, {}, { current });
      await editPost(`б${nth}`, {}, { current });
      server.switches[fault]({ nth });
      await deliver();
      server.switches.heal();
      expect(applied.splice(0)).toEqual([`а${nth}`, `б${nth}`]);
    }
  },
  60_000,
);

test("a command made from what the chain's first one left joins the chain; one made from a colleague's change does not", async () => {
  const { server, setOnline, leaveWith, editPost, deliver, applied, baselineOnServer } = await openDevice();
  await leaveWith(POSTS);
  await editPost("а");
  await editPost("б");
  const second = server.switches.hold({ method: "POST", nth: 2 });
  setOnline(true);
  await second.hit;
  await editPost("в", {}, { current: await baselineOnServer() });
  await expect(editPost("г", {}, { current: { id: 7, text: "чужой" } })).rejects.toThrow(
    "Данные изменились, пока предыдущая команда",
  );
  second.off();
  await deliver();
  expect(applied).toEqual(["а", "б", "в"]);
});

test.each([
  ["what a command has left whose reply was lost passes for no colleague's change", "dropReply", ["а", "б"]],
  ["while a command waits that never arrived, a colleague's change is one", "cut", ["чужой"]],
] as const)("%s", async (_name, fault, arrived) => {
  const { server, outbox, leaveWith, editPost, setOnline, applied, waiting, baselineOnServer } = await openDevice();
  await leaveWith(POSTS);
  await editPost("а");
  const struck = server.switches[fault]({ method: "POST", path: "/api/posts", times: 1 });
  setOnline(true);
  void outbox.flushQueue();
  await struck.hit;
  if (fault === "cut") await server.api("admin").post("/api/posts", { id: 7, text: "чужой" });
  const next = editPost("б", {}, { current: await baselineOnServer() });
  if (fault === "cut") await expect(next).rejects.toThrow("Предыдущее изменение требует сверки");
  else await next;
  await expect.poll(async () => (await waiting()).filter(({ status }) => status === "pending")).toEqual([]);
  expect(applied).toEqual(arrived);
});

test("a change made from what a lost reply's command has left is not refused for the next one, which waited behind it", async () => {
  const { server, outbox, leaveWith, editPost, setOnline, deliver, applied, waiting, baselineOnServer } =
    await openDevice();
  await leaveWith(POSTS);
  await editPost("а");
  await editPost("б");
  const struck = server.switches.dropReply({ method: "POST", path: "/api/posts", times: 1 });
  setOnline(true);
  void outbox.flushQueue();
  await struck.hit;
  await editPost("в", {}, { current: await baselineOnServer() });
  await deliver();
  expect([applied, await waiting()]).toEqual([["а", "б", "в"], []]);
});

test("two changes made at once from what a lost reply's command has left are both taken, in their order", async () => {
  const { server, outbox, leaveWith, editPost, setOnline, deliver, applied, waiting, baselineOnServer } =
    await openDevice();
  await leaveWith(POSTS);
  await editPost("а");
  const struck = server.switches.dropReply({ method: "POST", path: "/api/posts", times: 1 });
  setOnline(true);
  void outbox.flushQueue();
  await struck.hit;
  const current = await baselineOnServer();
  await Promise.all(["б", "в"].map((text) => editPost(text, {}, { current })));
  await deliver();
  expect([applied, await waiting()]).toEqual([["а", "б", "в"], []]);
});

test("a conflict stops its own entity only, and is removed together with what was chained to it", async () => {
  const { server, outbox, leaveWith, editPost, command, deliver, applied, waiting, baselineOnServer } =
    await openDevice();
  await leaveWith(POSTS, `/api/tasks?city=${city}`);
  await editPost("мой");
  await editPost("ещё мой");
  await server.api("admin").post("/api/posts", { id: 7, text: "чужой" });
  await deliver();
  const failed = (await waiting()).find(({ status }) => status === "failed");
  if (!failed) throw new Error("nothing failed");
  expect(failed.conflict).toMatchObject({ code: "ITEM_CONFLICT", current: { text: "чужой" } });
  await expect(editPost("третий")).rejects.toThrow("Предыдущее изменение требует сверки");
  await command("/api/tasks/7", {}, { operation: "task.delete", current: { id: 7, text: "задача" } }, "DELETE");

  await outbox.discardWithFollowers(failed);
  await editPost("заново", {}, { current: await baselineOnServer() });
  await deliver();
  expect([applied, await waiting()]).toEqual([["чужой", "task.delete", "заново"], []]);
});

test("a refused press gives way to the next command about its record, and a text that follows it is sent", async () => {
  const { server, leaveWith, command, deliver, waiting } = await openDevice();
  const readPath = `/api/shift-slots?city=${city}&week=2026-07-13`;
  const options = { operation: "shift.slot.update", readPath, current: { id: "5" }, entityKey: "slot:5" };
  const change = (fields: object) => command("/api/shift-slots", { city, id: "5", ...fields }, options);
  const refuse = () => server.switches.refuse({ method: "POST", path: "/api/shift-slots", times: 1 }, 422);
  const states = async () => (await waiting()).map(({ status, body }) => [status, body.status ?? body.name]);

  await leaveWith(readPath);
  await change({ status: "no_answer" });
  refuse();
  await deliver();
  expect(await states()).toEqual([["failed", "no_answer"]]);
  await leaveWith(readPath);
  await change({ status: "confirmed" });
  expect(await states()).toEqual([["pending", "confirmed"]]);

  await change({ name: "Вера", slot_time: "11:00" });
  refuse();
  await deliver();
  // The text moves up behind the refused press, and goes out in the next pass.
  await expect.poll(states, { timeout: 10_000 }).toContainEqual(["failed", "Вера"]);
  await leaveWith(readPath);
  await change({ status: "no_answer" });
  // It has reached the server, which has no such booking. The next press does not wait for that.
  expect(await states()).toEqual([
    ["failed", "Вера"],
    ["pending", "no_answer"],
  ]);
  expect((await waiting())[0]?.lastError).toBe("Эта запись уже удалена");
});

const CREATIONS: [operation: string, readPath: string, fields: (name: string) => object][] = [
  ["chat.room.create", "/api/team-chat/rooms", (title) => ({ title, memberIds: ["e:101"] })],
  ["shift.template.create", `/api/shift-templates?city=${city}`, (name) => ({ city, name, cells: [] })],
  [
    "shift.slot.create",
    `/api/shift-slots?city=${city}&week=2026-07-13`,
    (name) => ({ city, name, slot_date: "2026-07-19", slot_time: "11:00" }),
  ],
  ["employee.create", `/api/employees?city=${city}`, (full_name) => ({ city, full_name, status: "active" })],
  ["inventory.upsert", `/api/inventory?city=${city}`, (name) => ({ city, name, qty: 1, status: "working" })],
  ["document.note.create", `/api/documents/browse?city=${city}`, (title) => ({ city, title, body: title })],
];

test.each(CREATIONS)(
  "a refused %s neither holds up nor takes along the others",
  async (operation, readPath, fields) => {
    const { server, outbox, read, leaveWith, command, waiting, setOnline } = await openDevice();
    const { actor, offlineCurrent } = await read(readPath);
    const entityKeys: Record<string, string> = {
      "chat.room.create": `chat-groups:${asRecord(actor).id}`,
      "shift.template.create": `templates:${city}`,
      "shift.slot.create": `slots:${city}:2026-07-13`,
      "employee.create": `employees:${city}`,
      "inventory.upsert": `inventory:${city}`,
      "document.note.create": "documents:root",
    };
    const path = routesOf(operation)[0]?.pattern ?? "";
    const options = { operation, readPath, current: offlineCurrent ?? null, entityKey: entityKeys[operation] };
    const scope = operation.startsWith("chat") ? { city: "personal" } : {};
    const create = (name: string) => command(path, fields(name), { ...options, ...scope });
    const states = async () => (await waiting()).map(({ status, lastError }) => [status, lastError]);
    const confirmed = async () => (await outbox.actionsSnapshot()).confirmed.map(({ body }) => body.clientKey);

    await leaveWith(readPath);
    const [first, refused, third] = [await create("Первый"), await create("Второй"), await create("Третий")];
    server.switches.refuse({ method: "POST", path, nth: 2 }, 422, { ok: false, error: "Так нельзя" });
    setOnline(true);
    await outbox.flushQueue();
    await expect.poll(states).toEqual([["failed", "Так нельзя"]]);
    const fourth = await create("Второй");
    await expect.poll(confirmed).toEqual(expect.arrayContaining([first, third, fourth]));
    expect((await waiting()).map(({ body }) => body.clientKey)).toEqual([refused]);
  },
);

test("a caller's own key that arrives while its repeat is being queued does not follow itself", async () => {
  const { outbox, leaveWith, editPost, deliver, applied, waiting } = await openDevice();
  await leaveWith(POSTS);
  await editPost("а", { clientKey: "own-key-1" });
  const before = await outbox.actionsSnapshot();
  await deliver();
  vi.stubGlobal("TarkelPWA", { ...outbox, actionsSnapshot: async () => before });
  await editPost("а", { clientKey: "own-key-1" });
  vi.unstubAllGlobals();
  await deliver();
  expect([applied, await waiting()]).toEqual([["а"], []]);
});

test("a deletion whose reply was lost gets its receipt although its source is gone; a command after it is refused", async () => {
  const { server, leaveWith, command, editPost, deliver, applied, waiting } = await openDevice();
  const readPath = "/api/posts/7";
  await leaveWith(readPath);
  await command("/api/posts/7/delete", {}, { operation: "posts.delete", readPath });
  await editPost("поздно", {}, { readPath });
  server.switches.dropReply({ method: "POST", times: 1 });
  await deliver();
  expect(applied).toEqual(["posts.delete"]);
  expect(await waiting()).toMatchObject([{ status: "failed", lastError: "Запись не найдена" }]);
});

test.each(["/api/me", "/api/posts"])(
  "while %s is out of order, a change does not wait for its person's rights",
  async (path) => {
    const { server, setOnline, outbox, leaveWith, editPost, waiting } = await openDevice();
    await leaveWith(POSTS);
    await editPost("а");
    server.switches.refuse({ method: "GET", path }, 503);
    setOnline(true);
    const reason = async () => {
      await outbox.flushQueue();
      return (await waiting())[0]?.lastError;
    };
    await expect.poll(reason).toBe("Сервер временно недоступен");
  },
);

test("a reply that is stuck on the line does not keep a change off the device", async () => {
  const { engine, leaveWith, editPost, waiting } = await openDevice();
  await leaveWith(POSTS);
  const headers = { "Content-Type": "application/json" };
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response(new ReadableStream(), { headers }));
  await engine.read(POSTS);
  await editPost("а");
  expect(await waiting()).toHaveLength(1);
});

test("a caller's own key that has arrived is not sent again", async () => {
  const { read, editPost, deliver, applied, waiting } = await openDevice();
  await read(POSTS);
  await editPost("а", { clientKey: "own-key-1" });
  await deliver();
  expect(await editPost("а", { clientKey: "own-key-1" })).toBe("own-key-1");
  expect([applied, await waiting()]).toEqual([["а"], []]);
});

test("a receipt with any member wrong proves nothing", async () => {
  const { server, engine, leaveWith, editPost, waiting } = await openDevice();
  await leaveWith(POSTS);
  await editPost("а");
  const [entry] = await waiting();
  if (!entry) throw new Error("nothing waits");
  const { body: reply } = await server.api("manager").post("/api/posts", await engine.wireBody(entry));
  const receipt = asRecord(reply.offlineReceipt);
  const { offlineAfter, ...withoutAfter } = reply;
  const flawed = Object.keys(receipt).map((member) => ({ ...reply, offlineReceipt: { ...receipt, [member]: "x" } }));
  const verdicts = await Promise.all([reply, withoutAfter, ...flawed].map((each) => engine.acknowledged(entry, each)));
  expect(verdicts).toEqual([true, ...Array(12).fill(false)]);
});

test("photos wait as binaries and arrive whole; a damaged one fails its entry", async () => {
  const { outbox, leaveWith, editPost, deliver, posts, waiting, baselineOnServer } = await openDevice();
  await leaveWith(POSTS);
  await editPost("с фото", { photos: [PNG, "data:image/GIF;base64,R0lGODlh"] });
  expect((await waiting())[0]?.body).toMatchObject({
    photos: [null, null],
    photoProofs: [{ bytes: 9 }, { mime: "image/gif" }],
  });
  await deliver();
  expect(posts[0]?.files).toEqual(["data:image/png;base64,iVBORw0KGgoB", "data:image/GIF;base64,R0lGODlh"]);

  const current = await baselineOnServer();
  await leaveWith(POSTS);
  await editPost("с битым", { photos: [PNG] }, { current });
  for (const entry of await waiting()) {
    Object.assign(asRecords(entry.body.storedPhotos)[0] ?? {}, {
      file: new Blob(["123456789"], { type: "image/png" }),
    });
    await outbox.putQueued(entry);
  }
  await deliver();
  expect(await waiting()).toMatchObject([
    { status: "failed", lastError: "Исходная фотография повреждена. Нужна ручная сверка" },
  ]);
});

test.each([
  ["manager", { current: undefined }, "Сначала загрузите исходные данные"],
  ["manager", { city: "primorsk" }, "Сначала загрузите исходные данные"],
  ["manager", { readPath: "/api/tasks" }, "Не подтверждён исходный раздел формы"],
  ["manager", { operation: "posts.delete" }, "Операция не поддерживает этот маршрут"],
  ["observer", {}, "Запись недоступна для текущего аккаунта"],
])("%s is refused a command with %o", async (login, options, message) => {
  const { leaveWith, editPost, waiting } = await openDevice(login);
  await leaveWith(POSTS);
  await expect(editPost("а", {}, options)).rejects.toThrow(message);
  expect(await waiting()).toEqual([]);
});

test("with offline access off, commands stand on the live reply, which is neither stored nor answered again", async () => {
  const { engine, read, editPost, deliver, applied, setOnline } = await openDevice();
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  await read(POSTS);
  await editPost("а");
  await deliver();
  expect([applied, await engine.snapshots()]).toEqual([["а"], []]);
  setOnline(false);
  await expect(read(POSTS)).rejects.toThrow(TypeError);
});

test("a day note and a lead's status are proven by their own kinds of receipt", async () => {
  const { outbox, deliver, applied, waiting, notes } = await openDevice();
  vi.stubGlobal("hiringOutboxHooks", async () => ({}));
  const note = { city, date: "2026-07-16", note: " Дождь ", expectedNote: null };
  await outbox.enqueueSummaryNote({ ...note, clientKey: "note-key-1" });
  const status = { status: "refused", callback_at: null, expectedCurrent: { callbackAt: null, status: "new" } };
  const envelope = { offlineProtocol: 2, clientKey: "lead-key-1", expectedActorId: outbox.actingHiringId(), city };
  await outbox.queueWrite(
    "/api/leads/5/status",
    { ...envelope, ...status },
    { kind: "hiring-edit", entity: "lead", entityId: 5 },
  );
  await deliver();
  expect([applied.sort(), [...notes.values()], await waiting()]).toEqual([["lead", "note"], ["Дождь"], []]);

  await outbox.enqueueSummaryNote({ ...note, note: "Снег", clientKey: "note-key-2" });
  await deliver();
  expect(await waiting()).toMatchObject([{ conflict: { currentNote: "Дождь", requestedNote: "Снег" } }]);
});

test("finance proposals stand on one context, which is read once and also comes from the device", async () => {
  const { server, engine, setOnline, deliver, ledger } = await openDevice();
  const finance = globalThis.TarkelFinanceOffline;
  const pay = (amount: number, more = {}) =>
    finance?.request(
      "/api/payroll/payout",
      { body: JSON.stringify({ city, amount }) },
      { operation: "payroll.payout", kind: "payroll", city, ...more },
    );
  await expect(pay(1, { context: null })).rejects.toThrow("Сначала откройте этот финансовый раздел");
  const [first, second] = await Promise.all([finance?.prime("payroll", city), finance?.prime("payroll", city)]);
  expect(first).toBe(second);
  expect(server.switches.requests({ path: "/api/finance/offline-context" })).toHaveLength(1);
  expect(finance?.adopt("payroll", "primorsk", first?.value ?? {}, "")).toBeNull();

  await engine.whenReadSaved(first?.readPath ?? "");
  setOnline(false);
  await finance?.prime("payroll", city);
  await pay(100);
  await pay(200);
  await deliver();
  expect(ledger.payouts).toBe(2);
});
