/**
 * A screen's read: one address, its parsed data, and what a person sees while it loads or fails.
 *
 *   const month = createRead(host, {
 *     url: () => withQuery("/api/summary", { city: host.city.code(), month: view.month }),
 *     parse: parseMonth,
 *     paint: (data) => patch(body, data ? tableHtml(data) : html``),
 *     notice: () => elements.summaryNotice,
 *     failure: "Сводная недоступна",
 *   });
 *   return { open: month.load, reload: month.refresh };
 *
 * `load()` when the city, month or filter changes, `reload()` after a write. Data belongs to the address it was read
 * from: under another one there is none, so last month's rows never stand under this month's name.
 */
import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { Reply } from "../../contracts/reply";
import { waitAtMost } from "../async";
import { HOUR_MS } from "../durations";
import { decodeReply, isRefusedRead, isSavedCopy, USUAL_LIMIT_MS } from "../net/api";
import { liveSig, withoutObservation, withoutSyncTime } from "../net/live-signature";
import { createTextMemo, takeText } from "../net/reply-text";
import { withinLimit, withRetries } from "../net/request";
import { copyPatienceMs, deviceOnlySignal } from "../net/silent-line";
import { asNumber, errorMessage, parseJson } from "../parse";
import { type ReadMode, type ReadStatus, showReadNotice } from "./read-notice";

export type ReadHost = Pick<Host, "transport" | "capture">;

export interface ReadOptions<Data> {
  /** Nothing while there is nothing to read: no city yet, or no right. */
  url(): string | undefined;
  /** Throws, with a text for the person, at a reply that cannot be used. */
  parse(reply: Reply): Data;
  /** Sent along, but no part of the address: what is shown stays when it changes. For an address with a query. */
  extraQuery?(): Record<string, string>;
  /** A second request that leaves together with the first; `complete` gets its reply. It must not reject. */
  alongside?(signal: AbortSignal): Promise<Reply>;
  /**
   * Adds what must be read together with the reply, within the same limit. When it throws, nothing is shown. It changes
   * neither reply: one that says the same as the last comes as the same record, and the same answer is not written out again.
   */
  complete?(reply: Reply, signal: AbortSignal, alongside?: Reply): Promise<Reply>;
  /** What was read ahead for the current address. It is shown at once, and never taken for fresh. */
  readAhead?(): Data | undefined;
  /** Called with nothing when what was shown is gone: another address, or a right that was withdrawn. */
  paint?(data: Data | undefined): void;
  /** The heading of the error block, and the message of a refusal that brings none. */
  failure: string;
  /** An empty element above the data. It gets the skeleton, the error with its retry, and the saved copy's time. */
  notice?(): Element | null | undefined;
  skeletonLines?: number;
  /** For a screen with a status line or a spinner of its own. */
  onStatus?(status: ReadStatus): void;
  /**
   * The same without a quiet refresh that brings nothing new, except for the hour's first: for a screen that repaints as a
   * whole, also for its data.
   */
  onNews?(): void;
  /**
   * The screen paints by itself when it opens, and says that something loads only by `isWaitedFor`. So who comes back to it is no
   * news until the server has some.
   */
  paintsOnOpening?: boolean;
  limitMs?: number;
  timeoutText?: string;
  /** Tries in all, when the line or a gateway fails. */
  tries?: number;
  /** The replies may come without `ok`, and then count unless they tell an error. */
  bare?: boolean;
  /** The replies carry `syncedAt`, which the screen does not show. One that differs in nothing else is not even parsed. */
  ignoresSyncTime?: boolean;
  pages?: {
    /** The address of the page after those that are held; nothing after the last. */
    next(data: Data): string | undefined;
    join(data: Data, page: Data): Data;
  };
}

/** Every promise answers whether fresh data of the server is on screen, and never rejects. */
export interface Read<Data> {
  readonly data: Data | undefined;
  readonly status: ReadStatus;
  readonly hasMore: boolean;
  /** When the request left that brought what is shown, by `performance.now()`. */
  readonly leftAt: number | undefined;
  /** Joins a load that is under way. Given a visit, this and all later reads end with it. */
  load(visit?: { signal: AbortSignal }): Promise<boolean>;
  /** Never joins: a request that left before a write cannot show it. */
  reload(visit?: { signal: AbortSignal }): Promise<boolean>;
  /** For a visit that does not begin with a load: later reads end with it, and no longer with the one before. */
  belongTo(visit: { signal: AbortSignal }): void;
  /**
   * The live refresh, and what follows a write: no skeleton, no error over kept data, and no paint for an unchanged reply.
   * A load that is under way is let to finish, and the data are read again, unless the live refresh knows that nothing has
   * changed since their request left.
   */
  refresh(context?: Pick<Partial<LiveReloadContext>, "canContinue" | "currentSince">): Promise<boolean>;
  more(): Promise<boolean>;
  /** Shows a change ahead of the next read. A reply that is on its way is older, and is dropped. */
  amend(change: (data: Data) => Data): void;
  /** Drops the data and the request. */
  clear(): void;
}

