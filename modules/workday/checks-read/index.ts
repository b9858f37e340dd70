// The one read that brings the day's checks to the screen. It decides what may be shown and paints nothing itself.
import type { DayChecksReadStatus, DayChecksSnapshot } from "../../../contracts/checks";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import { isIsoDate } from "../../../lib/domain/dates";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { readUnlessUnchanged } from "../../../lib/net/unchanged-replies";
import type { Timer, WorkdayContext } from "../context";
import { isDenied } from "../controller/requests";
import { beginDisplay } from "./display";
import { hasCheckWithoutShift, parseChecksSnapshot, savedCopyTime, withKnownChecks } from "./snapshot";

/** Bounds the request, a forced merge and the paint together, and so how long the live tick can be held. */
const DEADLINE_MS = 8000;
const RETRY_MS = 8000;

interface ChecksRead {
  city: string;
  date: string;
  live: boolean;
  /** Equal keys mean the same day, person and render of the route. */
  contextKey: string;
  abort: AbortController;
  timedOut: boolean;
  display: DayChecksReadStatus;
  /** Asked after every wait. */
  ownsDisplay: StillCurrent;
}

interface ParsedChecks {
  reply: Reply;
  date: string;
  snapshot: DayChecksSnapshot;
  signature: string;
}

/** The promise's outcome, unless the read is aborted first: not everything that it waits for takes a signal. */
function unlessAborted<Value>({ abort: { signal } }: ChecksRead, promise: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    promise.then(resolve, reject);
    if (signal.aborted) reject(signal.reason);
    signal.addEventListener("abort", () => reject(signal.reason), { once: true });
  });
}

