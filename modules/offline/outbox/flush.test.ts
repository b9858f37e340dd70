import { expect, test, vi } from "vitest";
import { openOutbox } from "../../../lib/device-copies";
import { manualReviewError } from "../../../lib/net/manual-review";
import {
  CHECK,
  COLLEAGUE,
  cut,
  heard,
  keysOf,
  MANAGER,
  openDevice,
  PHOTOGRAPHER,
  queueCommand,
  queueComment,
  queueNote,
  refusal,
} from "./device.fixture";
import { hearOtherTabs } from "./events";
import { pwa } from "./index";
import { retryDelayMs } from "./retry";
import { sendLimitMs } from "./send";
import { lockOfScreen, OFFLINE } from "./state";

test("entries leave oldest first, and each is replaced by its confirmation and announced", async () => {
  const { far, flush, toasts, refreshDayStatus } = await openDevice();
  const [confirmed, status] = [heard("tarkel:offline-actions-confirmed"), heard("tarkel:outbox-status")];
  await Promise.all([queueCommand("command-1", { storedFile: { file: new Blob(["x"]) } }), queueCommand("command-2")]);
  await queueComment("comment-1");
  await flush();
  expect(far.applied).toEqual(["command-1", "command-2", "comment-1"]);
  expect(far.requests[0]?.init.headers).toMatchObject({ "X-Tarkel-Offline-Protocol": "3" });
  const snapshot = await pwa.actionsSnapshot();
  expect([snapshot.pending, keysOf(snapshot.confirmed).sort()]).toEqual([[], ["command-1", "command-2"]]);
  expect(snapshot.confirmed.find(({ body }) => body.storedFile)?.body.storedFile).toEqual({});
  expect(confirmed.map(({ clientKey }) => clientKey)).toEqual(["command-1", "command-2"]);
  expect([toasts, status.at(-1)]).toEqual([[], { state: undefined }]);
  expect(refreshDayStatus).toHaveBeenCalledOnce();
});

test("only what has waited for the network or for the server is told as deferred", async () => {
  const { flush, toasts } = await openDevice();
  const status = heard("tarkel:outbox-status");
  const line = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  await Promise.all([queueCommand("command-1"), queueCommand("command-2")]);
  line.mockRestore();
  await queueCommand("command-3");
  await flush();
  expect([toasts, status.at(-1)]).toEqual([["Синхронизировано записей: 2"], { state: "synced" }]);
});

test("a write leaves although its tab has ended without telling this one", async () => {
  const { far, flush, setOnline } = await openDevice();
  setOnline(false);
  const entry = await queueCommand("command-1");
  await pwa.deleteQueued(entry.id);
  expect(await pwa.queueRecords()).toEqual([]);
  const otherTab = (await openOutbox())?.transaction(OFFLINE.STORE, "readwrite");
  otherTab?.objectStore(OFFLINE.STORE).put(entry);
  setOnline(true);
  await flush();
  expect(far.applied).toEqual(["command-1"]);
  otherTab?.db.close();
});

test("the end of a write that has outlived its page is told by the next one", async () => {
  const { flush, toasts } = await openDevice();
  const entry = await queueCommand("command-1");
  const left = { ...entry, id: "left", createdAt: Date.now() - 5000 };
  await pwa.transactOutbox([OFFLINE.STORE], "readwrite", ({ store }) => {
    store(OFFLINE.STORE).clear();
    store(OFFLINE.STORE).put({ ...left, body: { ...entry.body, clientKey: "of-another-page" } });
  });
  await flush();
  expect(toasts).toEqual(["Отложенная запись синхронизирована"]);
});

