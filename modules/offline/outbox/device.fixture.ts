// One device with its real database, and a far side that applies each client key once. The routes of the domains
// that queue plain and protocol-1 writes are scripted here; the engines' own tests meet the real server.
import { onTestFinished, vi } from "vitest";
import type { OutboxEntry, ResourceEngine, WriteBody, WriteHooks } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Reply } from "../../../contracts/reply";
import type { AppState } from "../../../contracts/state";
import { asRecord, asText, parseJson } from "../../../lib/parse";
import { holdConfirmations } from "./confirmation-rows";
import { pwa } from "./index";
import { bringSending } from "./sending";
import { cancelRetryTimer, OFFLINE } from "./state";
import { STORAGE } from "./storage-status";

export const MANAGER: SignedInProfile = { id: 7, accountId: "a".repeat(32), role: "manager", cities: ["kzn"] };
/**
 * Same role and city as the manager, so a test that swaps the two changes the account and not the
 * rights.
 */
export const COLLEAGUE: SignedInProfile = { ...MANAGER, id: 8, accountId: "b".repeat(32) };
export const PHOTOGRAPHER: SignedInProfile = {
  id: 9,
  accountId: "c".repeat(32),
  role: "employee",
  employee_id: "e9",
  city: "kzn",
};

// Importing tests start after this has finished, and before `openDevice` fakes the clock.
await bringSending();

/**
 * Taken before the clock is faked. A pause on the fake `setTimeout` would never end unless a test
 * moved the time.
 */
const realTimeout = globalThis.setTimeout;
const realPause = () => new Promise((resolve) => realTimeout(resolve, 2));

interface SeenRequest {
  path: string;
  body: WriteBody;
  init: RequestInit;
}

/** Answers in the server's place, or lets `answer` do so. */
export type Meddler = (request: SeenRequest, answer: () => Response) => Response | Promise<Response>;

/**
 * `reply` is spread last, so it can override even `ok`.
 */
export const refusal = (status: number, reply: Reply = {}, headers = {}) =>
  Response.json({ ok: false, ...reply }, { status, headers });

/** The network fails. */
export const cut = (): never => {
  // Thrown inside the stubbed `fetch`, it becomes a rejection. Used as the meddler, it leaves the
  // request recorded but not applied. A meddler that calls `answer` first and throws afterwards
  // plays a lost reply to an applied write.
  throw new TypeError("Нет сети");
};

/**
 * Echoes what was sent, as proof for the kinds that need it. For a check of 1500 the proof says
 * `amountMinor` 150000, while `check.amount` stays 1500.
 */
function receiptFor(path: string, body: WriteBody): Reply {
  if (path === "/api/summary-notes") return { date: body.date, note: asText(body.note).trim() };
  if (path === "/api/tasks") return { ids: [41] };
  if (path !== "/api/my/check") return {};
  const { client_key: clientKey, expected_employee_id: employeeId, expected_city: city, amount } = body;
  const proof = { checkId: "c1", clientKey, employeeId, city, source: "manual", amountMinor: Number(amount) * 100 };
  return {
    durable: true,
    dayDate: "2026-07-16",
    check: { id: "c1", amount },
    durableProof: { ...proof, businessDate: "2026-07-16" },
  };
}

function createFarSide(user: SignedInProfile) {
  const applied: string[] = [];
  const requests: SeenRequest[] = [];
  const letThrough: Meddler = (_request, answer) => answer();
  const far = {
    user,
    applied,
    requests,
    meddle: letThrough,
    // Changes `far` itself, as the stub looks up `meddle` at each request.
    heal: () => void Object.assign(far, { meddle: letThrough }),
  };
  function answer({ path, body, init }: SeenRequest): Response {
    if (path === "/api/me") return Response.json({ ok: true, user: far.user });
    // A request without a body is a question about protocols and targets, and applies nothing.
    if (!init.body)
      return Response.json({
        ok: true,
        offlineWriteProtocol: 1,
        offlineCreateProtocol: 1,
        targets: [{ id: "e9", city: "kzn" }],
      });
    const key = asText(body.clientKey ?? body.client_key);
    // A repeated key gets the full receipt again but is listed once, so tests can tell a resend
    // from a second effect.
    if (!applied.includes(key)) applied.push(key);
    return Response.json({ ok: true, ...receiptFor(path, body) });
  }
  vi.stubGlobal("fetch", async (path: string, init: RequestInit) => {
    const request = { path, init, body: asRecord(parseJson(asText(init.body))) };
    requests.push(request);
    return far.meddle(request, () => answer(request));
  });
  return far;
}

/** The least engine: commands of one entity form a chain, and each waits for its predecessor. */
function installEngines(): WriteHooks {
  // Changes with the account or its cities, so commands queued under one scope can be told from
  // those of another.
  const scope = (profile = pwa.actingProfile()) => `${profile?.accountId} ${profile?.cities}`;
  const resources: ResourceEngine = { scope, canRead: () => !OFFLINE.paused, canWrite: () => !OFFLINE.paused };
  const operations: WriteHooks = {
    authorityFor: async () => ({ valid: () => true }),
    queueable: () => true,
    // Confirmations carry a `type` and are passed over. If `k1` is the latest queued command of an
    // entity, a new `k2` gets `previousClientKey` `k1`, and `verify` throws for `k2` as long as
    // `k1` is queued.
    chain({ body }, rows) {
      const links = rows.filter((row) => !("type" in row) && row.body.entityKey === body.entityKey);
      const latest = links.sort((a, b) => a.createdAt - b.createdAt).at(-1);
      if (latest) body.previousClientKey = latest.body.clientKey;
    },
    async verify({ body }) {
      const waits =
        body.previousClientKey &&
        (await pwa.queuedEntries()).some((row) => row.body.clientKey === body.previousClientKey);
      if (waits) throw new Error("Ожидает подтверждения предыдущего изменения");
      return true;
    },
    wireBody: async ({ body }) => body,
    // Vouches for every reply. A test replaces this method on the returned `engine` to have one go
    // unproven.
    acknowledged: async () => true,
    confirmed: async () => {},
  };
  vi.stubGlobal("TarkelOfflineResources", resources);
  vi.stubGlobal("TarkelOfflineOperations", operations);
  return operations;
}

