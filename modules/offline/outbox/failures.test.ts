import { expect, test, vi } from "vitest";
import {
  CHECK,
  cut,
  keysOf,
  type Meddler,
  openDevice,
  PHOTOGRAPHER,
  queueCommand,
  queueComment,
  queueNote,
  refusal,
} from "./device.fixture";
import { pwa } from "./index";
import { storageError } from "./storage-status";

type Device = Awaited<ReturnType<typeof openDevice>>;
/** Arms a failure that strikes whenever `isItsTurn` says so. */
type Failure = (device: Device, isItsTurn: () => boolean) => void;

function onLine(meddle: Meddler): Failure {
  return ({ far }, isItsTurn) => {
    far.meddle = (request, answer) => (isItsTurn() ? meddle(request, answer) : answer());
  };
}

const { put, delete: remove } = IDBObjectStore.prototype;

function onDevice(strike: (request: IDBRequest) => void): Failure {
  return (_device, isItsTurn) => {
    const struck = <Request extends IDBRequest>(request: Request) => {
      if (isItsTurn()) strike(request);
      return request;
    };
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
      return struck(put.call(this, row));
    });
    vi.spyOn(IDBObjectStore.prototype, "delete").mockImplementation(function (this: IDBObjectStore, id) {
      return struck(remove.call(this, id));
    });
  };
}

const FAILURES: Record<string, Failure> = {
  "request is cut": onLine(cut),
  "reply is lost": onLine((_request, answer) => answer() && cut()),
  "reply is a proxy's page": onLine((_request, answer) => answer() && new Response("<html>")),
  "request meets a sick server": onLine(() => refusal(502)),
  "reply finds the page gone": onLine((_request, answer) => {
    pwa.pauseAccess();
    return answer();
  }),
  "write meets a full device": onDevice(() => {
    throw new DOMException("", "QuotaExceededError");
  }),
  "write succeeds and is then undone": onDevice((request) =>
    request.addEventListener("success", () => request.transaction?.abort()),
  ),
};

/** What was accepted is on the server or visibly waiting at every step, and in the end on the server, in order. */
async function provesNothingLost(
  device: Device,
  writes: Record<string, (key: string) => Promise<unknown>>,
): Promise<void> {
  const accepted: string[] = [];
  device.setOnline(false);
  for (const [key, queue] of Object.entries(writes))
    await queue(key).then(
      () => accepted.push(key),
      () => {},
    );
  device.setOnline(true);
  await device.flush();
  for (let round = 0; ; round++) {
    if (pwa.OFFLINE.paused) await device.reload().then(device.flush);
    if (pwa.OFFLINE.paused) continue;
    const waiting = keysOf(await pwa.queuedEntries());
    expect(new Set([...device.far.applied, ...waiting])).toEqual(new Set(accepted));
    if (!waiting.length) break;
    // Nobody asks for another pass: the timer has to.
    expect([round < 400, pwa.OFFLINE._retryTimer !== null]).toEqual([true, true]);
    await device.wait(300_000);
  }
  for (const chain of ["plan", "note"]) {
    const links = (keys: string[]) => keys.filter((key) => key.startsWith(chain));
    expect(links(device.far.applied)).toEqual(links(accepted));
  }
  const { confirmed } = await pwa.actionsSnapshot();
  expect(keysOf(confirmed).sort()).toEqual(accepted.filter((key) => !key.startsWith("comment")).sort());
}

const queuePlan = (key: string) => queueCommand(key, { entityKey: "plan" });

test.each(Object.entries(FAILURES))("nothing is lost when the N-th %s", { timeout: 60_000 }, async (_name, arm) => {
  const writes = {
    "plan-0001": queuePlan,
    "note-0001": queueNote,
    "plan-0002": queuePlan,
    "comment-1": queueComment,
    "note-0002": queueNote,
  };
  let nth = 0;
  for (let seen = 0; seen >= nth; ) {
    vi.restoreAllMocks();
    const device = await openDevice();
    [nth, seen] = [nth + 1, 0];
    arm(device, () => ++seen === nth);
    await provesNothingLost(device, writes);
  }
  expect(nth).toBeGreaterThan(10);
});

test("two hundred edits arrive through a bad line and a failing device", { timeout: 120_000 }, async () => {
  const device = await openDevice();
  const every =
    (period: number, seen = 0) =>
    () =>
      ++seen % period === 0;
  FAILURES["reply is lost"]?.(device, every(23));
  FAILURES["write meets a full device"]?.(device, every(61));
  const keys = Array.from({ length: 200 }, (_, index) => `${index % 10 ? "edit" : "plan"}-${1000 + index}`);
  await provesNothingLost(
    device,
    Object.fromEntries(keys.map((key) => [key, key.startsWith("plan") ? queuePlan : queueCommand])),
  );
  expect(device.far.applied).toHaveLength(197);
});

