// The N-th operation fails, for every N: the check ends on the server once, or the person was told that it was not sent.
import { expect, test, vi } from "vitest";
import { durableKeys, restoreDurable } from "../../../lib/durable-storage";
import {
  confirmedAmounts,
  dialog,
  drainOutbox,
  entered,
  INTENT_PREFIX,
  openChecks,
  openDialog,
  press,
  punch,
  submit,
  waitingAmounts,
} from "./checks.fixture";

type Send = () => Promise<Response>;
/** Arms a failure that strikes when `isDue` says so, and answers how to take it away. */
type Failure = (isDue: () => boolean) => () => void;

/** The write and the outbox's proof of identity. The tabs' own reads come and go beside them. */
const WRITE_PATHS = /\/api\/(me|my\/check)(\?|$)/;

/** Set once a request has been left without an end, as by a page that was closed. */
let isPageGone = false;

function never(): Promise<Response> {
  isPageGone = true;
  return new Promise(() => {});
}

function throwFull(): never {
  throw new DOMException("The device is full", "QuotaExceededError");
}

function abortAfter(work: () => unknown): unknown {
  const request = work();
  if (request instanceof IDBRequest) request.addEventListener("success", () => request.transaction?.abort());
  return request;
}

const cut = () => Promise.reject(new TypeError("Failed to fetch"));

/** The first direct request is always lost, so that the failure also meets every step of the outbox. */
function onLine(fail: (send: Send) => Promise<Response>): Failure {
  return (isDue) => {
    const line = globalThis.fetch;
    let isFirst = true;
    globalThis.fetch = (input, init) => {
      if (!WRITE_PATHS.test(String(input))) return line(input, init);
      const isLost = isFirst && init?.method === "POST";
      if (isLost) isFirst = false;
      if (isDue()) return fail(() => line(input, init));
      return isLost ? cut() : line(input, init);
    };
    return () => {
      globalThis.fetch = line;
    };
  };
}

function inStorage(owner: object, name: string, fail: (work: () => unknown) => unknown = throwFull): Failure {
  return (isDue) => {
    const mendLine = onLine(cut)(() => false);
    const real = Reflect.get(owner, name);
    Reflect.set(owner, name, function (this: unknown, ...args: unknown[]) {
      const work = () => Reflect.apply(real, this, args);
      return isDue() ? fail(work) : work();
    });
    return () => {
      Reflect.set(owner, name, real);
      mendLine();
    };
  };
}

const FAILURES: Record<string, Failure> = {
  "no answer": onLine(cut),
  "a sick server": onLine(async () => Response.json({ ok: false }, { status: 503 })),
  "a lost answer": onLine((send) => send().then(cut)),
  "a hotspot's page for an answer": onLine((send) => send().then(() => new Response("<html>"))),
  "a page that is gone before the request": onLine(never),
  "a page that is gone before the answer": onLine((send) => send().then(never)),
  "local storage": inStorage(Storage.prototype, "setItem"),
  "a database transaction": inStorage(IDBDatabase.prototype, "transaction"),
  "a database write": inStorage(IDBObjectStore.prototype, "put", abortAfter),
};

test.each(Object.entries(FAILURES))("%s", { timeout: 120_000 }, async (_name, failure) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { server } = await openChecks();
  let nth = 0;
  for (let hasStruck = true; hasStruck; ) {
    nth += 1;
    const amount = 10_000 + nth;
    const timesEntered = async () => (await entered(server)).filter((each) => each === amount).length;
    const { toasts } = await openChecks(server);
    await openDialog();

    const onDisk = { ...localStorage };
    let count = 0;
    isPageGone = false;
    const mend = failure(() => ++count === nth);
    submit(String(amount));
    const isAtRest = () => isPageGone || !(dialog().checkSubmit.disabled || globalThis.TarkelPWA?.OFFLINE.syncing);
    await vi.waitUntil(isAtRest, { interval: 5, timeout: 20_000 });
    mend();
    hasStruck = count >= nth;

    const isCalledSaved =
      toasts.some((toast) => toast.startsWith("Чек сохранён:")) || confirmedAmounts().includes(amount);
    if (isCalledSaved) expect(await timesEntered(), `confirmed early at ${nth}`).toBe(1);
    const isCalledUnsent = toasts.some((toast) => toast.endsWith("Чек не отправлен."));

    // The browser is killed: local storage forgets what it had not written to disk yet.
    if (isPageGone) {
      localStorage.clear();
      Object.assign(localStorage, onDisk);
    }
    Object.assign(globalThis.TarkelPWA?.OFFLINE ?? {}, { syncing: false });
    await openChecks(server);
    // What the killed page has left goes on by itself; what the person was told of, they send again.
    const repeatButton = () => document.querySelector(".is-waiting [data-check-add]");
    const isSettled = async () => {
      await drainOutbox();
      return isCalledUnsent || (await timesEntered()) > 0 || repeatButton() !== null;
    };
    await vi.waitUntil(isSettled);
    if (isPageGone) expect(await timesEntered(), `left behind at ${nth}`).toBe(1);
    if (!isCalledUnsent && !(await timesEntered())) {
      expect(waitingAmounts(), `lost at ${nth}`).toEqual([amount]);
      press(".is-waiting [data-check-add]");
      await vi.waitUntil(() => dialog().checkDialog.open);
    }
    // Whatever is still offered for a repeat is repeated.
    await restoreDurable(INTENT_PREFIX);
    if (durableKeys(INTENT_PREFIX).length) await punch();
    expect(await timesEntered(), `at ${nth}`).toBe(isCalledUnsent ? 0 : 1);
    await expect.poll(waitingAmounts).toEqual([]);
  }
  expect(nth).toBeGreaterThan(2);
});