interface Held<Data> {
  url: string;
  data: Data;
  /** When the data was last known to be true. */
  at: number;
  /** When the request for the first page left, by `performance.now()`. */
  leftAt: number;
  isSaved: boolean;
  /** Of the first page's reply; empty once the data was amended. */
  text: string;
  /** Made when another text first asks whether it says the same. */
  signature?: string;
  hasLaterPages?: boolean;
}

/** A read behind data that are shown already says «Обновляем…» only after this time. */
const UNTOLD_MS = 1000;

/** Most replies differ from the last one in their time stamps only. */
function saysTheSame(kept: Held<unknown>, next: Held<unknown>, reply: Reply): boolean {
  if (withoutObservation(kept.text) === withoutObservation(next.text)) {
    next.signature = kept.signature;
    return true;
  }
  kept.signature ??= liveSig(parseJson(kept.text));
  next.signature = liveSig(reply);
  return kept.signature === next.signature;
}

interface Fetched {
  response: Response;
  text: string;
}

interface Turn {
  url: string;
  mode: ReadMode;
  leftAt: number;
  stop: AbortController;
  isCurrent: StillCurrent;
  result: Promise<boolean>;
  /** The device's copy is shown, because the server has not answered for some seconds. */
  hasCopy?: true;
  /** Nothing says that it loads: the person has come back to a screen whose data are still shown. */
  isUntold: boolean;
  /** The newer read of the same address that overtook this one, and answers for it. */
  successor?: Promise<boolean>;
}

interface StartOptions {
  canContinue?: StillCurrent;
  /** The person has opened the screen, which may still have its data. */
  isReturn?: boolean;
}

