// What the workday and the arena show beside the shifts. None of it ever holds up the rows, the money or a write.
import type { Reply } from "../../../contracts/reply";
import type { WorkdayScope } from "../../../contracts/workday";
import type { JsonAnswer, WorkdayContext } from "../context";
import { createNetworkRead, createPilotRead } from "./arena-reads";
import { createCityDuelsRead } from "./city-duels";
import { createInboxRead } from "./delivery-inbox";
import { createRatingsRead } from "./ratings";
import { type ArenaListeners, isDenial, liveDuels } from "./read-tools";
import { createWorkspaceRead } from "./workspace";

const METAS = [
  "workdayDuelWorkspace",
  "workdayCityDuelData",
  "workdayArenaPilot",
  "workdayArenaNetwork",
  "workdayEmployeeRatingMeta",
] as const;

function create(context: WorkdayContext, arena: ArenaListeners = {}) {
  const tools = { context, arena, denied, repaint };
  const pilot = createPilotRead(tools);
  const network = createNetworkRead(tools);
  const cityDuels = createCityDuelsRead(tools);
  const ratings = createRatingsRead(tools);
  const workspace = createWorkspaceRead(tools, { network: network.load, pilot: pilot.load, cityDuels: cityDuels.load });

  function repaint(): void {
    if (context.state.route === "duels") arena.renderDuelWorkspace?.();
    // Nothing of the day has changed, so the draft and the save badge are left alone.
    if (context.state.route === "today") context.render({ persistDraft: false });
  }

  function emptyDuelsAndRatings(): void {
    Object.assign(context.state, { workdayDuels: [], workdayCityDuels: [], workdayEmployeeRatings: {} });
  }

  /** One refusal stands for all: no panel keeps data that the person may no longer see. */
  function denied(answer: JsonAnswer): boolean {
    if (!isDenial(answer)) return false;
    for (const read of [pilot, network, cityDuels, ratings, workspace]) read.invalidate();
    emptyDuelsAndRatings();
    Object.assign(context.state, { workdayCanCrossCity: false, workdayDuelRows: [] });
    const error = "Нет доступа к данным. Обнови страницу и проверь выбранный город.";
    for (const meta of METAS) context.state[meta] = { key: "", loading: false, error, loadedAt: 0, startedAt: 0 };
    repaint();
    return true;
  }

  function resetForDay(key: WorkdayScope): void {
    cityDuels.invalidate();
    ratings.invalidate();
    emptyDuelsAndRatings();
    context.state.workdayEmployeeRatingMeta = { key, loading: true, error: "" };
    context.state.workdayCityDuelData = { key, loading: true, error: "", eligibleCities: [], captainsByCity: {} };
  }

  function admitDayDuels(reply: Reply, scope: WorkdayScope, requestGeneration: number): void {
    context.state.workdayDuels = liveDuels(reply.duels);
    arena.observeDuelSignals?.(context.state.workdayDuels, "photo");
    cityDuels.admitEmbedded(reply.cityDuels, scope, requestGeneration);
  }

  return Object.freeze({
    loadArenaPilot: pilot.load,
    loadArenaNetwork: network.load,
    loadCityDuels: cityDuels.load,
    loadDuelsWorkspace: workspace.load,
    loadWorkdayEmployeeRatings: (force = false) => ratings.load({ force }),
    loadCheckDeliveryInbox: createInboxRead(context),
    invalidateCityDuels: cityDuels.invalidate,
    invalidateEmployeeRatings: ratings.invalidate,
    cityGeneration: cityDuels.generation,
    resetForDay,
    admitDayDuels,
  });
}

export const workdayReadOwner = { create, contractVersion: 2 };
