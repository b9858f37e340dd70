import { Hono } from "hono";
import { asNumber, asText } from "../../lib/parse";
import { findAccount } from "../account/credentials";
import { type Body, Refusal, readBody, type Scope } from "../ground/http";
import { writeOnce } from "../ground/idempotency";
import { raiseCursor } from "../ground/live-cursor";
import { demand, demandCity, isManagement, visibleCities } from "../ground/rights";
import type { City, World } from "../ground/world";

const USUAL_ADMIN_SHARE = 0.35;

export function effectiveShares({ shares }: Pick<City, "shares">): City["shares"] {
  return { ...shares, admin: shares.admin || USUAL_ADMIN_SHARE };
}

function cityRecord(city: City) {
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
  const share = value === undefined ? current : asNumber(value, -1);
  if (share < 0 || share > 1) throw new Refusal(400, "Доля должна быть числом от 0 до 100%");
  return share;
}

function readUsername(value: unknown, current: string): string {
  const username = value === undefined ? current : asText(value).trim().replace(/^@+/, "");
  if (!/^\w{0,32}$/.test(username)) throw new Refusal(400, "Ник в Telegram — латинские буквы, цифры и подчёркивания");
  return username;
}

function readSettings(body: Body, city: City) {
  const title = asText(body.title ?? city.title).trim();
  if (!title) throw new Refusal(400, "Укажи название города");
  return {
    title,
    shares: {
      admin: readShare(body.admin_pct, city.shares.admin),
      regional: readShare(body.regional_pct, city.shares.regional),
      regionalDirector: readShare(body.regional_director_pct, city.shares.regionalDirector),
    },
    regionalTelegram: readUsername(body.regional_tg, city.regionalTelegram),
    regionalDirectorTelegram: readUsername(body.regional_director_tg, city.regionalDirectorTelegram),
  };
}

export const cityRoutes = new Hono<Scope>()
  .get("/cities", (call) => {
    const { world, account } = call.var;
    const cities = visibleCities(world, account).map((city) => ({
      ...cityRecord(city),
      is_active: true,
      ...(isManagement(account) && citySettings(world, city)),
    }));
    return call.json({ ok: true, cities });
  })
  .patch("/cities/:id", async (call) => {
    const { world, account } = call.var;
    demand(account.rights.is_admin);
    const city = world.cities.find(({ id }) => id === call.req.param("id"));
    if (!city) throw new Refusal(404, "Город не найден");
    demandCity(call, city);
    const body = await readBody(call);
    return writeOnce(call, body, () => {
      Object.assign(city, readSettings(body, city));
      raiseCursor(world, city);
      const settings = citySettings(world, city);
      return {
        ok: true,
        city: { ...cityRecord(city), is_active: true, ...settings },
        regional: { resolved: settings.regional_tg_resolved },
        regionalDirector: { resolved: settings.regional_director_tg_resolved },
      };
    });
  });
