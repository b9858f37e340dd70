// The same client on the two reserve addresses. The browser never reaches them: their requests go to the test's server.
import type { Page } from "@playwright/test";
import { HOSTS } from "../lib/settings";
import { type App, expect, test } from "./support/app";
import { cardOf, storedShift } from "./support/business-day";

const VERA = "Вера Зимина";

/**
 * Answers the reserve address from the test's server by swapping the origin in each request, so
 * the page itself believes it stands on that host. The handler has to be in place before goto, or
 * the opening request would go out to the real address.
 */
async function openOn(app: App, host: string): Promise<Page> {
  const page = await app.device("manager");
  await page.route(`https://${host}/**`, async (route) => {
    const request = route.request();
    // This host takes nothing but GET here, so a save can pass through it only as a GET.
    if (host === HOSTS.mediaCdnHost && request.method() !== "GET") return route.fulfill({ status: 405 });
    const url = request.url().replace(`https://${host}`, app.url);
    // The page may be closed while a poll is on its way.
    const response = await route.fetch({ url }).catch(() => undefined);
    // No response means the fetch failed, so the request is aborted; the last catch covers a route
    // that can no longer be answered.
    await (response ? route.fulfill({ response }) : route.abort()).catch(() => {});
  });
  await page.goto(`https://${host}/#today`);
  await app.booted(page);
  return page;
}

for (const host of [HOSTS.mediaCdnHost, HOSTS.gatewayHost]) {
  test(`on ${host} takings are saved, and no file leaves by any sender`, async ({ app }) => {
    const page = await openOn(app, host);
    await cardOf(page, VERA).locator('[data-field="revenue"]').fill("6000");
    await expect.poll(() => storedShift(app, VERA).fields.revenue).toBe(6000);
    // Both sides are booleans: the command path must be used on the media host and must stay
    // unused on the gateway.
    expect(app.switches.requests({ path: "/api/cdn-command" }).length > 0).toBe(host === HOSTS.mediaCdnHost);

    const path = "/api/shipment-receipt";
    const outcomes = await page.evaluate(async (path) => {
      const scripted = new XMLHttpRequest();
      scripted.open("post", path);
      const form = document.body.appendChild(Object.assign(document.createElement("form"), { method: "post" }));
      form.action = path;
      // The order matches the expected list below. The async wrapper turns an exception thrown by
      // send into a rejection whose message can be returned, and dispatchEvent gives false once a
      // listener has cancelled the submit.
      return [
        (await (await fetch(path, { method: "POST" })).json()).errorCode,
        await (async () => scripted.send())().catch(({ message }) => message),
        navigator.sendBeacon(path),
        form.dispatchEvent(new SubmitEvent("submit", { bubbles: true, cancelable: true })),
      ];
    }, path);
    expect(outcomes).toEqual([
      "EDGE_FILE_ROUTE_UNAVAILABLE",
      "Резервный маршрут работает только на чтение",
      false,
      false,
    ]);
    expect(app.switches.requests({ method: "WRITE", path })).toEqual([]);
  });
}

test("the banner stands clear of the sidebar and leads to the open screen on the primary address", async ({ app }) => {
  const page = await openOn(app, HOSTS.gatewayHost);
  await page.locator('.nav-item[data-route="tasks"]').click();
  // A trial click fails on whatever lies under another element.
  await page.getByText("Маршрут Яндекса").click({ trial: true, timeout: 10_000 });
  await page.locator('.nav-item[data-route="settings"]').click();
  await expect(page.getByRole("link", { name: "Открыть основной" })).toHaveAttribute("href", /\/start\?route=primary#/);
  await page.locator('.nav-item[data-route="tasks"]').click();
  // Answered with an empty page, so the click can complete its navigation and the final address
  // can be compared.
  await page.route(`${HOSTS.primaryOrigin}/**`, (route) => route.fulfill({ contentType: "text/html", body: "" }));
  await page.getByRole("link", { name: "Основной маршрут" }).click();
  await expect(page).toHaveURL(`${HOSTS.primaryOrigin}/#tasks`);
});
