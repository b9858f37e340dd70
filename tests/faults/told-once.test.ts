// A read that fails is told where its data would stand. A message beside it would say the same again, and lie on the buttons.
import { expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { startInProcess } from "../../server/in-process";
import { ROUTES } from "../../shell/routing/routes";
import { mountScreen } from "../support/mount-screen";
import { pageShown } from "../support/on-page";

/**
 * The lookahead spares paths whose first word is me or cities, so those reads still answer. The
 * word boundary keeps that narrow: /api/me passes through, while /api/menu would be refused.
 */
const DATA = { method: "GET", path: /^\/api\/(?!me\b|cities\b)/ };
const WAYS_OUT = "[data-error-retry], [role=alert], [role=status], button";

test("no screen tells of a failed read in a message as well", async () => {
  // This promise never settles, so a wait for the map assets neither succeeds nor fails and adds
  // no message of its own.
  vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
  const server = startInProcess();
  const showToast = vi.spyOn(globals, "showToast");
  server.switches.refuse(DATA, 500);
  const { open } = await mountScreen("home", "owner", { server });
  const told = new Map<string, unknown[]>();
  for (const route of Object.keys(ROUTES)) {
    // One spy serves all the routes. Without clearing, a message from one route would be counted
    // against the next.
    showToast.mockClear();
    await open(route);
    // A timeout is swallowed here, so a route still showing its skeleton goes on to the checks
    // below.
    await vi.waitUntil(() => !pageShown()?.querySelector(".skeleton-wrap"), { timeout: 15_000 }).catch(() => {});
    const messages = showToast.mock.calls.filter(([, kind]) => kind === "error" || kind === "warn");
    if (messages.length) told.set(route, messages);
    expect(pageShown()?.querySelector(WAYS_OUT), route).not.toBeNull();
  }
  expect([...told]).toEqual([]);
}, 180_000);
