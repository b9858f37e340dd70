/** The network's catalogue of add-on products. Money is in minor units. */

export type AddonCategory = "keychain" | "instant_photo";

export interface AddonTerms {
  cost_minor: number;
  recommended_price_minor: number;
  /** A unit sold below it is flagged. */
  alert_price_minor: number;
  commission_pct: number;
}

/** Null where the city takes the network's value. */
export type AddonOverrides = Record<keyof AddonTerms, number | null>;

export interface AddonCitySetting {
  code: string;
  enabled: boolean;
  inherited: boolean;
  overrides: AddonOverrides;
}

export interface AddonCitySettingInput extends AddonOverrides {
  city_code: string;
  enabled: boolean;
}

export interface AddonProductValues extends AddonTerms {
  name: string;
  category: AddonCategory;
}

export interface CatalogueProduct extends AddonProductValues {
  id: string;
  active: boolean;
  revision: number;
  /** "network", or "city" for what only the default city sells. */
  scope: string;
  enabled_city_count: number;
  country_code: string;
  city_settings: AddonCitySetting[];
  image_url: string;
  /** UTC, "YYYY-MM-DD HH:MM:SS". */
  updated_at: string;
  updated_by_name: string;
}

export interface AddonProductWrite extends AddonProductValues {
  active: boolean;
  city_settings?: AddonCitySettingInput[];
}

export interface AddonCatalogCity {
  code: string;
  title: string;
  country_code: string;
  currency_code: string;
}

export interface AddonCatalogue {
  items: CatalogueProduct[];
  cities: AddonCatalogCity[];
  summary: { active: number; instant_photos: number; enabled_cities: number };
}

export interface AddonProductHistoryEntry {
  action: string;
  before: AddonProductValues | null;
  after: AddonProductValues;
  created_at: string;
  actor_name: string;
}
