import type { SignedInProfile } from "../../contracts/profile";
import type { CityChats, RateConfig, RateValues } from "../../contracts/rates";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../lib/parse";

/** A share that the server does not name is NaN: its field stays empty. */
function valuesIn(source: Record<string, unknown>): RateValues {
  const numbersIn = (list: unknown[]) => list.map((value) => asNumber(value, Number.NaN));
  const lists = (record: unknown) =>
    Object.entries(asRecord(record)).flatMap(([level, list]) =>
      Array.isArray(list) ? [[level, numbersIn(list)]] : [],
    );
  const bounds = lists(source.bounds).filter(([, pair]) => pair?.length === 2);
  return {
    tiers: Object.fromEntries(lists(source.tiers)),
    bounds: Object.fromEntries(bounds),
    trainee: asNumber(source.trainee, Number.NaN),
  };
}

/** Nothing for a reply without rates: some servers answer a save with no more than that it is done. */
export function parseRates(reply: Record<string, unknown>): RateConfig | undefined {
  if (!isRecord(reply.tiers)) return undefined;
  return { ...(reply as unknown as RateConfig), ...valuesIn(reply), defaults: valuesIn(asRecord(reply.defaults)) };
}

export function readRateConfig(reply: Record<string, unknown>): RateConfig {
  const config = parseRates(reply);
  if (!config) throw new Error("Не удалось загрузить ставки");
  return config;
}

export function parseChats(cities: unknown): CityChats[] {
  return asRecords(cities).map((city) => ({
    key: asText(city.key),
    title: asText(city.title),
    adminChat: asText(city.adminChat),
    workChat: asText(city.workChat),
    adminTitle: asText(city.adminTitle),
    workTitle: asText(city.workTitle),
  }));
}

/** A server that does not say who may save them judges each save. */
export function mayEdit({ canEdit }: { canEdit?: boolean }, profile: SignedInProfile | null): boolean {
  return canEdit !== false && !isReadOnlyProfile(profile ?? {});
}
