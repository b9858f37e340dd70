import { expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS } from "../../../lib/durations";
import { offlineAccess } from "../access";
import { type OpenTransaction, transactOutbox } from "./database";
import {
  CHECK,
  COLLEAGUE,
  heard,
  keysOf,
  MANAGER,
  openDevice,
  PHOTOGRAPHER,
  queueCommand,
  queueComment,
  queueNote,
} from "./device.fixture";
import { pwa } from "./index";
import { sweepSpentRows } from "./reconcile";
import { OFFLINE } from "./state";

const ANOTHER_INTENT = "Запись уже ожидает отправки с другими данными";

test("one intent is one entry, also when it is submitted twice at once", async () => {
  await openDevice();
  const changes = heard("tarkel:offline-actions-outbox-changed");
  await queueCommand("command-0", { entityKey: "day" });
  const submit = (amount: number) => queueCommand("command-1", { entityKey: "day", amount, file: new Blob(["x"]) });
  const [first, second] = await Promise.all([submit(100), submit(100)]);
  expect([second.id, changes.length]).toEqual([first.id, 2]);
  await expect(submit(200)).rejects.toThrow(ANOTHER_INTENT);
});

test("what a write was typed into goes with its storing, unless another window has typed on", async () => {
  await openDevice();
  const titles = async () => (await pwa.listDeviceDrafts("tasks", "kzn")).map(({ fields }) => fields.title);
  for (const key of ["command-1", "command-2", "command-3"])
    await pwa.saveDeviceDraft("tasks", "kzn", { title: key }, key);
  const { id = "" } = (await pwa.readDeviceDraft("tasks", "kzn", "command-2")) ?? {};
  const typeOn = async ({ store, read }: OpenTransaction) =>
    store(OFFLINE.SNAPSHOTS).put({
      ...(await read<object>(store(OFFLINE.SNAPSHOTS).get(id))),
      fields: { title: "elsewhere" },
    });
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", typeOn, "");
  for (const key of ["command-1", "command-2"]) await queueCommand(key, { entityKey: key });
  expect((await titles()).sort()).toEqual(["command-3", "elsewhere"]);
});

test("a shift has one waiting command at a time", async () => {
  await openDevice();
  await queueCommand("command-1", { client_key: "row-1", takings: 100 });
  await expect(queueCommand("command-2", { client_key: "row-1", takings: 200 })).rejects.toThrow(ANOTHER_INTENT);
});

test("the body is copied before the first wait, as JSON would carry it", async () => {
  await openDevice();
  const lines = [{ at: new Date(0), amount: Number.NaN, absent: undefined }];
  const queued = queueCommand("command-1", { lines });
  lines.length = 0;
  expect((await queued).body.lines).toStrictEqual([{ at: "1970-01-01T00:00:00.000Z", amount: null }]);
});

test("nothing is stored for anybody but the person who is acting from start to end", async () => {
  const { state } = await openDevice();
  const overtaken = queueComment("comment-1");
  state.profile = COLLEAGUE;
  await expect(overtaken).rejects.toThrow("Аккаунт изменился");
  state.portalAs = "e9";
  await expect(queueComment("comment-2")).rejects.toThrow("запись оставлена в исходном черновике");
  Object.assign(state, { portalAs: "", profile: { ...PHOTOGRAPHER, city: "msk" } });
  await expect(pwa.queueWrite("/api/my/check", CHECK)).rejects.toThrow(
    "Исходный сотрудник и город чека не подтверждены",
  );
  await expect(pwa.queueWrite("/api/command", { offlineProtocol: 3 }, { kind: "task-comment" })).rejects.toThrow(
    "нельзя безопасно",
  );
  expect(await pwa.queueRecords()).toEqual([]);
});

