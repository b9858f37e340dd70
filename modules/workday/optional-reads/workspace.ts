/*
 * Loads the shifts and duels of the chosen city and date for the arena. `load` settles the
 * preconditions and starts the accompanying reads, then leaves joining and reuse to the shared
 * read. `read` fetches the day, waits for the editor draft and admits the reply. Progress and
 * errors travel through `workdayDuelWorkspace` in the state, which is stored first and rendered
 * straight after.
 */
import type { OptionalReadOptions } from "../../../contracts/globals/workday";
import type { Reply } from "../../../contracts/reply";
import type { AppState } from "../../../contracts/state";
import { workdayScope } from "../../../lib/domain/workday-row";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, errorMessage } from "../../../lib/parse";
import { acceptedReply, FRESH_READ, liveDuels, type ReadTools } from "./read-tools";
import { captureRequestScope, createSharedRead, keptMeta, type ReadTurn } from "./shared-read";

/**
 * Must stay below `GIVE_UP_MS`, so that the abort has a second to end the request before the page
 * gives up on it. The text of `TOO_SLOW` names the same 20 seconds.
 */
const ABORT_MS = 20_000;
/** Frees the page even from a transport that ignores the abort; an answer that comes later is still taken. */
const GIVE_UP_MS = 21_000;

const FAILED = "Арена временно недоступна";
const TOO_SLOW = "Сервер арены отвечает дольше 20 секунд. Нажми «Повторить» — страница не требует перезагрузки.";

type Load = (options: OptionalReadOptions) => Promise<boolean>;

/** The day's shifts and duels from which the arena builds new duels, and the reads that go with them. */
export function createWorkspaceRead(
  { context, arena, denied }: ReadTools,
  alongside: { network: Load; pilot: Load; cityDuels: Load },
) {
  // The renderer takes no arguments, so the meta has to be in the state before it is called.
  function show(meta: AppState["workdayDuelWorkspace"]): void {
    context.state.workdayDuelWorkspace = meta;
    arena.renderDuelWorkspace?.();
  }

  // Always returns false, so a caller can show the error and end with one statement. A `loadedAt`
  // of 0 never counts as fresh.
  function refuse(key: string, error: string): false {
    show({ key, loading: false, error, loadedAt: 0, startedAt: 0 });
    return false;
  }

  function openSection(): void {
    arena.loadArenaSectionData?.({ force: false });
    arena.recordManagerArenaEvent?.("paid");
  }

  function admit(reply: Reply, key: string): void {
    const { state, owners } = context;
    // Only a literal true grants this; a missing field means no.
    state.workdayCanCrossCity = reply.canCreateCrossCity === true;
    state.workdayDuelRows = asRecords(reply.shifts).map((shift) => owners.codec.dbShiftToRow(shift, key));
    state.workdayDuels = liveDuels(reply.duels);
    arena.observeDuelSignals?.(state.workdayDuels, "photo");
    const dayClosed = asRecord(reply.day).status === "closed";
    // Comes after the rows and duels are stored, because `show` renders at once and would
    // otherwise paint the old ones as loaded.
    show({ key, loading: false, error: "", loadedAt: context.now(), startedAt: 0, dayClosed });
    openSection();
  }

  async function read({ current, retained, restarted, options }: ReadTurn): Promise<boolean> {
    const { state } = context;
    const { date } = state;
    const city = context.bridge.currentCity();
    const key = workdayScope(city, date);
    // The old meta is kept only if its key is that of the city and date now asked for. Without it,
    // the rows, duels and permission are emptied before the loading state is painted, so none of
    // them appear under another day.
    const kept = keptMeta(state.workdayDuelWorkspace, key, retained || restarted);
    if (!kept) {
      Object.assign(state, { workdayCanCrossCity: false, workdayDuelRows: [], workdayDuels: [] });
      arena.closeCreationPanels?.();
    }
    // The order of the spread matters: `kept` overrides the 0, so a failed refresh retains the
    // earlier load time, while the fields after it override `kept`. An overtaken read shows
    // nothing.
    const fail = (error: string) =>
      current() && show({ loadedAt: 0, ...kept, key, loading: false, error, startedAt: 0 });
    show({ loadedAt: 0, ...kept, key, loading: true, error: "", startedAt: context.now() });
    // Not awaited: the workspace doesn't wait for the city's duels.
    alongside.cityDuels(options);

    const abort = new AbortController();
    const timers = [
      context.setTimer(() => abort.abort(new Error("Сервер не ответил за 20 секунд")), ABORT_MS),
      context.setTimer(() => fail(TOO_SLOW), GIVE_UP_MS),
    ];
    try {
      const answer = await context.requestJson(withQuery("/api/work-day", { city, date }), {
        ...FRESH_READ,
        signal: abort.signal,
      });
      if (!current() || denied(answer)) return false;
      const reply = acceptedReply(answer, FAILED);
      // The draft is restored before `admit` renders. This wait may outlast the scope, hence the
      // second check of `current` before anything is written.
      await arena.arenaRestoreEditorDraft?.(city, date);
      if (!current()) return false;
      admit(reply, key);
      return true;
    } catch (error) {
      fail(errorMessage(error, FAILED));
      return false;
    } finally {
      // Needed after a success too: a timer left running would paint `TOO_SLOW` over the loaded
      // day at 21 s.
      for (const timer of timers) context.clearTimer(timer);
    }
  }

  const shared = createSharedRead(context, {
    meta: () => context.state.workdayDuelWorkspace,
    // The values that `admit` replaces. They are compared by identity, so replacing one elsewhere
    // ends the reuse of the snapshot.
    data: () => [context.state.workdayDuelRows, context.state.workdayDuels, context.state.workdayCanCrossCity],
    read,
    async onJoined() {
      arena.renderDuelWorkspace?.();
      return true;
    },
    onReused() {
      arena.renderDuelWorkspace?.();
      openSection();
    },
  });

  // The checks run in order: date, scope, city. A missing date or city is shown as an error, while
  // a lost scope ends quietly, since the page has moved on. The network read needs no city and
  // starts before that check; the pilot read starts after it. The result is that of the workspace
  // read alone.
  async function load({ force, canContinue }: OptionalReadOptions = {}): Promise<boolean> {
    arena.restoreDuelUiPrefs?.();
    const date = context.owners.initialLoad.ensureWorkdayDate();
    if (!date) return refuse("", "Не выбрана рабочая дата. Выбери дату в верхней панели и повтори.");
    if (!captureRequestScope(context, canContinue)()) {
      if (shared.forgetForeign()) context.state.workdayCanCrossCity = false;
      return false;
    }
    const options = { force, canContinue };
    alongside.network(options);
    if (!context.bridge.currentCity()) {
      return refuse(workdayScope("", date), "Не выбран город. Выбери город в верхней панели и повтори.");
    }
    alongside.pilot(options);
    return shared.load(options);
  }

  return { load, invalidate: shared.invalidate };
}
