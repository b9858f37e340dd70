// The switches for a person with a terminal, in test mode only:
//   curl localhost:8080/__test/refuse --json '{"path": "^/api/me", "times": 2}'
import { Hono } from "hono";
import { asNumber, asRecord, asText, errorMessage } from "../../lib/parse";
import type { CrmServer } from "../create-server";
import type { Body } from "../ground/http";
import type { FaultPattern } from "./faults";
import type { Switches, TestServer } from "./test-server";

const LOOPBACK = /^(::1$|(::ffff:)?127\.)/;

function patternOf(body: Body): FaultPattern {
  // Zero becomes undefined, so `"times": 0` means the same as no `times` at all.
  const count = (value: unknown) => asNumber(value) || undefined;
  return {
    method: asText(body.method),
    path: new RegExp(asText(body.path)),
    login: asText(body.login),
    nth: count(body.nth),
    every: count(body.every),
    times: count(body.times),
  };
}

function actions(switches: Switches): Record<string, (body: Body) => unknown> {
  return {
    delay: (body) => switches.delay(patternOf(body), asNumber(body.ms, 3000)),
    refuse: (body) => switches.refuse(patternOf(body), asNumber(body.status, 503)),
    hold: (body) => switches.hold(patternOf(body)),
    cut: (body) => switches.cut(patternOf(body)),
    garble: (body) => switches.garble(patternOf(body)),
    "drop-reply": (body) => switches.dropReply(patternOf(body)),
    heal: () => switches.heal(),
    clock: (body) => switches.setClock(new Date(asText(body.now)).toISOString()),
    "revoke-sessions": (body) => switches.revokeSessions(asText(body.login)),
    "grant-city": (body) => switches.grantCity(asText(body.login), asText(body.city)),
    "take-city": (body) => switches.takeCity(asText(body.login), asText(body.city)),
    // An empty city becomes undefined, because only undefined lets `deliverCheck` fall back to the
    // default city.
    check: ({ employee, amount, city }) =>
      switches.deliverCheck({ employee: asText(employee), amount: asNumber(amount), city: asText(city) || undefined }),
    "publish-build": (body) => switches.publishBuild(body),
    rights: (body) => switches.setRights(asText(body.login), asRecord(body.rights)),
  };
}

export function withRemoteSwitches(server: TestServer): CrmServer {
  const routes = new Hono().onError((error, call) => call.json({ ok: false, error: errorMessage(error) }, 400));
  for (const [name, act] of Object.entries(actions(server.switches))) {
    routes.post(`/__test/${name}`, async (call) => {
      // A missing or malformed body counts as {}, so `heal` needs none. What a switch throws, such
      // as an unknown login, is answered with 400 by `onError`.
      act(asRecord(await call.req.json().catch(() => ({}))));
      return call.json({ ok: true });
    });
  }
  return {
    world: server.world,
    async fetch(request, caller) {
      // A caller from elsewhere gets no special answer: the request falls through to the ordinary
      // server.
      const isSwitch = new URL(request.url).pathname.startsWith("/__test/") && LOOPBACK.test(caller.address);
      return isSwitch ? routes.fetch(request) : server.fetch(request, caller);
    },
  };
}
