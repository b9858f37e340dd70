/*
 * Follows the starts and stops of a mocked chat while the profile changes. Each `syncAs` replaces
 * the profile and triggers one sync.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { state } from "../state";
import "./team-chat";

const chat = { activate() {}, startService: vi.fn(), stopService: vi.fn() };

async function syncAs(profile: object | null): Promise<void> {
  Object.assign(state, { profile });
  await globals.syncTeamChatService();
}

beforeEach(async () => {
  vi.stubGlobal("TarkelTeamChat", chat);
  vi.stubGlobal("ensureRouteStyles", async () => {});
  // The session key outlives a test, so it is emptied here, before the mocks are reset and a stop
  // could be counted.
  await syncAs(null);
  chat.startService.mockReset().mockResolvedValue({});
  chat.stopService.mockReset();
});

test("the service starts once for a person, again after a failure, and stops when they may no longer chat", async () => {
  chat.startService.mockRejectedValueOnce(new Error("cut"));
  // The first start fails, the second succeeds, and the third trigger finds the same key: two
  // calls.
  for (let trigger = 0; trigger < 3; trigger++) await syncAs({ role: "admin", id: 1 });
  expect(chat.startService).toHaveBeenCalledTimes(2);

  await syncAs({ role: "admin", id: 1, hiring_only: true });
  expect(chat.stopService).toHaveBeenCalledOnce();
  expect(chat.startService.mock.lastCall?.[0].canRun()).toBe(false);
});

test("a start that another person's sign-in overtakes never runs", async () => {
  // The second sync takes over while the first still waits for the module, so only the key of id 2
  // reaches `startService`.
  await Promise.all([syncAs({ role: "admin", id: 1 }), syncAs({ role: "admin", id: 2 })]);
  expect(chat.startService.mock.calls.map(([{ sessionKey }]) => sessionKey)).toEqual([globals.teamChatSessionKey()]);
});
