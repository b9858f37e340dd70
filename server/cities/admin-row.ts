/*
 * Builds the management row of a city and wraps it in the reply to a write. `adminRow` gathers the
 * city's own fields, shares, rent, provisioning and managers; `cityReply` takes its flags from
 * that row, so the two agree. The managers and own shares are worked out for the account that
 * asks, so a row belongs to one call. `cityBaseline` yields a smaller set of fields, which goes
 * along as `_offlineCurrent`.
 */
import type { AdminCity, CityManager, CityWriteReply } from "../../contracts/cities";
import type { CityRecord } from "../../contracts/city";
import { mayChangeAccess } from "../access/accounts";
import { accessRevisionFor } from "../access/routes";
import { findAccount } from "../account/credentials";
import type { Call } from "../ground/call";
import { actorRefOf } from "../ground/profile";
import { isManagement, roleOf, seesCity } from "../ground/rights";
import type { Account, City, World } from "../ground/world";
import { leaderOf } from "./leaders";
import { ownShareFields } from "./own-pay";
import { provisioningOf } from "./provisioning";
import { rentOf } from "./rent";
import { effectiveShares } from "./shares";
import { teamOf } from "./team";
import { templateOf } from "./template";

export function cityRecord(city: City): CityRecord {
  const { id, code, title, timezone, locale } = city;
  return { id, code, title, timezone, locale, currency_code: city.currencyCode, country_code: city.countryCode };
}

function hasSignedIn(world: World, username: string): boolean {
  const account = findAccount(world, username);
  return world.sessions.some((session) => session.account === account);
}

/**
 * The `_pct` fields hold the shares as set. For the two regional ones a share of 0 becomes null in
 * `_eff`, while the administrator's goes through `effectiveShares`.
 */
export function citySettings(city: City) {
  const { world, shares, regionalTelegram, regionalDirectorTelegram } = city;
  return {
    admin_pct: shares.admin,
    admin_eff: effectiveShares(city).admin,
    regional_pct: shares.regional,
    regional_eff: shares.regional || null,
    regional_director_pct: shares.regionalDirector,
    regional_director_eff: shares.regionalDirector || null,
    regional_tg: regionalTelegram,
    regional_tg_resolved: hasSignedIn(world, regionalTelegram),
    regional_director_tg: regionalDirectorTelegram,
    regional_director_tg_resolved: hasSignedIn(world, regionalDirectorTelegram),
  };
}

/** What a queued change compares. Rent and provisioning move by themselves, and stay out. */
export function cityBaseline(city: City) {
  const { id, code, title, timezone, countryCode, shares, isArchived, world } = city;
  // Members of the template come first and are marked, so they can be told from the city's own
  // team.
  const permanent = templateOf(world).template.members.map((member) => ({ ...member, source: "template" }));
  // `shares` is copied, so a later change to the city's shares does not alter a baseline already
  // built.
  return {
    city: { id, code, title, timezone, country_code: countryCode, is_active: !isArchived, shares: { ...shares } },
    team: [...permanent, ...teamOf(city).items],
  };
}

/**
 * `managersOf` shows a role missing here as `full_admin`, so a new, lesser role must be added or
 * it will appear as full access.
 */
const ROLES = { regional: "regional", observer: "viewer", admin: "city_lead", manager: "city_lead" } as const;

function managersOf({ world, account: actor }: Call, city: City): CityManager[] {
  const managers = world.accounts.filter(
    (account) => !account.isClosed && isManagement(account) && seesCity(account, city),
  );
  // `protected` is partly judged for the caller: an account that can view everything is protected
  // from anyone, another only from those who may not change its access.
  return managers.map((account: Account): CityManager => {
    const role = roleOf(account);
    return {
      accountKey: actorRefOf(account),
      full_name: account.fullName,
      username: account.login,
      avatarUrl: "",
      role: role in ROLES ? ROLES[role as keyof typeof ROLES] : "full_admin",
      accessVerified: true,
      protected: account.rights.can_view_all === true || !mayChangeAccess(world, actor, account),
      accessRevision: accessRevisionFor(actor, account),
      leads: leaderOf(city) === account,
    };
  });
}

export function adminRow(call: Call, city: City): AdminCity {
  // A rent amount of 0 stays 0, since `??` replaces only null and undefined, while a deposit of 0
  // becomes an empty string through `||`.
  const { enabled, day, amount, address, deposit, revision } = rentOf(city);
  return {
    ...cityRecord(city),
    id: city.id,
    is_active: !city.isArchived,
    has_sheet: false,
    ...citySettings(city),
    own_shares: ownShareFields(call.account, city),
    rent_enabled: enabled,
    rent_day: day ?? "",
    rent_amount: amount ?? "",
    rent_address: address,
    rent_deposit: deposit || "",
    rent_revision: revision,
    ...provisioningOf(city),
    managers: managersOf(call, city),
    _offlineCurrent: cityBaseline(city),
  };
}

export function cityReply(call: Call, city: City): CityWriteReply {
  const row = adminRow(call, city);
  return {
    ok: true,
    city: row,
    regional: { resolved: row.regional_tg_resolved },
    regionalDirector: { resolved: row.regional_director_tg_resolved },
    rent: rentOf(city),
    provision: row.provision,
  };
}
