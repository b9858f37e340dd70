// Every test gets a server of its own and fails on any page error or console error that it did not expect.
import { type BrowserContext, test as base, type ConsoleMessage, expect, type Page } from "@playwright/test";
import { SESSION_COOKIE } from "../../server/ground/sessions";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { listen } from "../../server/node/listen";
import { siteFiles } from "../../server/node/site-files";
import type { Moment, TestServerOptions } from "../../server/testing/test-server";
import { keepMessages } from "./messages";
import { noteNotTaken, pressAgain } from "./second-tap";

export { TEST_DATE, TEST_NOW } from "../../server/in-process";
export { expect };

export interface OpenOptions {
  /** The fragment, without "#". */
  route?: string;
  phone?: boolean;
  /** Local storage before the first load. It is not written again on a reload. */
  storage?: Record<string, string>;
  /** The device's zone. By default not the city's, so that code which reads device time shows up. */
  timezone?: string;
  serviceWorker?: boolean;
  /** False returns as soon as the page is there, without waiting for the splash to go. */
  booted?: boolean;
}

export interface App extends Pick<InProcessServer, "world" | "switches" | "account" | "api"> {
  url: string;
  /** A blank page on a device of its own; signed out without a login. */
  device(login?: string, options?: OpenOptions): Promise<Page>;
  /** The started app on a device of its own. */
  open(login: string, options?: OpenOptions): Promise<Page>;
  /** One more tab on the page's device. */
  openTab(page: Page, route?: string): Promise<Page>;
  /** Waits for the splash to go, as after a reload. */
  booted(page: Page): Promise<void>;
  /** Moves the server's clock and every device's, without firing timers. */
  setClock(moment: Moment): Promise<void>;
  /** Moves all clocks on; timers that fall due fire once, as when a laptop wakes. */
  fastForward(ms: number): Promise<void>;
  /** Allows errors whose text, followed by the address they came from, matches. */
  expectError(pattern: RegExp): void;
}

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

async function booted(page: Page): Promise<void> {
  await page.locator("body:not(.booting)").waitFor({ state: "attached", timeout: 30_000 });
}

function watchErrors(server: InProcessServer) {
  const errors: string[] = [];
  const expected: RegExp[] = [];

  /** The browser reports every failed request. Those that the test broke itself are no news. */
  function isProvoked(message: ConsoleMessage): boolean {
    if (!message.text().startsWith("Failed to load resource")) return false;
    // Tests reach no outside host, such as that of the map's tiles.
    if (/ERR_(INTERNET_DISCONNECTED|NAME_NOT_RESOLVED)/.test(message.text())) return true;
    const { hostname, pathname } = new URL(message.location().url);
    if (hostname !== "127.0.0.1" && message.text().includes("ERR_CONNECTION_REFUSED")) return true;
    return server.switches.requests({ path: pathname }).some(({ struck }) => struck);
  }

  return {
    watch(context: BrowserContext): void {
      context.on("weberror", (failure) => errors.push(failure.error().stack || String(failure.error())));
      context.on("console", (message) => {
        if (message.type() !== "error" || isProvoked(message)) return;
        errors.push(`${message.text()} ${message.location().url}`);
      });
    },
    allow: (pattern: RegExp) => void expected.push(pattern),
    unexpected: () => errors.filter((error) => !expected.some((pattern) => pattern.test(error))),
  };
}

export const test = base.extend<{ app: App; serverOptions: TestServerOptions }>({
  serverOptions: [{}, { option: true }],

  app: async ({ browser, serverOptions }, use) => {
    const server = startInProcess({ site: siteFiles(process.env.DIST_DIR ?? "dist"), ...serverOptions });
    /** A page that heard the server's new time before its own clock is moved would take itself for slow. */
    let isMovingClocks = false;
    const { url, close } = await listen(server, { tellsTime: () => !isMovingClocks });
    const { world, switches, account, api } = server;
    const errors = watchErrors(server);
    const devices: BrowserContext[] = [];

    async function device(login?: string, options: OpenOptions = {}): Promise<Page> {
      const localStorage = Object.entries(options.storage ?? {}).map(([name, value]) => ({ name, value }));
      const context = await browser.newContext({
        baseURL: url,
        timezoneId: options.timezone ?? "UTC",
        serviceWorkers: options.serviceWorker ? "allow" : "block",
        storageState: options.storage && { cookies: [], origins: [{ origin: url, localStorage }] },
        ...(options.phone && PHONE),
      });
      devices.push(context);
      context.on("close", () => devices.splice(devices.indexOf(context), 1));
      errors.watch(context);
      await context.addInitScript(keepMessages);
      await context.addInitScript(noteNotTaken);
      await context.clock.install({ time: world.now() });
      const page = await context.newPage();
      pressAgain(page);
      if (login) {
        const value = server.signIn(login, await page.evaluate(() => navigator.userAgent));
        await context.addCookies([{ name: SESSION_COOKIE, value, url, httpOnly: true, sameSite: "Lax" }]);
      }
      return page;
    }

    async function moveClocks(moment: Moment, move: (context: BrowserContext) => Promise<void>): Promise<void> {
      isMovingClocks = true;
      switches.setClock(moment);
      await Promise.all(devices.map(move));
      isMovingClocks = false;
    }

    async function visit(page: Page, options: OpenOptions): Promise<Page> {
      await page.goto(options.route ? `/#${options.route}` : "/", { waitUntil: "commit" });
      if (options.booted !== false) await booted(page);
      return page;
    }

    await use({
      url,
      world,
      switches,
      account,
      api,
      device,
      booted,
      expectError: errors.allow,
      open: async (login, options = {}) => visit(await device(login, options), options),
      openTab: async (page, route) => visit(await page.context().newPage(), { route }),
      setClock: (moment) => moveClocks(moment, ({ clock }) => clock.setSystemTime(world.now())),
      fastForward: (ms) => moveClocks(world.now() + ms, ({ clock }) => clock.fastForward(ms)),
    });

    const unexpected = errors.unexpected();
    await Promise.all([...devices].map((context) => context.close()));
    switches.heal();
    await close();
    expect(unexpected, "errors in the page").toEqual([]);
  },
});