test("with offline access off only a device that is online takes writes", async () => {
  const { setOnline } = await openDevice();
  onTestFinished(() => void offlineAccess.setEnabled(true));
  setOnline(false);
  const overtaken = queueComment("comment-1");
  offlineAccess.setEnabled(false);
  await expect(overtaken).rejects.toThrow("Офлайн-доступ выключен. Подключись к интернету; форма сохранена");
  expect(pwa.storageStatus().writeError).toBeNull();
  setOnline(true);
  await queueComment("comment-2");
  expect(keysOf(await pwa.queuedEntries())).toEqual(["comment-2"]);
});

test("rows of another scope stay unseen until it returns; a row without an owner is set aside for good", async () => {
  const { state, far, flush } = await openDevice();
  await pwa.putQueued({ ...(await queueCommand("command-1")), id: "old", actorRef: "" });
  state.profile = { ...MANAGER, cities: ["kzn", "msk"] };
  await flush();
  expect([far.applied, (await pwa.actionsSnapshot()).pending]).toEqual([[], []]);
  state.profile = MANAGER;
  await flush();
  expect(await pwa.queueRecords()).toMatchObject([{ id: "old", status: "quarantined", previousStatus: "pending" }]);
});

test("a write in a city needs the right to it and an identity of at most 24 hours", async () => {
  const { setOnline } = await openDevice();
  setOnline(false);
  const savedAt = Date.now();
  await expect(queueNote("note-0001", "Дождь", "msk")).rejects.toThrow("Нет доступа к сохранению в этих городах");
  for (const age of [-1, DAY_MS + 1]) {
    vi.setSystemTime(savedAt + age);
    await expect(queueNote("note-0001")).rejects.toThrow("Локальный доступ — 24 часа");
  }
  vi.setSystemTime(savedAt + DAY_MS);
  const [first, second] = [await queueNote("note-0001"), await queueNote("note-0002")];
  expect(second.meta).toMatchObject({
    predecessorClientKey: "note-0001",
    noteSequence: Number(first.meta.noteSequence) + 1,
  });
});

test("a page that was open for more than a day asks who is signed in before it refuses a write", async () => {
  await openDevice();
  await pwa.rememberActor();
  vi.setSystemTime(Date.now() + DAY_MS + 1);
  const confirmSignIn = vi.fn(async () => true);
  vi.stubGlobal("confirmSignIn", confirmSignIn);
  expect([(await queueNote("note-0001")).status, confirmSignIn.mock.calls.length]).toEqual(["pending", 1]);
  vi.setSystemTime(Date.now() + DAY_MS + 1);
  confirmSignIn.mockResolvedValue(false);
  await expect(queueNote("note-0002")).rejects.toThrow("Локальный доступ — 24 часа");
});

test("a shift request is filed under its Monday, one per slot, and its confirmation goes with that week's read", async () => {
  const { far, flush, setOnline } = await openDevice(PHOTOGRAPHER);
  setOnline(false);
  const request = (clientKey: string) =>
    pwa.enqueueShift(
      "/api/my/enroll",
      { clientKey, city: "kzn", slotDate: "2026-07-19", slotTime: "10:00" },
      "shift-request",
    );
  expect((await request("shift-0001")).meta.week).toBe("2026-07-13");
  await expect(request("shift-0002")).rejects.toThrow(ANOTHER_INTENT);
  expect(() => pwa.enqueueShift("/api/my/enroll/1/withdraw", { slotId: "2" }, "shift-withdraw")).toThrow(
    "Недопустимая запись смены",
  );

  const week = { ok: true, offlineWriteProtocol: 1, employeeId: "e9", city: "kzn", mine: [], weekStart: "2026-07-13" };
  const offlineReceipt = {
    operation: "shift.request",
    clientKey: "shift-0001",
    actorRef: "emp:e9",
    city: "kzn",
    employeeId: "e9",
    slotId: "s1",
  };
  const slot = { id: "s1", employee_id: "e9", slot_date: "2026-07-19", slot_time: "10:00" };
  far.meddle = ({ path }, answer) => (path === "/api/me" ? answer() : Response.json({ ...week, offlineReceipt, slot }));
  setOnline(true);
  await flush();
  const listed = (await pwa.shiftActionsSnapshot()).confirmed.map(({ id }) => id);
  async function keptAfter(reply: object, ids = listed): Promise<number> {
    await pwa.reconcileScoped("/api/my/open-slots?week=2026-07-13", { ...week, ...reply }, ids);
    return (await pwa.shiftActionsSnapshot()).confirmed.length;
  }
  const kept = [
    await keptAfter({ weekStart: "2026-07-20" }),
    await keptAfter({ offlineSavedAt: 1 }),
    await keptAfter({}, []),
  ];
  expect([kept, await keptAfter({})]).toEqual([[1, 1, 1], 0]);
});

