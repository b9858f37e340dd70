/*
 * Tells a signed-in client the cursors of the world and of one city; without a city in the request
 * both are the world's.
 */
import type { LiveCursorReply } from "../../contracts/live";
import { isSignedIn, namedCity, noCity } from "../ground/rights";
import { type Accepted, read } from "../ground/route";

export const routes = [
  read("GET /api/live-cursor", {
    who: isSignedIn,
    find: (call) => (call.input.city ? namedCity(call) : noCity()),
    reply({ world }, { city }): Accepted & LiveCursorReply & { state: "ready" } {
      return { ok: true, state: "ready", g: world.cursor, c: (city ?? world).cursor };
    },
  }),
];
