import { afterEach, describe, expect, it, vi } from "vitest";
import { stopOtherTabs } from "../../../lib/net/account-change";
import { serverNow } from "../../../lib/net/server-clock";
import type { Route } from "./allowed-writes";
import { createEdgeFetch } from "./edge-fetch";

const JSON_TYPE = { "Content-Type": "application/json" };

afterEach(() => {
  vi.useRealTimers();
  sessionStorage.clear();
  localStorage.clear();
});

function fromBase64url(text: string): string {
  // atob knows only the standard alphabet, so the two URL-safe characters are changed back first.
  return atob(text.replaceAll("-", "+").replaceAll("_", "/"));
}

/** The tunnel's far side: stages every part but the last, and completes with the next of the given statuses. */
function tunnelServer(...statuses: number[]) {
  // Filled as the parts arrive, so a test can look at it after the write is over.
  const packets: { id: string; index: number; count: number; chunk: string }[] = [];
  const platform: typeof fetch = async (_url, init) => {
    const packet = JSON.parse(fromBase64url(new Headers(init?.headers).get("X-Tarkel-Command") ?? ""));
    packets.push(packet);
    // With a count of 2, index 0 is staged and index 1 completes. A status is therefore used up
    // per command, not per part.
    if (packet.index < packet.count - 1) return Response.json({ staged: true });
    return Response.json({
      complete: true,
      status: statuses.shift(),
      headers: [["X-Own", "1"]],
      body: btoa('{"ok":true}'),
    });
  };
  return { packets, platform };
}

it.each<[Route, string, string, string]>([
  ["primary", "POST", "/api/admin/reset", "sent"],
  ["gateway", "POST", "/api/admin/reset", "refused"],
  ["gateway", "POST", "/api/work-day/shift", "sent"],
  ["gateway", "POST", "/api/me/password", "sent"],
  ["gateway", "DELETE", "/api/documents/3", "refused"],
  ["cdn", "POST", "/api/me/password", "refused"],
  ["cdn", "POST", "/auth/password", "tunnelled"],
  ["cdn", "PUT", "/auth/password", "sent"],
  ["cdn", "POST", "/api/regional-salary-marks", "tunnelled"],
  ["cdn", "POST", "/api/regional-salary-receipt", "refused"],
  ["cdn", "PATCH", "/api/expenses/7", "tunnelled"],
  ["cdn", "POST", "/api/expenses/7/files", "refused"],
  ["cdn", "POST", "/api/operations/day-plan", "tunnelled"],
  ["gateway", "POST", "/api/points", "sent"],
  ["cdn", "POST", "/api/directory", "refused"],
])("on the %s route %s %s is %s", async (route, method, path, fate) => {
  // An empty object is neither "complete" nor "staged", so the tunnel hands it back after its only
  // part. That is why a tunnelled write also makes exactly one call.
  const platform = vi.fn<typeof fetch>(async () => Response.json({}));
  const response = await createEdgeFetch(route, platform)(path, { method, headers: JSON_TYPE, body: "{}" });
  const sent = String(platform.mock.calls[0]?.[0]).includes("cdn-command") ? "tunnelled" : "sent";
  // The refusal header is looked at first: without any call, the line above would say "sent".
  expect(response.headers.has("X-Tarkel-Edge-Read-Only") ? "refused" : sent).toBe(fate);
  expect(platform).toHaveBeenCalledTimes(fate === "refused" ? 0 : 1);
});

it("a phone whose clock is wrong learns the time of the server, and forgets the error once it is mended", async () => {
  // Only Date is faked; timers stay real. The phone starts 23 hours behind the time in the
  // server's header.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-15T16:42:00Z") });
  const told = "2026-07-16T15:42:00.000Z";
  const headers = { "Content-Type": "application/json", Date: new Date(told).toUTCString() };
  const platform = vi.fn<typeof fetch>(async () => new Response("{}", { headers }));
  const read = createEdgeFetch("primary", platform);
  const now = () => new Date(serverNow()).toISOString();
  await read("/api/cities", { cache: "default" });
  expect(now(), "a copy of the browser's own cache may be old").toBe("2026-07-15T16:42:00.000Z");
  await read("/api/my/checks", { cache: "no-store" });
  expect(now()).toBe(told);
  // The phone's clock is now right, and the header is 20 seconds behind it. So small a gap has to
  // count as delay, and the earlier correction of 23 hours has to go.
  vi.setSystemTime("2026-07-16T15:42:20Z");
  await read("/api/my/checks", { cache: "no-store" });
  expect(now(), "a slow line is no wrong clock").toBe("2026-07-16T15:42:20.000Z");

  const page = { "Content-Type": "text/html", Date: "Thu, 01 Jan 1970 00:04:00 GMT" };
  platform.mockImplementationOnce(async () => new Response("<html>", { headers: page }));
  await read("/api/my/checks", { cache: "no-store" });
  expect(now(), "a café's sign-in page is not the server").toBe("2026-07-16T15:42:20.000Z");
  // The clock jumps from 15:42:20 to 17:00 while the request is under way, so the header is 78
  // minutes old on arrival. Taken at its word, it would set the time back.
  platform.mockImplementationOnce(async () => {
    vi.setSystemTime("2026-07-16T17:00:00Z");
    return new Response("{}", { headers });
  });
  await read("/api/my/checks", { cache: "no-store" });
  expect(now(), "the phone has slept over an answer").toBe("2026-07-16T17:00:00.000Z");
});

