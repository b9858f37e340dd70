import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { asRecords, isRecord } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { isDenied, requestJsonTimed } from "../controller/requests";

/** Every entry of the route asks for the duels. A read that runs, or has just succeeded, answers them all. */
const JOIN_MS = 22_000;
const FRESH_MS = 15_000;

interface DuelsRead {
  isSameReader: StillCurrent;
  goodUntil: number;
  isFresh: Promise<boolean>;
}

const duelsIn = (reply: Record<string, unknown>) => asRecords(reply.duels ?? reply.items);

/** The duels of the open day: its photographers' come with the day itself, its city's also by a read of their own. */
export function createDuelsRead(context: WorkdayContext) {
  const { state, host, parts } = context;
  let latest: DuelsRead | undefined;
  let generation = 0;

  const shownDuels = () => JSON.stringify([state.workdayDuels, state.workdayCityDuels]);

  /** No answer in flight is admitted any more, and the next call reads anew. */
  function resetForDay(): void {
    generation += 1;
    latest = undefined;
    state.workdayDuels = state.workdayCityDuels = [];
  }

  function repaint(): void {
    // Nothing of the day has changed, so the draft and the save badge are left alone.
    if (state.route === "today") render(context, { persistDraft: false });
  }

  async function read(isCurrent: StillCurrent): Promise<boolean> {
    const url = withQuery("/api/work-day/city-duels", { city: host.city.code(), date: state.date });
    const answer = await requestJsonTimed(context, url, { cache: "no-store" }).catch(() => undefined);
    if (!answer || !isCurrent()) return false;
    const { response, data } = answer;
    const shown = shownDuels();
    const isRead = response.ok && data.ok === true;
    if (isRead) state.workdayCityDuels = duelsIn(data);
    // Nobody keeps on screen what they may no longer see.
    else if (isDenied(response)) resetForDay();
    if (shownDuels() !== shown) repaint();
    return isRead;
  }

  /** True for fresh duels. */
  function loadCityDuels(force = false): Promise<boolean> {
    if (!force && latest?.isSameReader() && context.now() < latest.goodUntil) return latest.isFresh;
    const isSameReader = parts.merge.captureWorkdayReadContext(false).current;
    const own: DuelsRead = {
      isSameReader,
      goodUntil: context.now() + JOIN_MS,
      isFresh: read(() => latest === own && isSameReader()).then((isFresh) => {
        own.goodUntil = isFresh ? context.now() + FRESH_MS : 0;
        return isFresh;
      }),
    };
    generation += 1;
    latest = own;
    return own.isFresh;
  }

  /** The day's read keeps the score running. One that began before the duels' own read is behind it. */
  function admitDayDuels({ duels, cityDuels }: Reply, requestGeneration: number): void {
    state.workdayDuels = asRecords(duels);
    if (isRecord(cityDuels) && requestGeneration === generation) state.workdayCityDuels = duelsIn(cityDuels);
  }

  return { loadCityDuels, resetForDay, admitDayDuels, duelsGeneration: () => generation };
}
