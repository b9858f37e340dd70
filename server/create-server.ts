// Nothing below this file imports from Node, so the same server also runs inside the browser's module tests.
import { Hono } from "hono";
import { bodyLimit } from "hono/body-limit";
import { accountAccessRoutes } from "./account-access";
import { cityRoutes } from "./cities";
import { commandTunnelRoutes } from "./command-tunnel";
import { credentialRoutes } from "./credentials";
import { employeeRoutes } from "./employees";
import { gamificationRoutes } from "./gamification";
import { hiringRoutes } from "./hiring";
import { type Caller, Refusal, type Scope } from "./http";
import { liveCursorRoutes } from "./live-cursor";
import { ownProfileRoutes } from "./own-profile";
import { passkeyRoutes } from "./passkeys";
import { presenceRoutes } from "./presence";
import { profileRoutes } from "./profile";
import { demandOwnPage, demandRightToWrite } from "./rights";
import { searchRoutes } from "./search";
import { securityRoutes } from "./security";
import { seedWorld, type WorldSize } from "./seed/world";
import { demandSession } from "./sessions";
import { type SiteFiles, siteRoutes } from "./site";
import { addonRoutes } from "./workday/addons";
import { arenaRoutes } from "./workday/arena";
import { businessDayRoutes } from "./workday/business-day";
import { checkGuardRoutes } from "./workday/check-guard";
import { checkRoutes } from "./workday/checks";
import { deliveryInboxRoutes } from "./workday/delivery-inbox";
import { paymentRoutes } from "./workday/payments";
import { reportRoutes } from "./workday/reports";
import { shiftRoutes } from "./workday/shifts";
import type { World } from "./world";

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
