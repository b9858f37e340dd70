// Settings of the whole network. `ops-settings-routes.ts` is how its owner changes them.
import type { OpsSettings } from "../../contracts/rates";
import { worldRecords } from "../ground/records";
import { isApprover, isManagement, type Right } from "../ground/rights";

/**
 * Each row's `factory` lies within its own `least` and `most`, so a new record starts in range.
 * Keep that true when a bound is moved.
 */
interface Setting {
  label: string;
  factory: number;
  least: number;
  most: number;
}

/**
 * One ceiling for the three bonus amounts. `sborBonusRub` is a threshold, so it has a higher bound
 * of its own.
 */
const MAX_BONUS = 100_000;

/** 0 switches a bonus rule, the regional manager's share or the target off. */
export const SETTINGS: Record<keyof OpsSettings, Setting> = {
  checksSilenceMin: { label: "Порог тишины", factory: 90, least: 15, most: 1440 },
  checksSilenceFrom: { label: "Начало окна", factory: 11, least: 0, most: 24 },
  checksSilenceTill: { label: "Конец окна", factory: 21, least: 0, most: 24 },
  newCityAdminPct: { label: "Доля админа", factory: 35, least: 0, most: 100 },
  newCityRegionalPct: { label: "Доля регионала", factory: 0, least: 0, most: 100 },
  traineeBonus: { label: "Бонус за стажировку", factory: 0, least: 0, most: MAX_BONUS },
  shiftsBonusN: { label: "Порог смен", factory: 0, least: 0, most: 62 },
  shiftsBonusAmount: { label: "Бонус за смены", factory: 0, least: 0, most: MAX_BONUS },
  sborBonusRub: { label: "Порог сбора", factory: 0, least: 0, most: 100_000_000 },
  sborBonusAmount: { label: "Бонус за сбор", factory: 0, least: 0, most: MAX_BONUS },
  cashPaceTargetMinor: { label: "Цель сети", factory: 0, least: 0, most: 100_000_000_000 },
};

/**
 * The cast holds because SETTINGS needs a row for each key of OpsSettings: a new key does not
 * compile until it has one.
 */
export const NAMES = Object.keys(SETTINGS) as (keyof OpsSettings)[];

/**
 * The starting record is built from the table, so a new row brings its default along.
 * `fromEntries` loses the key names, hence the cast.
 */
export const opsSettingsOf = worldRecords(
  "home.opsSettings",
  () => Object.fromEntries(NAMES.map((name) => [name, SETTINGS[name].factory])) as unknown as OpsSettings,
);

/**
 * The flag has to be exactly true: an absent one refuses, and so does a set one on an account
 * outside management.
 */
export const setsOperations: Right = (account) => isManagement(account) && account.rights.is_owner === true;
/** The network's target is also set by the owner's partner. */
export const setsTarget: Right = (account) => setsOperations(account) || isApprover(account);
