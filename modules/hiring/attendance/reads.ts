// The only reader of the queue and the city's duty: one request at a time, on a schedule of its own.
import type { CityDutyState } from "../../../contracts/hiring-attendance";
import { withQuery } from "../../../lib/net/api";
import { type Desk, LEASE_MS } from "./desk";
import { isPutOff } from "./put-off";
import { acceptCandidates, acceptCityDuty, acceptQueue } from "./replies";

/**
 * Besides being the floor for a due question, this is the pause between two runs when the scan of
 * the queue has not reached its end.
 */
const SOONEST_MS = 250;
const LATEST_MS = 60_000;
/**
 * Pages hold one item, so a run looks at four questions at most before the city is read.
 * state.offset keeps the place for the next run.
 */
const PAGES_PER_RUN = 4;

type Get = (path: string, query: Record<string, string>) => Promise<Record<string, unknown>>;

/** A question that is due already is on screen, and is no reason to read faster. */
export function delayUntil(dueInMs = 0): number {
  // 100 ms becomes 250, 5 000 stays as it is and 300 000 becomes 60 000. Zero or less also gives
  // 60 000, not the floor.
  return dueInMs > 0 ? Math.min(Math.max(dueInMs, SOONEST_MS), LATEST_MS) : LATEST_MS;
}

/**
 * Everything here works on desk.state. Its flight is a single slot: fly fills it, the end of the
 * same request empties it, and wanted remembers a read that could not start yet.
 */
