// The background save of one reply. One transaction decides and writes, so no other tab can come in between.
import type { StillCurrent } from "../../../contracts/globals/shell";
import { waitAtMost } from "../../../lib/async";
import { withoutObservation, withoutSyncTime } from "../../../lib/net/live-signature";
import { bytesOf, peekText } from "../../../lib/net/reply-text";
import { asRecord } from "../../../lib/parse";
import { revokeStamp } from "../../../lib/saved-reads-revoke";
import { isCatalogueRead } from "./address";
import { acceptChatCatalog, chatFieldsOf, isUnderCatalogue } from "./chat-catalogue";
import { ordinaryPayload } from "./complete-reply";
import type { LedgerLine, Stores } from "./database";
import type { Fence } from "./fence";
import { family, mayKeep, policyFor, type ReadPolicyMatch, snapshotContext } from "./policy";
import { sanitise } from "./projection";
import type { SavedRead } from "./records";
import type { AnsweredRead } from "./request-path";
import type { Tabs } from "./tabs";
import { cameSince, validTime } from "./time";

const MAX_ROWS = 80;
const MAX_BYTES = 6 * 1024 * 1024;
const MAX_ITEM = 512 * 1024;
const MAX_PAYROLL_ITEM = 2 * 1024 * 1024;
const IDLE_PATIENCE_MS = 300;
/** A screen reads up to ten addresses at every tick. Together their texts stay small. */
const REMEMBERED_ROWS = 12;
const REMEMBERED_LETTERS = 1_000_000;
/** A reply that only repeats the stored copy renews its time no more often than this. */
const RENEWAL_GAP_MS = 30_000;
/**
 * What the server vouches for is new with every change anywhere. For a copy of these that alone is no news: it may go on naming the
 * state in which it was taken. The director's and the plans' copies are shown together only while all are of one state.
 */
const STANDING_ALONE = ["/api/shipment-marks", "/api/reg-summary", "/api/my/work-history", "/api/my/work-history/day"];

interface Order extends AnsweredRead {
  policy: ReadPolicyMatch;
}

interface Built {
  /** The reply's, as `saidIn` answers. */
  said: string;
  row: SavedRead;
  /** When the device last took it, and whether nothing was forgotten and no other screen opened since. */
  stored?: { at: number; stands: StillCurrent };
}

const limitOf = ({ path }: ReadPolicyMatch) => (path === "/api/dir-payroll" ? MAX_PAYROLL_ITEM : MAX_ITEM);
/** Without the moment of its reading. */
const saidIn = (text: string, { path }: ReadPolicyMatch) =>
  STANDING_ALONE.includes(path) ? withoutObservation(text) : withoutSyncTime(text);

/** A letter takes one to three bytes, so most texts need no counting. */
function isTooLong(text: string, limit: number): boolean {
  return text.length > limit || (text.length * 3 > limit && bytesOf(text) > limit);
}

/** The screen paints the reply first, and a key that is being pressed goes first too. */
function nextIdleMoment(): Promise<unknown> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback === "function") requestIdleCallback(resolve, { timeout: IDLE_PATIENCE_MS });
    else setTimeout(resolve, 50);
  });
}

/** `others` stand newest first. A small old row can outlive a large newer one. */
export function rowsToEvict(others: readonly LedgerLine[], newRowBytes: number): string[] {
  const evicted: string[] = [];
  let [rows, size] = [1, newRowBytes];
  for (const { id, savedAt, bytes } of others) {
    if (validTime(savedAt) && rows < MAX_ROWS && size + bytes <= MAX_BYTES) [rows, size] = [rows + 1, size + bytes];
    else evicted.push(id);
  }
  return evicted;
}

