/*
 * Drives the built site in a browser with its service worker on and checks what a visit takes from
 * the device and what from the server. Each test opens a page that the worker already controls,
 * then changes the server's side, by renewing the build, refusing requests or cutting the network,
 * and reloads to see which build starts. The `deployed` fixture holds the site that the test
 * server serves, so a test can renew it while the page is open. A change has to come after the
 * page is under the worker, or there would be no earlier state on the device to compare with.
 */
import type { Page } from "@playwright/test";
import { versioned } from "../lib/net/module-files";
import { asRecord, asRecords, asText, parseJson } from "../lib/parse";
import { WEB_VERSION } from "../lib/settings";
import { siteFiles } from "../server/node/site-files";
import type { SiteFiles } from "../server/site/pages";
import { type App, test as base, expect } from "./support/app";

/** The built site, which a test can replace by a next build whose scripts leave a mark. */
function deployment() {
  const built = siteFiles(process.env.DIST_DIR ?? "dist");
  // Lives in the closure, so each call of deployment() starts with the old build and a renewal
  // does not reach another test.
  let renewed = false;
  const site: SiteFiles = {
    text: built.text,
    async serve(path, request) {
      if (!renewed) return built.serve(path, request);
      // A request made from the URL alone carries none of the browser's conditional headers, so
      // they cannot lead to a 304 without the body that is to be marked.
      const file = await built.serve(path, new Request(request.url));
      const headers = { "Content-Type": file?.headers.get("Content-Type") ?? "", "X-Tarkel-Build": "next" };
      // The worker's own script stays unmarked: a worker has no `document`, and the added line
      // would throw there.
      const marked = path.endsWith(".js") && path !== "/sw.js";
      // The mark goes in front, so it is set before the script's own code runs. For a missing file
      // the text made here is nonsense, but the next line then returns `file` itself and drops it.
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
  // Playwright insists on a destructuring pattern as a fixture's first parameter, even when
  // nothing from it is used.
  deployed: ({ browser: _browser }, use) => use(deployment()),
  // Both fixtures see the same object within a test, which is why `deployed.renew()` changes what
  // the running server sends.
  serverOptions: ({ deployed }, use) => use({ site: deployed.site }),
});

/** As any file server does it: no headers of ours, and the page in place of a file that is not there. */
function plainServer(): SiteFiles {
  const built = siteFiles(process.env.DIST_DIR ?? "dist");
  // Keeps only the content type; the new Response also has status 200, whatever the built site
  // answered.
  const bare = async (path: string) => {
    const file = await built.serve(path, new Request("http://site/"));
    return file && new Response(file.body, { headers: { "Content-Type": file.headers.get("Content-Type") ?? "" } });
  };
  // An unknown path gets the index page with status 200 rather than a 404, so success alone does
  // not tell that a file exists.
  return { text: built.text, serve: async (path) => (await bare(path)) ?? bare("/index.html") };
}

async function openUnderWorker(app: App, route?: string): Promise<Page> {
  const page = await app.open("manager", { serviceWorker: true, route });
  // `controller` is null on a first visit until a worker takes the page over. Without this wait a
  // reload or a cut network could come before the worker handles any request.
  await expect
    .poll(() => page.evaluate(() => Boolean(navigator.serviceWorker.controller)), { timeout: 40_000 })
    .toBe(true);
  return page;
}

test("a repeat visit takes its files from the device, compiled, and the app starts without the server", async ({
  app,
  browser,
}) => {
  const page = await openUnderWorker(app);
  // Files that are still loading would be counted after `before` is taken and would look like
  // requests of the reload.
  await page.waitForFunction(() => TarkelPWA?.OFFLINE.offlineUiReady);
  // Leaves out `/sw.js`, which the browser asks the server for by itself when it checks for a new
  // worker.
  const files = () => app.switches.requests({ path: /^\/(?!sw\.js).*\.(js|css|woff2)/ }).length;
  const before = files();
  await browser.startTracing(page, { categories: ["v8"] });
  await page.reload();
  await app.booted(page);
  expect(files()).toBe(before);
  const events = asRecords(asRecord(parseJson(String(await browser.stopTracing()))).traceEvents);
  const compilations = events
    .filter(({ name }) => name === "v8.compile")
    .map(({ args }) => asRecord(asRecord(args).data));
  // `consumedCacheSize` tells how much compiled code V8 took from its cache. If page.js has no
  // compile event, the value is undefined and the check below fails too.
  const ofPage = compilations.find(({ url }) => asText(url).endsWith(versioned("/assets/js/page.js")));
  expect(ofPage?.consumedCacheSize).toBeGreaterThan(0);

  for (const status of [404, 429]) {
    const sick = app.switches.refuse({ path: "/" }, status);
    await page.reload();
    // The meta tag belongs to the app's page, so it tells the kept page from the body of the 404
    // or 429.
    await expect(page.locator('meta[name="tarkel-build"]')).toBeAttached();
    await app.booted(page);
    sick.off();
  }

  app.switches.cut({});
  await page.reload();
  await app.booted(page);
  // A string is evaluated in the page's global scope, so TypeScript does not need to know the
  // page's `state`.
  expect(await page.evaluate("Boolean(state.offlineStartup)")).toBe(true);
});

/** Under the address by which the page asks for it, or the browser would compile it anew at every start. */
function keptOf(page: Page, files: string[]): Promise<string[]> {
  // The function runs in the browser and cannot see this module's variables, hence `files` and
  // `version` go in as an argument.
  return page.evaluate(
    async ({ files, version }) => {
      const build = document.querySelector('meta[name="tarkel-build"]')?.getAttribute("content");
      const options = { cacheName: `tarkel-operations-shell-v${build}`, ignoreVary: true };
      // A miss resolves to undefined and Promise.all keeps the order, so the result is `files`
      // without the misses, in the same order: of a, b, c with b absent, a and c remain. Callers
      // rely on this order when they compare lists.
      const found = await Promise.all(files.map((file) => caches.match(`/assets/js/${file}?v=${version}`, options)));
      return files.filter((_file, index) => found[index]);
    },
    { files, version: WEB_VERSION },
  );
}

test("the worker keeps what was opened and the queue's dialog; the warm-up brings the rest and outlasts a refusal", async ({
  app,
}) => {
  test.slow();
  const portal = { path: "/assets/js/portal.js" };
  // Has to stand before the page opens, so that the very first request for portal.js is refused.
  const refusal = app.switches.refuse(portal);
  const page = await openUnderWorker(app, "settings");
  const atOnce = [
    "page.js",
    "settings.js",
    "settings.css",
    "offline.queue.js",
    "offline.own-workspace~queue~workspace.css",
  ];
  const later = ["portal.js", "workday.js", "workday.css", "offline.saved-reads.js"];
  await expect.poll(() => app.switches.requests(portal).length).toBe(1);
  // portal.js is asked about as well but is not expected back: the refused answer must not have
  // been kept.
  expect(await keptOf(page, [...atOnce, "portal.js"])).toEqual(atOnce);

  refusal.off();
  // One jump of the clock may come before the next attempt is scheduled, so the jump is repeated
  // until a second request is seen.
  await expect(async () => {
    await app.fastForward(30_000);
    expect(app.switches.requests(portal).length).toBeGreaterThan(1);
  }).toPass();
  // The jump of the clock may have cut off a batch, and the warm-up then waits for the network's return.
  await expect(async () => {
    await page.evaluate(() => dispatchEvent(new Event("online")));
    await page.waitForFunction(() => TarkelPWA?.OFFLINE.offlineUiReady, undefined);
  }).toPass();
  expect(await keptOf(page, later)).toEqual(later);
});

test("a worker that is woken for the outbox has the page send", async ({ app }) => {
  const page = await openUnderWorker(app);
  const comments = { method: "POST", path: "/api/tasks/5/action" };
  // With status 200 the switch gives the send a success to read.
  app.switches.refuse(comments, 200, { ok: true });
  // Put there behind the outbox's back, so that nothing else sends it.
  await page.evaluate(({ path }) => {
    const write = { path, body: { action: "comment", client_key: "one" }, meta: { kind: "task-comment" } } as const;
    const actorRef = TarkelPWA?.actingRef() ?? "";
    return TarkelPWA?.putQueued({
      ...write,
      id: "one",
      actorRef,
      createdAt: 1,
      attempts: 0,
      status: "pending",
      lastError: "",
    });
  }, comments);
  const [worker] = page.context().serviceWorkers();
  // A plain Event has neither `tag` nor `waitUntil`, which a real sync event carries, so both are
  // put on it before it is dispatched in the worker.
  await worker?.evaluate(`dispatchEvent(Object.assign(new Event("sync"), { tag: "pwa-outbox-sync", waitUntil() {} }))`);
  await expect.poll(() => app.switches.requests(comments).length).toBe(1);
});

test("the first page of a new build already runs the new scripts", async ({ app, deployed }) => {
  const page = await openUnderWorker(app);
  deployed.renew();
  await page.reload();
  await app.booted(page);
  await expect(page.locator("html")).toHaveAttribute("data-build", "next");
});

test.describe("behind a plain file server", () => {
  // Takes the place of the `serverOptions` above for this group, so `deployed` has no part in what
  // is served here.
  test.use({ serverOptions: { site: plainServer() } });

  test("the app starts, is installed, and starts again without a network", async ({ app }) => {
    const page = await openUnderWorker(app);
    await page.waitForFunction(() => TarkelPWA?.OFFLINE.offlineUiReady);
    app.switches.cut({});
    app.expectError(/\[startup\]/);
    await page.reload();
    await app.booted(page);
    await expect(page.locator("#summaryPage")).toBeVisible();
  });
});

test("a device whose cache has broken still opens the page of a new build", async ({ app, deployed }) => {
  const page = await openUnderWorker(app);
  const [worker] = page.context().serviceWorkers();
  await worker?.evaluate(() => {
    const refuse = () => Promise.reject(new DOMException("Unexpected internal error.", "UnknownError"));
    // The worker's `caches` inherits these methods, so every later call of them in this worker
    // rejects. The page has its own global scope and keeps working methods.
    Object.assign(CacheStorage.prototype, { match: refuse, delete: refuse, open: refuse });
  });
  deployed.renew();
  await page.reload();
  await app.booted(page);
  await expect(page.locator("html")).toHaveAttribute("data-build", "next");
});

test("until the new build is whole on the device, the earlier one starts without a network", async ({
  app,
  deployed,
}) => {
  const page = await openUnderWorker(app);
  deployed.renew();
  await page.reload();
  await app.booted(page);
  await expect(page.locator("html")).toHaveAttribute("data-build", "next");

  app.switches.refuse({}, 503);
  app.expectError(/\[startup\]/);
  await page.reload();
  const offline = page.getByRole("button", { name: "Офлайн-режим" });
  await expect(offline).toBeEnabled();
  // Its next one has to know whose files the page needs.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("ServiceWorker.enable");
  // Stopping the worker wipes its variables. What the next one knows about the page must come from
  // storage or from the requests themselves.
  await devtools.send("ServiceWorker.stopAllWorkers");
  await offline.click();
  await app.booted(page);
  // The mark is absent, so the scripts that run are those of the build kept before the renewal.
  await expect(page.locator("html")).not.toHaveAttribute("data-build", "next");

  app.switches.heal();
  await page.reload();
  await app.booted(page);
  await expect(page.locator("html")).toHaveAttribute("data-build", "next");
});

test("a browser that does not tell which page it opens never runs the kept page with a new build's files", async ({
  app,
  deployed,
}) => {
  const page = await openUnderWorker(app);
  const [worker] = page.context().serviceWorkers();
  // The patch lasts as long as this run of the worker; a restarted one would have the browser's
  // own property again.
  await worker?.evaluate("Object.defineProperty(FetchEvent.prototype, 'resultingClientId', { value: undefined })");
  deployed.renew();
  await page.reload();
  await app.booted(page);

  app.switches.refuse({ path: "/" }, 503);
  app.expectError(/503/);
  // The kept page is on the device, yet the server's 503 has to come through: without the client's
  // id, the page could not be matched with the files of its own build.
  expect((await page.reload())?.status()).toBe(503);
});

test("the kept page never stands in for the sign-in", async ({ app }) => {
  const page = await openUnderWorker(app);
  app.expectError(/401/);
  // Unloads the app before the sessions end, so that an open page does not run into the revocation
  // by itself.
  await page.goto("about:blank");
  app.switches.revokeSessions("manager");
  await page.goto("/");
  await expect(page).toHaveURL(/\/login$/);
  expect(app.switches.requests({ path: "/api/me" }).map(({ status }) => status)).not.toContain(401);
});

test("a worker takes in what the live refresh reads, and the page does it where no worker starts", async ({ app }) => {
  const page = await openUnderWorker(app, "today");
  const byWorker = async () => {
    // `page.workers()` lists the page's dedicated workers, not the service worker. Until one
    // starts, the result is an empty list and the poll goes on.
    const [worker] = page.workers();
    // A worker has its own performance timeline, so these paths are fetches of the worker and not
    // of the page.
    const entries = () => performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname);
    return (await worker?.evaluate(entries)) ?? [];
  };
  await expect.poll(byWorker, { timeout: 30_000 }).toContain("/api/checks");
  app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 7654 });
  // `\s` also matches the non-breaking spaces that number formatting may put between thousands.
  await expect(page.locator("#betaChecks")).toContainText(/7\s654/);

  const lost = app.switches.cut({ path: "/api/live-cursor" });
  const cursorReads = () => app.switches.requests({ path: "/api/live-cursor" }).length;
  const before = cursorReads();
  // At least three more reads are needed, for example 7 after 4, which shows that the reading goes
  // on after failures.
  await expect.poll(cursorReads).toBeGreaterThan(before + 2);
  lost.off();
  app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 8765 });
  await expect(page.locator("#betaChecks")).toContainText(/8\s765/);

  // An init script runs before the page's own scripts, but only from the next navigation on, hence
  // the reload below.
  await page.addInitScript(() => {
    const Platform = Worker;
    window.Worker = class extends Platform {
      constructor() {
        // Ignores the address the page asks for and loads one that is not there, so the
        // constructor returns normally and the failure arrives later as an error event.
        super("/no-such-script.js");
        // Without this mark the last check could pass on a page that had never tried to start a
        // worker.
        document.documentElement.dataset.workerAsked = "";
      }
    };
  });
  app.expectError(/no-such-script/);
  await page.reload();
  await app.booted(page);
  await expect(page.locator("html[data-worker-asked]")).toBeAttached({ timeout: 30_000 });
  app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 9876 });
  await expect(page.locator("#betaChecks")).toContainText(/9\s876/);
});
