/*
 * Reads the open city's duels for the day and repaints only if the list differs from what it was
 * before. The list and the record of its key, load time and error are separate fields of the
 * state, so a failed read can keep the one and update the other. The day's own reply may also
 * replace the list through `admitEmbedded`, which leaves that record alone.
 */
import type { WorkdayScope } from "../../../contracts/workday";
import { workdayScope } from "../../../lib/domain/workday-row";
import { withQuery } from "../../../lib/net/api";
import { asRecords, errorMessage, isRecord } from "../../../lib/parse";
import { requestJsonTimed } from "../controller/requests";
import { acceptedReply, FRESH_READ, type ReadTools } from "./read-tools";
import { createSharedRead, keptMeta, type ReadTurn } from "./shared-read";

const FAILED = "Городские зарубы недоступны";

/**
 * `items` counts only when `duels` is null or absent; an empty `duels` stays empty.
 */
const duelsIn = (reply: Record<string, unknown>) => asRecords(reply.duels ?? reply.items);

/** The duels of the current city against other cities, on the business date. */
export function createCityDuelsRead({ context, denied, repaint }: ReadTools) {
  const shown = () => JSON.stringify(context.state.workdayCityDuels);

  async function read({ current, retained }: ReadTurn): Promise<boolean> {
    const { state } = context;
    const { date } = state;
    const city = context.host.city.code();
    if (!city || !date) return false;
    const key = workdayScope(city, date);
    const loadedAt = keptMeta(state.workdayCityDuelData, key, retained)?.loadedAt ?? 0;
    // Taken before the list may be emptied, so that going from a day with duels to one without
    // still repaints.
    const shownBefore = shown();
    // Duels of another city or day must not stand under the new key while the answer is awaited.
    if (state.workdayCityDuelData?.key !== key) state.workdayCityDuels = [];
    state.workdayCityDuelData = { key, loadedAt, loading: true, error: "", startedAt: context.now() };
    try {
      const answer = await requestJsonTimed(context, withQuery("/api/work-day/city-duels", { city, date }), FRESH_READ);
      if (!current() || denied(answer)) return false;
      state.workdayCityDuels = duelsIn(acceptedReply(answer, FAILED));
      state.workdayCityDuelData = { key, loadedAt: context.now(), loading: false, error: "" };
    } catch (error) {
      // A current failure goes on to the comparison below, because the list may have been emptied
      // above.
      if (!current()) return false;
      state.workdayCityDuelData = { key, loadedAt, loading: false, error: errorMessage(error, FAILED) };
    }
    if (shown() !== shownBefore) repaint();
    return !state.workdayCityDuelData.error;
  }

  const shared = createSharedRead(context, { meta: () => context.state.workdayCityDuelData, read });

  /** The day read carries the city duels too, and so keeps their score running. One that began earlier is behind. */
  function admitEmbedded(payload: unknown, key: WorkdayScope, requestGeneration: number): void {
    // With the generation now at 5, a day read that noted 4 is ignored.
    if (!isRecord(payload) || requestGeneration !== shared.generation()) return;
    if (context.state.workdayCityDuelData?.key === key) context.state.workdayCityDuels = duelsIn(payload);
  }

  return { ...shared, admitEmbedded };
}
