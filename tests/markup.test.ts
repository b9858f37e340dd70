// Every text that the server sends carries markup. It must come out as it was typed: neither run nor escaped twice.
import type { Page } from "@playwright/test";
import { findEntries } from "../scripts/build/entries";
import { readSources } from "../scripts/build/sources";
import { galleriesOf } from "../server/galleries/store";
import { type App, expect, test } from "./support/app";

const MARK = `<img src=ran><b>x</b>&amp;"'`;
/** Russian, but no text: the levels of pay. */
const LEVEL = /^[НОСП]$/;

/** Its only words are notes, and they stand in fields. */
const WORDLESS = "summary";
/** Opens for nobody. */
const CLOSED = "goals";

const routes = findEntries(readSources(["modules", "shell"]), () => {})
  .flatMap(({ lists }) => lists.routes ?? [])
  .filter((route) => route !== CLOSED);

function marked(value: unknown): unknown {
  if (typeof value === "string") return /[а-яё]{3}/i.test(value) && !LEVEL.test(value) ? value + MARK : value;
  if (Array.isArray(value)) return value.map(marked);
  if (value && typeof value === "object")
    return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, marked(member)]));
  return value;
}

async function openMarked(app: App, login: string): Promise<Page> {
  // Words that the page knows by heart now read otherwise. Only an element made of the markup asks for its picture.
  app.expectError(/^(?!.*\/ran)/s);
  const page = await app.device(login);
  await page.route(/\/api\//, async (route) => {
    // What the page sends back, the server has never heard of.
    const request = route.request();
    const url = request.url().replaceAll(encodeURIComponent(MARK), "");
    const postData = request.postData()?.replaceAll(JSON.stringify(MARK).slice(1, -1), "");
    try {
      const response = await route.fetch({ url, postData });
      const isJson = response.headers()["content-type"]?.includes("json");
      await route.fulfill({ response, ...(isJson && { json: marked(await response.json()) }) });
    } catch {
      // The page has left, or has taken the request back.
      await route.abort().catch(() => {});
    }
  });
  await page.goto("/");
  await app.booted(page);
  return page;
}

/** The first texts and attributes that do not say what was typed. */
function wronglyShown(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const wrong = /&lt;img|&amp;amp;|&quot;&#|x&"'/;
    const found = [...document.querySelectorAll("img[src=ran]")].map((image) => image.parentElement?.outerHTML ?? "");
    for (const element of document.body.querySelectorAll("*:not(script, style, template)")) {
      const texts = [...element.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE);
      const said = [
        ...texts.map(({ textContent }) => textContent ?? ""),
        ...[...element.attributes].map((a) => a.value),
      ];
      if (said.some((text) => wrong.test(text))) found.push(element.outerHTML);
    }
    return found.map((markup) => markup.slice(0, 300)).slice(0, 5);
  });
}

async function expectPlain(page: Page, place: string, what: string): Promise<void> {
  await expect.soft(page.locator(`${place} .skeleton-wrap:visible`), what).toHaveCount(0);
  expect.soft(await wronglyShown(page), what).toEqual([]);
}

test("markup in the data is text on every screen", async ({ app }) => {
  test.slow();
  const page = await openMarked(app, "owner");
  for (const route of routes) {
    await page.evaluate((name) => void location.assign(`#${name}`), route);
    await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
    const screen = page.locator("main.screens [data-route-page]:visible").filter({ hasText: MARK });
    if (route !== WORDLESS) await expect.soft(screen.first(), route).toBeVisible();
    await expectPlain(page, "main.screens", route);
  }
  await page.locator("#notifButton").click();
  await expect(page.locator("#notifPanel").filter({ hasText: MARK })).toBeVisible();
  await expectPlain(page, "#notifPanel", "notifications");
});

test("markup in the data is text in every tab of the cabinet", async ({ app }) => {
  test.slow();
  const page = await openMarked(app, "photographer");
  const tabs = page.locator("#portalTabs [data-portal-tab]:not([hidden])");
  await expect(page.locator("[data-portal-view]:visible").filter({ hasText: MARK })).toBeVisible();
  for (const tab of await tabs.all()) {
    await tab.dispatchEvent("click");
    await expectPlain(page, "[data-portal-view]", (await tab.textContent()) ?? "");
  }
});

test("a client's gallery shows its title as it was typed", async ({ app }) => {
  const gallery = app.world.cities
    .flatMap(galleriesOf)
    .find(({ photos, expiresAt }) => photos.length > 0 && expiresAt > app.world.now());
  if (!gallery) throw new Error("The seed has no open gallery with photos");
  gallery.title += MARK;
  const page = await app.device();
  await page.goto(`/g/${gallery.token}`);
  await expect(page.locator("h1")).toHaveText(gallery.title);
  expect(await wronglyShown(page)).toEqual([]);
});
