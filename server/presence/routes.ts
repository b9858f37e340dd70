/*
 * Shows colleagues who is where right now, and gives out the changes of a day. A ping stores the
 * caller's place and answers with the others' from the same map, so one call both reports and
 * asks. Entries are not cleared by a timer: an old one is skipped on reading. The changes route
 * does not touch that map.
 */
import type { PresenceEntry } from "../../contracts/presence";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
import { asNumber, asText, isRecord } from "../../lib/parse";
import type { Body } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isManagement, isStaff, noCity, roleOf, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Account } from "../ground/world";
import { namedDay } from "../workday/days";

/**
 * An entry is shown up to and including 25 000 ms of age, so a client has to ping more often than
 * that to stay visible.
 */
const LIFETIME_MS = 25_000;

interface Heartbeat extends Pick<PresenceEntry, "route" | "routeLabel" | "city" | "day" | "editing"> {
  at: number;
}

/**
 * Keyed by account: a person has one place, and a ping from a second window replaces the first.
 */
const heartbeatsOf = worldRecords("presence.heartbeats", () => new Map<Account, Heartbeat>());

function readHeartbeat(body: Body, at: number): Heartbeat {
  // Each text goes out to colleagues on their next pings, so its length is cut here, without a
  // refusal.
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

export const routes = [
  write("POST /api/presence/ping", {
    who: isStaff,
    find: noCity,
    unasked: true,
    apply({ world, account, body }) {
      const heartbeats = heartbeatsOf(world);
      const now = world.now();
      const heartbeat = readHeartbeat(body, now);
      const ownCities = visibleCities(world, account).map(({ code }) => code);
      // A city outside the caller's own, or none, takes the caller off the map at once instead of
      // after the lifetime.
      if (ownCities.includes(heartbeat.city)) heartbeats.set(account, heartbeat);
      else heartbeats.delete(account);

      // The client names the ids whose pictures it lacks. Others get just the version in `av`,
      // which keeps the frequent answers small.
      const needAvatars = Array.isArray(body.needAvatars) ? body.needAvatars.map(asText) : [];
      const active = world.accounts.flatMap((colleague) => {
        const last = heartbeats.get(colleague);
        if (colleague === account || !last) return [];
        const { at, ...place } = last;
        // Seen only in cities that the caller also sees. `lastSeen` below is in whole seconds: an
        // age of 12 400 ms gives 12.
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
      return { ok: true, active };
    },
  }),
  read("GET /api/presence/changes", {
    who: isManagement,
    find: namedDay,
    reply({ world, input }, day) {
      // Strictly greater: with `since` 7 the answer begins at 8, and the change already read does
      // not come twice.
      const changes = day.changes.filter(({ id }) => id > asNumber(input.since));
      // The network's counter, not the day's: the client takes 0 for "not read yet" and would miss a day's first change.
      return { ok: true, changes, lastId: world.cursor };
    },
  }),
];