test("while something waits, only copies that have run out are swept", async () => {
  const { flush } = await openDevice();
  await queueCommand("command-1");
  await flush();
  await pwa.snapshotRow("operation-read|day", { expiresAt: Date.now() + DAY_MS });
  // Names no end of its own.
  await pwa.snapshotRow("a:1|/api/leads?city=kzn", { savedAt: Date.now() });
  await pwa.saveDeviceDraft("tasks", "kzn", { title: "Купить бумагу" }, "draft-0001");
  vi.setSystemTime(Date.now() + 2 * DAY_MS + 1);
  async function keptBySweep(): Promise<boolean[]> {
    await sweepSpentRows();
    const copies = ["operation-read|day", "a:1|/api/leads?city=kzn"].map((id) => pwa.snapshotRow(id));
    const rows = [(await pwa.actionsSnapshot()).confirmed[0], ...(await Promise.all(copies))];
    return [...rows, await pwa.readDeviceDraft("tasks", "kzn")].map(Boolean);
  }
  await queueComment("comment-1");
  expect(await keptBySweep()).toEqual([true, false, false, true]);
  await flush();
  expect(await keptBySweep()).toEqual([false, false, false, true]);
});

test("a draft belongs to its author, is cut to size, and survives the submission of older values", async () => {
  const { state } = await openDevice();
  const typed = { descr: "я".repeat(7000), password: "secret" };
  await pwa.saveDeviceDraft("tasks", "kzn", typed, "draft-0001");
  vi.advanceTimersByTime(1000);
  await pwa.saveDeviceDraft("tasks", "kzn", { title: "Новее" }, "draft-0002");
  await expect(pwa.saveDeviceDraft("tasks", "kzn", {}, "short")).rejects.toThrow("Не подтверждён ключ черновика");
  await expect(pwa.listDeviceDrafts("tasks", "msk")).rejects.toThrow("Нет доступа к черновику этого города");
  await pwa.clearDeviceDraft("tasks", "kzn", "draft-0002", { title: "Старее" });
  const listed = async () => (await pwa.listDeviceDrafts("tasks", "kzn")).map(({ fields }) => fields);
  expect(await listed()).toEqual([{ title: "Новее" }, { descr: "я".repeat(6000) }]);
  await pwa.clearDeviceDraft("tasks", "kzn", "draft-0001", typed);
  expect(await listed()).toEqual([{ title: "Новее" }]);
  state.profile = COLLEAGUE;
  expect(await listed()).toEqual([]);
});

test("a pause keeps a running remembering from writing the identity", async () => {
  await openDevice();
  await pwa.forgetActor();
  const remembering = pwa.rememberActor();
  pwa.pauseAccess();
  await expect(remembering).rejects.toThrow("Аккаунт изменился");
  expect(await pwa.snapshotRow("identity")).toBeUndefined();
});

test("whose the reminders are is still known when the identity was remembered at the same moment", async () => {
  await openDevice();
  onTestFinished(() => void Object.assign(OFFLINE, { reminderAuthority: null }));
  const earlier = pwa.rememberActor();
  // As the reading of the reminders does.
  OFFLINE.reminderAuthority = { scope: pwa.reminderScope(), actorRef: pwa.actingPrincipal(), savedAt: Date.now() };
  await Promise.all([earlier, pwa.rememberActor()]);
  expect((await pwa.reminderLease()).personalActorRef).toBe(pwa.actingPrincipal());
});
