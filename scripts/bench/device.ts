// A slow laptop on a phone line, with a server of its own.

import { buildSync } from "esbuild";
import type { Browser, BrowserContext, CDPSession, Page } from "playwright";
import { cityWallClock } from "../../lib/dates";
import { asNumber, asRecord, parseJson } from "../../lib/parse";
import { startInProcess } from "../../server/in-process";
import { listen } from "../../server/node/listen";
import { siteFiles } from "../../server/node/site-files";
import { SESSION_COOKIE } from "../../server/sessions";
import { runningDay } from "../../server/workday/days";

export const CPU_SLOWDOWN = 4;
export const LATENCY_MS = 150;
export const MEGABITS = 1.6;
export const SHIFTS = 60;

const BYTES_PER_SECOND = (MEGABITS * 1e6) / 8;
const SLOW_LINE = {
  offline: false,
  latency: LATENCY_MS,
  downloadThroughput: BYTES_PER_SECOND,
  uploadThroughput: BYTES_PER_SECOND,
};
const FAST_LINE = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: -1 };
const PROBE = buildSync({ entryPoints: ["scripts/bench/probe.ts"], bundle: true, write: false }).outputFiles[0]?.text;

export type Device = Awaited<ReturnType<typeof openDevice>>;

export interface Tab {
  page: Page;
  devtools: CDPSession;
}

/** Every answer that came over the line, headers included. What a cache answered has no bytes and is left out. */
function createMeter() {
  const answers: { at: number; bytes: number }[] = [];
  return {
    note(finished: { encodedDataLength?: unknown }): void {
      const bytes = asNumber(finished.encodedDataLength);
      if (bytes > 0) answers.push({ at: Date.now(), bytes });
    },
    between: (from: number, to: number) => answers.filter(({ at }) => at >= from && at <= to).map(({ bytes }) => bytes),
  };
}

/** A page's throttle does not reach what its service worker fetches: the worker needs one of its own. */
async function slowWorkerDown(browser: Browser, url: string, meter: ReturnType<typeof createMeter>) {
  const devtools = await browser.newBrowserCDPSession();
  const { targetInfos } = await devtools.send("Target.getTargets");
  const worker = targetInfos.find((target) => target.type === "service_worker" && target.url.startsWith(url));
  if (!worker) throw new Error("bench: the service worker is not running");
  const { sessionId } = await devtools.send("Target.attachToTarget", { targetId: worker.targetId, flatten: false });
  const commands = [{ method: "Network.enable" }, { method: "Network.emulateNetworkConditions", params: SLOW_LINE }];
  await new Promise<void>((resolve) => {
    devtools.on("Target.receivedMessageFromTarget", ({ message }) => {
      const { id, method, params } = asRecord(parseJson(message));
      if (method === "Network.loadingFinished") meter.note(asRecord(params));
      if (id === commands.length - 1) resolve();
    });
    for (const [id, command] of commands.entries()) {
      void devtools.send("Target.sendMessageToTarget", { sessionId, message: JSON.stringify({ id, ...command }) });
    }
  });
}

async function openTab(context: BrowserContext, meter: ReturnType<typeof createMeter>): Promise<Tab> {
  const page = await context.newPage();
  const devtools = await context.newCDPSession(page);
  devtools.on("Network.loadingFinished", meter.note);
  await devtools.send("Network.enable");
  await devtools.send("Network.emulateNetworkConditions", SLOW_LINE);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: CPU_SLOWDOWN });
  await devtools.send("Performance.enable");
  return { page, devtools };
}

export async function liftThrottles({ devtools }: Tab): Promise<void> {
  await devtools.send("Network.emulateNetworkConditions", FAST_LINE);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 1 });
}

/** A zone in which it is between 19:00 and 20:00. These names count the hours west of Greenwich. */
function eveningZone(): string {
  const west = ((new Date().getUTCHours() - 19 + 36) % 24) - 12;
  return `Etc/GMT${west < 0 ? "" : "+"}${west}`;
}

/** Signed in as the manager, with nothing cached and nothing stored. */
export async function openDevice(browser: Browser, dist: string) {
  const server = startInProcess({ site: siteFiles(dist), size: "large", now: Date.now() });
  const [city] = server.world.cities;
  if (!city) throw new Error("bench: the world has no city");
  // The clock is the real one, so the city moves to where it is evening now.
  city.timezone = eveningZone();
  Object.assign(city.seed, { today: cityWallClock(city.timezone).date, time: cityWallClock(city.timezone).time });
  const day = runningDay(server.world, city);
  if (day.shifts.length !== SHIFTS) throw new Error(`bench: the day has ${day.shifts.length} shifts, not ${SHIFTS}`);
  const { url, close } = await listen(server);
  const context = await browser.newContext({ baseURL: url, viewport: { width: 1440, height: 900 } });
  await context.addCookies([{ name: SESSION_COOKIE, value: server.signIn("manager"), url }]);
  await context.addInitScript({ content: PROBE });
  const meter = createMeter();
  let checksSent = 0;

  return {
    day,
    traffic: meter.between,
    openTab: () => openTab(context, meter),
    slowWorkerDown: () => slowWorkerDown(browser, url, meter),
    /** Raises the takings of one of the day's last thirty shifts, each in turn. */
    deliverCheck(): void {
      const shift = day.shifts.at(-1 - (checksSent++ % 30));
      server.switches.deliverCheck({ employee: shift?.fields.employee_name ?? "", amount: 500 });
    },
    /** Makes the next tick read the whole day and its checks again, and find them as they were. */
    moveCursor: () => void city.cursor++,
    async close(): Promise<void> {
      await context.close();
      await close();
    },
  };
}
