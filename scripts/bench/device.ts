// A slow laptop or phone on a phone line, with a server of its own.
import { buildSync } from "esbuild";
import { cityWallClock } from "../../lib/domain/dates";
import { asRecord, asText } from "../../lib/parse";
import { raiseCursor } from "../../server/ground/live-cursor";
import { SESSION_COOKIE } from "../../server/ground/sessions";
import { startInProcess } from "../../server/in-process";
import { listen } from "../../server/node/listen";
import { siteFiles } from "../../server/node/site-files";
import { recallHistory } from "../../server/summary/recall";
import { runningDay } from "../../server/workday/days";
import { launchBrowser } from "./browser";
import { openLine } from "./line";
import type { Probe } from "./probe";
import { warmReads } from "./server-reads";

export const CPU_SLOWDOWN = 4;
const SHIFTS = 60;

const LAPTOP = { width: 1440, height: 900, deviceScaleFactor: 1, mobile: false };
const SCREENS = {
  manager: LAPTOP,
  owner: LAPTOP,
  photographer: { width: 390, height: 844, deviceScaleFactor: 1, mobile: true },
};
const readsOfWorkday = (day: string) => [
  "/",
  ...["work-day", "checks", "nav-counts"].map((read) => `/api/${read}?${day}`),
];
const FIRST_READS = {
  manager: readsOfWorkday,
  owner: readsOfWorkday,
  photographer: () => ["/", "/api/my/home?mode=full", "/api/my/checks", "/api/my/gamification-profile"],
};
const PROBE = buildSync({ entryPoints: ["scripts/bench/probe.ts"], bundle: true, write: false }).outputFiles[0]?.text;

export type Login = keyof typeof SCREENS;
export type Device = Awaited<ReturnType<typeof openDevice>>;
export type Tab = Awaited<ReturnType<typeof openTab>>;

async function openTab(browser: ReturnType<typeof launchBrowser>, login: Login) {
  const { send, close } = await browser.newTab();
  await send("Page.enable");
  await send("Page.addScriptToEvaluateOnNewDocument", { source: PROBE });
  await send("Emulation.setDeviceMetricsOverride", SCREENS[login]);
  await send("Emulation.setFocusEmulationEnabled", { enabled: true });
  await send("Emulation.setCPUThrottlingRate", { rate: CPU_SLOWDOWN });

  /** Calls the probe inside the page. */
  async function ask<Name extends keyof Probe>(name: Name, ...args: Parameters<Probe[Name]>) {
    const expression = `benchProbe.${name}(...${JSON.stringify(args)})`;
    const answer = await send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true });
    const { value, description } = asRecord(answer.result);
    if (answer.exceptionDetails) throw new Error(`bench: ${name}: ${asText(description)}`);
    return value as Awaited<ReturnType<Probe[Name]>>;
  }

  return { send, ask, close };
}

/** A zone in which it is between 19:00 and 20:00. These names count the hours west of Greenwich. */
function eveningZone(): string {
  const west = ((new Date().getUTCHours() - 19 + 38) % 24) - 14;
  return `Etc/GMT${west < 0 ? "" : "+"}${west}`;
}

/** Signed in, with nothing cached and nothing stored. */
export async function openDevice(dist: string, login: Login) {
  const server = startInProcess({ site: siteFiles(dist), size: "large", now: Date.now() });
  const [city] = server.world.cities;
  if (!city) throw new Error("bench: the world has no city");
  // The clock is the real one, so the city moves to where it is evening now.
  city.timezone = eveningZone();
  const { date: today, time } = cityWallClock(city.timezone);
  Object.assign(city.seed, { today, time });
  const day = runningDay(server.world, city);
  if (day.shifts.length !== SHIFTS) throw new Error(`bench: the day has ${day.shifts.length} shifts, not ${SHIFTS}`);

  const listening = await listen(server);
  const line = await openLine(listening.url);
  const browser = launchBrowser();
  const cookie = { name: SESSION_COOKIE, value: server.signIn(login), url: line.url };
  // The server makes up its history at the first request for it, and that is no part of the client's time.
  for (const path of FIRST_READS[login](`city=${city.code}&date=${today}`)) {
    await (await fetch(listening.url + path, { headers: { Cookie: `${cookie.name}=${cookie.value}` } })).text();
  }
  await browser.send("Storage.setCookies", { cookies: [cookie] });
  let checksSent = 0;

  return {
    day,
    line,
    openTab: () => openTab(browser, login),
    /** Raises the takings of one of the day's last thirty shifts, each in turn. */
    deliverCheck(): void {
      const shift = day.shifts.at(-1 - (checksSent++ % 30));
      server.switches.deliverCheck({ employee: shift?.fields.employee_name ?? "", amount: 500 });
    },
    /** Makes the next tick read the whole day and its checks again, and find them as they were. */
    moveCursor: () => raiseCursor(server.world, city),
    /** Makes up all history, as the started server does by itself, and reads what this person can. */
    async warmServer(): Promise<void> {
      await recallHistory(server.world, () => Promise.resolve());
      await warmReads(server.connect(login), city.code, today);
    },
    async close(): Promise<void> {
      await browser.close();
      line.close();
      await listening.close();
    },
  };
}
