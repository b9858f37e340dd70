/*
 * Pins down how a request may end when the server's answer is unusable, failing or absent. An
 * unreadable body leaves the outcome unknown, failed reads are repeated with growing pauses, and
 * silence ends in an abort whose name tells the cause.
 */
import { afterEach, expect, it, vi } from "vitest";
import { readJsonSafe } from "../../lib/net/api";
import { withRetries } from "../../lib/net/request";
import { fetchWithTimeout } from "./requests";

afterEach(() => vi.useRealTimers());

it.each([
  ["<html>Bad gateway", 502, "Нет подтверждения сервера (502)"],
  ["", 200, "Нет подтверждения сервера (200)"],
  ["null", 200, "Нет подтверждения сервера (200)"],
])("the body %j counts as unconfirmed, not as refused", async (body, status, error) => {
  const reply = await readJsonSafe(new Response(body, { status }));
  expect(reply).toEqual({ ok: false, error, errorCode: "RESPONSE_UNCONFIRMED", receiptUnknown: true });
});

// The pauses are 500 and then 1000 ms, hence sends at 0, 500 and 1500. A third gateway failure is
// thrown as an error, while a 404 or any POST is sent once and its response returned.
it.each([
  { method: "GET", statuses: [503, 503, 200], outcome: 200, sentAt: [0, 500, 1500] },
  { method: "GET", statuses: [503, 502, 504], outcome: "Ошибка сервера (504)", sentAt: [0, 500, 1500] },
  { method: "GET", statuses: [404], outcome: 404, sentAt: [0] },
  { method: "POST", statuses: [503], outcome: 503, sentAt: [0] },
])("$method answered $statuses ends with $outcome", async ({ method, statuses, ...expected }) => {
  vi.useFakeTimers({ now: 0 });
  const sentAt: number[] = [];
  // push returns the new length, so the first send takes statuses[0].
  vi.stubGlobal("fetch", async () => new Response(null, { status: statuses[sentAt.push(Date.now()) - 1] }));
  const outcome = withRetries(fetch, new Request("/api/x", { method }), undefined, 3).then(
    ({ status }) => status,
    ({ message }) => message,
  );
  await vi.runAllTimersAsync();
  expect({ outcome: await outcome, sentAt }).toEqual(expected);
});

it.each([
  ["TimeoutError", undefined],
  ["AbortError", AbortSignal.abort()],
])("a silent request is really aborted and ends with %s", async (name, signal) => {
  // Throws only once its signal is aborted, and under another name, so the expected name has to
  // come from fetchWithTimeout.
  vi.stubGlobal("fetch", async (_url: string, init: RequestInit) => {
    await vi.waitFor(() => expect(init.signal?.aborted).toBe(true));
    throw new Error("aborted below");
  });
  await expect(fetchWithTimeout("/api/x", { signal }, 10)).rejects.toMatchObject({ name });
});
