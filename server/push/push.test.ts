/*
 * Runs the push routes and the sending on an in-process server whose push transport is a test
 * double that collects the messages. `start` subscribes a witness for the owner and a browser for
 * the login under test. `addLead` then enters a lead as the manager, waits until the witness has
 * the push and compares the browser's whole list of titles, so the expected titles add up within a
 * test. Two tests do without `start`: one decrypts a fixed message, the other starts a server with
 * no transport.
 */
import { expect, test, vi } from "vitest";
import type { PushKeyReply, PushSubscribeReply } from "../../contracts/notifications";
import { sleep } from "../../lib/async";
import { b64urlToBuf } from "../../lib/net/base64url";
import { startInProcess } from "../in-process";
import { createPushService } from "../testing/push-service";
import { decryptWith } from "./encryption";

/**
 * Meets what `readDevice` demands: protocol 1, 32 hex digits and a positive whole epoch. Anything
 * else would be answered with 422.
 */
const DEVICE = { protocol: 1, id: "a".repeat(32), epoch: 3 };

async function start(login = "admin") {
  const service = createPushService();
  const asked: string[] = [];
  const server = startInProcess({
    push(request) {
      // Noted before the double answers, so a request counts whatever the answer is.
      asked.push(request.url);
      return service.transport(request);
    },
  });
  const { publicKey } = (await server.api(login).get<PushKeyReply>("/api/push/vapid-key")).body;
  async function subscribeAs(name: string) {
    const api = server.api(name);
    const subscription = await service.subscribe(publicKey);
    // `body` is spread last, so a test can replace the subscription itself; `poster` lets another
    // person post the subscription of this same browser.
    const post = (body: object = {}, poster = api) =>
      poster.post<PushSubscribeReply>("/api/push/subscribe", { subscription, ...body });
    // Without a device the reply carries no `deviceEnabled`, which the exact comparison confirms.
    expect((await post()).body).toEqual({ ok: true });
    return { me: api, subscription, post, endpoint: subscription.endpoint };
  }
  // Whoever hears of everything shows when a notice has been sent.
  const witness = await subscribeAs("owner");
  const own = await subscribeAs(login);
  const titlesAt = (wanted: string) =>
    service.received.filter(({ endpoint }) => endpoint === wanted).map(({ message }) => message.title);

  /** A colleague enters a lead, and then this browser has got these pushes and no other. */
  async function addLead(name: string, ...expected: string[]): Promise<void> {
    const lead = { city: "severogorsk", name, phone: "+79005550199", sourceCode: "avito" };
    expect((await server.api("manager").post("/api/leads", lead)).body).toMatchObject({ ok: true });
    // The sending starts after the write and encrypts asynchronously, so the lead's reply may come
    // first. Where no new title is expected, the next check would pass before anything was sent;
    // waiting for the witness prevents that.
    await vi.waitFor(() => expect(titlesAt(witness.endpoint)).toContain(`Новый лид: ${name}`));
    await vi.waitFor(() => expect(titlesAt(own.endpoint)).toEqual(expected));
    // One too many would come a moment later.
    await sleep(50);
    expect(titlesAt(own.endpoint)).toEqual(expected);
  }
  // `asked` counts only the requests to this browser's endpoint, as the witness gets its own for
  // the same leads.
  return { ...server, ...own, service, addLead, asked: () => asked.filter((url) => url === own.endpoint).length };
}

test("the encryption is the standard's: its published message can be read", async () => {
  const point = b64urlToBuf("BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4");
  // The point is one leading byte, 32 bytes of x and 32 of y; a JWK wants the two coordinates
  // apart.
  const [x, y] = [point.slice(1, 33), point.slice(33)].map((part) => Buffer.from(part).toString("base64url"));
  const jwk = { kty: "EC", crv: "P-256", x, y, d: "q1dXpw3UpT5VOmu_cf_v6ih07Aems3njxI-JWgLcM94" };
  const key = await crypto.subtle.importKey("jwk", jwk, { name: "ECDH", namedCurve: "P-256" }, false, ["deriveBits"]);
  const message =
    "DGv6ra1nlYgDCS1FRnbzlwAAEABBBP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A_yl95bQpu6cVPTpK4Mqgkf1CXztLVBSt2Ks3oZwbuwXPXLWyouBWLVWGNWQexSgSxsj_Qulcy4a-fN";
  const keys = { p256dh: point, auth: b64urlToBuf("BTBZMqHH6r4Tts7J_aSIgg") };
  expect(await decryptWith(key, keys, b64urlToBuf(message))).toBe("When I grow up, I want to be a watermelon");
});

