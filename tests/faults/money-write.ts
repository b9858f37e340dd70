// One kind of write that carries money, and what must be true of it whatever becomes of its request.
import { expect, test, vi } from "vitest";
import { durableKeys } from "../../lib/durable-storage";
import { globals } from "../../lib/globals";
import { newClientKey } from "../../lib/net/client-key";
import { asText } from "../../lib/parse";
import { fileStore } from "../../modules/chat/files/store";
import { auditLog } from "../../server/ground/audit";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import type { SeenRequest } from "../../server/testing/faults";
import { mountScreen } from "../support/mount-screen";

export type Mounted = Awaited<ReturnType<typeof mountScreen>>;

interface MoneyWrite {
  /** As the server declares it. */
  route: string;
  login: string;
  /** What has happened before the person comes. */
  before?(server: InProcessServer): unknown;
  /** From a fresh page to the place where it is made. */
  open(server: InProcessServer): Promise<Mounted>;
  /** All that the person does, up to the last press. */
  make(mounted: Mounted): Promise<unknown>;
  /** Its figure on the server, and what that must be in the end. */
  held(server: InProcessServer): unknown;
  once: unknown;
  /**
   * Without an answer it waits in the device's queue ("waits"), the screen reads what became of it after saying so ("reads") or
   * before it says anything ("asks"), or the person presses again and the same key goes out ("repeats").
   */
  unanswered: "waits" | "reads" | "asks" | "repeats";
  /** The person's second press; all of `make` where nothing is said. */
  again?(mounted: Mounted): Promise<unknown>;
  /** Where the page was gone in the middle, the person presses once more, and the same key goes out. */
  resume?(mounted: Mounted): Promise<unknown>;
  /** Made once more, in another tab say, it is another record by design. */
  addsUp?: true;
}

export type MoneyWrites = Readonly<Record<string, MoneyWrite>>;

const PATIENTLY = { timeout: 20_000, interval: 20 };

/** The method and path of `route`, for the server's switches. */
function patternOf({ route }: Pick<MoneyWrite, "route">) {
  const [method = "", path = ""] = route.split(" ");
  return { method, path: RegExp(`^${path.replace(/:\w+/g, "[^/?]+")}(\\?|$)`) };
}

const keyOf = ({ body }: SeenRequest) => asText(body.clientKey ?? body.client_key);

/**
 * In the outbox, among the chat's files, as a draft of the workday, or as the one check or sale that a photographer has
 * not seen confirmed.
 */
async function isOnDevice(): Promise<boolean> {
  const queued = [...((await globalThis.TarkelPWA?.queuedEntries()) ?? []), ...(await fileStore.all("upload:"))];
  const intents = ["tarkel:check:pending:", "tarkel:addon-sale:pending:"].flatMap((prefix) => durableKeys(prefix));
  return queued.length + intents.length > 0 || Boolean(globals.hasPendingWorkdayWrites?.());
}

/** Neither "done" nor "refused": the words of a request without an answer. */
const IN_DOUBT = /Нет сети|Сервер не ответил|Нет подтверждения|Не удалось|Не сохранилось|не подтвержд/;

/** What is said once the server has told. */
const FOUND = /сохранена/;

export function saidBy({ toasts }: Mounted): string {
  const problems = document.querySelectorAll("dialog[open], .field-error, [role=alert], .is-err");
  return [...toasts, ...[...problems].map(({ textContent }) => textContent)].join(" · ");
}

/** Lets every pause between tries pass, in steps shorter than the minute in which a check may be corrected. */
async function settle(): Promise<void> {
  const hasLeft = async () => {
    vi.setSystemTime(Date.now() + 2000);
    await globalThis.TarkelPWA?.flushQueue();
    if (globals.hasPendingWorkdayWrites?.()) await globals.flushWorkdayPending();
    return !(await isOnDevice());
  };
  await vi.waitUntil(hasLeft, PATIENTLY).catch(async (cause) => {
    const entries = (await globalThis.TarkelPWA?.queueRecords()) ?? [];
    const waiting = entries.map(({ status, attempts, lastError }) => ({ status, attempts, lastError }));
    const isPaused = globalThis.TarkelPWA?.OFFLINE.paused;
    throw new Error(`Still on the device, paused: ${isPaused}, ${JSON.stringify(waiting)}`, { cause });
  });
}

