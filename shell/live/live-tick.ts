import type { StillCurrent } from "../../contracts/globals/shell";
import type { LiveCursorReply, LiveReload, LiveReloadContext } from "../../contracts/live";
import type { Screen } from "../../contracts/screen";
import { isPauseOver, retryPauseMs } from "../../lib/async";
import { HIRING_ROUTES, isHiringOnly } from "../../lib/domain/hiring-only";
import { readJsonSafe } from "../../lib/net/api";
import { forgetEarlyReads } from "../../lib/net/early-reads";
import { withinLimit } from "../../lib/net/request";
import { isCount } from "../../lib/parse";
import { liveRouteScopeKey, routeEpoch } from "../on-screen";
import { visits } from "../routing/visits";
import { state } from "../state";
import { PROBE_GAP_MS, USUAL_RELOAD_MS } from "./cadence";
import { captureCanApply, isHeld } from "./holds";
import { keepScroll } from "./keep-scroll";
import { liveRefresh } from "./live-refresh";

const CURSOR_LIMIT_MS = 8000;
/** Data read within this time count as current if the server's cursor has not moved since. */
const RECENT_MS = 10_000;
const LONGEST_RETRY_PAUSE_MS = retryPauseMs(Number.POSITIVE_INFINITY);

type Reloaded = Screen & { reload: LiveReload };

interface Tick extends Pick<LiveReloadContext, "moved" | "cursorPrimed" | "currentSince"> {
  route: string;
  isOnline: boolean;
  isCurrent: StillCurrent;
}

/** "skipped": there was nothing to read, or somebody's hands were in the way. */
type Outcome = "applied" | "unapplied" | "skipped";

async function succeeds(read: () => unknown): Promise<boolean> {
  try {
    return (await read()) === true;
  } catch {
    return false;
  }
}