export function createReads(desk: Desk) {
  const { state, render } = desk;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function schedule(delay = LATEST_MS): void {
    // Clearing first keeps one timer at most, so a later call replaces the earlier plan.
    clearTimeout(timer);
    if (!desk.isAvailable()) return;
    timer = setTimeout(() => {
      // A scan stopped halfway goes on from its offset with the leases kept. Otherwise, or after
      // an error, a full refresh drops them and starts again.
      if (!state.offset || state.error) return refresh();
      state.wanted = true;
      pump();
    }, delay);
  }

  // The slot must be free, because state.flight is overwritten without a check; both callers look
  // first.
  function fly(kind: "duty" | "candidates", work: (get: Get) => Promise<void>): void {
    const isCurrent = desk.capture();
    const controller = new AbortController();
    const get: Get = (path, query) => desk.ask(withQuery(path, query), { signal: controller.signal }, isCurrent);
    // A failure that is no longer current is not reported, but the step after the catch still
    // runs, so the slot is emptied either way.
    const done = work(get)
      .catch((failure) => isCurrent() && desk.fail(failure, { toast: kind === "candidates" }))
      .then(() => {
        state.flight = undefined;
        // Only a duty read sets the timer anew; loading candidates leaves the running one alone.
        // After an error the wait is the full minute.
        if (kind === "duty") schedule(state.offset ? SOONEST_MS : delayUntil(state.error ? 0 : state.queue?.dueInMs));
        render();
        pump();
      });
    state.flight = { kind, controller, done };
    render();
  }

  async function scanQueue(get: Get): Promise<void> {
    for (let pages = 0; pages < PAGES_PER_RUN; pages++) {
      const { offset } = state;
      const queue = acceptQueue(await get("pending", { limit: "1", offset: String(offset) }), offset);
      // A question put off on this device counts as absent, so the scan moves on to the next page.
      if (queue.question && isPutOff(queue.question)) queue.question = undefined;
      // A successful page also ends the pause taken by going on with work, so the question may
      // return.
      Object.assign(state, { queue, queueLease: performance.now() + LEASE_MS, paused: false });
      state.error = state.journalOK ? undefined : "Недоступна локальная запись неподтверждённых отправок.";
      // With the question at offset 2 put off and nextOffset 3, the loop reads offset 3. A
      // question to show, or the last page, sets 0 and ends the run.
      state.offset = queue.question ? 0 : (queue.nextOffset ?? 0);
      render();
      if (!state.offset) return;
    }
  }

  async function readCity(get: Get, code: string): Promise<void> {
    const city = acceptCityDuty(await get("city", { city: code, limit: "1", offset: "0" }), code);
    // This has to follow scanQueue, which resets state.error with each page and would wipe the
    // message set below. An editor opened at revision 4 gets it when the city now reports 5.
    Object.assign(state, { city, cityLease: performance.now() + LEASE_MS });
    if (state.editor && (!city.canManageDuty || city.assignment.revision !== state.editor.revision))
      state.error = "Назначение изменено. Отмените выбор и откройте его заново.";
  }

  /** Starts the read that is wanted, unless the person is at work in a form or a dialog. */
  function pump(): void {
    if (!desk.isAvailable() || state.flight || !state.wanted) return;
    // wanted stays set, so the read is tried again in a minute instead of being lost.
    if (!desk.isSafe()) return void schedule();
    // Cleared before the request starts: a refresh asked for meanwhile sets it again and leads to
    // another read afterwards.
    state.wanted = false;
    clearTimeout(timer);
    const code = state.context?.city;
    fly("duty", async (get) => {
      await scanQueue(get);
      if (code) await readCity(get, code);
    });
  }

  function isFresh(): boolean {
    const { flight, error, wanted, offset, context } = state;
    if (error) return false;
    // A duty read that is still valid counts as fresh, so a caller with reuseFresh joins it
    // instead of starting over.
    if (flight) return flight.kind === "duty" && !flight.controller.signal.aborted;
    return !wanted && !offset && desk.isUsable("queueLease") && (!context?.city || desk.isUsable("cityLease"));
  }

  /** Any number of these in a row ends in one read, after the command if one is under way. */
  function refresh({ reuseFresh = false } = {}): void {
    desk.sync();
    if (!reuseFresh || !isFresh()) {
      desk.dropLeases();
      state.wanted = true;
      // A command is left to finish; only reads are outdated.
      if (state.flight && state.flight.kind !== "write") desk.outdateFlight();
      pump();
    }
    render();
  }

  function suspend(): void {
    clearTimeout(timer);
    desk.dropLeases();
    desk.outdateFlight();
  }

  function loadCandidates(): void {
    const isUsable = desk.isUsable("cityLease");
    const { editor, city, flight } = state;
    if (flight || !isUsable || !city?.canManageDuty || !editor) return;
    const offset = editor.nextOffset ?? 0;
    fly("candidates", async (get) => {
      const reply = await get("candidates", { city: city.city, limit: "50", offset: String(offset) });
      const { candidates, nextOffset } = acceptCandidates(reply, city.city, offset);
      // Pages are cut by offset and may overlap when the list shifts, so people already offered
      // are dropped.
      const known = new Set(editor.options.map(({ principal }) => principal));
      editor.options.push(...candidates.filter(({ principal }) => !known.has(principal)));
      editor.nextOffset = nextOffset;
    });
  }

  function getCityDutyState(): CityDutyState {
    const isUsable = desk.isUsable("cityLease");
    const { context, city, flight, pending } = state;
    const writeBusy = flight?.kind === "write";
    // A read still wanted makes the duty not ready even if the lease holds, because refresh has
    // asked for newer data.
    const ready = isUsable && city !== undefined && !state.wanted && !writeBusy;
    return Object.freeze({
      actorPrincipal: context?.actorPrincipal ?? null,
      city: context?.city ?? null,
      ready,
      canManageDuty: ready && city.canManageDuty,
      pendingResponsible: !state.journalOK || pending.some(({ kind }) => kind === "responsible"),
      busy: flight !== undefined,
      writeBusy,
    });
  }

  /** Joins the reads under way and asks for one at most. It never waits for a command, nor repeats one. */
  async function prepareCityDuty(code: string): Promise<boolean> {
    if (desk.sync()?.city !== code) return false;
    const ticket = state.contextGeneration;
    let hasRead = false;
    // A changed context ends the wait with false, since the city asked about may no longer be the
    // current one.
    while (desk.isAvailable() && state.contextGeneration === ticket) {
      const { flight } = state;
      const { pendingResponsible, ready } = getCityDutyState();
      if (pendingResponsible || flight?.kind === "write") return false;
      if (flight) {
        hasRead ||= flight.kind === "duty";
        await flight.done;
        continue;
      }
      // Normally the first round starts a read, the second awaits it and the third returns the
      // result. If pump could not start, hasRead ends the loop here instead of letting it spin.
      if (ready || hasRead) return ready;
      hasRead = true;
      state.wanted = true;
      pump();
    }
    return false;
  }

  desk.around.signal.addEventListener("abort", suspend);
  return { schedule, pump, refresh, suspend, loadCandidates, getCityDutyState, prepareCityDuty };
}

export type Reads = ReturnType<typeof createReads>;
