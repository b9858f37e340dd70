/*
 * Fills two slots of the shared state for the duels screen: one with the open city's practice
 * duels and metrics, the other with the duels of the whole network. Each read marks its slot as
 * loading on top of what `keptMeta` lets it keep for the key, waits for the server, and writes the
 * outcome only while its turn is still current and the answer is not denied. Both are wrapped by
 * `createSharedRead` and report by true or false whether everything arrived.
 */
import type { ArenaPilotMeta } from "../../../contracts/workday-reads";
import { isIsoDate } from "../../../lib/domain/dates";
import { workdayScope } from "../../../lib/domain/workday-row";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../../lib/parse";
import { acceptedReply, FRESH_READ, type ReadTools } from "./read-tools";
import { createSharedRead, keptMeta, type ReadTurn } from "./shared-read";

const PILOT_FAILED = "Не удалось загрузить данные";
const NETWORK_FAILED = "Общая Арена недоступна";

/** The city's practice duels and arena metrics. Either half may fail alone and then keeps its old data. */
export function createPilotRead({ context, arena, denied }: ReadTools) {
  async function read({ current, retained }: ReadTurn): Promise<boolean> {
    const { state } = context;
    const { date } = state;
    const city = context.bridge.currentCity();
    if (!city || !date || state.route !== "duels") return false;
    const key = workdayScope(city, date);
    const kept = keptMeta(state.workdayArenaPilot, key, retained);
    state.workdayArenaPilot = { ...kept, key, loading: true };

    // Waits for both halves whatever becomes of either; with a plain `Promise.all` one rejection
    // would lose the other's answer.
    const [practice, metrics] = await Promise.allSettled([
      context.requestJsonTimed(withQuery("/api/work-day/arena-practice", { city, date }), FRESH_READ),
      context.requestJsonTimed(withQuery("/api/work-day/arena-metrics", { city }), FRESH_READ),
    ]);
    // One denied half is enough to drop both.
    if (!current() || [practice, metrics].some((half) => half.status === "fulfilled" && denied(half.value)))
      return false;

    const meta: ArenaPilotMeta = { ...kept, key, loading: false, loadedAt: context.now() };
    for (const [name, half] of [
      ["practice", practice],
      ["metrics", metrics],
    ] as const) {
      try {
        // Thrown again so that a failed request ends in the same catch as a reply that is not
        // accepted.
        if (half.status === "rejected") throw half.reason;
        meta[name] = acceptedReply(half.value, PILOT_FAILED);
        meta[`${name}Error`] = "";
      } catch (error) {
        // Only the error is set, so the half keeps what `kept` brought along. If practice fails
        // and metrics arrive, the old practice stays beside new metrics, and the read returns
        // false.
        meta[`${name}Error`] = errorMessage(error, PILOT_FAILED);
      }
    }
    state.workdayArenaPilot = meta;
    arena.renderDuelWorkspace?.();
    const showsPractice = !["create", "league", "history"].includes(state.workdayArenaSection ?? "");
    if (!meta.practiceError && showsPractice) arena.recordManagerArenaEvent?.("practice");
    return !meta.practiceError && !meta.metricsError;
  }

  return createSharedRead(context, { meta: () => context.state.workdayArenaPilot, read });
}

/** The duels of the whole network on the business date. They are the same whichever city is open. */
export function createNetworkRead({ context, arena, denied }: ReadTools) {
  // Unlike the pilot read, this one also runs while another route is open, and then only the state
  // changes.
  function repaintArena(): void {
    if (context.state.route === "duels") arena.renderDuelWorkspace?.();
  }

  function show(meta: typeof context.state.workdayArenaNetwork): void {
    context.state.workdayArenaNetwork = meta;
    repaintArena();
  }

  async function read({ current, retained }: ReadTurn): Promise<boolean> {
    const previous = context.state.workdayArenaNetwork;
    const date = context.state.date.trim();
    if (!isIsoDate(date)) {
      // The order matters: `loadedAt: 0` gives way to an earlier time, while the empty key
      // replaces the previous one.
      show({ loadedAt: 0, ...previous, key: "", loading: false, error: "Не выбрана дата Арены" });
      return false;
    }
    const key = `network|${date}`;
    const kept = { photo: [], city: [], loadedAt: 0, ...keptMeta(previous, key, retained), key };
    show({ ...kept, loading: true, error: "", startedAt: context.now() });
    try {
      const query = { scope: "network", date, city: context.bridge.currentCity(), limit: "300" };
      const answer = await context.requestJsonTimed(withQuery("/api/work-day/duels", query), FRESH_READ);
      if (!current() || denied(answer)) return false;
      const reply = acceptedReply(answer, NETWORK_FAILED);
      // An accepted reply for another scope counts as a failure and ends in the catch below.
      if (reply.scope !== "network") throw new Error(reply.error || NETWORK_FAILED);
      const duels = { photo: asRecords(reply.photo), city: asRecords(reply.city), totals: reply.totals };
      const loaded = { key, loading: false, error: "", loadedAt: context.now(), startedAt: 0 };
      context.state.workdayArenaNetwork = { ...duels, ...loaded, date: asText(reply.date) || date, scope: "network" };
      arena.observeDuelSignals?.(duels.photo, "photo");
      arena.observeDuelSignals?.(duels.city, "city");
      repaintArena();
      return true;
    } catch (error) {
      // A failure that comes too late is dropped, or it would overwrite a newer turn's slot.
      if (current()) show({ ...kept, loading: false, error: errorMessage(error, NETWORK_FAILED), startedAt: 0 });
      return false;
    }
  }

  return createSharedRead(context, { meta: () => context.state.workdayArenaNetwork, cityScoped: false, read });
}
