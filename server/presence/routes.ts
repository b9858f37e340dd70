import { Hono } from "hono";
import type { PresenceEntry } from "../../contracts/presence";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
import { asNumber, asText, isRecord } from "../../lib/parse";
import { type Body, readBody, type Scope } from "../ground/http";
import { demand, roleOf, visibleCities } from "../ground/rights";
import { requestedDay } from "../workday/days";

const LIFETIME_MS = 25_000;

export interface Heartbeat extends Pick<PresenceEntry, "route" | "routeLabel" | "city" | "day" | "editing"> {
  at: number;
}

function readHeartbeat(body: Body, at: number): Heartbeat {
  const text = (value: unknown) => asText(value).slice(0, 100);
  const { route, routeLabel, city, day, editing } = body;
  return {
    route: text(route),
    routeLabel: text(routeLabel),
    city: text(city),
    day: text(day),
    editing: isRecord(editing) ? { slotId: text(editing.slotId), field: text(editing.field) } : null,
    at,
  };
}

export const presenceRoutes = new Hono<Scope>()
  .post("/presence/ping", async (call) => {
    const { world, account } = call.var;
    demand(account.role !== "employee");
    const body = await readBody(call);
    const now = world.now();
    const heartbeat = readHeartbeat(body, now);
    const ownCities = visibleCities(world, account).map(({ code }) => code);
    account.heartbeat = ownCities.includes(heartbeat.city) ? heartbeat : undefined;

    const needAvatars = Array.isArray(body.needAvatars) ? body.needAvatars.map(asText) : [];
    const active = world.accounts.flatMap((colleague) => {
      if (colleague === account || !colleague.heartbeat) return [];
      const { at, ...place } = colleague.heartbeat;
      if (now - at > LIFETIME_MS || !ownCities.includes(place.city)) return [];
      const { id, fullName, avatar } = colleague;
      return {
        uid: id,
        name: fullName,
        roleLabel: ROLE_LABELS[roleOf(colleague)],
        ...place,
        lastSeen: Math.max(0, Math.round((now - at) / 1000)),
        av: avatar?.version ?? "",
        avatar: needAvatars.includes(String(id)) ? avatar?.dataUrl : undefined,
      };
    });
    return call.json({ ok: true, active });
  })
  .get("/presence/changes", (call) => {
    const since = asNumber(call.req.query("since"));
    const changes = requestedDay(call).changes.filter(({ id }) => id > since);
    // The network's counter, not the day's: the client takes 0 for "not read yet" and would miss a day's first change.
    return call.json({ ok: true, changes, lastId: call.var.world.cursor });
  });