test.each([
  [100_000, 60_000],
  // At 320 kbit/s. Cut off after a minute, it would begin anew for ever.
  [12_000_000, 400_000],
])("a receipt of %d bytes has %d ms to get through", async (bytes, limit) => {
  await openDevice();
  const meta = { kind: "expense-file", expenseId: "1" } as const;
  const body = {
    file: new Blob([new Uint8Array(bytes)]),
    name: "чек.pdf",
    type: "application/pdf",
    clientKey: "receipt-0001",
  };
  expect(sendLimitMs(await pwa.queueWrite("/api/expenses/1/files", body, meta))).toBe(limit);
});

test.each([
  [
    "503 with Retry-After",
    refusal(503, {}, { "Retry-After": "120" }),
    "pending",
    120_000,
    "Сервер временно недоступен (503)",
  ],
  [
    "a Retry-After of an hour",
    refusal(429, { error: "Позже" }, { "Retry-After": "3600" }),
    "pending",
    900_000,
    "Позже",
  ],
  [
    "a Retry-After as a date",
    refusal(503, { error: "Позже" }, { "Retry-After": "Fri, 17 Jul 2026" }),
    "pending",
    5000,
    "Позже",
  ],
  [
    "a page in place of JSON",
    new Response("<html>", { status: 404 }),
    "pending",
    5000,
    "Нет подтверждения сервера (404)",
  ],
  ["200 without ok", refusal(200), "pending", 5000, "Сервер временно недоступен (200)"],
  ["422", refusal(422), "failed", undefined, "Запись отклонена (422)"],
])("%s keeps the entry", async (_name, response, status, waitMs, lastError) => {
  const { far, flush } = await openDevice();
  far.meddle = () => response;
  await queueCommand("command-1");
  await flush();
  const [entry] = await pwa.queuedEntries();
  expect(entry).toMatchObject({ status, lastError, attempts: 1 });
  expect(entry?.nextRetryAt).toBe(waitMs && Date.now() + waitMs);
});

test("the delay doubles from five seconds to five minutes", () => {
  expect([0, 1, 2, 3, 4, 5, 6, 7, 20].map((attempts) => retryDelayMs(attempts) / 1000)).toEqual([
    5, 5, 10, 20, 40, 80, 160, 300, 300,
  ]);
});

test("a 401 pauses the layer and forgets the identity, and nothing more leaves", async () => {
  const { far, flush, state, toasts } = await openDevice();
  far.meddle = () => {
    // The session guard's part.
    state.bootHalted = true;
    return refusal(401);
  };
  await queueCommand("command-1");
  await queueCommand("command-2");
  await flush();
  await flush();
  const untouched = { status: "pending", attempts: 0 };
  expect(await pwa.queueRecords()).toMatchObject([untouched, untouched]);
  expect([pwa.OFFLINE.paused, far.requests.length, toasts, await pwa.snapshotRow("identity")]).toEqual([
    true,
    1,
    [],
    undefined,
  ]);
});

test("a 403 refuses its own command alone, and the others go on", async () => {
  const { far, flush } = await openDevice();
  far.meddle = ({ body }, answer) => (body.clientKey === "command-1" ? refusal(403) : answer());
  await queueCommand("command-1");
  await queueCommand("command-2");
  await flush();
  expect([far.applied, pwa.OFFLINE.paused]).toEqual([["command-2"], false]);
  expect(await pwa.queueRecords()).toMatchObject([{ status: "failed", body: { clientKey: "command-1" } }]);
});

test("a 401 that has only met the own change of password delays the write, and the page goes on", async () => {
  const { far, flush, wait } = await openDevice();
  far.meddle = () => refusal(401);
  await queueCommand("command-1");
  await flush();
  expect([pwa.OFFLINE.paused, await pwa.queuedEntries()]).toMatchObject([false, [{ status: "pending" }]]);
  far.heal();
  await wait(5000);
  expect(far.applied).toEqual(["command-1"]);
});

test("an entry queued during a pass is sent without anybody asking again", async () => {
  const { far, flush } = await openDevice();
  far.meddle = async (_request, answer) => {
    far.heal();
    await queueCommand("command-2");
    return answer();
  };
  await queueCommand("command-1");
  await flush();
  expect(far.applied).toEqual(["command-1", "command-2"]);
});

