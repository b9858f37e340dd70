/*
 * Plays both sides of the widget handover, with one login making the links and another client
 * redeeming them. The steps of the first test share one server, and the clock moved in the middle
 * stays moved for what follows.
 */
import { expect, test } from "vitest";
import type { WidgetTokenReply } from "../../contracts/app-updates";
import { MINUTE_MS } from "../../lib/durations";
import { type ApiClient, startInProcess } from "../in-process";

/**
 * Removes the link's fixed beginning, as redeeming takes the bare token.
 */
async function newToken(api: ApiClient): Promise<string> {
  const { body } = await api.post<WidgetTokenReply>("/api/widget/token");
  return body.link.replace("revarevuz://widget/token/", "");
}

test("a widget link hands the account over once, within five minutes, while its device is signed in", async () => {
  const server = startInProcess();
  const observer = server.api("observer");
  const app = server.api("photographer");
  const redeem = async (token: string) => (await app.post("/api/widget/redeem", { token })).status;

  const token = await newToken(observer);
  const { body } = await app.post("/api/widget/redeem", { token });
  expect(body).toMatchObject({ ok: true, account: { id: server.account("observer").id } });
  // A spent token and unknown ones get the same answer.
  expect([await redeem(token), await redeem(""), await redeem("0".repeat(64))]).toEqual([410, 410, 410]);

  // Both come from one session, under which only a single offer is kept, so the second overwrites
  // the first.
  const [replaced, newest] = [await newToken(observer), await newToken(observer)];
  expect([await redeem(replaced), await redeem(newest)]).toEqual([410, 200]);

  const late = await newToken(observer);
  // Exactly five minutes is already too late, because the offer must expire after the present
  // moment.
  server.switches.setClock(server.world.now() + 5 * MINUTE_MS);
  expect(await redeem(late)).toBe(410);

  const orphaned = await newToken(observer);
  // The offer is still within its time here, so the 410 comes from the ended session alone.
  server.switches.revokeSessions("observer");
  expect(await redeem(orphaned)).toBe(410);
});

test("anybody learns from any address whether the CRM answers", async () => {
  // Uses the bare `fetch` instead of an `api` client, so no login is named.
  const { fetch } = startInProcess();
  const probe = async (path: string) => {
    const response = await fetch(new Request(`http://localhost${path}?device-check=1`), { address: "10.0.0.1" });
    return [response.headers.get("Access-Control-Allow-Origin"), await response.json()];
  };
  expect(await probe("/edge-health")).toEqual(["*", { ok: true, edge: "yandex-api-gateway" }]);
  expect(await probe("/api/v1/health")).toEqual(["*", { ok: true, data: { service: "tarkel-operations", db: "up" } }]);
});
