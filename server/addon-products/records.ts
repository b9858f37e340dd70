// One catalogue for the whole network. What a city sells, and on which terms, is derived from it at every use.
import type {
  AddonCategory,
  AddonOverrides,
  AddonProductHistoryEntry,
  AddonProductValues,
  AddonTerms,
} from "../../contracts/addon-catalogue";
import type { AddonProduct } from "../../contracts/addons";
import { ADDON_CATEGORY_LABELS, termsBy } from "../../lib/domain/addon-catalogue";
import { DEFAULT_CITY } from "../../lib/settings";
import type { StoredFile } from "../ground/files";
import { cityRecords, worldRecords } from "../ground/records";
import type { City } from "../ground/world";
import { seedCatalogue } from "./seed";

/** The network's prices are in this country's currency, and its cities inherit them. */
export const NETWORK_COUNTRY = "RU";

export interface CitySetting {
  enabled: boolean;
  overrides: AddonOverrides;
}

export interface ProductCard extends AddonProductValues {
  id: string;
  active: boolean;
  revision: number;
  /** By city code; only an instant photo has any. */
  cities: Record<string, CitySetting>;
  image?: StoredFile;
  /** Oldest first; never empty. */
  history: AddonProductHistoryEntry[];
  /** What it sold by before each change, oldest first. */
  earlier: { until: number; terms: Terms }[];
}

/** All that a sale takes from the card. */
type Terms = AddonTerms & Pick<ProductCard, "cities">;

/** A product as one city sells it. */
export interface Product extends AddonProduct {
  category: AddonCategory;
  commissionPct: number;
  /** What one unit costs the company. */
  costMinor: number;
}

export const catalogueOf = worldRecords("addon-products.catalogue", seedCatalogue);

/** Whether the card is connected to the city, archived or not. */
export function isEnabledIn(card: ProductCard, city: City): boolean {
  if (card.category === "keychain") return city.code === DEFAULT_CITY.code;
  return card.cities[city.code]?.enabled ?? city.countryCode === NETWORK_COUNTRY;
}

export function imageUrlOf({ id, image }: ProductCard): string {
  return image ? `/api/addon-products/${id}/image?v=${image.id}` : "";
}

function soldIn(card: ProductCard, city: City): Product {
  const term = (name: keyof AddonTerms) => card.cities[city.code]?.overrides[name] ?? card[name];
  return {
    id: card.id,
    name: card.name,
    category: card.category,
    category_label: ADDON_CATEGORY_LABELS[card.category],
    image_url: imageUrlOf(card),
    recommended_price_minor: term("recommended_price_minor"),
    alert_price_minor: term("alert_price_minor"),
    commissionPct: term("commission_pct"),
    costMinor: term("cost_minor"),
  };
}

function offeredIn(cards: readonly ProductCard[], city: City): Product[] {
  return cards.filter((card) => card.active && isEnabledIn(card, city)).map((card) => soldIn(card, city));
}

export function presentTermsOf(card: ProductCard): Terms {
  return { ...termsBy((term) => card[term]), cities: card.cities };
}

/** On the terms of that moment: a sale may have waited on a phone while the card was changed. */
export function soldAt(card: ProductCard, city: City, moment: number): Product {
  const { terms } = card.earlier.find(({ until }) => moment < until) ?? {};
  return soldIn({ ...card, ...terms }, city);
}

/** What may be issued in the city now. */
export function productsOf(city: City): Product[] {
  return offeredIn(catalogueOf(city.world), city);
}

/** What history was sold from: a list of its own, which no change of the catalogue reaches. */
export const seededProducts = cityRecords("addon-products.seededProducts", (city) =>
  offeredIn(seedCatalogue(city.world), city),
);
