import type { StillCurrent } from "../../../contracts/globals/shell";
import type { OptionalReadOptions } from "../../../contracts/globals/workday";
import type { ReadMeta } from "../../../contracts/workday-reads";
import type { WorkdayContext } from "../context";

/** Route entries, live reloads and repaints all ask for the same data; within these spans they share one request. */
const JOIN_MS = 22_000;
export const FRESH_MS = 15_000;

/** What a read that really goes to the server is told. */
export interface ReadTurn {
  /** Asked after every wait; an answer is written only while it holds. */
  current: StillCurrent;
  /** The data in the state was admitted for this same scope and may stay on screen meanwhile. */
  retained: boolean;
}

interface ReadKind {
  meta(): ReadMeta | undefined;
  /** The other state values that a success writes; a snapshot is good while nobody has replaced them. */
  data?(): unknown[];
  /** Sets its meta to loading before its first wait. True for fresh data. */
  read(turn: ReadTurn): Promise<boolean>;
}

interface Entry {
  startedAt: number;
  caller: StillCurrent | undefined;
  current: StillCurrent;
  scopeHolds: StillCurrent;
  /** Until the read settles. */
  running?: { promise: Promise<boolean>; meta: ReadMeta | undefined };
  admitted?: unknown[];
}

/** Holds until the person, their rights, the city, the date or the route change, and never again after that. */
function captureScope({ state, host }: WorkdayContext): StillCurrent {
  const scopeKey = () =>
    JSON.stringify([
      [host.city.code(), state.date, state.route],
      [state.profile, state.cities, state.portalMode, state.portalAs],
      globalThis.TarkelObserverMode?.isReadOnly(),
    ]);
  const { profile } = state;
  const key = scopeKey();
  let holds = true;
  return () => {
    holds &&= !state.bootHalted && state.profile === profile && scopeKey() === key;
    return holds;
  };
}

/** A request is also ended by a new render of its route, which an admitted snapshot outlives. */
function captureRequestScope(context: WorkdayContext, canContinue?: StillCurrent): StillCurrent {
  const scopeHolds = captureScope(context);
  const routeRender = context.captureRouteRender();
  return () => scopeHolds() && routeRender.current() && (canContinue?.() ?? true);
}

export function isYounger(moment: number | undefined, spanMs: number, now: number): boolean {
  return moment !== undefined && moment > 0 && now >= moment && now - moment < spanMs;
}

/** The previous meta when it is of this key and may stay, else nothing. */
export function keptMeta<Meta extends ReadMeta>(
  meta: Meta | undefined,
  key: string,
  retained: boolean,
): Meta | undefined {
  return retained && meta?.key === key ? meta : undefined;
}

/** One kind of optional read: joined while it runs, trusted while it is fresh, dropped when it is overtaken. */
export function createSharedRead(context: WorkdayContext, kind: ReadKind) {
  let entry: Entry | undefined;
  let generation = 0;

  const snapshot = () => [kind.meta(), kind.meta()?.loadedAt, ...(kind.data?.() ?? [])];

  /** No answer in flight is admitted any more, and the next call reads anew. */
  function invalidate(): void {
    generation++;
    entry = undefined;
  }

  function start(allowed: StillCurrent, caller: StillCurrent | undefined, retained: boolean) {
    const own: Entry = {
      startedAt: context.now(),
      caller,
      current: () => entry === own && allowed(),
      scopeHolds: captureScope(context),
    };
    entry = own;
    generation++;
    const promise = kind
      .read({ retained, current: own.current })
      .then((fresh) => {
        if (fresh && own.current()) own.admitted = snapshot();
        return fresh;
      })
      .finally(() => {
        own.running = undefined;
      });
    own.running = { promise, meta: kind.meta() };
    return promise;
  }

  function load({ force = false, canContinue }: OptionalReadOptions = {}): Promise<boolean> {
    const allowed = captureRequestScope(context, canContinue);
    if (entry && !entry.scopeHolds()) entry = undefined;
    if (!allowed()) return Promise.resolve(false);
    const meta = kind.meta();
    const now = context.now();
    const running =
      entry?.caller === canContinue && entry?.current() && entry.running?.meta === meta ? entry.running : undefined;
    const admitted = entry?.admitted;
    const retained = admitted !== undefined && snapshot().every((value, index) => value === admitted[index]);
    if (!force && !meta?.error) {
      if (running && isYounger(entry?.startedAt, JOIN_MS, now)) return running.promise;
      if (retained && isYounger(meta?.loadedAt, FRESH_MS, now)) return Promise.resolve(true);
    }
    return start(allowed, canContinue, retained);
  }

  return { load, invalidate, generation: () => generation };
}
