import type { CityRecord } from "../../contracts/city";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { findAccount } from "../account/credentials";
import { auditTrail } from "../ground/audit";
import { decimalOf, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { recordById } from "../ground/records";
import { isAdministrator, isManagement, isSignedIn, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { effectiveShares } from "./shares";

const cityTrail = auditTrail<City>({
  entity: "city",
  right: isAdministrator,
  describe: (city) => ({
    id: city.id,
    city,
    fields: {
      name: city.title,
      adminPct: city.shares.admin,
      regionalPct: city.shares.regional,
      regionalDirectorPct: city.shares.regionalDirector,
      regionalTelegram: city.regionalTelegram,
      regionalDirectorTelegram: city.regionalDirectorTelegram,
    },
    target: { route: "settings", recordLabel: city.title },
  }),
});

function cityRecord(city: City): CityRecord {
  const { id, code, title, timezone, locale } = city;
  return { id, code, title, timezone, locale, currency_code: city.currencyCode, country_code: city.countryCode };
}

function hasSignedIn(world: World, username: string): boolean {
  const account = findAccount(world, username);
  return world.sessions.some((session) => session.account === account);
}

function citySettings(world: World, city: City) {
  const { shares, regionalTelegram, regionalDirectorTelegram } = city;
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

function readShare(value: unknown, current: number): number {
  const share = value === undefined ? current : decimalOf(value);
  if (!(share >= 0 && share <= 1)) throw new Refusal(400, "Доля должна быть числом от 0 до 100%");
  return share;
}

function readShares(body: Body, { shares: current, world }: City): City["shares"] {
  const shares = {
    admin: readShare(body.admin_pct, current.admin),
    regional: readShare(body.regional_pct, current.regional),
    regionalDirector: readShare(body.regional_director_pct, current.regionalDirector),
  };
  // Rounded, because fractions that make exactly 1 on paper can add up to a hair more.
  const total = sumOf(Object.values(effectiveShares({ shares, world })), (share) => share);
  if (Number(total.toFixed(9)) > 1) throw new Refusal(400, "Доли города в сумме не могут быть больше 100%");
  return shares;
}

function readUsername(value: unknown, current: string): string {
  const username = value === undefined ? current : asText(value).trim().replace(/^@+/, "");
  if (!/^\w{0,32}$/.test(username)) throw new Refusal(400, "Ник в Telegram — латинские буквы, цифры и подчёркивания");
  return username;
}

function readSettings(body: Body, city: City) {
  const title = readText(body.title ?? city.title, "Название города", 80).trim();
  if (!title) throw new Refusal(400, "Укажи название города");
  return {
    title,
    shares: readShares(body, city),
    regionalTelegram: readUsername(body.regional_tg, city.regionalTelegram),
    regionalDirectorTelegram: readUsername(body.regional_director_tg, city.regionalDirectorTelegram),
  };
}

export const routes = [
  read("GET /api/cities", {
    who: isSignedIn,
    find: noCity,
    reply({ world, account }) {
      const cities = visibleCities(world, account).map((city) => ({
        ...cityRecord(city),
        is_active: true,
        ...(isManagement(account) && citySettings(world, city)),
      }));
      return { ok: true, cities };
    },
  }),
  write("PATCH /api/cities/:id", {
    who: isAdministrator,
    find: (call) => recordById(call, (city) => [city], "Город не найден"),
    apply(call, { city }) {
      const wanted = readSettings(call.input, city);
      const action = isCanonicallyEqual(wanted.shares, city.shares) ? "city.update" : "dir_config.update";
      cityTrail.changed(call, city, { action }, () => Object.assign(city, wanted));
      const settings = citySettings(call.world, city);
      return {
        ok: true,
        city: { ...cityRecord(city), is_active: true, ...settings },
        regional: { resolved: settings.regional_tg_resolved },
        regionalDirector: { resolved: settings.regional_director_tg_resolved },
      };
    },
  }),
];
