import type { WorkdayScope } from "../../../contracts/workday";
import { workdayScope } from "../../../lib/domain/workday-row";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, errorMessage, isRecord } from "../../../lib/parse";
import { acceptedReply, FRESH_READ, type ReadTools } from "./read-tools";
import { createSharedRead, keptMeta, type ReadTurn } from "./shared-read";

const FAILED = "Городские зарубы недоступны";

function firstList(...candidates: unknown[]): unknown[] {
  return candidates.find(Array.isArray) ?? [];
}

/** The duels of the current city against other cities, on the business date. */
export function createCityDuelsRead({ context, arena, denied, repaint }: ReadTools) {
  /** What the screen shows of them, whatever the read's own progress. */
  function shown(): string {
    const { loading, loadedAt, startedAt, ...data } = context.state.workdayCityDuelData ?? {};
    return JSON.stringify([
      Object.entries(data).sort(([a], [b]) => a.localeCompare(b)),
      context.state.workdayCityDuels,
    ]);
  }

  function admit(reply: Record<string, unknown>, key: WorkdayScope, loadedAt: number): void {
    const { state } = context;
    state.workdayCityDuels = asRecords(firstList(reply.items, reply.duels));
    state.workdayCityDuelData = {
      ...reply,
      ...{ key, loading: false, error: "", loadedAt, startedAt: 0 },
      eligibleCities: firstList(reply.eligibleCities, reply.cities),
      captainsByCity: asRecord(reply.captainsByCity),
    };
    arena.observeDuelSignals?.(state.workdayCityDuels, "city");
  }

  async function read({ current, retained }: ReadTurn): Promise<boolean> {
    const { state } = context;
    const { date } = state;
    const city = context.bridge.currentCity();
    if (!city || !date) return false;
    const key = workdayScope(city, date);
    const kept = keptMeta(state.workdayCityDuelData, key, retained);
    const shownBefore = shown();
    if (!kept) state.workdayCityDuels = [];
    state.workdayCityDuelData = { loadedAt: 0, ...kept, key, loading: true, error: "", startedAt: context.now() };
    if (state.route === "duels" && state.workdayDuelKind === "cities") repaint();
    try {
      const answer = await context.requestJsonTimed(withQuery("/api/work-day/city-duels", { city, date }), FRESH_READ);
      if (!current() || denied(answer)) return false;
      admit(acceptedReply(answer, FAILED), key, context.now());
    } catch (error) {
      if (!current()) return false;
      state.workdayCityDuelData = {
        loadedAt: 0,
        ...kept,
        key,
        loading: false,
        error: errorMessage(error, FAILED),
        startedAt: 0,
      };
    }
    if (state.route === "duels" || shown() !== shownBefore) repaint();
    return !state.workdayCityDuelData.error;
  }

  const shared = createSharedRead(context, {
    meta: () => context.state.workdayCityDuelData,
    data: () => [context.state.workdayCityDuels],
    read,
  });

  /** The day read carries the city duels too. They fill the gap, but never replace a read of their own. */
  function admitEmbedded(payload: unknown, key: WorkdayScope, requestGeneration: number): void {
    const held = context.state.workdayCityDuelData;
    const hasOwnRead = held?.key === key && Boolean(held.loadedAt) && !held.error;
    if (isRecord(payload) && requestGeneration === shared.generation() && !hasOwnRead) admit(payload, key, 0);
  }

  return { ...shared, admitEmbedded };
}
