/*
 * Follows one route opening at a time and turns it into a single record when it ends. A navigation
 * begins a token, registers its loads on it and reports when the frame stands; once no load is
 * pending, the next animation frame closes it. A new navigation, a module failure or switching off
 * closes it earlier with a status of its own. The current token is shared by all of this, and
 * calls with a token that is finished or replaced add nothing to the records. While the timer is
 * off there is no token, and loads pass through untouched.
 */
import { publish, startPart } from "../../lib/publish";
import { readSession, writeSession } from "../../lib/storage";

/**
 * Times how routes open, for a developer's eyes: `TarkelScreenPerformance.enable()` in the console switches it on
 * for the tab, `snapshot()` shows the records. They name no address, person or city and never leave the page.
 */

type Status = "load-settled" | "load-error" | "shell-only" | "superseded" | "module-error" | "disabled";

export interface ScreenTimingToken {
  id: number;
  route: string;
  startedAt: number;
  visit: "first" | "repeat";
  /**
   * Loads that have not settled yet, whereas loads counts all that were registered and never
   * falls.
   */
  pending: number;
  loads: number;
  resources: number;
  /** Those of the resources that a script asked for. */
  requests: number;
  /**
   * Null until the frame is ready, which keeps a token from ending while its loads are still being
   * registered.
   */
  shellMs: number | null;
  done: boolean;
  failed: boolean;
}

interface ScreenTimingRecord extends Pick<ScreenTimingToken, "route" | "visit" | "shellMs" | "requests" | "resources"> {
  status: Status;
  routeMs: number;
  dataLoads: number;
  /** Says nothing of what the server answered: a load may settle with an error that its screen has handled. */
  dataSettled: boolean;
}

const SWITCH_KEY = "tarkel-screen-performance";
const KEPT_RECORDS = 50;

let records: ScreenTimingRecord[] = [];
const opened = new Set<string>();
let current: ScreenTimingToken | null = null;
let observer: PerformanceObserver | null = null;
let sequence = 0;
let enabled = false;

/**
 * With the timer off, both token and current are null, and the check on done still makes the
 * answer false.
 */
function isOpen(token: ScreenTimingToken | null | undefined): token is ScreenTimingToken {
  return token === current && token?.done === false;
}

function elapsed(token: ScreenTimingToken): number {
  return Math.round(performance.now() - token.startedAt);
}

function countResources(entries: PerformanceEntryList): void {
  if (!isOpen(current)) return;
  for (const entry of entries) {
    // The observer may deliver entries late, so what started before this navigation is left out.
    if (entry.startTime < current.startedAt || !(entry instanceof PerformanceResourceTiming)) continue;
    current.resources++;
    if (["fetch", "xmlhttprequest"].includes(entry.initiatorType)) current.requests++;
  }
}

function end(token: ScreenTimingToken | null | undefined, status: Status): void {
  if (!isOpen(token)) return;
  // Entries still queued in the observer are fetched now, and before done is set, because counting
  // stops for a finished token.
  countResources(observer?.takeRecords() ?? []);
  token.done = true;
  const { route, visit, shellMs, requests, resources, loads, pending, failed } = token;
  // Two loads of which one was rejected give false, and so does a route without loads.
  const dataSettled = loads > 0 && !pending && !failed;
  records.push({
    route,
    visit,
    status,
    routeMs: elapsed(token),
    shellMs,
    dataLoads: loads,
    requests,
    resources,
    dataSettled,
  });
  records = records.slice(-KEPT_RECORDS);
}

/** Waits one frame, so that the time includes the paint and a load that follows at once still counts. */
function endWhenIdle(token: ScreenTimingToken): void {
  if (!isOpen(token) || token.shellMs === null || token.pending) return;
  requestAnimationFrame(() => {
    // A load that began during the frame will come back here when it settles. If two frames were
    // queued, the second finds the token done and writes nothing.
    if (token.pending) return;
    if (token.failed) end(token, "load-error");
    else end(token, token.loads ? "load-settled" : "shell-only");
  });
}

function enable(value = true): boolean {
  enabled = value;
  writeSession(SWITCH_KEY, enabled ? "1" : "0");
  // The open token is ended while the observer still exists, so its last resources are counted.
  if (!enabled) {
    end(current, "disabled");
    observer?.disconnect();
    observer = null;
    current = null;
  } else if (!observer) {
    observer = new PerformanceObserver((list) => countResources(list.getEntries()));
    observer.observe({ entryTypes: ["resource"] });
  }
  return enabled;
}

function begin(route: string): ScreenTimingToken | null {
  if (!enabled) return null;
  end(current, "superseded");
  const visit = opened.has(route) ? "repeat" : "first";
  opened.add(route);
  const counts = { pending: 0, loads: 0, resources: 0, requests: 0 };
  current = {
    id: ++sequence,
    route,
    visit,
    startedAt: performance.now(),
    ...counts,
    shellMs: null,
    done: false,
    failed: false,
  };
  return current;
}

/**
 * Anything but a promise is handed back uncounted. The caller gets its own promise back, not the
 * chain made here, so a rejection still reaches it.
 */
function track<Load>(token: ScreenTimingToken | null | undefined, load: Load): Load {
  if (!isOpen(token) || !(load instanceof Promise)) return load;
  token.pending++;
  token.loads++;
  load
    .catch(() => {
      token.failed = true;
    })
    .then(() => {
      // Runs after a failure too, since the catch before it turns the rejection into a normal
      // result.
      token.pending--;
      endWhenIdle(token);
    });
  return load;
}

function shellReady(token: ScreenTimingToken | null | undefined): void {
  if (!isOpen(token)) return;
  token.shellMs = elapsed(token);
  endWhenIdle(token);
}

/**
 * Forgets the visited routes as well, so the next opening of each counts as first.
 */
function clear(): void {
  records = [];
  opened.clear();
}

export const screenPerformance = publish("TarkelScreenPerformance", {
  enable,
  begin,
  track,
  // For callers without a token: a load of a route that is no longer the current one is not
  // counted.
  trackCurrent: <Load>(route: string, load: Load): Load => (current?.route === route ? track(current, load) : load),
  shellReady,
  fail: (token: ScreenTimingToken | null | undefined): void => end(token, "module-error"),
  snapshot: (): ScreenTimingRecord[] => records.map((record) => ({ ...record })),
  clear,
});

// The switch lives in session storage, so timing resumes after a reload of the same tab.
if (readSession(SWITCH_KEY) === "1") startPart(screenPerformance.enable);
