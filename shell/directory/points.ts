/*
 * Reads the names of a city's points into the app state and repaints their suggestions. Callers of
 * one roster generation share a running request unless one forces a new read, and serial numbers
 * keep a late older answer from replacing a newer one.
 */
import type { RosterContext } from "../../contracts/directory";
import { readJsonSafe } from "../../lib/net/api";
import { asText } from "../../lib/parse";
import { fetchScoped } from "../network/requests";
import { elements, state } from "../state";
import { captureList, paintPointSuggestions } from "./suggestions";

interface PointsRead {
  serial: number;
  /** A roster generation has one city, and any invalidation starts another. */
  generation: number;
  names: Promise<string[] | null>;
}

let inFlight: PointsRead | undefined;
let lastSerial = 0;
let admittedSerial = 0;

async function requestNames(city: string): Promise<string[] | null> {
  try {
    const response = await fetchScoped(`/api/points?city=${encodeURIComponent(city)}`, { cache: "no-store" });
    const { ok, points } = await readJsonSafe(response);
    if (ok !== true) return null;
    // Null means a failed read; an accepted reply without a list gives an empty array, which does
    // replace the old names.
    return Array.isArray(points) ? points.map((name) => asText(name).trim()).filter(Boolean) : [];
  } catch {
    return null;
  }
}

/** The names of the city's shooting points. A failed read changes nothing: the old names stay on offer. */
export async function readPoints(context: RosterContext, force: boolean, canContinue: () => boolean): Promise<void> {
  const listStays = captureList(() => elements.pointNamesList);
  if (force || inFlight?.generation !== context.generation) {
    inFlight = { serial: ++lastSerial, generation: context.generation, names: requestNames(context.city) };
  }
  const joined = inFlight;
  const names = await joined.names;
  // A forced read may have taken the slot meanwhile, and it must stay there.
  if (inFlight === joined) inFlight = undefined;
  // Callers that joined one read share its serial, so the first to get here admits it and the
  // others stop. If read 2 was admitted first, read 1 is dropped as well.
  if (!names || joined.serial <= admittedSerial || !canContinue() || !listStays() || !context.isCurrent()) return;
  admittedSerial = joined.serial;
  state.pointDir = names;
  state.pointDirCity = context.city;
  paintPointSuggestions();
}