test("what is quick to send waits for no document, and for one at most when it is written during an upload", async () => {
  const { far, flush } = await openDevice();
  const hooks = { authorityFor: async () => ({ valid: () => true }), queueable: () => true };
  const proofs = { verify: async () => true, acknowledged: async () => true };
  vi.stubGlobal("offlineResources", async () => ({ ...hooks, ...proofs }));
  const personalScope = globalThis.TarkelOfflineResources?.scope();
  for (const clientKey of ["document-1", "document-2"])
    await pwa.queueWrite("/api/documents", { clientKey }, { kind: "document-upload", personalScope });
  const folder = await queueCommand("folder-gone");
  await pwa.putQueued({ ...folder, path: "/api/document-folders/7/delete" });
  await queueCommand("command-1");
  far.meddle = async ({ body }, answer) => {
    if (body.clientKey === "document-1") {
      far.heal();
      await queueCommand("command-2");
      void pwa.flushQueue();
    }
    return answer();
  };
  await flush();
  expect(far.applied).toEqual(["command-1", "document-1", "command-2", "document-2", "folder-gone"]);
});

test("a folder is not deleted while a document that was put into it waits for its next try", async () => {
  const { far, flush, wait } = await openDevice();
  const hooks = { authorityFor: async () => ({ valid: () => true }), queueable: () => true };
  const proofs = { verify: async () => true, acknowledged: async () => true };
  vi.stubGlobal("offlineResources", async () => ({ ...hooks, ...proofs }));
  const personalScope = globalThis.TarkelOfflineResources?.scope();
  await pwa.queueWrite("/api/documents", { clientKey: "document-1" }, { kind: "document-upload", personalScope });
  far.meddle = cut;
  await flush();
  far.heal();
  const folder = await queueCommand("folder-gone", { offlineOperation: "document.folder.delete" });
  await pwa.putQueued({ ...folder, path: "/api/document-folders/7/delete" });
  await queueCommand("command-1");
  await flush();
  expect(far.applied).toEqual(["command-1"]);
  await wait(5000);
  expect(far.applied).toEqual(["command-1", "document-1", "folder-gone"]);
});

test("takings do not wait for the file of an earlier receipt", async () => {
  const { far, flush } = await openDevice();
  const file = { file: new Blob(["%PDF"]), name: "чек.pdf", type: "application/pdf", clientKey: "receipt-0001" };
  await pwa.queueWrite("/api/expenses/1/files", file, { kind: "expense-file", expenseId: "1" });
  await queueCommand("command-1");
  await flush();
  expect(far.applied).toEqual(["command-1", "receipt-0001"]);
});

test("on a full device an old entry without an owner does not hold back the ones behind it", async () => {
  const { far, flush } = await openDevice();
  const comment = await queueComment("comment-1");
  await pwa.putQueued({ ...comment, id: "old", actorRef: "", createdAt: 1 });
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await flush();
  expect(far.applied).toEqual(["comment-1"]);
  expect((await pwa.queueRecords()).map(({ id }) => id)).toEqual(["old"]);
});

test("an entry that keeps failing does not hold back the ones behind it", async () => {
  const { far, flush, wait } = await openDevice();
  far.meddle = ({ body }, answer) => (body.clientKey === "command-1" ? cut() : answer());
  await queueCommand("command-1");
  await queueCommand("command-2");
  await flush();
  await wait(4900);
  expect(far.requests).toHaveLength(1);
  await wait(100);
  await wait(5000);
  expect(far.applied).toEqual(["command-2"]);
});

test("a confirmation makes the commands chained to it due", async () => {
  const { far, flush } = await openDevice();
  far.meddle = () => refusal(422);
  for (const key of ["command-1", "command-2", "command-3"]) await queueCommand(key, { entityKey: "day" });
  await flush();
  expect((await pwa.queuedEntries()).map(({ nextRetryAt }) => Boolean(nextRetryAt))).toEqual([false, true, true]);
  far.heal();
  await pwa.retryFailed();
  await expect.poll(() => pwa.OFFLINE.syncing).toBe(false);
  expect(far.applied).toEqual(["command-1", "command-2", "command-3"]);
});

