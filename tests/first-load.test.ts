/*
 * Checks in a browser when the code of the workday and of the settings reaches a device. The
 * requests that the app recorded tell which scripts and styles were asked for, and their texts are
 * then fetched again and searched, so an area packed into some other file is found too. A
 * photographer must get neither area, and a manager each at its first opening. The last test holds
 * back the page's script to prove that the first requests do not depend on it.
 */
import type { Page } from "@playwright/test";
import { type App, expect, test } from "./support/app";
import { untilSettled } from "./support/late-parts";

const AREAS = {
  workday: { route: "today", shown: "#betaList .beta-row", markup: "todayPage", rule: ".beta-row" },
  settings: { route: "settings", shown: "#profileForm", markup: "settingsPage", rule: ".settings-columns" },
};

/** The areas of which a markup or a style rule is in anything that the server has sent so far, wherever it stands. */
async function areasSent(app: App, page: Page): Promise<string[]> {
  const paths = app.switches.requests({ path: /^\/$|\.(js|css)(\?|$)/ }).map(({ path }) => path);
  const files = await Promise.all(
    [...new Set(paths)].map(async (path) => [path, await page.request.get(path)] as const),
  );
  const texts = await Promise.all(files.map(async ([path, file]) => ({ path, text: await file.text() })));
  // A style rule counts with its brace right behind it, so ".beta-row{" is found but not a longer
  // class name. Elsewhere the id may have a backslash before its quote, as markup inside a
  // script's string has.
  return Object.entries(AREAS)
    .filter(([area, { markup, rule }]) =>
      texts.some(
        ({ path, text }) =>
          path.startsWith(`/assets/js/${area}`) ||
          (path.endsWith(".css") ? text.includes(`${rule}{`) : new RegExp(`id=\\\\?"${markup}`).test(text)),
      ),
    )
    .map(([area]) => area);
}

test("a photographer fetches nothing of the workday or the settings, even at their address", async ({ app }) => {
  const page = await app.open("photographer", { route: "today", phone: true });
  await expect(page.locator("#portalRoot")).toBeVisible();
  await untilSettled(page);
  expect(await areasSent(app, page)).toEqual([]);
});

test("a manager fetches each of them when opening it, and once", async ({ app }) => {
  const page = await app.open("manager", { route: "summary" });
  await untilSettled(page);
  expect(await areasSent(app, page)).toEqual([]);

  const opened: string[] = [];
  for (const [area, { route, shown }] of Object.entries(AREAS)) {
    const before = app.switches.requests({ path: `/assets/js/${area}.js` }).length;
    // Opens the area, leaves it and opens it again. A second fetch would make the count before +
    // 2.
    for (const next of [route, "tasks", route]) {
      await page.locator(`.nav-item[data-route="${next}"]`).click();
      await expect(page.locator("body")).toHaveAttribute("data-mono-route", next);
    }
    await expect(page.locator(shown).first()).toBeVisible();
    expect(app.switches.requests({ path: `/assets/js/${area}.js` })).toHaveLength(before + 1);
    opened.push(area);
    expect(await areasSent(app, page)).toEqual(opened);
  }
});

test("the start-up's reads and the first screen's files do not wait for the page's script, and come once", async ({
  app,
}) => {
  const page = await app.device("manager");
  const early = [
    "/api/me",
    "/api/user-prefs",
    "/api/cities",
    "/api/work-day",
    "/assets/js/workday.js",
    "/assets/js/workday.css",
  ];
  // The live refresh rightly reads the day again.
  app.switches.hold({ path: "/api/live-cursor" });
  const counts = () => early.map((path) => app.switches.requests({ method: "GET", path }).length);
  // The script is let go once each of the six paths has been asked for. If one of them were asked
  // for by the script itself, its count would stay 0 and the script would not go on.
  await page.route("**/page.js*", async (script) => {
    await expect.poll(counts).toEqual(early.map(() => 1));
    await script.continue();
  });
  // Returns as soon as the answer begins, without waiting for a load that the held script delays.
  await page.goto("/#today", { waitUntil: "commit" });
  await expect(page.locator(AREAS.workday.shown).first()).toBeVisible();
  // Counted again with the first row on screen: the script has run by now and must have used the
  // early answers.
  expect(counts()).toEqual(early.map(() => 1));
});
