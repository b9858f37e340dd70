/*
 * Turns raw server replies into the typed catalogue, product and history records of the screen.
 * Each value passes through a parser by type, so the rest of the screen does not meet raw JSON.
 * `parseValues` is shared: a product and both sides of a history entry hold the same name,
 * category and terms.
 */
import type {
  AddonCatalogue,
  AddonProductHistoryEntry,
  AddonProductValues,
  CatalogueProduct,
} from "../../contracts/addon-catalogue";
import type { Reply } from "../../contracts/reply";
import { termsBy } from "../../lib/domain/addon-catalogue";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../lib/parse";

type Fields = Record<string, unknown>;

/**
 * Any category other than `instant_photo`, a missing one included, is read as `keychain`.
 */
function parseValues(values: Fields): AddonProductValues {
  const category = values.category === "instant_photo" ? "instant_photo" : "keychain";
  return { name: asText(values.name), category, ...termsBy((term) => asNumber(values[term])) };
}

/**
 * Flags are read strictly: `active` needs a real `true`. A missing country becomes "RU".
 */
export function parseProduct(item: Fields): CatalogueProduct {
  return {
    id: asText(item.id),
    ...parseValues(item),
    active: item.active === true,
    revision: asNumber(item.revision),
    scope: asText(item.scope),
    enabled_city_count: asNumber(item.enabled_city_count),
    country_code: asText(item.country_code) || "RU",
    city_settings: asRecords(item.city_settings).map((setting) => {
      // An override of null or a missing one stays null, which is not the same as 0. `inherited`
      // is true unless the reply says `false`.
      const own = asRecord(setting.overrides);
      return {
        code: asText(setting.code),
        enabled: setting.enabled === true,
        inherited: setting.inherited !== false,
        overrides: termsBy((term) => ((own[term] ?? null) === null ? null : asNumber(own[term]))),
      };
    }),
    image_url: asText(item.image_url),
    updated_at: asText(item.updated_at),
    updated_by_name: asText(item.updated_by_name),
  };
}

export function parseCatalogue(reply: Reply): AddonCatalogue {
  const items = asRecords(reply.items).map(parseProduct);
  // Counted here only as a fallback for the summary. `??` lets a 0 from the server stand, even if
  // the items would give another count.
  const active = items.filter((item) => item.active);
  const summary = asRecord(reply.summary);
  return {
    items,
    cities: asRecords(reply.cities).map((city) => ({
      code: asText(city.code),
      title: asText(city.title),
      country_code: asText(city.country_code) || "RU",
      currency_code: asText(city.currency_code) || "RUB",
    })),
    summary: {
      active: asNumber(summary.active ?? active.length),
      instant_photos: asNumber(
        summary.instant_photos ?? active.filter(({ category }) => category === "instant_photo").length,
      ),
      enabled_cities: asNumber(summary.enabled_cities),
    },
  };
}

/**
 * `before` is null where the entry has no record of it, and the timeline then tells the starting
 * terms instead of a comparison.
 */
export function parseHistory(reply: Reply): AddonProductHistoryEntry[] {
  return asRecords(reply.history).map((entry) => ({
    action: asText(entry.action),
    before: isRecord(entry.before) ? parseValues(entry.before) : null,
    after: parseValues(asRecord(entry.after)),
    created_at: asText(entry.created_at),
    actor_name: asText(entry.actor_name),
  }));
}