test("a note behind a failed one waits without a timer, and goes once that is removed", async () => {
  const { far, flush, setOnline, settled } = await openDevice();
  setOnline(false);
  await queueNote("note-0001", "Дождь");
  await queueNote("note-0002", " Ливень ");
  setOnline(true);
  const conflict = { errorCode: "NOTE_CONFLICT", currentNote: "Солнце", requestedNote: "Дождь" };
  far.meddle = ({ body }, answer) => (body.note === "Дождь" ? refusal(409, conflict) : answer());
  await flush();
  const [failed] = await pwa.queuedEntries();
  expect([failed?.conflict, far.applied, pwa.OFFLINE._retryTimer]).toEqual([
    { currentNote: "Солнце", requestedNote: "Дождь" },
    [],
    null,
  ]);
  expect(failed && (await pwa.discardRejected(failed))).toBe(true);
  await settled();
  expect([far.applied, await pwa.queuedEntries()]).toEqual([["note-0002"], []]);
});

test("a refused command is removed with its chain and with what names it, and with nothing else", async () => {
  const { far, flush, setOnline } = await openDevice();
  const removed = heard("tarkel:offline-actions-removed");
  far.meddle = () => refusal(409, { conflict: true, error: "Чек изменён", current: { amount: 900 } });
  for (const key of ["command-1", "command-2", "command-3"]) await queueCommand(key, { entityKey: "day" });
  await flush();
  setOnline(false);
  await queueCommand("command-4", { photo_ids: ["local-command-3"] });
  await queueCommand("command-5");
  const [failed, waiting] = await pwa.queuedEntries();
  if (!failed || !waiting) throw new Error("nothing is queued");
  expect(failed.conflict).toEqual({ current: { amount: 900 }, message: "Чек изменён", code: "" });
  const refused = [pwa.retryEntry(failed), pwa.discardRejected(waiting), pwa.discardRejected(failed, { epoch: 5 })];
  expect(await Promise.all(refused)).toEqual([false, false, false]);
  expect(await pwa.discardWithFollowers(failed)).toBe(true);
  expect(removed.map(({ clientKey }) => clientKey)).toEqual(["command-1", "command-2", "command-3", "command-4"]);
  expect(keysOf(await pwa.queuedEntries())).toEqual(["command-5"]);
});

test("what only stood in line behind a refused command goes out once that is removed", async () => {
  const { far, flush, settled } = await openDevice();
  const removed = heard("tarkel:offline-actions-removed");
  far.meddle = ({ body }, answer) => (body.clientKey === "command-1" ? refusal(409, { conflict: true }) : answer());
  for (const key of ["command-1", "command-2", "command-3"]) await queueCommand(key, { entityKey: "day" });
  await flush();
  const [failed] = await pwa.queuedEntries();
  expect(failed && (await pwa.discardRejected(failed))).toBe(true);
  await settled();
  expect([removed.map(({ clientKey }) => clientKey), far.applied, await pwa.queuedEntries()]).toEqual([
    ["command-1"],
    ["command-2", "command-3"],
    [],
  ]);
});

