// What a person wants to hear of: their own choice, else their role's preset, else the factory's.
import type { AccountRole } from "../../contracts/account-access";
import type { NotificationChannels, NotificationExtras, NotificationPrefItem } from "../../contracts/notifications";
import { cityWallClock } from "../../lib/domain/dates";
import { DEFAULT_CITY } from "../../lib/settings";
import type { StoredNotice } from "../ground/notifications";
import { worldRecords } from "../ground/records";
import { roleOf, visibleCities } from "../ground/rights";
import type { Account, World } from "../ground/world";
import { factoryChannels, kindOf, kindsOf } from "./kinds";

const EXTRAS: NotificationExtras = {
  quietHours: { enabled: false, from: "23:00", to: "09:00" },
  dailyDigest: { enabled: false, time: "09:00" },
  belowPlanAlert: { enabled: false, threshold: null },
};

const choices = worldRecords("notifications.choices", () => ({
  /** By role or account, and kind. */
  channels: new Map<string, NotificationChannels>(),
  extras: new Map<string, NotificationExtras>(),
}));

const slotOf = (owner: AccountRole | Account, kind: string) =>
  `${typeof owner === "string" ? owner : owner.accountId} ${kind}`;

export function choose(world: World, owner: AccountRole | Account, channels: readonly NotificationChannels[]): void {
  for (const one of channels) choices(world).channels.set(slotOf(owner, one.kind), one);
}

function channelsFor(world: World, owner: AccountRole | Account, name: string): NotificationChannels {
  const kind = kindOf(name) ?? { kind: name, label: name, templates: [] };
  const { channels } = choices(world);
  const preset = channels.get(slotOf(typeof owner === "string" ? owner : roleOf(owner), name));
  return channels.get(slotOf(owner, name)) ?? preset ?? factoryChannels(kind);
}

export function channelRows(world: World, owner: AccountRole | Account): NotificationPrefItem[] {
  const role = typeof owner === "string" ? owner : roleOf(owner);
  return kindsOf(role).map(({ kind, label }) => ({ ...channelsFor(world, owner, kind), label }));
}

export function extrasOf(world: World, { accountId }: Account): NotificationExtras {
  return choices(world).extras.get(accountId) ?? EXTRAS;
}

export function chooseExtras(world: World, { accountId }: Account, extras: NotificationExtras): void {
  choices(world).extras.set(accountId, extras);
}

/** A person's hours are those of their first city. */
export function zoneOf(world: World, account: Account): string {
  const [{ timezone } = DEFAULT_CITY] = visibleCities(world, account);
  return timezone;
}

/** A shortfall is told only to those who switched the alert on, from their own threshold. */
function isWanted(world: World, account: Account, { kind, values }: StoredNotice): boolean {
  if (kind !== "plan_below") return true;
  const { enabled, threshold } = extrasOf(world, account).belowPlanAlert;
  return enabled && Number(values.percent) >= (threshold ?? 0);
}

export function isInBell(world: World, account: Account, notice: StoredNotice): boolean {
  if (notice.asked) return true;
  return isWanted(world, account, notice) && channelsFor(world, account, notice.kind).inApp;
}

function isQuiet(world: World, account: Account): boolean {
  const { enabled, from, to } = extrasOf(world, account).quietHours;
  const { time } = cityWallClock(zoneOf(world, account), new Date(world.now()));
  if (!enabled) return false;
  return from <= to ? from <= time && time < to : from <= time || time < to;
}

/** Held back pushes are not sent later: the bell has them. */
export function isPushedNow(world: World, account: Account, notice: StoredNotice): boolean {
  if (notice.asked === "now") return true;
  if (isQuiet(world, account)) return false;
  if (notice.asked) return true;
  // A reminder is for its own minute, and worth nothing in the next day's digest.
  const isHeldForDigest = extrasOf(world, account).dailyDigest.enabled && notice.kind !== "reminder";
  return !isHeldForDigest && isWanted(world, account, notice) && channelsFor(world, account, notice.kind).push;
}
