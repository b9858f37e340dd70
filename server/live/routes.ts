import { isSignedIn, namedCity, noCity } from "../ground/rights";
import { read } from "../ground/route";

export const routes = [
  read("GET /api/live-cursor", {
    who: isSignedIn,
    find: (call) => (call.input.city ? namedCity(call) : noCity()),
    reply: ({ world }, { city }) => ({ ok: true, state: "ready", g: world.cursor, c: (city ?? world).cursor }),
  }),
];