/** What the history tells twice of one record, though it has changed once. */
function toldTwice({ world }: InProcessServer): string[] {
  const told = auditLog(world).map(({ actor, action, entityId, before, after }) =>
    JSON.stringify([actor.login, action, entityId, before, after]),
  );
  return told.filter((event, place) => told.indexOf(event) !== place);
}

async function prepare(write: MoneyWrite) {
  const server = startInProcess();
  await write.before?.(server);
  const mounted = await write.open(server);
  expect(await write.held(server)).not.toEqual(write.once);
  const holdsOnce = () => expect.poll(() => write.held(server), PATIENTLY).toEqual(write.once);
  return { server, mounted, holdsOnce, pattern: patternOf(write) };
}

async function losesItsReply(write: MoneyWrite): Promise<void> {
  const { server, mounted, holdsOnce, pattern } = await prepare(write);
  const lost = server.switches.dropReply({ ...pattern, times: 1 });
  const answered = server.switches.holdReply({ ...pattern, times: 1 });
  server.switches.double(pattern);
  await write.make(mounted);
  await answered.hit;
  if (write.unanswered === "waits") expect(await isOnDevice()).toBe(true);
  answered.off();
  await lost.hit;
  if (write.unanswered === "waits") await settle();
  else await expect.poll(() => saidBy(mounted), PATIENTLY).toMatch(write.unanswered === "asks" ? FOUND : IN_DOUBT);
  if (write.unanswered === "repeats") {
    const sent = server.switches.requests(pattern).length;
    await (write.again ?? write.make)(mounted);
    await expect.poll(() => server.switches.requests(pattern).length, PATIENTLY).toBeGreaterThan(sent);
    expect(new Set(server.switches.requests(pattern).map(keyOf)).size).toBe(1);
  }
  await holdsOnce();
  expect(toldTwice(server)).toEqual([]);

  // The same press in a tab that has not heard of it yet.
  const [sent] = server.switches.requests(pattern);
  if (!sent || write.addsUp) return;
  const keys = Object.keys(sent.body).filter((name) => /^client_?key$/i.test(name));
  const body = { ...sent.body, ...Object.fromEntries(keys.map((name) => [name, newClientKey()])) };
  await server.api(write.login).send(sent.method, sent.path + sent.query, body);
  expect(await write.held(server)).toEqual(write.once);
}

async function losesItsPage(write: MoneyWrite): Promise<void> {
  const { server, mounted, holdsOnce, pattern } = await prepare(write);
  // It stands in the network while its page goes, and arrives after whatever is sent in its place. Nobody hears of it.
  server.switches.dropReply({ ...pattern, times: 1 });
  const late = server.switches.hold({ ...pattern, times: 1 });
  await write.make(mounted);
  await late.hit;
  const other = write.login === "admin" ? "owner" : "admin";
  await mountScreen("receipts", other, { server });
  await globalThis.TarkelPWA?.flushQueue();
  expect(server.switches.requests({ ...pattern, login: other })).toEqual([]);

  if (write.unanswered === "waits" || write.resume) {
    const reopened = await write.open(server);
    await write.resume?.(reopened);
    if (write.unanswered === "waits") await settle();
    await holdsOnce();
  }
  late.off();
  await holdsOnce();
  expect(toldTwice(server)).toEqual([]);
}

export function testMoneyWrites(writes: MoneyWrites): void {
  const rows = Object.entries(writes);
  test.each(rows)("%s: its reply is lost, and a second tab sends it too", (_name, write) => losesItsReply(write));
  test.each(rows)("%s: the page goes midway, and another account comes before it is back", (_name, write) =>
    losesItsPage(write),
  );
}
