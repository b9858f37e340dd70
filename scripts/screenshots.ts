// Takes the README's pictures from the built app and the demo world. After a change of the look run `npm run screenshots`.
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { SESSION_COOKIE } from "../server/ground/sessions";
import { startInProcess } from "../server/in-process";
import { listen } from "../server/node/listen";
import { siteFiles } from "../server/node/site-files";
import { launchOptions } from "./chromium.mjs";

const FOLDER = new URL("../docs/images/", import.meta.url).pathname;
const LAPTOP = { viewport: { width: 1440, height: 900 } };
/**
 * Two pixels for each point: the pictures come out 780 by 1688.
 */
const PHONE = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };

/** `shows` is there once the figures are. */
const PICTURES = [
  { name: "workday", login: "manager", route: "today", device: LAPTOP, shows: ".workday-name" },
  { name: "director", login: "owner", route: "dir", device: LAPTOP, shows: "#dirbSyncState" },
  { name: "cabinet", login: "photographer", route: "", device: PHONE, shows: "[data-portal-view]" },
  { name: "home", login: "manager", route: "home", device: PHONE, shows: "#homebHero" },
];

const site = mkdtempSync(join(tmpdir(), "tarkel-screenshots-"));
const env = { ...process.env, DIST_DIR: site };
// Waits for the build and throws if it fails, so no pictures are taken of a broken one. Its errors
// are shown, its other output is not.
execFileSync(process.execPath, ["--import", "tsx", "scripts/build.ts"], {
  env,
  stdio: ["ignore", "ignore", "inherit"],
});
const server = startInProcess({ site: siteFiles(site) });
const { url, close } = await listen(server);
const browser = await chromium.launch(launchOptions());
try {
  for (const { name, login, route, device, shows } of PICTURES) {
    // A context for each picture keeps the sign-ins apart. The fixed time zone keeps the machine's
    // own out of the pictures.
    const context = await browser.newContext({ ...device, serviceWorkers: "block", timezoneId: "Europe/Moscow" });
    // The page has to share the demo world's time, and the clock must be in place before the app's
    // code runs.
    await context.clock.install({ time: server.world.now() });
    const value = server.signIn(login, name);
    // The session is made on the server and handed over as a cookie before the page opens, so the
    // login form is never filled in.
    await context.addCookies([{ name: SESSION_COOKIE, value, url, httpOnly: true, sameSite: "Lax" }]);
    const page = await context.newPage();
    await page.goto(`${url}/#${route}`);
    // Three things must hold: the body has lost its `booting` class, the element is there, and it
    // is visible. Only then is it worth waiting for the network to fall quiet.
    await page.locator(`body:not(.booting) ${shows} >> visible=true`).first().waitFor();
    await page.waitForLoadState("networkidle");
    await page.screenshot({ path: join(FOLDER, `${name}.png`), animations: "disabled" });
    await context.close();
  }
} finally {
  await browser.close();
  await close();
  rmSync(site, { recursive: true, force: true });
}
