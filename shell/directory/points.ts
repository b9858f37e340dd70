import type { RosterContext } from "../../contracts/directory";
import { asText } from "../../lib/parse";
import type { DirectoryBridge } from "./bridge";
import { captureList, paintPointSuggestions } from "./suggestions";

interface PointsRead {
  serial: number;
  /** A roster generation has one city, and any invalidation starts another. */
  generation: number;
  names: Promise<string[] | null>;
}

/** The names of the city's shooting points. A failed read changes nothing: the old names stay on offer. */
export function createPoints(bridge: DirectoryBridge) {
  let inFlight: PointsRead | undefined;
  let lastSerial = 0;
  let admittedSerial = 0;

  async function requestNames(city: string): Promise<string[] | null> {
    try {
      const response = await bridge.request(`/api/points?city=${encodeURIComponent(city)}`, { cache: "no-store" });
      const { ok, points } = await bridge.readJsonSafe(response);
      if (ok !== true) return null;
      return Array.isArray(points) ? points.map((name) => asText(name).trim()).filter(Boolean) : [];
    } catch {
      return null;
    }
  }

  async function read(context: RosterContext, force: boolean, canContinue: () => boolean): Promise<void> {
    const listStays = captureList(() => bridge.elements.pointNamesList);
    if (force || inFlight?.generation !== context.generation) {
      inFlight = { serial: ++lastSerial, generation: context.generation, names: requestNames(context.city) };
    }
    const joined = inFlight;
    const names = await joined.names;
    if (inFlight === joined) inFlight = undefined;
    if (!names || joined.serial <= admittedSerial || !canContinue() || !listStays() || !context.isCurrent()) return;
    admittedSerial = joined.serial;
    bridge.state.pointDir = names;
    bridge.state.pointDirCity = context.city;
    paintPointSuggestions(bridge);
  }

  return { read };
}
