// What the workday shows beside the shifts. None of it ever holds up the rows, the money or a write.
import type { Reply } from "../../../contracts/reply";
import type { WorkdayScope } from "../../../contracts/workday";
import { asRecords } from "../../../lib/parse";
import type { JsonAnswer, WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { createCityDuelsRead } from "./city-duels";
import { createInboxRead } from "./delivery-inbox";
import { createRatingsRead } from "./ratings";
import { isDenial } from "./read-tools";

const METAS = ["workdayCityDuelData", "workdayEmployeeRatingMeta"] as const;

export function createOptionalReads(context: WorkdayContext) {
  const tools = { context, denied, repaint };
  const cityDuels = createCityDuelsRead(tools);
  const ratings = createRatingsRead(tools);

  function repaint(): void {
    // Nothing of the day has changed, so the draft and the save badge are left alone.
    if (context.state.route === "today") render(context, { persistDraft: false });
  }

  function emptyDuelsAndRatings(): void {
    Object.assign(context.state, { workdayDuels: [], workdayCityDuels: [], workdayEmployeeRatings: {} });
  }

  /** One refusal stands for all: no panel keeps data that the person may no longer see. */
  function denied(answer: JsonAnswer): boolean {
    if (!isDenial(answer)) return false;
    for (const read of [cityDuels, ratings]) read.invalidate();
    emptyDuelsAndRatings();
    const error = "Нет доступа к данным. Обнови страницу и проверь выбранный город.";
    for (const meta of METAS) context.state[meta] = { key: "", loading: false, error, loadedAt: 0, startedAt: 0 };
    repaint();
    return true;
  }

  /** A fresh load: retires the running reads and empties the duels and ratings of the previous day. */
  function resetForDay(key: WorkdayScope): void {
    cityDuels.invalidate();
    ratings.invalidate();
    emptyDuelsAndRatings();
    context.state.workdayEmployeeRatingMeta = { key, loading: true, error: "" };
    context.state.workdayCityDuelData = { key, loading: true, error: "" };
  }

  /** Takes the duels that came with an admitted day read, which began in the given city generation. */
  function admitDayDuels(reply: Reply, scope: WorkdayScope, requestGeneration: number): void {
    context.state.workdayDuels = asRecords(reply.duels);
    cityDuels.admitEmbedded(reply.cityDuels, scope, requestGeneration);
  }

  return {
    loadCityDuels: cityDuels.load,
    loadWorkdayEmployeeRatings: (force = false) => ratings.load({ force }),
    loadCheckDeliveryInbox: createInboxRead(context),
    invalidateCityDuels: cityDuels.invalidate,
    invalidateEmployeeRatings: ratings.invalidate,
    cityGeneration: cityDuels.generation,
    resetForDay,
    admitDayDuels,
  };
}
