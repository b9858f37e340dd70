// Opens every screen and tab of two builds side by side and names each place that looks or reads otherwise: `npm run compare -- OLD`.
// OLD is a clone of the state before a change, with `npm ci` and `npm run build` done. So is the folder that this is called in.
// Both get the same clock and the same made-up world. After OLD come a login, a size and, for a few of them, routes.
import { spawn } from "node:child_process";
import { existsSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { launchOptions } from "./chromium.mjs";

const SIZES = { laptop: [1366, 650], tablet: [768, 1024], phone: [360, 740] } as const;
const ROUTES =
  "home,summary,today,duels,recruiting,interviews,hiring,shifts,team,finance,payroll,analysis,points,staff,leads,inventory,dir," +
  "regional,leaderboard,approvals,history,integrity,documents,galleries,posts,tasks,chats,settings";
/** An evening, in the middle of a month. */
const NOW = process.env.NOW ?? "2026-12-17T20:30:00+03:00";
/**
 * Either the app has a route or the portal has its tabs; both count only once the body is no
 * longer booting.
 */
const STARTED = "body:not(.booting)[data-mono-route], body:not(.booting) #portalTabs";
const NAMED = 6;

interface Painted {
  name: string;
  text: string;
  place: string;
  /**
   * Unrounded, to tell what lies within the first screenful. It is no part of what is compared.
   */
  top: number;
  look: string;
}

const [old = "", login = "manager", size = "laptop", routes = ROUTES] = process.argv.slice(2);
if (!existsSync(join(old, "dist/index.html"))) throw new Error("Name a built clone of the old state first");
if (!(size in SIZES)) throw new Error(`Sizes are ${Object.keys(SIZES).join(", ")}`);
const [width, height] = SIZES[size as keyof typeof SIZES];
const pictures = mkdtempSync(join(tmpdir(), "compare-"));
/** Several comparisons may run at once. */
const firstPort = 20_000 + 2 * (process.pid % 5000);
let views = 0;

async function serve(folder: string, port: number): Promise<string> {
  const env = { ...process.env, PORT: String(port), HOST: "127.0.0.1", DATA_DIR: "", DIST_DIR: "dist", TEST_MODE: "1" };
  const server = spawn(process.execPath, ["--import", "tsx", "server/main.ts"], {
    cwd: resolve(folder),
    env,
    stdio: "ignore",
  });
  // The child would outlive a run that throws, so it is tied to the exit of this process, however
  // that comes.
  process.on("exit", () => server.kill());
  const url = `http://127.0.0.1:${port}`;
  const answers = () =>
    fetch(`${url}/login`).then(
      ({ ok }) => ok,
      () => false,
    );
  // Asks at once and then every quarter of a second. A refused connection counts as "not yet", and
  // after two minutes the run ends with an error.
  for (const end = Date.now() + 120_000; !(await answers()); await sleep(250))
    if (Date.now() > end) throw new Error(`${folder} has not started`);
  const headers = { "Content-Type": "application/json" };
  await fetch(`${url}/__test/clock`, { method: "POST", headers, body: JSON.stringify({ now: NOW }) });
  return url;
}

async function signIn(browser: Browser, baseURL: string): Promise<Page> {
  const touch = size === "laptop" ? {} : { hasTouch: true, isMobile: true };
  const context = await browser.newContext({
    baseURL,
    viewport: { width, height },
    timezoneId: "Europe/Moscow",
    serviceWorkers: "block",
    reducedMotion: "reduce",
    ...touch,
  });
  // Has to come before the first page opens, so that its scripts never see the real time. The
  // servers were set to the same moment in `serve`.
  await context.clock.install({ time: new Date(NOW) });
  // What the network outside answers could differ between the two builds, so those requests fail
  // in both. Addresses such as `data:` and `blob:` are let through.
  await context.route(
    ({ hostname, protocol }) => hostname !== "127.0.0.1" && protocol.startsWith("http"),
    (route) => route.abort(),
  );
  const page = await context.newPage();
  await page.goto("/login");
  await page.fill("[name=login]", login);
  await page.fill("[name=password]", process.env.DEMO_PASSWORD ?? "demo");
  await page.keyboard.press("Enter");
  await page.locator(STARTED).first().waitFor({ state: "attached", timeout: 60_000 });
  return page;
}

/** Until nothing waits and nothing grows any more. */
async function settled(page: Page): Promise<void> {
  // Counts looks that equal the one before, so at least four equal looks are needed, 150 ms apart.
  // After 12 seconds it gives up without an error, and the view is compared as it then is.
  let [last, same] = ["", 0];
  for (const end = Date.now() + 12_000; Date.now() < end && same < 3; await sleep(150)) {
    const state = await page.evaluate(() => {
      const waiting = [...document.querySelectorAll(".skeleton-wrap, [aria-busy=true]")].filter((each) =>
        each.checkVisibility(),
      );
      return `${waiting.length} ${document.documentElement.scrollHeight} ${document.body.textContent.length}`;
    });
    // Stillness does not count while something visible is still loading: a skeleton can stand
    // unchanged for a long time.
    same = state === last && state.startsWith("0 ") ? same + 1 : 0;
    last = state;
  }
}

/** All that is painted: what it is, where it lies, what it says. */
function paintedOn(page: Page): Promise<Painted[]> {
  return page.evaluate(() => {
    // Boxes are measured from the window's edge, so both pages must be scrolled to the top for
    // their places to be comparable.
    scrollTo(0, 0);
    return [...document.body.querySelectorAll("*")].flatMap((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      // A drawing counts once, as its outermost `svg`; its shapes would otherwise each be a
      // difference.
      if (!width || !height || element.closest("svg svg, svg > *")) return [];
      if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return [];
      // Takes the element's own text and not that of its children, or one changed word would be
      // reported again for every element around it.
      const own = [...element.childNodes].flatMap((node) => (node instanceof Text && node.data.trim()) || []);
      const text = String(own.join(" ") || Reflect.get(element, "value") || "").slice(0, 70);
      if (!text && !/^(input|textarea|select|img|svg|canvas|button)$/.test(element.localName)) return [];
      const { color, backgroundColor, fontSize } = getComputedStyle(element);
      const name = element.localName + (element.id && `#${element.id}`);
      // Whole pixels, so that 10.2 and 10.4 are the same place.
      const place = [x, y, width, height].map(Math.round).join(" ");
      return { name, text, place, top: y, look: `${color} ${backgroundColor} ${fontSize}` };
    });
  });
}

/**
 * The name is left out: an element with a new id that looks and reads the same is no difference.
 */
const wholeOf = ({ text, place, look }: Painted) => `${place} ${look} ${text}`;
const textOf = ({ text }: Painted) => text;

/**
 * Compares by key and not by number: if a text stood there three times and now stands once,
 * nothing is missing. Order does not matter either.
 */
function without(some: Painted[], others: Painted[], key: (each: Painted) => string): Painted[] {
  const known = new Set(others.map(key));
  return some.filter((each) => !known.has(key(each)));
}

function tell(label: string, all: Painted[]): void {
  const texts = [...new Set(all.map(textOf).filter(Boolean))];
  if (texts.length) console.log(`    ${label}: ${texts.slice(0, NAMED).join(" · ")}`);
}

async function compare(view: string, pages: Page[]): Promise<void> {
  views += 1;
  await Promise.all(pages.map(settled));
  const [before = [], now = []] = await Promise.all(pages.map(paintedOn));
  const changed = without(now, before, wholeOf);
  // Something that stays but changes is counted on both sides: one button with a new colour makes
  // 2 places.
  const count = changed.length + without(before, now, wholeOf).length;
  if (!count) return;
  const inSight = (all: Painted[]) => all.filter(({ top }) => top < height);
  // Texts that were in the first screenful and are not there now. Those that still stand further
  // down are told as "no longer in sight"; the rest come under "gone".
  const sunk = without(inSight(before), inSight(now), textOf);
  console.log(`${view}: ${count} places`);
  tell(
    "no longer in sight",
    sunk.filter((each) => !without([each], now, textOf).length),
  );
  tell("gone", without(before, now, textOf));
  tell("new", without(now, before, textOf));
  const [first] = changed;
  if (first) console.log(`    first of them: ${first.name} «${first.text}» at ${first.place}`);
  const file = join(pictures, view.replace(/[^\p{L}\p{N}]+/gu, "-"));
  // The second argument is the index that `map` passes: 0 is the old build, 1 the new.
  const shoot = (page: Page, place: number) =>
    page.screenshot({ path: `${file}-${place ? "new" : "old"}.png`, fullPage: true });
  await Promise.all(pages.map(shoot));
}

async function compareTabs(view: string, pages: Page[], tabs: string, first = 0): Promise<void> {
  // The new build's tabs lead, and the old one is clicked at the same index. A tab inserted in the
  // middle therefore sets different tabs side by side from there on.
  const names = (await pages[1]?.locator(tabs).allTextContents()) ?? [];
  for (const [place, name] of names.entries()) {
    if (place < first) continue;
    // Where the old build lacks it, that shows.
    await Promise.all(
      pages.map((page) =>
        page
          .locator(tabs)
          .nth(place)
          .dispatchEvent("click", {}, { timeout: 2000 })
          .catch(() => {}),
      ),
    );
    // Gives the click time to take effect, or the stillness of the previous tab could pass for
    // that of the new one.
    await sleep(300);
    await compare(`${view} · ${name.trim()}`, pages);
  }
}

/**
 * The order old, new holds from here on: `compare` takes the pages apart by it, the pictures are
 * named by it, and `pages[1]` is the new build.
 */
const urls = await Promise.all([serve(old, firstPort), serve(".", firstPort + 1)]);
const browser = await chromium.launch(launchOptions());
const pages = await Promise.all(urls.map((url) => signIn(browser, url)));

/** Not everybody has every screen. */
const isAt = (page: Page, route: string) =>
  page
    .waitForFunction((name) => document.body.dataset.monoRoute === name, route, { timeout: 4000 })
    .then(Boolean, () => false);

if (await pages[1]?.locator("body[data-mono-route]").count())
  for (const route of routes.split(",")) {
    // Changing the hash keeps the page loaded, so the login and the installed clock stay.
    await Promise.all(pages.map((page) => page.evaluate((hash) => location.assign(`#${hash}`), route)));
    // A route that either build does not reach within four seconds is skipped without a word, so a
    // screen that only one of them has is not reported.
    if ((await Promise.all(pages.map((page) => isAt(page, route)))).includes(false)) continue;
    await compare(route, pages);
    // Starts at the second tab, since the route itself has just been compared with the tab it
    // opens on.
    await compareTabs(route, pages, "main.screens [role=tablist]:visible >> nth=0 >> [role=tab]", 1);
  }
else await compareTabs("cabinet", pages, "#portalTabs [data-portal-tab]:not([hidden])");

await browser.close();
console.log(`${views} views as ${login}, ${size}; pictures of what differs: ${pictures}`);
// The servers still run and would keep this process waiting. Leaving explicitly fires the handlers
// that stop them.
process.exit();