export function createChecksRead(context: WorkdayContext) {
  let latest: ChecksRead | undefined;
  let retryTimer: Timer | undefined;
  /** The context in which `state._checksSig` was painted. */
  let paintedContextKey = "";
  let parsed: ParsedChecks | undefined;
  let listsRead = 0;

  function parse(reply: Reply, date: string): ParsedChecks {
    if (parsed?.reply === reply && parsed.date === date) return parsed;
    const held = parsed?.snapshot.items;
    const fresh = parseChecksSnapshot(reply, date);
    const items = withKnownChecks(fresh.items, held);
    if (items.length !== held?.length || items.some((item, place) => item !== held[place])) listsRead++;
    // Of the checks themselves a number says as much as their hundred kilobytes.
    const signature = JSON.stringify({ ...fresh, items: listsRead });
    parsed = { reply, date, snapshot: { ...fresh, items }, signature };
    return parsed;
  }

  function invalidateChecksRequest(): void {
    latest?.abort.abort();
    latest = undefined;
    paintedContextKey = "";
    context.clearTimer(retryTimer);
  }

  function repaint(): void {
    try {
      context.view.paintBoard({ checksOnly: true });
    } catch (error) {
      console.warn("[workday checks]", error);
    }
  }

  function beginRead(live: boolean): ChecksRead {
    const { state, host } = context;
    const workday = context.parts.merge.captureWorkdayReadContext();
    const routeRender = context.captureRouteRender(live);
    // A reply to a request made before a write was acknowledged may predate that write.
    const acknowledged = context.getWorkdayAckGeneration();
    const isCurrent = (): boolean =>
      latest === read &&
      (read.timedOut || !read.abort.signal.aborted) &&
      context.getWorkdayAckGeneration() === acknowledged &&
      showsOneDay(state) &&
      workday.current() &&
      routeRender.current();
    const read: ChecksRead = {
      city: host.city.code(),
      date: state.date,
      live,
      contextKey: JSON.stringify([workday.key, routeRender.key]),
      abort: new AbortController(),
      timedOut: false,
      display: beginDisplay(context, live, isCurrent),
      ownsDisplay: () => state._workdayChecksReadStatus === read.display && isCurrent(),
    };
    latest?.abort.abort();
    latest = read;
    state._workdayChecksReadStatus = read.display;
    return read;
  }

  /** The right to see the checks is gone: none of them stays on screen. */
  function showDenial({ display }: ChecksRead): void {
    context.clearTimer(retryTimer);
    paintedContextKey = "";
    context.state._workdayChecksReadStatus = null;
    context.view.clearWorkdayChecks();
    context.state._workdayChecksReadStatus = Object.assign(display, {
      status: "error",
      preview: false,
      data: null,
    } as const);
    repaint();
  }

  function showFailure(read: ChecksRead): void {
    const { display } = read;
    paintedContextKey = "";
    display.status = "error";
    if (!display.preview || !display.previewCurrent()) context.view.clearWorkdayChecks();
    context.state._workdayChecksReadStatus = display;
    repaint();
    context.clearTimer(retryTimer);
    retryTimer = context.setTimer(() => read.ownsDisplay() && loadCityChecks(), RETRY_MS);
  }

  /** Answers whether the snapshot is now the one on screen. */
  async function paintSnapshot(
    read: ChecksRead,
    { snapshot, signature }: ParsedChecks,
    online: boolean,
  ): Promise<boolean> {
    const { state, view } = context;
    if (read.live && online) {
      const lacksRow = hasCheckWithoutShift(snapshot.items, state.rows);
      const hasRows = !lacksRow || (await unlessAborted(read, context.parts.merge.mergeServerShifts(true)));
      if (!hasRows || !read.ownsDisplay()) return false;
      if (signature === state._checksSig && paintedContextKey === read.contextKey) return true;
    }
    const mayPaint = () => read.ownsDisplay() && !read.timedOut && !(read.live && view.isCheckBeingEdited());
    if (!mayPaint()) return false;
    view.renderChecksBoard(snapshot);
    if (!mayPaint()) return false;
    if (online) state._checksSig = signature;
    paintedContextKey = online ? read.contextKey : "";
    return true;
  }

  async function fetchAndShow(read: ChecksRead): Promise<boolean> {
    const { state } = context;
    const { city, date, display, abort } = read;
    const url = `/api/checks?city=${encodeURIComponent(city)}&date=${encodeURIComponent(date)}`;
    const response = await unlessAborted(
      read,
      readUnlessUnchanged(context.server.request, url, { cache: "no-store", signal: abort.signal }),
    );
    if (!read.ownsDisplay()) return false;
    if (isDenied(response)) {
      showDenial(read);
      return false;
    }
    const reply = await unlessAborted(read, context.readLiveReply(response));
    if (!read.ownsDisplay()) return false;
    if (!response.ok) throw new Error(`The server answered /api/checks with ${response.status}`);
    const checks = parse(reply, date);
    display.offlineSavedAt = savedCopyTime(response, reply, context.now());
    const online = display.offlineSavedAt === null;
    if (!(await paintSnapshot(read, checks, online)) || !read.ownsDisplay()) return false;

    const isNothingNew = online && display.quietRefresh && display.data === state._dayChecksData;
    display.data = state._dayChecksData;
    display.preview = true;
    display.status = online ? "ready" : "error";
    context.clearTimer(retryTimer);
    if (!isNothingNew) repaint();
    return online;
  }

  /** A read that stopped without a result must not stay "loading"; the one before it may still be good. */
  function settleUnanswered(read: ChecksRead, previous: DayChecksReadStatus | null | undefined): void {
    const { state } = context;
    const { display } = read;
    if (latest !== read || state._workdayChecksReadStatus !== display || display.status !== "pending") return;
    display.status = "error";
    display.overtaken = true;
    if (previous?.status === "ready") {
      state._workdayChecksReadStatus = previous;
      if (!previous.current()) state._workdayChecksReadStatus = display;
    }
    if (display.previewCurrent()) repaint();
  }

  /**
   * True only when the server's present checks are on screen. A live read brings in the shift of a check without a row, and
   * repaints only what has changed.
   */
  async function loadCityChecks({ live = false } = {}): Promise<boolean> {
    const { state, host } = context;
    if (state.bootHalted || !state.profile?.role) return false;
    if (!showsOneDay(state) || !host.city.code() || !isIsoDate(state.date)) {
      invalidateChecksRequest();
      return false;
    }

    const previous = state._workdayChecksReadStatus;
    const read = beginRead(live);
    const deadline = context.setTimer(() => {
      read.timedOut = true;
      read.abort.abort();
    }, DEADLINE_MS);
    try {
      if (!read.ownsDisplay()) return false;
      // A quiet refresh shows nothing new until its answer is there.
      if (!read.display.quietRefresh) repaint();
      return await fetchAndShow(read);
    } catch (error) {
      const cancelled = !read.timedOut && error instanceof Error && error.name === "AbortError";
      if (!cancelled && read.ownsDisplay()) showFailure(read);
      return false;
    } finally {
      context.clearTimer(deadline);
      settleUnanswered(read, previous);
    }
  }

  return { loadCityChecks, invalidateChecksRequest };
}
