// Nothing below this file imports from Node, so the same server also runs inside the browser's module tests.
import { Hono } from "hono";
import { bodyLimit } from "hono/body-limit";
import { accountAccessRoutes } from "./access/routes";
import { credentialRoutes } from "./account/credentials";
import { ownProfileRoutes } from "./account/own-profile";
import { profileRoutes } from "./account/profile";
import { securityRoutes } from "./account/security";
import { arenaRoutes } from "./arena/routes";
import { cityRoutes } from "./cities/routes";
import { gamificationRoutes } from "./gamification/routes";
import { commandTunnelRoutes } from "./ground/command-tunnel";
import { type Caller, Refusal, type Scope } from "./ground/http";
import { liveCursorRoutes } from "./ground/live-cursor";
import { demandOwnPage, demandRightToWrite } from "./ground/rights";
import { demandSession } from "./ground/sessions";
import type { World } from "./ground/world";
import { hiringRoutes } from "./hiring/routes";
import { passkeyRoutes } from "./passkeys";
import { presenceRoutes } from "./presence/routes";
import { searchRoutes } from "./search/routes";
import { seedWorld, type WorldSize } from "./seed/world";
import { type SiteFiles, siteRoutes } from "./site/pages";
import { employeeRoutes } from "./team/routes";
import { addonRoutes } from "./workday/addons";
import { businessDayRoutes } from "./workday/business-day";
import { checkGuardRoutes } from "./workday/check-guard";
import { checkRoutes } from "./workday/checks";
import { deliveryInboxRoutes } from "./workday/delivery-inbox";
import { paymentRoutes } from "./workday/payments";
import { reportRoutes } from "./workday/reports";
import { shiftRoutes } from "./workday/shifts";

const MAX_BODY_BYTES = 30 * 1024 * 1024;

export const API_ROUTES = [
  profileRoutes,
  ownProfileRoutes,
  credentialRoutes,
  accountAccessRoutes,
  securityRoutes,
  cityRoutes,
  searchRoutes,
  gamificationRoutes,
  liveCursorRoutes,
  hiringRoutes,
  employeeRoutes,
  presenceRoutes,
  businessDayRoutes,
  shiftRoutes,
  checkRoutes,
  addonRoutes,
  reportRoutes,
  paymentRoutes,
  deliveryInboxRoutes,
  checkGuardRoutes,
  arenaRoutes,
];

export interface ServerOptions {
  demoPassword: string;
  size?: WorldSize;
  /** The clock; the world is seeded around its first reading. */
  now?: () => number;
  /** Without it only `/api/` and `/auth/` are answered. */
  site?: SiteFiles;
}

export interface CrmServer {
  world: World;
  fetch(request: Request, caller: Caller): Promise<Response>;
}

function refuseLargeBody(): never {
  throw new Refusal(413, "Запрос слишком большой");
}

export function createServer({ demoPassword, size = "usual", now = Date.now, site }: ServerOptions): CrmServer {
  const world = seedWorld({ size, demoPassword, now });
  const app = new Hono<Scope>();

  app.onError((error, call) => {
    if (error instanceof Refusal) return call.json({ ok: false, error: error.message, ...error.fields }, error.status);
    console.error(`server: ${call.req.method} ${call.req.path} failed`, error);
    return call.json({ ok: false, error: "Ошибка сервера. Повтори позже" }, 500);
  });
  app.use(bodyLimit({ maxSize: MAX_BODY_BYTES, onError: refuseLargeBody }), async (call, next) => {
    call.set("world", world);
    demandOwnPage(call);
    // Session and rights are judged once the whole request is here: a sender could hold it open until they are gone.
    if (call.req.raw.body) await call.req.arrayBuffer();
    return next();
  });
  app.use("/api/*", (call, next) => {
    call.header("Cache-Control", "no-store");
    demandSession(call);
    demandRightToWrite(call);
    return next();
  });
  for (const routes of [...API_ROUTES, commandTunnelRoutes(app.fetch)]) app.route("/api", routes);
  app.all("/api/*", () => {
    throw new Refusal(404, "Сервер не знает такого запроса", { code: "UNKNOWN_ENDPOINT" });
  });
  app.route("/auth/passkey", passkeyRoutes());
  if (site) app.route("/", siteRoutes(site));

  return { world, fetch: async (request, caller) => app.fetch(request, caller) };
}
