import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import { parseDeliveryItem, parseGuardEvent } from "../../../lib/domain/check-delivery";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { accepted, withQuery } from "../../../lib/net/api";
import { asRecord, asRecords } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { isDenied, requestJson } from "../controller/requests";

/** Room for two reads one after the other, each of which the transport may give 15 s and one retry. */
const DEADLINE_MS = 70_000;
const FRESH_MS = 15_000;

interface InboxRead {
  city: string;
  abort: AbortController;
  /** By `performance.now()`. */
  leftAt: number;
  /** The same person still has this city's day open. */
  isStillTheirs: StillCurrent;
  pending?: Promise<Reply | undefined>;
  /** Set only when both lists were read, so that a failed half is asked for again. */
  completedAt?: number;
}

/** The checks that the messenger bots could not record by themselves, and those that the guard holds back. */
export function createInboxRead(context: WorkdayContext) {
  let latest: InboxRead | undefined;

  const isCurrent = (read: InboxRead) => latest === read && read.isStillTheirs();
  const mayAdmit = (read: InboxRead) => isCurrent(read) && !read.abort.signal.aborted;

  function request({ abort }: InboxRead, path: string, query: Record<string, string>) {
    return requestJson(context, withQuery(path, query), { cache: "no-store", signal: abort.signal });
  }

  function emptyLists(): void {
    Object.assign(context.state, { _checkDeliveryInbox: [], _checkGuardInbox: [], _checkGuardSummary: {} });
    context.view.renderCheckDeliveryAttention();
  }

  /** Nothing when the read failed. A person who may not see the guard's events simply has none. */
  async function readGuard(read: InboxRead): Promise<Reply | undefined> {
    try {
      const answer = await request(read, "/api/check-guard/events", { attention: "1", city: read.city, limit: "100" });
      if (isDenied(answer.response)) return {};
      return answer.response.ok && answer.data.ok === true ? answer.data : undefined;
    } catch (error) {
      if (mayAdmit(read)) console.warn("[check guard inbox]", error);
      return undefined;
    }
  }

  async function readBoth(read: InboxRead): Promise<Reply | undefined> {
    const { state, view } = context;
    const answer = await request(read, "/api/check-delivery-inbox", { city: read.city });
    if (!mayAdmit(read)) return undefined;
    if (isDenied(answer.response)) emptyLists();
    const inbox = accepted({ response: answer.response, reply: answer.data }, "Не удалось загрузить очередь чеков");
    const guard = await readGuard(read);
    if (!mayAdmit(read)) return undefined;
    state._checkDeliveryInbox = asRecords(inbox.items).map(parseDeliveryItem);
    if (guard) {
      state._checkGuardInbox = asRecords(guard.items).map(parseGuardEvent);
      state._checkGuardSummary = asRecord(guard.summary);
      read.completedAt = context.now();
    }
    view.renderCheckDeliveryAttention();
    view.renderChecksMismatch();
    return inbox;
  }

  async function readInTime(read: InboxRead): Promise<Reply | undefined> {
    const { signal } = read.abort;
    const deadline = context.setTimer(
      () => read.abort.abort(new Error("Очередь чеков не ответила вовремя")),
      DEADLINE_MS,
    );
    const aborted = new Promise<never>((_resolve, reject) =>
      signal.addEventListener("abort", () => reject(signal.reason)),
    );
    try {
      return await Promise.race([aborted, readBoth(read)]);
    } catch (error) {
      if (isCurrent(read)) console.warn("[check delivery inbox]", error);
      return undefined;
    } finally {
      context.clearTimer(deadline);
      read.pending = undefined;
    }
  }

  /**
   * Resolves with the inbox's reply, or with nothing when there was nothing new to show. Never rejects. What left after
   * `currentSince` need not be read again.
   */
  async function loadCheckDeliveryInbox(
    force = false,
    currentSince = Number.POSITIVE_INFINITY,
  ): Promise<Reply | undefined> {
    const { state, host } = context;
    const city = host.city.code();
    const routeRender = context.captureRouteRender();
    const isStillTheirs = () =>
      routeRender.current() && !state.bootHalted && showsOneDay(state) && host.city.code() === city;
    if (!state.profile?.role || !city || !isStillTheirs()) return undefined;

    const previous = latest;
    const continues = previous?.isStillTheirs();
    if (previous && continues && (!force || previous.leftAt >= currentSince)) {
      if (previous.pending) return previous.pending;
      if (context.now() - (previous.completedAt ?? 0) < FRESH_MS) return undefined;
    }
    const read: InboxRead = { city, abort: new AbortController(), leftAt: performance.now(), isStillTheirs };
    latest = read;
    previous?.abort.abort();
    if (previous && !continues) emptyLists();
    read.pending = readInTime(read);
    return read.pending;
  }

  return loadCheckDeliveryInbox;
}
