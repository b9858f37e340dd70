// Salary rates and the network's operations settings, as their forms read and write them.

export interface RateValues {
  /** By level letter, in whole percents of a shift's takings (12.5 is 12.5 %): one value, or one per bracket. */
  tiers: Record<string, number[]>;
  /** Whole units of currency, rising. */
  bounds: Record<string, [lower: number, upper: number]>;
  /** The trainer's share of first-day shifts, in percents. */
  trainee: number;
}

/**
 * GET and POST /api/rates; with `city`, that city's own. A save may hold a part of the values. Its `before` are the
 * values that its form was drawn from: when they have changed since, the answer is a 409 with the `current` ones.
 */
export interface RateConfig extends RateValues {
  ok: true;
  /** The factory values; in a city of another currency, its own. */
  defaults: RateValues;
  /** False for who may only look. Where it is left out, a save is for the server to judge. */
  canEdit?: boolean;
}

/** GET and POST /api/ops-settings. Null in a save restores the factory value; what is left out stays. `before` as above. */
export interface OpsSettings {
  checksSilenceMin: number;
  checksSilenceFrom: number;
  checksSilenceTill: number;
  newCityAdminPct: number;
  newCityRegionalPct: number;
  traineeBonus: number;
  shiftsBonusN: number;
  shiftsBonusAmount: number;
  sborBonusRub: number;
  sborBonusAmount: number;
  /** Kopecks; set on Home. */
  cashPaceTargetMinor: number;
}

/** `inheriting` are the cities that work by `newCityAdminPct`, having no share of their own, and whom that pays. */
export interface OpsSettingsReply extends OpsSettings {
  ok: true;
  canEdit?: boolean;
  inheriting?: { city: string; leader: string }[];
}

export interface CityChats {
  /** The city's code. */
  key: string;
  title: string;
  /** "-100…", with ":" and a topic where there is one; empty for none. */
  adminChat: string;
  workChat: string;
  adminTitle: string;
  workTitle: string;
}

/** GET /api/admin/tg-chats?titles=0|1 */
export interface CityChatsReply {
  ok: true;
  note: string;
  cities: CityChats[];
}
