// Nothing below this file imports from Node, so the same server also runs inside the browser's module tests.
import { Hono } from "hono";
import { bodyLimit } from "hono/body-limit";
import { type Domain, DUE_WORK, ROUTES } from "./domains";
import { commandTunnel } from "./ground/command-tunnel";
import { runDueWork } from "./ground/due-work";
import { type Caller, type Http, Refusal, type Scope } from "./ground/http";
import { demandOwnPage } from "./ground/rights";
import { demandSession } from "./ground/sessions";
import type { World } from "./ground/world";
import { seedWorld, type WorldSize } from "./seed/world";
import { type SiteFiles, siteRoutes } from "./site/pages";

/** Ten photos of 6 MB each, as base 64. */
const MAX_BODY_BYTES = 90 * 1024 * 1024;

export interface ServerOptions {
  demoPassword: string;
  size?: WorldSize;
  /** The clock; the world is seeded around its first reading. */
  now?: () => number;
  /** One that was kept, in place of a new one. */
  world?: World;
  /** Without it only `/api/` and `/auth/` are answered. */
  site?: SiteFiles;
  /** How pushes leave the server. Without it there are none. */
  push?: World["push"];
  mapKey?: string;
  /** A test's own small domain, beside those that are found. */
  extra?: Domain;
}

export interface CrmServer {
  world: World;
  fetch(request: Request, caller: Caller): Promise<Response>;
}

const limitBody = bodyLimit({
  maxSize: MAX_BODY_BYTES,
  onError() {
    throw new Refusal(413, "Запрос слишком большой");
  },
});

/** Session and rights are judged once the whole request is here: a sender could hold it open until they are gone. */
async function receiveBody(http: Http): Promise<void> {
  try {
    await limitBody(http, async () => {
      if (http.req.raw.body) await http.req.arrayBuffer();
    });
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal(400, "Запрос оборвался");
  }
}

export function createServer({
  demoPassword,
  size = "usual",
  now = Date.now,
  site,
  push,
  mapKey = "",
  extra,
  world = seedWorld({ size, demoPassword, now }),
}: ServerOptions): CrmServer {
  const siteFile: World["siteFile"] = site && ((path) => site.serve(path, new Request(new URL(path, "http://site/"))));
  Object.assign(world, { now, push, mapKey, siteFile });
  const app = new Hono<Scope>();
  const routes = [...(extra?.routes ?? []), ...ROUTES, commandTunnel(app.fetch)];
  const dueWork = [...(extra?.dueWork ?? []), ...DUE_WORK];

  app.onError((error, http) => {
    if (error instanceof Refusal) return http.json({ ok: false, error: error.message, ...error.fields }, error.status);
    console.error(`server: ${http.req.method} ${http.req.path} failed`, error);
    return http.json({ ok: false, error: "Ошибка сервера. Повтори позже" }, 500);
  });
  app.use(async (http, next) => {
    http.set("world", world);
    demandOwnPage(http);
    await receiveBody(http);
    runDueWork(world, dueWork);
    return next();
  });
  app.on("ALL", ["/api/*", "/auth/*"], async (http, next) => {
    await next();
    if (!http.res.headers.has("Cache-Control")) http.res.headers.set("Cache-Control", "no-store");
  });
  for (const { method, path, handle } of routes) app.on(method, path, handle);
  app.all("/api/*", (http) => {
    demandSession(http);
    throw new Refusal(404, "Сервер не знает такого запроса", { code: "UNKNOWN_ENDPOINT" });
  });
  if (site) app.route("/", siteRoutes(site));

  return { world, fetch: async (request, caller) => app.fetch(request, caller) };
}
