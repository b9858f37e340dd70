import { Hono } from "hono";
import type { Scope } from "./http";
import { ownCity } from "./rights";
import type { City, World } from "./world";

/** Tells every open screen that the city's business data changed. Presence and preferences do not count. */
export function raiseCursor(world: World, city: City): number {
  world.cursor += 1;
  city.cursor = world.cursor;
  return world.cursor;
}

export const liveCursorRoutes = new Hono<Scope>().get("/live-cursor", (call) => {
  const code = call.req.query("city");
  const g = call.var.world.cursor;
  return call.json({ ok: true, state: "ready", g, c: code ? ownCity(call, code).cursor : g });
});