test("a damaged attachment fails its entry, and the pass goes on", async () => {
  const { far, engine, flush, toasts, wait } = await openDevice();
  const wireBody = vi.spyOn(engine, "wireBody").mockRejectedValueOnce(manualReviewError("Исходный файл повреждён"));
  await queueCommand("command-1");
  await queueCommand("command-2");
  await flush();
  expect(await pwa.queuedEntries()).toMatchObject([
    { status: "failed", conflict: { message: "Исходный файл повреждён" } },
  ]);
  await wait(3000);
  const said = [expect.stringContaining("Часть записей не отправлена")];
  await expect.poll(() => toasts).toEqual(said);
  expect(far.applied).toEqual(["command-2"]);

  // One that its screen takes back at once leaves nothing to retry, so nothing more is said.
  wireBody.mockRejectedValueOnce(manualReviewError("Каталог изменился"));
  await queueCommand("command-3");
  await flush();
  const refused = (await pwa.queuedEntries()).find(({ body }) => body.clientKey === "command-3");
  expect(refused && (await pwa.discardRejected(refused))).toBe(true);
  await wait(3000);
  await pwa.queuedEntries();
  expect(toasts).toEqual(said);
});

test.each([
  ["a command", {}, 20_000],
  ["a command with a proof", { proof: { data: "data:," } }, 180_000],
  ["a command with stored photos", { storedPhotos: [{ file: new Blob(["x"]) }] }, 120_000],
])("%s gets its time on a silent line, and no more", async (_name, fields, limitMs) => {
  const { far, settled } = await openDevice();
  const hasLeft = new Promise((resolve) => {
    far.meddle = () => new Promise(resolve);
  });
  await queueCommand("command-1", fields);
  void pwa.flushQueue();
  await hasLeft;
  vi.advanceTimersByTime(limitMs - 1);
  expect(far.requests[0]?.init.signal?.aborted).toBe(false);
  vi.advanceTimersByTime(1);
  await settled();
  expect(await pwa.queuedEntries()).toMatchObject([
    { status: "pending", lastError: "Ответ сервера не подтверждён — запись сохранена" },
  ]);
});

test("a late failure does not bring back what another tab has delivered", async () => {
  const { far, flush } = await openDevice();
  const { id } = await queueComment("comment-1");
  far.meddle = ({ init }, answer) => (init.body ? pwa.deleteQueued(id).then(cut) : answer());
  await flush();
  expect(await pwa.queueRecords()).toEqual([]);
});

test("writes that name no author wait while somebody else is signed in, and are checked once a pass", async () => {
  const { far, flush, reload } = await openDevice();
  await queueComment("comment-1");
  await pwa.queueWrite(
    "/api/expenses/3/files",
    { file: new Blob(["чек"]), clientKey: "file.0001" },
    { kind: "expense-file" },
  );
  far.user = COLLEAGUE;
  await flush();
  expect([far.applied, pwa.OFFLINE.paused]).toEqual([[], true]);
  await reload(COLLEAGUE);
  await flush();
  expect([far.applied, await pwa.queuedEntries()]).toEqual([[], []]);
  await reload(MANAGER);
  far.requests.length = 0;
  await flush();
  expect(far.requests.map(({ path }) => path)).toEqual(["/api/me", "/api/tasks/5/action", "/api/expenses/3/files"]);
  expect(far.requests[2]?.body).toMatchObject({
    name: "чек",
    type: "application/octet-stream",
    dataBase64: expect.stringMatching(/^data:.*;base64,/),
  });
});

test("a check leaves the outbox only on the proof of its own sum", async () => {
  const { far, flush, wait } = await openDevice(PHOTOGRAPHER);
  const changes = heard("tarkel:pwa-outbox-changed");
  await pwa.queueWrite("/api/my/check", CHECK, { kind: "check" });
  const waitsFor = async () => (await pwa.queuedEntries()).map(({ status, lastError }) => `${status}: ${lastError}`);
  far.meddle = ({ path }, answer) => (path === "/api/my/check" ? new Response("<html>Вход в Wi-Fi") : answer());
  await flush();
  expect(await waitsFor()).toEqual(["pending: Нет подтверждения сервера (200)"]);
  far.meddle = async (_request, answer) => new Response((await answer().text()).replace("150000", "15000"));
  await wait(5000);
  expect(await waitsFor()).toEqual([expect.stringMatching(/^pending: .*без проверяемого/)]);
  far.heal();
  await wait(10_000);
  expect(await pwa.queuedEntries()).toEqual([]);
  expect(changes.at(-1)).toMatchObject({ kind: "check", clientKey: "check-0001", receipt: { durable: true } });
});

