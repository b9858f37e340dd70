// What the arena's commands stand on while they wait on a device.
import type { ArenaSources, DuelCommandReply } from "../../contracts/arena";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Operation } from "../ground/offline/operation";
import { citiesInUse, type Found, seesCity } from "../ground/rights";
import type { City } from "../ground/world";
import { businessDate } from "../workday/days";
import { type Duel, duelBaseline } from "./duel";
import { duelById, duelsOn } from "./records";

const COMMAND = { name: "arena.command", conflictCode: "ARENA_CONFLICT" };

/** Whoever names no city looks for photographers of any. */
function rivalsOf({ world }: Call, city: City | null): City[] {
  return citiesInUse(world).filter(({ currencyCode }) => !city || currencyCode === city.currencyCode);
}

/** The asked day and the current day of each of the cities, by default of those that may compete with the asked one. */
export function arenaSources(
  call: Call,
  asked: { city: City | null; date?: string },
  { cities = rivalsOf(call, asked.city), readOnly = false } = {},
): ArenaSources {
  const days = cities.map((city) => ({ city, date: businessDate(city) }));
  const currentDates = Object.fromEntries(days.map(({ city, date }) => [city.code, date]));
  const { city: askedCity, date: askedDate } = asked;
  if (askedCity && askedDate && askedDate !== currentDates[askedCity.code])
    days.push({ city: askedCity, date: askedDate });
  return {
    offlineOperations: leaseOf(call, askedCity ?? "all", { readOnly }),
    offlineArenaDays: days.map(({ city, date }) => ({
      city: city.code,
      businessDate: date,
      duelCount: duelsOn(city, date).length,
      _offlineOperations: seesCity(call.account, city) ? leaseOf(call, city, { readOnly }) : undefined,
    })),
    offlineArenaCurrentDates: currentDates,
  };
}

/** It compares no baseline: a colleague's duel on the same day is no reason to refuse this one, only a broken rule is. */
export const duelCreation: Operation<Found> = {
  ...COMMAND,
  entityKey: () => /^arena-create:(photo|city)_(pair|group):/,
  baseline: null,
  created: (reply, { world }) => duelBaseline(duelById(world, reply.id)),
};

export const duelAction: Operation<{ duel: Duel }> = {
  ...COMMAND,
  entityKey: ({ duel }) => `arena:${duel.kind}:${duel.id}`,
  baseline: ({ duel }) => duelBaseline(duel),
};

/**
 * A command that a rule refuses is a conflict, which no device sends again. Repeated once the obstacle has gone, it would
 * stake salaries on a score that nobody has reviewed.
 */
export function duelReply(command: () => Duel): DuelCommandReply {
  try {
    const { id, kind, status } = command();
    return { ok: true, id, kind, status };
  } catch (error) {
    if (!(error instanceof Refusal) || error.status !== 409) throw error;
    throw new Refusal(409, error.message, { ...error.fields, conflict: true });
  }
}