test("a push says what happened and where, and ends with the sign-in", async () => {
  const { addLead, service, switches } = await start();
  await addLead("Вера", "Новый лид: Вера");
  expect(service.received.at(-1)?.message).toMatchObject({ kind: "lead", route: "leads", city: "severogorsk" });
  switches.revokeSessions("admin");
  // The list stays at the first title: `subscriptionsOf` removes the subscriptions of ended
  // sessions before it answers.
  await addLead("Олег", "Новый лид: Вера");
});

test("a browser that somebody else signs in to is theirs alone", async () => {
  const { addLead, post, api } = await start();
  // The same endpoint posted by another sign-in replaces the entry, so the admin's notices stop
  // here. The empty list also shows that the new owner gets nothing for this lead.
  await post({}, api("regional2"));
  await addLead("Вера");
});

test("a lost city silences its pushes at once", async () => {
  const { addLead, switches } = await start();
  // `send` asks for the right at each notice and not at subscribing, so a right lost later counts
  // from the next lead.
  switches.takeCity("admin", "severogorsk");
  await addLead("Вера");
});

test("quiet hours across midnight hold back the push and not the bell", async () => {
  const { addLead, me, switches } = await start();
  const extras = {
    quietHours: { enabled: true, from: "23:00", to: "09:00" },
    dailyDigest: { enabled: false, time: "09:00" },
    belowPlanAlert: { enabled: false, threshold: null },
  };
  expect((await me.post("/api/notifications/extras", { extras })).body).toMatchObject({ ok: true, extras });
  // 08:59 still lies within 23:00 to 09:00, a range that runs over midnight. At 09:00 sharp it has
  // ended. The night's lead is not sent afterwards: the last list holds the morning's title alone.
  switches.setClock("2026-07-17T08:59:00+03:00");
  await addLead("Ночь");
  const { body } = await me.get("/api/notifications");
  expect(JSON.stringify(body)).toContain("Новый лид: Ночь");
  switches.setClock("2026-07-17T09:00:00+03:00");
  await addLead("Утро", "Новый лид: Утро");
});

test("an endpoint that is gone is asked once, and one without encryption never taken", async () => {
  const { addLead, service, subscription, post, asked } = await start();
  const plain = { ...subscription, endpoint: "http://push.example/1" };
  // `readEndpoint` takes https only. The refusal comes before anything is stored, so the browser's
  // real subscription stays in place.
  expect((await post({ subscription: plain })).status).toBe(422);
  service.forget(subscription.endpoint);
  await addLead("Вера");
  // The first lead still causes a request; the answer that the endpoint is gone makes `send` drop
  // the subscription, and the second lead causes none.
  await vi.waitFor(() => expect(asked()).toBe(1));
  await addLead("Олег");
  expect(asked()).toBe(1);
});

test("a device that was switched off stays off until somebody asks for pushes there", async () => {
  const { addLead, post, me, subscription } = await start();
  // A device that was never silenced is admitted without `activate`. This post also replaces the
  // entry from `start`, which had no device id.
  expect((await post({ device: DEVICE, activate: false })).body.deviceEnabled).toBe(true);
  await me.post("/api/push/unsubscribe", { endpoint: subscription.endpoint, device: DEVICE });
  // Refused quietly: the reply is still ok, but no subscription is stored, so the next lead
  // reaches nobody here. Only `activate: true` takes the device off the silenced ones, and the
  // lead missed meanwhile is not made up for.
  expect((await post({ device: DEVICE, activate: false })).body.deviceEnabled).toBe(false);
  await addLead("Вера");
  expect((await post({ device: DEVICE, activate: true })).body.deviceEnabled).toBe(true);
  await addLead("Олег", "Новый лид: Олег");
});

test("a server without a push service offers no key", async () => {
  // Started without `push`, so `signingKey` gives undefined and the route answers normally instead
  // of refusing.
  const { body } = await startInProcess().api("owner").get<PushKeyReply>("/api/push/vapid-key");
  expect(body).toEqual({ ok: true, available: false, publicKey: "" });
});