describe("reads", () => {
  // Only the first path is repeated after a 503. The second also ends in "files", so the ending
  // alone does not decide it.
  it.each([
    ["/api/files", 2],
    ["/api/inventory/7/files", 1],
    ["/assets/app.js", 1],
  ])("%s answered 503 is sent %i times", async (path, times) => {
    const platform = vi.fn(async () => new Response(null, { status: 503 }));
    expect((await createEdgeFetch("primary", platform)(path)).status).toBe(503);
    expect(platform).toHaveBeenCalledTimes(times);
  });

  it("hands over no answer to a repeat that went out for the next account", async () => {
    const platform = vi.fn<typeof fetch>(async () => Response.json({ user: "the next one" }));
    // The first attempt starts the account change and then fails like a lost connection. A later
    // call would get the next person's data, which must not reach the caller.
    platform.mockImplementationOnce(async () => {
      stopOtherTabs();
      throw new TypeError("Failed to fetch");
    });
    const response = await createEdgeFetch("primary", platform)("/api/my/checks");
    expect([response.status, (await response.json()).errorCode]).toEqual([500, "ACCOUNT_CHANGING"]);
  });

  it.each([
    { callerAborts: false, name: "TimeoutError", times: 2 },
    { callerAborts: true, name: "AbortError", times: 1 },
  ])("a silent read ends with $name", async ({ callerAborts, name, times }) => {
    vi.useFakeTimers();
    // This platform never answers. On abort it rejects with the bare event, which has no `name`,
    // so the expected error names have to come from the fetch under test.
    const platform = vi.fn<typeof fetch>(
      (_url, init) => new Promise((_resolve, reject) => init?.signal?.addEventListener("abort", reject)),
    );
    const caller = new AbortController();
    // The catch is attached at once, because the read may fail while the clock below is still
    // being advanced.
    const failure = createEdgeFetch("primary", platform)("/api/me", { signal: caller.signal }).catch((error) => error);
    if (callerAborts) caller.abort();
    // Long enough for both attempts of the first case to run out. In the second case the caller's
    // abort must leave it at one call.
    await vi.advanceTimersByTimeAsync(30_350);
    expect([(await failure).name, platform.mock.calls.length]).toEqual([name, times]);
  });
});

describe("the command tunnel", () => {
  // The JSON around the note takes 11 characters, so the body is 3000 bytes: one full part of 2048
  // and one of 952.
  const write = { method: "POST", headers: JSON_TYPE, body: JSON.stringify({ note: "x".repeat(2989) }) };

  it("cuts a body into parts and hands back the write's own reply", async () => {
    const { packets, platform } = tunnelServer(201);
    // A Request object is passed here instead of a path, so the method, type and body must be read
    // from it.
    const response = await createEdgeFetch("cdn", platform)(new Request("/api/tasks", write));
    const parts = packets.map(({ chunk }) => fromBase64url(chunk));
    expect([parts.map((part) => part.length), parts.join("")]).toEqual([[2048, 952], write.body]);
    expect([response.status, response.headers.get("X-Own"), await response.json()]).toEqual([201, "1", { ok: true }]);
  });

  it("does not send the last part for the account that has come in between", async () => {
    const { packets, platform } = tunnelServer(200);
    const response = await createEdgeFetch("cdn", async (...request) => {
      // The change begins while the first part is on its way. That part is still staged, and the
      // check before the second one stops the write.
      stopOtherTabs();
      return platform(...request);
    })("/api/tasks", write);
    expect([packets.length, (await response.json()).errorCode]).toEqual([1, "ACCOUNT_CHANGING"]);
  });

  it("keeps an unconfirmed command's id over a reload and releases it on an answer", async () => {
    const { packets, platform } = tunnelServer(500, 409, 200);
    // Each round builds a new fetch with an empty memory, as a reload would, so only
    // sessionStorage can carry the id over.
    for (let reload = 0; reload < 3; reload++) await createEdgeFetch("cdn", platform)("/api/tasks", write);
    // Each write has two parts, so index 0 picks one packet per round. The 500 leaves the id for
    // the second round; the 409 there frees it, and the third draws a new one.
    const [first, repeat, next] = packets.filter(({ index }) => index === 0).map(({ id }) => id);
    expect([repeat === first, next === first]).toEqual([true, false]);
  });

  it("keeps the hash of a password out of the device's storage", async () => {
    const { packets, platform } = tunnelServer(500, 500);
    const send = createEdgeFetch("cdn", platform);
    // Both tries share one fetch, so after the first 500 the id is found in memory, though nothing
    // was stored.
    for (const _try of [1, 2]) await send("/auth/password", { ...write, body: '{"password":"secret"}' });
    expect([sessionStorage.length, new Set(packets.map(({ id }) => id)).size]).toEqual([0, 1]);
  });

  // The last body has 16,395 characters but 32,779 bytes, 11 over the limit of 32,768.
  it.each([
    [{ headers: { "Content-Type": "text/plain" } }, "CDN_JSON_REQUIRED"],
    [{ body: "[1]" }, "CDN_INVALID_COMMAND"],
    [{ body: JSON.stringify({ note: "я".repeat(16_384) }) }, "CDN_COMMAND_TOO_LARGE"],
  ])("refuses on the device what cannot travel (%#)", async (change, errorCode) => {
    const { packets, platform } = tunnelServer();
    const response = await createEdgeFetch("cdn", platform)("/api/tasks", { ...write, ...change });
    // The empty list shows that the refusal comes before any part is sent.
    expect([(await response.json()).errorCode, packets]).toEqual([errorCode, []]);
  });
});