export async function openDevice(profile = MANAGER) {
  // Time stands at this moment until a test moves it. The day matches the one in the receipts,
  // notes and `CHECK`.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: Date.parse("2026-07-16T15:00:00Z") });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const online = vi.spyOn(navigator, "onLine", "get").mockReturnValue(true);
  const state: Partial<AppState> = {
    profile,
    cities: [{ code: "kzn", title: "Казань" }],
    portalAs: "",
    route: "today",
  };
  const toasts: string[] = [];
  const refreshDayStatus = vi.fn(async () => true);
  const far = createFarSide(profile);
  const engine = installEngines();
  pwa.bind({
    getState: () => state as AppState,
    getElements: () => ({}) as PageElements,
    showToast: (message) => void toasts.push(message),
    refreshDayStatus,
  });

  async function settled(): Promise<void> {
    // Polls with real pauses, since a running pass waits for the database while the fake clock
    // stands still.
    while (OFFLINE.syncing) await realPause();
  }

  /** The same device in a new page, perhaps with somebody else signed in. */
  async function reload(user = state.profile ?? profile): Promise<void> {
    // Sending is stopped and waited for before the state is reset, or a late pass would write into
    // the new page. The held confirmations and storage errors go because they live in memory; the
    // database stays as it was.
    pwa.pauseAccess();
    await settled();
    holdConfirmations([]);
    Object.assign(OFFLINE, { paused: false, identityEpoch: 0 });
    Object.assign(STORAGE, { readError: null, writeError: null });
    // The page and the far side change person together. For a session that no longer matches, set
    // `far.user` afterwards.
    state.profile = far.user = user;
  }

  await reload();
  // The database outlives a test, so each device starts by emptying both stores.
  await pwa.transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", ({ store }) => {
    for (const name of [OFFLINE.STORE, OFFLINE.SNAPSHOTS]) store(name).clear();
  });
  await pwa.rememberActor();
  // The order matters: the pass ends first, then its retry timer is cancelled, and only then does
  // the real clock return.
  onTestFinished(async () => {
    await reload();
    cancelRetryTimer();
    vi.useRealTimers();
  });

  return {
    state,
    far,
    engine,
    toasts,
    refreshDayStatus,
    reload,
    settled,
    setOnline: (isOnline: boolean) => void online.mockReturnValue(isOnline),
    flush: () => pwa.flushQueue().then(settled),
    /** Lets the retry timer do its work. */
    async wait(ms: number): Promise<void> {
      // Due timers fire inside this call; the sending they start is then awaited.
      vi.advanceTimersByTime(ms);
      await settled();
    },
  };
}

export function queueCommand(clientKey: string, fields: WriteBody = {}): Promise<OutboxEntry> {
  // Each command is its own entity by default, so commands do not wait for one another. Pass the
  // same `entityKey` in `fields` to form a chain.
  const body = { offlineProtocol: 3, offlineOperation: "city.update", entityKey: clientKey, clientKey, ...fields };
  return pwa.queueWrite("/api/command", body, {
    kind: "operation-command",
    personalScope: globalThis.TarkelOfflineResources?.scope(),
  });
}

export function queueComment(key: string): Promise<OutboxEntry> {
  // Spells its key `client_key`, which the far side and `keysOf` accept as well as `clientKey`.
  return pwa.queueWrite(
    "/api/tasks/5/action",
    { action: "comment", client_key: key, comment: "Готово" },
    { kind: "task-comment" },
  );
}

export function queueNote(clientKey: string, note = "Дождь", city = "kzn"): Promise<OutboxEntry> {
  return pwa.enqueueSummaryNote({ city, date: "2026-07-16", note, expectedNote: null, clientKey });
}

/**
 * Fits `PHOTOGRAPHER`: employee `e9`, user 9, city `kzn`. Change them together.
 */
export const CHECK = {
  amount: 1500,
  client_key: "check-0001",
  expected_actor: "emp:e9",
  expected_employee_id: "e9",
  expected_uid: 9,
  expected_city: "kzn",
  source_event_at: "2026-07-16T15:00:00Z",
};

/**
 * The returned array fills as events arrive. An event without details still adds an item, so its
 * length counts the events.
 */
export function heard(type: keyof WindowEventMap): WriteBody[] {
  const details: WriteBody[] = [];
  const listener = (event: Event) => details.push(asRecord(event instanceof CustomEvent && event.detail));
  addEventListener(type, listener);
  onTestFinished(() => removeEventListener(type, listener));
  return details;
}

/**
 * Keeps the order of the rows, so it can be compared with `far.applied`.
 */
export const keysOf = (rows: { body: WriteBody }[]) => rows.map(({ body }) => body.clientKey ?? body.client_key);
