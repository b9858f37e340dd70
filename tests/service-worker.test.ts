import type { Page } from "@playwright/test";
import { siteFiles } from "../server/node/site-files";
import type { SiteFiles } from "../server/site/pages";
import { type App, test as base, expect } from "./support/app";

/** The built site, which a test can replace by a next build whose scripts leave a mark. */
function deployment() {
  const built = siteFiles(process.env.DIST_DIR ?? "dist");
  let renewed = false;
  const site: SiteFiles = {
    text: built.text,
    async serve(path, request) {
      if (!renewed) return built.serve(path, request);
      const file = await built.serve(path, new Request(request.url));
      const headers = { "Content-Type": file?.headers.get("Content-Type") ?? "", "X-Tarkel-Build": "next" };
      const marked = path.endsWith(".js") && path !== "/sw.js";
      const body = marked ? `document.documentElement.dataset.build = "next";${await file?.text()}` : file?.body;
      return file && new Response(body, { headers });
    },
  };
  const renew = () => {
    renewed = true;
  };
  return { site, renew };
}

const test = base.extend<{ deployed: ReturnType<typeof deployment> }>({
  deployed: ({ browser: _browser }, use) => use(deployment()),
  serverOptions: ({ deployed }, use) => use({ site: deployed.site }),
});

async function openUnderWorker(app: App, route?: string): Promise<Page> {
  const page = await app.open("manager", { serviceWorker: true, route });
  await expect
    .poll(() => page.evaluate(() => Boolean(navigator.serviceWorker.controller)), { timeout: 40_000 })
    .toBe(true);
  return page;
}

test("a repeat visit takes its files from the device, and the app starts without the server", async ({ app }) => {
  const page = await openUnderWorker(app);
  const files = () => app.switches.requests({ path: /^\/(?!sw\.js).*\.(js|css|woff2)/ }).length;
  const before = files();
  await page.reload();
  await app.booted(page);
  expect(files()).toBe(before);

  app.switches.cut({});
  app.expectError(/\[startup\]/);
  await page.reload();
  await expect(page.getByText("Не удалось загрузить CRM")).toBeVisible();
  await expect(page.getByText("Проверка входа")).toBeVisible();

  app.switches.heal();
  await page.getByRole("button", { name: "Повторить" }).click();
  await app.booted(page);
});

test("the worker keeps the screen that was opened before it came, and none that nobody opened", async ({ app }) => {
  const page = await openUnderWorker(app, "settings");
  const kept = (path: string) =>
    page.evaluate(async (asked) => {
      const shell = (await caches.keys()).find((name) => name.startsWith("tarkel-shell-"));
      return Boolean(await caches.match(asked, { cacheName: shell, ignoreVary: true }));
    }, `/assets/js/${path}`);
  const files = ["page.js", "settings.js", "settings.css", "portal.js"];
  expect(await Promise.all(files.map(kept))).toEqual([true, true, true, false]);
});

test("the first page of a new build already runs the new scripts", async ({ app, deployed }) => {
  const page = await openUnderWorker(app);
  deployed.renew();
  await page.reload();
  await app.booted(page);
  await expect(page.locator("html")).toHaveAttribute("data-build", "next");
});

test("the kept page never stands in for the sign-in", async ({ app }) => {
  const page = await openUnderWorker(app);
  app.expectError(/401/);
  await page.goto("about:blank");
  app.switches.revokeSessions("manager");
  await page.goto("/");
  await expect(page).toHaveURL(/\/login$/);
  expect(app.switches.requests({ path: "/api/me" }).map(({ status }) => status)).not.toContain(401);
});