test("a check whose photographer has moved city is not sent, not retried, and can be removed", async () => {
  const { far, flush, settled } = await openDevice(PHOTOGRAPHER);
  await pwa.queueWrite("/api/my/check", CHECK, { kind: "check" });
  far.user = { ...PHOTOGRAPHER, city: "msk" };
  await flush();
  await pwa.retryFailed();
  await settled();
  const [entry] = await pwa.queuedEntries();
  expect([entry?.status, far.applied, entry && (await pwa.discardRejected(entry))]).toEqual(["failed", [], true]);
});

test.each([
  [
    "the assignee has moved",
    { ok: true, offlineCreateProtocol: 1, targets: [{ id: "e9", city: "msk" }] },
    "failed",
    "Исполнители",
  ],
  ["the server is too old", { ok: true }, "pending", "Ожидаем совместимую"],
])("a new task is held back when %s", async (_name, reply, status, reason) => {
  const { far, settled } = await openDevice();
  far.meddle = ({ path }, answer) => (path === "/api/tasks/assignees" ? Response.json(reply) : answer());
  await pwa.enqueueTask({ clientKey: "task-0001", assignee_employee_ids: ["e9"], expectedCities: ["kzn"] });
  await settled();
  expect([far.applied, await pwa.queuedEntries()]).toMatchObject([
    [],
    [{ status, lastError: expect.stringContaining(reason) }],
  ]);
});

test("a domain is refused until it plugs in; then the outbox loads its hooks by itself", async () => {
  const { flush } = await openDevice();
  const body = { offlineProtocol: 1, clientKey: "lead-0001", city: "kzn", expectedActorId: "7" };
  const queueLead = () => pwa.queueWrite("/api/leads", body, { kind: "hiring-create" });
  await expect(queueLead()).rejects.toThrow("Это действие нельзя безопасно сохранить офлайн");
  vi.stubGlobal("hiringOutboxHooks", async () => ({
    verify: async () => true,
    acknowledged: async () => true,
  }));
  await queueLead();
  await flush();
  expect(await pwa.queueRecords()).toEqual([]);
});

test("other tabs of the same person hear what became of a write", async () => {
  const { flush } = await openDevice();
  hearOtherTabs();
  const otherTab = new BroadcastChannel("tarkel-outbox-v1");
  const relayed: { type: string }[] = [];
  otherTab.onmessage = ({ data }) => relayed.push(data);
  await queueCommand("command-1");
  await flush();
  const confirmation = await vi.waitUntil(() =>
    relayed.find(({ type }) => type === "tarkel:offline-actions-confirmed"),
  );
  const confirmed = heard("tarkel:offline-actions-confirmed");
  otherTab.postMessage({ ...confirmation, actorRef: "a:somebody-else", detail: { clientKey: "foreign" } });
  otherTab.postMessage(confirmation);
  await expect.poll(() => confirmed.map(({ clientKey }) => clientKey)).toEqual(["command-1"]);
  otherTab.close();
});

test("a write that a form in another tab still holds is left to it, however long that takes", async () => {
  const { flush, far, wait } = await openDevice();
  const file = new File(["%PDF"], "чек.pdf", { type: "application/pdf" });
  const fields = { file, name: file.name, type: file.type, clientKey: "receipt-1" };
  const entry = await pwa.queueWrite("/api/expenses/7/files", fields, { kind: "expense-file" }, Date.now());
  let close = () => {};
  const closed = new Promise<void>((resolve) => {
    close = resolve;
  });
  const form = navigator.locks.request(lockOfScreen(entry.id), () => closed);
  await flush();
  await wait(60_000);
  expect(far.applied).toEqual([]);
  close();
  await form;
  await wait(60_000);
  expect(far.applied).toEqual(["receipt-1"]);
});
