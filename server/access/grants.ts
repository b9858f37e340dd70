// Cities that somebody has only for a while, or only as long as a city's team names them. What a person has without
// a grant is theirs, and no grant takes it away.
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { noteTerms } from "../cities/handovers";
import type { DueWork } from "../ground/due-work";
import { worldRecords } from "../ground/records";
import type { Account, City, World } from "../ground/world";

export interface Grant {
  account: Account;
  city: City;
  /** The last business day, whose night belongs to it; empty for as long as its source stands. */
  expiresOn: string;
  /** What gave it. A city that two of them give stays until the later end. */
  source: "team" | "person";
  /** Who gave it, where a person did. */
  by?: string;
}

export const grantsOf = worldRecords("access.grants", (): { all: Grant[] } => ({ all: [] }));

function change(account: Account, cities: string[]): void {
  account.cities = cities;
  account.accessRevision = (account.accessRevision ?? 0) + 1;
}

/** Whoever stands in for a colleague closes the last day after midnight. */
export const hasEnded = ({ city, expiresOn }: Pick<Grant, "city" | "expiresOn">, now: number) =>
  expiresOn !== "" && expiresOn < cityOperationalDateIso(city.timezone, new Date(now));

const isSame = (grant: Grant, account: Account, city: City) => grant.account === account && grant.city === city;

export function giveCity(world: World, grant: Grant): void {
  const { account, city } = grant;
  if (hasEnded(grant, world.now())) {
    takeCityBack(world, account, city, grant.source);
    return;
  }
  const grants = grantsOf(world);
  const isHeld = account.cities.includes(city.code);
  if (isHeld && !grants.all.some((each) => isSame(each, account, city))) return;
  grants.all = [...grants.all.filter((each) => !isSame(each, account, city) || each.source !== grant.source), grant];
  if (!isHeld) change(account, [...account.cities, city.code]);
}

export function takeCityBack(world: World, account: Account, city: City, source: Grant["source"]): void {
  const grants = grantsOf(world);
  const own = grants.all.filter((each) => isSame(each, account, city));
  const left = own.filter((each) => each.source !== source);
  if (left.length === own.length) return;
  grants.all = grants.all.filter((each) => !own.includes(each) || left.includes(each));
  if (left.length) return;
  noteTerms(city);
  change(
    account,
    account.cities.filter((code) => code !== city.code),
  );
}

/**
 * Somebody has set the person's cities by hand. What they added or took away is no grant's business any more: else a
 * city given for good would go on the day on which an old grant ends.
 */
export function settleGrants(world: World, account: Account, before: readonly string[]): void {
  const grants = grantsOf(world);
  const isUntouched = ({ code }: City) => before.includes(code) && account.cities.includes(code);
  grants.all = grants.all.filter((grant) => grant.account !== account || isUntouched(grant.city));
}

export function lentCitiesOf(world: World, account: Account): string[] {
  return grantsOf(world).all.flatMap((grant) => (grant.account === account ? grant.city.code : []));
}

/** A person's cities that end some day. */
export function temporaryCitiesOf(world: World, account: Account): string[] {
  const own = grantsOf(world).all.filter(
    (grant) => grant.account === account && account.cities.includes(grant.city.code),
  );
  const lasting = own.filter(({ expiresOn }) => !expiresOn).map(({ city }) => city);
  return [...new Set(own.filter(({ city }) => !lasting.includes(city)).map(({ city }) => city.code))];
}

/** The last business day of a city that the person has only for a while; empty for any other. */
export function lentUntil(world: World, account: Account, city: City): string {
  if (!temporaryCitiesOf(world, account).includes(city.code)) return "";
  const own = grantsOf(world).all.filter((grant) => isSame(grant, account, city));
  return (
    own
      .map(({ expiresOn }) => expiresOn)
      .sort()
      .at(-1) ?? ""
  );
}

/** Without them, unless nothing else is left. A second city that was only lent makes nobody a regional manager. */
export function lastingSelf(world: World, account: Account): Account {
  const lent = temporaryCitiesOf(world, account);
  const lasting = account.cities.filter((code) => !lent.includes(code));
  return { ...account, cities: lasting.length ? lasting : account.cities.slice(0, 1) };
}

export const expiringGrants: DueWork = {
  name: "temporary cities",
  everyMs: 60_000,
  run({ world }) {
    for (const grant of grantsOf(world).all) {
      if (hasEnded(grant, world.now())) takeCityBack(world, grant.account, grant.city, grant.source);
    }
  },
};