/** One look at the server's cursor and, where it or the clock says so, one quiet reload of the open screen. */
export function createLiveTick() {
  const reloadedAt = new Map<string, number>();
  const probedAt = new Map<string, number>();
  const probePending = new Set<string>();
  let acknowledged = { key: "", value: -1 };
  let retry = { scope: "", failures: 0, at: 0 };
  /** By city, and for the whole network under "": the cursor's last value, and when it was first seen. */
  const standing = new Map<string, { value: number; since: number }>();
  /** How many reads the device had answered when a screen was last confirmed. */
  let savedCopiesKnown = 0;

  const savedCopiesAnswered = () => globalThis.TarkelOfflineReads?.cachedReadGeneration() ?? 0;
  /** `abs`: if the device's clock was set back, the next read must not wait until the old time has come again. */
  const since = (times: Map<string, number>, route: string) => Math.abs(Date.now() - (times.get(route) ?? 0));
  const isDue = (route: string, everyMs = USUAL_RELOAD_MS) => since(reloadedAt, route) > everyMs;

  /** The limit covers the body too: a reply that stalls halfway would otherwise stop every later tick. */
  function fetchLiveCursor(city: string, tickSignal?: AbortSignal): Promise<LiveCursorReply | null> {
    return withinLimit(CURSOR_LIMIT_MS, tickSignal, async (signal) => {
      const url = `/api/live-cursor?city=${encodeURIComponent(city)}`;
      const response = await fetch(url, { cache: "no-store", signal });
      const { ok, state: source, g, c } = await readJsonSafe(response);
      return response.ok && ok === true && source !== "unknown" && isCount(g) && isCount(c) ? { g, c } : null;
    }).catch(() => null);
  }

  function seenThereSince(city: string, value: number): number {
    const known = standing.get(city);
    if (known?.value === value) return known.since;
    const since = performance.now();
    standing.set(city, { value, since });
    forgetEarlyReads();
    return since;
  }

  /** Since when the server's data have not changed, by `performance.now()`. Undefined after a failed attempt: read everything. */
  function currentSince(
    city: string | undefined,
    cursor: LiveCursorReply | null,
    everyMs = USUAL_RELOAD_MS,
  ): number | undefined {
    if (retry.failures) return undefined;
    const recent = performance.now() - Math.min(RECENT_MS, everyMs);
    // This screen has no cursor, and is only read every few seconds.
    if (city === undefined) return recent;
    if (!cursor) return undefined;
    const stands = [seenThereSince("", cursor.g), ...(city ? [seenThereSince(city, cursor.c)] : [])];
    return Math.max(recent, Math.min(...stands));
  }

  /** No holds and no quiet flag here: the merge itself keeps the focus and what is being typed. */
  async function mergeUnderHands(tick: Tick, screen: Reloaded): Promise<Outcome> {
    const { route, moved, cursorPrimed, currentSince, isCurrent: canContinue } = tick;
    const due = isDue(route, screen.mergesEveryMs);
    if (!moved && !cursorPrimed && !due) return "skipped";
    const applied = await succeeds(() =>
      screen.reload({ moved, due, cursorPrimed, probe: false, currentSince, canContinue }),
    );
    if (!applied || !canContinue()) return "unapplied";
    reloadedAt.set(route, Date.now());
    return "applied";
  }

  function chooseRead({ route, moved, cursorPrimed }: Tick, due: boolean, isProbed = false): "full" | "probe" | null {
    if (!isProbed) return moved || cursorPrimed || due ? "full" : null;
    if (due || cursorPrimed) {
      probePending.delete(route);
      return "full";
    }
    if (moved) probePending.add(route);
    if (!probePending.has(route) || since(probedAt, route) < PROBE_GAP_MS) return null;
    probePending.delete(route);
    probedAt.set(route, Date.now());
    return "probe";
  }

  async function reloadQuietly(tick: Tick, screen: Reloaded): Promise<Outcome> {
    const { route, moved, cursorPrimed, currentSince, isOnline, isCurrent } = tick;
    const isWanted = () => isCurrent() && !screen.isEditing?.();
    if (document.hidden || isHeld(screen.edits) || !isWanted()) return "skipped";
    const savedCopiesBefore = savedCopiesAnswered();
    // If the screen shows the device's saved copy, it is read as soon as there is a network.
    const due = isDue(route, screen.reloadsEveryMs) || (isOnline && savedCopiesBefore !== savedCopiesKnown);
    const read = chooseRead(tick, due, screen.isProbed);
    if (!read) return "skipped";

    const { canContinue, release } = captureCanApply(screen.edits, isWanted);
    const releaseScroll = keepScroll();
    liveRefresh.isQuiet = true;
    try {
      const probe = read === "probe";
      const applied = await succeeds(() =>
        screen.reload({ moved, due, cursorPrimed, probe, currentSince, canContinue }),
      );
      if (!applied || !canContinue() || savedCopiesAnswered() !== savedCopiesBefore) return "unapplied";
      if (read === "full") {
        reloadedAt.set(route, Date.now());
        savedCopiesKnown = savedCopiesBefore;
      }
      return "applied";
    } finally {
      liveRefresh.isQuiet = false;
      releaseScroll(canContinue());
      release();
    }
  }

  function reloadedScreen(): Reloaded | undefined {
    const screen = visits.openScreen();
    return screen?.reload && (screen as Reloaded);
  }

  function mayTick(): boolean {
    const { profile, bootHalted, route } = state;
    if (bootHalted || !profile?.role || document.hidden || Date.now() < liveRefresh.restsUntil) return false;
    return !isHiringOnly(profile) || HIRING_ROUTES.includes(route);
  }

  async function runTick(signal: AbortSignal): Promise<void> {
    if (!mayTick()) return;
    const epoch = routeEpoch();
    const { profile, route } = state;
    const scope = liveRouteScopeKey();
    const isSameScreen = () => routeEpoch() === epoch && state.route === route && liveRouteScopeKey() === scope;
    const isCurrent = () => !signal.aborted && state.profile === profile && isSameScreen();
    if (retry.scope !== scope) retry = { scope, failures: 0, at: 0 };
    const screen = reloadedScreen();
    if (!isPauseOver(retry.at, LONGEST_RETRY_PAUSE_MS) || !screen) return;

    const city = screen.liveCity?.();
    if (city === undefined && !isDue(route, screen.reloadsEveryMs)) return;
    const cursor = city === undefined ? null : await fetchLiveCursor(city, signal);
    if (!isCurrent()) return;

    const sample = cursor
      ? { key: JSON.stringify([city || "*", scope]), value: city ? cursor.c : cursor.g }
      : acknowledged;
    const cursorPrimed = sample.key !== acknowledged.key;
    const isOnline = cursor !== null;
    const tick = {
      route,
      isOnline,
      isCurrent,
      cursorPrimed,
      moved: !cursorPrimed && sample.value !== acknowledged.value,
      currentSince: currentSince(city, cursor, screen.reloadsEveryMs),
    };
    const outcome = await (screen.mergesEveryMs ? mergeUnderHands : reloadQuietly)(tick, screen);
    if (!isCurrent()) return;

    if (outcome === "unapplied") {
      retry.at = Date.now() + retryPauseMs(++retry.failures);
      return;
    }
    // Only now: if the change could not be shown, the next tick has to try again.
    if (outcome === "applied") {
      acknowledged = sample;
      retry = { scope, failures: 0, at: 0 };
    }
  }

  return runTick;
}