export function createRead<Data>(host: ReadHost, options: ReadOptions<Data>): Read<Data> {
  let held: Held<Data> | undefined;
  let failed: (ReadStatus["failure"] & { url: string }) | undefined;
  let failedPage: { url: string; message: string } | undefined;
  let running: Turn | undefined;
  let visitSignal: AbortSignal | undefined;
  /** What `onNews` has heard last; nothing once the data has changed since. */
  let toldStatus: string | undefined;
  const decoded = createTextMemo<Reply>(1);
  let completed: { whole: Reply; text: string } | undefined;

  const shown = () => (held?.url === options.url() ? held : undefined);
  const nextPage = (kept = shown()) => kept && options.pages?.next(kept.data);
  const isRefused = (reply: Reply) => (options.bare ? isRefusedRead(reply) : !reply.ok);

  function status(): ReadStatus {
    const kept = shown();
    const failure = failed?.url === options.url() ? failed : undefined;
    const isWaitedFor = (running?.mode === "load" && !(kept && running.isUntold)) || running?.mode === "more";
    const savedAt = kept?.isSaved ? kept.at : undefined;
    const pageFailure = kept && failedPage?.url === kept.url ? failedPage.message : undefined;
    return { hasData: Boolean(kept), loading: running?.mode, isWaitedFor, failure, pageFailure, savedAt };
  }

  function announce(): void {
    const now = status();
    showReadNotice(options.notice?.(), now, { title: options.failure, lines: options.skeletonLines, retry: reload });
    options.onStatus?.(now);
    const isQuiet = now.hasData && (now.loading === "quiet" || (options.paintsOnOpening && !now.isWaitedFor));
    // With a new hour a new day may begin in some city, and with it what a screen calls today, late or overdue.
    const hour = Math.floor(Date.now() / HOUR_MS);
    const seen = JSON.stringify([options.url(), hour, { ...now, loading: isQuiet ? undefined : now.loading }]);
    if (seen === toldStatus) return;
    toldStatus = seen;
    options.onNews?.();
  }

  function hold(next: Held<Data> | undefined): void {
    const text = next?.text ?? "";
    // The text is set only after painting. If that throws, the next reply with the same text is painted again.
    held = next && Object.assign(next, { text: "" });
    toldStatus = undefined;
    options.paint?.(next?.data);
    if (next) next.text = text;
  }

  function cancel(): void {
    running?.stop.abort();
    running = undefined;
  }

  function fetchText(address: string, stop: AbortSignal) {
    const extra = String(new URLSearchParams(options.extraQuery?.()));
    const url = extra ? `${address}&${extra}` : address;
    // Repeats too go through the host's transport: it keeps the lease without which the screen's commands would be refused.
    const send = host.transport.request;
    return withinLimit(options.limitMs ?? USUAL_LIMIT_MS, stop, async (signal) => {
      const init: RequestInit = { cache: "no-store", signal };
      const second = options.alongside?.(signal);
      const response = await (options.tries ? withRetries(send, url, init, options.tries) : send(url, init));
      // A line that breaks in the middle of the body has only the browser's English words for it.
      const text = await takeText(response).catch(() => "");
      if (!options.complete || !response.ok) return { response, text };
      const reply = decoded(text, () => decodeReply(text, response.status));
      if (isRefused(reply)) return { response, text };
      const whole = await options.complete(reply, signal, await second);
      if (whole === reply) return { response, text };
      if (whole !== completed?.whole) completed = { whole, text: JSON.stringify(whole) };
      return { response, text: completed.text };
    });
  }

  function admit({ url, mode, leftAt }: Turn, response: Response, sent: string): boolean {
    const text = options.ignoresSyncTime ? withoutSyncTime(sent) : sent;
    const unchanged = mode === "quiet" && response.ok && held?.text ? held : undefined;
    if (unchanged?.text === text) {
      if (!unchanged.isSaved) Object.assign(unchanged, { at: Date.now(), leftAt });
      return !unchanged.isSaved;
    }
    if (mode === "load" && response.ok && held?.text === text && !held.isSaved && !held.hasLaterPages) {
      const told = options.paintsOnOpening ? toldStatus : undefined;
      hold({ ...held, at: Date.now(), leftAt });
      toldStatus = told;
      return true;
    }
    if (held && (response.status === 401 || response.status === 403)) hold(undefined);
    const reply = decodeReply(sent, response.status);
    if (!response.ok || isRefused(reply)) throw new Error(reply.error || options.failure);

    const isSaved = isSavedCopy({ response, reply });
    const at = isSaved ? asNumber(reply.offlineSavedAt) : Date.now();
    // A saved copy is as old as the moment when it was read from the server.
    const since = isSaved ? performance.now() - (Date.now() - at) : leftAt;
    const next: Held<Data> = { url, data: options.parse(reply), at, leftAt: since, isSaved, text };
    if (mode === "more" && held && options.pages) {
      const data = options.pages.join(held.data, next.data);
      hold({ ...held, data, hasLaterPages: true, ...(isSaved && { isSaved, at }) });
    } else if (isSaved && held && held.at > at) {
      // The device's copy is older than the screen, and must not take back what the server confirmed since.
      const repaints = mode !== "quiet" || !held.isSaved;
      held = { ...held, isSaved, text: "", signature: undefined };
      if (repaints) hold(held);
    } else if (unchanged && saysTheSame(unchanged, next, reply)) {
      held = unchanged.hasLaterPages ? { ...unchanged, text, at, leftAt: since } : next;
    } else {
      hold(next);
    }
    return !isSaved;
  }

  function messageOf(error: unknown): string {
    const timedOut = error instanceof DOMException && error.name === "TimeoutError";
    return (timedOut && options.timeoutText) || errorMessage(error, options.failure);
  }

  /** Answers whether the device's copy is on screen now. */
  async function showCopy(turn: Turn, address: string): Promise<boolean> {
    const copy = await fetchText(address, deviceOnlySignal()).catch(() => undefined);
    if (!copy || running !== turn || !turn.isCurrent() || shown()) return false;
    try {
      admit(turn, copy.response, copy.text);
    } catch {
      return false;
    }
    turn.hasCopy = true;
    announce();
    return true;
  }

  async function run(turn: Turn, address: string): Promise<boolean> {
    const visit = visitSignal;
    const endWithVisit = () => turn.stop.abort();
    visit?.addEventListener("abort", endWithVisit);
    const finished = Promise.allSettled([fetchText(address, turn.stop.signal)]).then(([fetched]) => {
      visit?.removeEventListener("abort", endWithVisit);
      return finish(turn, fetched);
    });
    if (turn.mode !== "load" || shown()) return finished;
    const isSilent = (await waitAtMost(finished, copyPatienceMs())) === undefined;
    // As after a failure of the network, the screen goes on with the copy. The answer replaces it whenever it comes.
    return isSilent && (await showCopy(turn, address)) ? false : finished;
  }

  async function finish(turn: Turn, fetched: PromiseSettledResult<Fetched>): Promise<boolean> {
    const { url, mode, stop } = turn;
    if (running !== turn) return turn.successor ?? false;
    running = undefined;
    let fresh = false;
    if (turn.isCurrent()) {
      // A failure that is on screen stays there while quiet reloads fail too.
      const failedAs = mode === "quiet" ? (failed?.mode ?? mode) : mode;
      failed = undefined;
      try {
        if (fetched.status === "rejected") throw fetched.reason;
        fresh = admit(turn, fetched.value.response, fetched.value.text);
      } catch (error) {
        if (fetched.status === "fulfilled" && error instanceof TypeError) console.error(`[read] ${url}`, error);
        const status = fetched.status === "fulfilled" ? fetched.value.response.status : 0;
        // Without any answer the copy says it all, as after a failure of the network.
        const kept = shown();
        if (mode === "more" && kept) failedPage = { url, message: messageOf(error) };
        else if (status || !kept?.isSaved) failed = { url, message: messageOf(error), status, mode: failedAs };
      }
    } else if (mode === "load" && !stop.signal.aborted && options.url() === url) {
      // The profile or the city list was renewed meanwhile. Nobody else would end the skeleton.
      return start(mode);
    }
    announce();
    return fresh;
  }

  function start(mode: ReadMode, { canContinue = () => true, isReturn = false }: StartOptions = {}): Promise<boolean> {
    const url = options.url();
    const address = mode === "more" ? nextPage() : url;
    const sameView = host.capture();
    if (visitSignal?.aborted || !canContinue()) return Promise.resolve(false);
    const overtaken = running;
    const isUntold = isReturn && !failed && shown() !== undefined;
    cancel();
    const ahead = url && mode === "load" && held?.url !== url ? options.readAhead?.() : undefined;
    if (url && ahead) hold({ url, data: ahead, at: 0, leftAt: 0, isSaved: false, text: "" });
    else if (held && held.url !== url) hold(undefined);
    if (mode !== "quiet" || failed?.url !== url) failed = undefined;
    if (mode !== "quiet") failedPage = undefined;
    if (!url || !address || !sameView()) {
      announce();
      return Promise.resolve(false);
    }
    const stop = new AbortController();
    const isCurrent = () => !stop.signal.aborted && sameView() && options.url() === url && canContinue();
    const leftAt = performance.now();
    const turn: Turn = { url, mode, leftAt, stop, isCurrent, isUntold, result: Promise.resolve(false) };
    running = turn;
    turn.result = run(turn, address);
    // A further page says nothing about the first, which a quiet reload was to renew.
    if (overtaken?.url === url && mode !== "more") overtaken.successor = turn.result;
    announce();
    if (isUntold) setTimeout(tellOf, UNTOLD_MS, turn);
    return turn.result;
  }

  function tellOf(turn: Turn): void {
    turn.isUntold = false;
    if (running === turn) announce();
  }

  function joined(...modes: ReadMode[]): Promise<boolean> | undefined {
    const canJoin = running && modes.includes(running.mode) && !running.hasCopy && running.isCurrent();
    return canJoin ? running?.result : undefined;
  }

  function reload(visit?: { signal?: AbortSignal }): Promise<boolean> {
    visitSignal = visit?.signal ?? visitSignal;
    return start("load");
  }

  /** Whether the shown data left the server after that moment. Without a text they were changed here, and are not the server's. */
  function isKnownSince(moment = Number.POSITIVE_INFINITY): boolean {
    const kept = shown();
    return Boolean(kept?.text) && !kept?.isSaved && !failed && !running && (kept?.leftAt ?? 0) >= moment;
  }

  /** A request that is already under way may have left before the change that has to be shown. So the data are read once more. */
  const refresh: Read<Data>["refresh"] = async (context) => {
    const hasLeftSince = running && running.leftAt >= (context?.currentSince ?? Number.POSITIVE_INFINITY);
    const underWay = joined("load", "more") ?? (hasLeftSince ? joined("quiet") : undefined);
    if (!underWay) {
      if (isKnownSince(context?.currentSince) && !visitSignal?.aborted) return context?.canContinue?.() !== false;
      return start("quiet", { canContinue: context?.canContinue });
    }
    return (await underWay) && refresh(context);
  };

  function more(): Promise<boolean> {
    return joined("load", "more") ?? (nextPage() ? start("more") : Promise.resolve(false));
  }

  return {
    get data() {
      return shown()?.data;
    },
    get status() {
      return status();
    },
    get hasMore() {
      return Boolean(nextPage());
    },
    get leftAt() {
      return shown()?.leftAt;
    },
    load(visit) {
      visitSignal = visit?.signal ?? visitSignal;
      return joined("load") ?? start("load", { isReturn: true });
    },
    reload,
    belongTo(visit) {
      visitSignal = visit.signal;
    },
    refresh,
    more,
    amend(change) {
      const kept = shown();
      if (!kept) return;
      cancel();
      hold({
        ...kept,
        data: change(kept.data),
        at: kept.isSaved ? kept.at : Date.now(),
        text: "",
        signature: undefined,
      });
      announce();
    },
    clear() {
      cancel();
      failed = undefined;
      hold(undefined);
      announce();
    },
  };
}
