/*
 * Settles overlapping requests in a chosen order to see when a refusal signs the person out.
 * Requests are numbered from 0 as they reach the lower network, and a replay takes the next
 * number. `state` and `leaving` are shared between tests, so each one starts with `guarded()`.
 */
import { describe, expect, it, vi } from "vitest";
import { leaving } from "../leaving";
import { state } from "../state";
import { createSessionGuard, SAVED_ACCESS_FORGOTTEN } from "./session-guard";

/** A guard over a network that answers only when the test says so. */
function guarded() {
  // An empty actor never counts as the same person, so `accountId` must be set. A sign-out in an
  // earlier case leaves `bootHalted` true.
  Object.assign(state, { profile: { role: "manager", accountId: "a1" }, bootHalted: false });
  const sent: PendingRequest[] = [];
  const leaveForLogin = vi.spyOn(leaving, "forLogin").mockReturnValue();
  const lowerFetch = () => new Promise<Response>((resolve, reject) => sent.push({ resolve, reject }));
  const request = createSessionGuard(lowerFetch);
  async function answer(index: number, status: number): Promise<void> {
    // A replay leaves some promise steps after the change is answered, so it may not be there yet.
    await vi.waitFor(() => expect(sent[index]).toBeDefined());
    sent[index]?.resolve(new Response(null, { status }));
  }
  return { sent, leaveForLogin, request, answer };
}

interface PendingRequest {
  resolve(response: Response): void;
  reject(error: unknown): void;
}

describe("a 401 that overlaps the own password change", () => {
  it.each([
    { method: "GET", change: 200, replay: 200, seen: 200, requests: 3, signedOut: false },
    { method: "GET", change: 200, replay: 401, seen: 401, requests: 3, signedOut: true },
    { method: "GET", change: 400, replay: 0, seen: 401, requests: 2, signedOut: true },
    { method: "POST", change: 200, replay: 0, seen: 401, requests: 2, signedOut: false },
  ])("$method, change answered $change, replay $replay", async ({ method, change, replay, ...expected }) => {
    const { request, answer, sent, leaveForLogin } = guarded();
    const overlapped = request("/api/presence", { method });
    // The first request is already in flight, so the change adds itself to its overlaps. With 200
    // a GET is sent again as number 2; with 400 `accepted` is false and the 401 stands.
    void request("/api/me/password", { method: "POST" });
    await answer(0, 401);
    await answer(1, change);
    if (replay) await answer(2, replay);
    const seen = (await overlapped).status;
    expect({ seen, requests: sent.length, signedOut: leaveForLogin.mock.calls.length > 0 }).toEqual(expected);
    expect(state.bootHalted).toBe(expected.signedOut);
  });

  it("lets the caller abort while it waits for the change", async () => {
    const { request, answer } = guarded();
    const caller = new AbortController();
    // Here the change comes first and stays unanswered, so the read, number 1, finds it when it
    // leaves and waits until the abort ends it.
    void request("/api/me/login", { method: "POST" });
    const read = request(new Request("/api/cities", { signal: caller.signal }));
    await answer(1, 401);
    caller.abort();
    await expect(read).rejects.toMatchObject({ name: "AbortError" });
  });
});

it.each([
  ["answered", false],
  ["lost", true],
])("the sign-in page knows whether the answer to a new password was lost: %s", async (_, isLost) => {
  const { request, answer, sent, leaveForLogin } = guarded();
  const change = request("/api/my/password", { method: "POST" }).catch(() => undefined);
  if (isLost) sent[0]?.reject(new TypeError("Failed to fetch"));
  else await answer(0, 400);
  await change;
  // By now the change is settled and no longer overlaps, so this 401 signs out. An answer of any
  // status clears the flag, even 400; a rejection skips that step.
  void request("/api/cities");
  await answer(1, 401);
  await vi.waitFor(() => expect(leaveForLogin).toHaveBeenCalled());
  expect(leaving.isSignInUnsure).toBe(isLost);
});

it.each([
  ["another origin", "https://elsewhere.example/api/me", () => {}],
  ["an account switch meanwhile", "/api/cities", () => dispatchEvent(new Event("tarkel:account-changing"))],
])("a 401 signs nobody out: %s", async (_case, url, meanwhile) => {
  const { request, answer, leaveForLogin } = guarded();
  const read = request(url);
  // The event raises the guard's `generation` from 0 to 1, so the authority captured at sending no
  // longer matches.
  meanwhile();
  await answer(0, 401);
  expect((await read).status).toBe(401);
  expect(leaveForLogin).not.toHaveBeenCalled();
});

it("says «Нет сети» for the network's errors, not for a programming error above it", async () => {
  const { request, sent } = guarded();
  const lost = request("/api/cities");
  sent[0]?.reject(new TypeError("Failed to fetch"));
  await expect(lost).rejects.toMatchObject({ message: "Нет сети — проверь подключение и повтори", _net: true });

  // This rejection starts above the guard's `send`, so its text must come through unchanged.
  vi.stubGlobal("TarkelOfflineReads", {
    captureDenial: () => () => true,
    request: () => Promise.reject(new TypeError("x is null")),
  });
  await expect(request("/api/cities")).rejects.toThrow("x is null");
});

it("a right that was only asked about leaves the device what it has saved, a lost one does not", async () => {
  const { request, answer } = guarded();
  const forgotten = vi.fn();
  addEventListener(SAVED_ACCESS_FORGOTTEN, forgotten);
  // `place` is both the number of the request and the count of events expected by then: 0 after
  // the first 403, 1 after the second.
  for (const [place, path] of ["/api/notifications/role-defaults", "/api/presence"].entries()) {
    const refused = request(path);
    await answer(place, 403);
    await refused;
    await new Promise((resolve) => setTimeout(resolve));
    expect(forgotten).toHaveBeenCalledTimes(place);
  }
});
