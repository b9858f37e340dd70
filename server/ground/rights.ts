// 403 means "this right is missing or was withdrawn" and nothing else: the client erases its saved reads on it.
import type { AccountRole } from "../../contracts/account-access";
import { accountRoleOf } from "../../lib/domain/account-roles";
import { asText } from "../../lib/parse";
import { HOSTS } from "../../lib/settings";
import { type Call, Refusal } from "./http";
import type { Account, City, World } from "./world";

export function demand(allowed: boolean | undefined, message = "Недостаточно прав"): void {
  if (!allowed) throw new Refusal(403, message, { code: "FORBIDDEN" });
}

export function roleOf({ role, rights }: Account): AccountRole {
  return accountRoleOf({ role, ...rights });
}

export function seesCity(account: Account, city: City): boolean {
  return account.rights.can_view_all === true || account.cities.includes(city.code);
}

export function visibleCities(world: World, account: Account): City[] {
  return world.cities.filter((city) => seesCity(account, city));
}

export function demandCity(call: Call, city: City): void {
  demand(seesCity(call.var.account, city), "Нет доступа к этому городу");
}

/** The city of this code, for anybody who belongs to it: photographers and recruiters too. */
export function ownCity(call: Call, code: unknown): City {
  const wanted = asText(code).trim().toLowerCase();
  if (!wanted) throw new Refusal(400, "Не указан город");
  const city = call.var.world.cities.find((known) => known.code === wanted);
  if (!city) throw new Refusal(404, "Город не найден");
  demandCity(call, city);
  return city;
}

/** Managers and observers: everybody but photographers and recruiters. */
export function isManagement(account: Account): boolean {
  return account.role !== "employee" && !account.rights.hiring_only;
}

/** The city of this code, for those who may see its money. */
export function managedCity(call: Call, code: unknown): City {
  demand(isManagement(call.var.account));
  return ownCity(call, code);
}

function isRead(call: Call): boolean {
  return ["GET", "HEAD"].includes(call.req.method);
}

const OWN_ORIGINS = [HOSTS.primaryOrigin, `https://${HOSTS.gatewayHost}`];

/** The cookie is also sent for a page on another port or subdomain, which could then write in the person's name. */
export function demandOwnPage(call: Call): void {
  const origin = call.req.header("Origin");
  if (isRead(call) || !origin || call.req.header("Sec-Fetch-Site") === "same-origin") return;
  demand([new URL(call.req.url).origin, ...OWN_ORIGINS].includes(origin), "Запрос пришёл с чужой страницы");
}

/** An observer's own sign-in and sessions are still theirs to change. */
const PERSONAL_WRITES = /^\/api\/((me|my)\/(password|login)|security\/sessions\/[^/]+\/revoke)$/;

/** Stands before every route, so that no new write can forget about observers. */
export function demandRightToWrite(call: Call): void {
  if (isRead(call) || PERSONAL_WRITES.test(call.req.path)) return;
  const { rights } = call.var.account;
  demand(!rights.read_only_admin, "Режим наблюдателя: изменения недоступны");
  demand(!rights.mustChangePassword, "Сначала смени пароль");
}