export function createSaver(fence: Fence, tabs: Tabs) {
  /** A live screen asks for the same few replies all evening, and most of them say nothing new. */
  const lastBuilt = new Map<string, Built>();
  /** Of each row that this page has stored, its line in the ledger. */
  const lastLines = new Map<string, SavedRead["ledger"]>();

  function buildRow(order: Order, text: string, payload: unknown, data: unknown): SavedRead | null {
    const { key, owner, policy, startedAt, answeredAt } = order;
    const runtimeData = ordinaryPayload(policy, payload, { ...owner, catalogue: fence.state()?.cities ?? [] });
    const row = {
      id: key,
      schema: 1 as const,
      actor: owner.actor,
      scope: owner.scope,
      title: policy.title,
      path: policy.path,
      context: snapshotContext(policy),
      savedAt: answeredAt,
      ...(runtimeData ? { runtimeData } : { data }),
    };
    // A busy day's text is long enough to be written once only; what stands around it is not worth counting.
    const bytes = bytesOf(runtimeData ? text : JSON.stringify(row));
    if (bytes <= limitOf(policy)) return { ...row, ledger: [row.savedAt, bytes, startedAt] };
    fence.storage.message = "Этот раздел слишком большой для сохранённого просмотра.";
    return null;
  }

  /** Nothing when the read is out of date: something was forgotten after it began, in whichever tab. */
  async function admit(stores: Stores, order: Order) {
    const { revision, revokedAt, catalogue } = await stores.standing();
    if (!order.valid() || cameSince(revokedAt, order.startedAt)) return undefined;
    return { revision, catalogue: catalogue?.scope === order.owner.scope ? catalogue : undefined };
  }

  async function takeCatalogue(order: Order, payload: unknown): Promise<boolean> {
    const { owner, policy, startedAt } = order;
    tabs.announceChat({ kind: "chatCatalogPending", startedAt });
    const removed = await fence.transact("readwrite", async (stores) => {
      const admitted = await admit(stores, order);
      if (!admitted || cameSince(admitted.catalogue?.startedAt, startedAt)) return undefined;
      return acceptChatCatalog(stores, { owner, path: policy.path, payload, startedAt }, admitted.catalogue);
    });
    if (removed === undefined) return false;
    if (removed) fence.invalidateLocal();
    tabs.announceChat({ kind: "chatCatalog", startedAt, removed });
    return !removed;
  }

  /** It takes the place of what this page has stored there last, and no more room: the other rows need no judging. */
  async function onlyReplaces({ id, ledger }: SavedRead, stores: Stores): Promise<boolean> {
    const last = lastLines.get(id);
    return last !== undefined && ledger[1] <= last[1] && (await stores.idOfLine(last)) === id;
  }

  async function store(stores: Stores, order: Order, row: SavedRead): Promise<boolean> {
    const { key, owner, policy, startedAt } = order;
    const lines = (await onlyReplaces(row, stores)) ? [] : await stores.ledger();
    const admitted = await admit(stores, order);
    if (!admitted || lines.some((line) => line.id === key && cameSince(line.startedAt, startedAt))) return false;

    const { revision, catalogue } = admitted;
    const chatFields = chatFieldsOf(policy, catalogue);
    if (isCatalogueRead(policy.path)) {
      if (catalogue?.startedAt !== startedAt) return false;
    } else if (family(policy.path) === "chat") {
      // A page that was fetched while the membership changed is never kept.
      if (cameSince(catalogue?.acceptedAt, startedAt) || (chatFields.chatHistory && tabs.isChatBlocked())) return false;
      if (!isUnderCatalogue(chatFields, catalogue, owner.scope)) return false;
    }

    const others = lines.filter(({ id }) => id !== key);
    for (const id of rowsToEvict(others, row.ledger[1])) stores.deleteRow(id);
    stores.putRow({ ...row, ...chatFields });
    lastLines.set(key, row.ledger);
    const { savedAt } = row;
    stores.putRecord({ id: "lease", schema: 1, ...owner, savedAt, revision, revokeStamp: revokeStamp(), lastId: key });
    return true;
  }

  function renewedRow({ key, startedAt, answeredAt }: Order, said: string): SavedRead | undefined {
    const last = lastBuilt.get(key);
    if (last?.said !== said) return undefined;
    return { ...last.row, savedAt: answeredAt, ledger: [answeredAt, last.row.ledger[1], startedAt] };
  }

  async function newRow(order: Order, text: string, said: string): Promise<SavedRead | null> {
    const { key, policy } = order;
    if (isTooLong(text, limitOf(policy))) return null;
    const payload: unknown = JSON.parse(text);
    if (asRecord(payload).ok === false || "offlineSavedAt" in asRecord(payload)) return null;
    const projection = sanitise(payload, policy);
    if (projection === null) return null;
    if (isCatalogueRead(policy.path)) {
      return (await takeCatalogue(order, payload)) ? buildRow(order, text, payload, projection) : null;
    }

    const row = buildRow(order, text, payload, projection);
    lastBuilt.delete(key);
    if (row) lastBuilt.set(key, { said, row });
    let letters = 0;
    for (const [place, [built, { said: known }]] of [...lastBuilt].reverse().entries()) {
      letters += known.length;
      // The newest stays whatever its size.
      if (place > 0 && (place >= REMEMBERED_ROWS || letters > REMEMBERED_LETTERS)) lastBuilt.delete(built);
    }
    return row;
  }

  /** How long the reply may wait, because the device holds just this. The next read usually overtakes it. */
  function renewalWait({ key }: Order, said: string): number {
    const last = lastBuilt.get(key);
    if (last?.said !== said || !last.stored?.stands()) return 0;
    const age = Date.now() - last.stored.at;
    return age < 0 ? 0 : RENEWAL_GAP_MS - age;
  }

  function noteStored({ key }: Order, said: string): void {
    const last = lastBuilt.get(key);
    const [isSameAccess, isSameScreen] = [fence.captureAccess(), fence.captureScreen()];
    if (last?.said === said) last.stored = { at: Date.now(), stands: () => isSameAccess() && isSameScreen() };
  }

  async function save(order: Order, reply: Response): Promise<boolean> {
    const text = await peekText(reply);
    const said = saidIn(text, order.policy);
    const wait = renewalWait(order, said);
    await (wait > 0 ? waitAtMost(order.awaited, wait) : nextIdleMoment());
    if (!order.valid()) return false;
    const row = renewedRow(order, said) ?? (await newRow(order, text, said));
    if (!row || !(await fence.transact("readwrite", (stores) => store(stores, order, row)))) return false;
    if (!order.valid()) return false;
    noteStored(order, said);
    Object.assign(fence.storage, { revoked: false, message: "" });
    return true;
  }

  /** Never fails. */
  return async function saveReply(read: AnsweredRead, reply: Response): Promise<boolean> {
    const policy = policyFor(read.address);
    if (!policy || !mayKeep(policy, read.owner)) return false;
    if (Number(reply.headers.get("Content-Length")) > limitOf(policy)) return false;
    try {
      return await save({ ...read, policy }, reply);
    } catch (error) {
      // A body that its caller gave up on says nothing about the storage.
      const wasGivenUp = error instanceof DOMException && error.name === "AbortError";
      if (!wasGivenUp) fence.storage.message = "Раздел не сохранён на устройстве. Онлайн-просмотр доступен.";
      return false;
    }
  };
}