test("a full device says so until a write succeeds again, and keeps what it has", async () => {
  const device = await openDevice();
  const full = "Память устройства заполнена. Новые данные не сохранены; очередь и черновики не удалены";
  await queueCommand("command-1");
  let isFull = true;
  FAILURES["write meets a full device"]?.(device, () => isFull);
  await expect(queueCommand("command-2")).rejects.toMatchObject({ name: "QuotaExceededError", message: full });
  await device.flush();
  expect([device.far.applied, await pwa.queuedEntries(), pwa.storageStatus().writeError]).toEqual([
    ["command-1"],
    [],
    full,
  ]);
  isFull = false;
  await queueCommand("command-2");
  expect([keysOf(await pwa.queuedEntries()), pwa.storageStatus().writeError]).toEqual([["command-2"], null]);
});

test("what the server has confirmed leaves a full device at once, and is sent once", async () => {
  const device = await openDevice();
  const keys = ["plan-0001", "plan-0002", "command-1"];
  for (const key of keys) await queueCommand(key, { entityKey: key.startsWith("plan") ? "plan" : key });
  // As in the browser: a transaction with anything to store in it is undone, and one that only deletes goes through.
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  for (let round = 0; round < 3; round++) {
    await device.flush();
    await device.wait(300_000);
  }
  const sent = device.far.requests.map(({ body }) => body.clientKey).filter(Boolean);
  const { pending, confirmed } = await pwa.actionsSnapshot();
  expect([sent.sort(), pending, keysOf(confirmed).sort()]).toEqual([keys.toSorted(), [], keys.toSorted()]);
  expect(device.toasts.join()).not.toContain("не отправлена");
  await device.reload();
  expect(await pwa.queueRecords()).toEqual([]);
});

test("a full phone sends all that it holds, although it can note no end of it", async () => {
  const device = await openDevice(PHOTOGRAPHER);
  const keys = ["check-0001", "check-0002", "check-0003"];
  for (const client_key of keys) await pwa.queueWrite("/api/my/check", { ...CHECK, client_key }, { kind: "check" });
  let isFull = true;
  FAILURES["write meets a full device"]?.(device, () => isFull);
  await device.flush();
  expect([device.far.applied, keysOf(await pwa.queuedEntries())]).toEqual([keys, keys]);
  isFull = false;
  await device.wait(300_000);
  expect([device.far.applied, await pwa.queuedEntries()]).toEqual([keys, []]);
});

test("a put that succeeded is not saved when its transaction aborts, and a closed connection is opened again", async () => {
  await openDevice();
  const outbox = await pwa.outboxStore("readwrite");
  const request = outbox.put({ id: "row" });
  request.addEventListener("success", () => outbox.transaction.abort());
  await expect(pwa.requestResult(request)).rejects.toMatchObject({ name: "OfflineStorageError" });
  (await pwa.openDatabase()).close();
  await expect(pwa.queueRecords()).rejects.toThrow("Локальное хранилище недоступно");
  expect(await pwa.queueRecords()).toEqual([]);
});

test("what runs on a connection that the browser closes on a full disk ends, and the next one writes", async () => {
  await openDevice();
  const { transaction } = IDBDatabase.prototype;
  vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementationOnce(function (this: IDBDatabase, ...how) {
    const begun = transaction.apply(this, how);
    begun.addEventListener("complete", (event) => event.stopImmediatePropagation());
    void Promise.resolve().then(() => this.dispatchEvent(new Event("close")));
    return begun;
  });
  await expect(pwa.queueRecords()).rejects.toThrow();
  await queueCommand("command-1");
  expect(keysOf(await pwa.queuedEntries())).toEqual(["command-1"]);
  const cause = new DOMException("Connection is closing because of: FILE_ERROR_NO_SPACE", "UnknownError");
  expect(storageError(cause).message).toContain("Память устройства заполнена");
});

test("storage that does not answer is a failure after ten seconds, until it answers after all", async () => {
  const { far, flush } = await openDevice();
  const result = await pwa.openDatabase();
  pwa.OFFLINE._db = null;
  const stuck = new EventTarget() as IDBOpenDBRequest;
  vi.spyOn(indexedDB, "open").mockReturnValueOnce(stuck);
  const opened = pwa.openDatabase();
  vi.advanceTimersByTime(10_000);
  await expect(opened).rejects.toMatchObject({ name: "OfflineStorageError" });
  await expect(queueCommand("command-1")).rejects.toMatchObject({ name: "OfflineStorageError" });
  Object.assign(stuck, { result }).onsuccess?.(new Event("success"));
  await queueCommand("command-1");
  await flush();
  expect(far.applied).toEqual(["command-1"]);
});
