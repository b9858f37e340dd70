/*
 * Gathers the text of the documents, scripts and stylesheets a page receives and looks in it for
 * three marks: an API path, a button's markup and a style selector. The listener is attached
 * before the first navigation, so the opening document counts too.
 */
import { expect, test } from "./support/app";
import { untilSettled } from "./support/late-parts";

for (const [login, route] of [
  ["photographer", ""],
  ["manager", "summary"],
] as const) {
  test(`${login} gets no script, markup or sheet of the workday before opening it`, async ({ app }) => {
    const page = await app.device(login);
    const bodies: Promise<string>[] = [];
    page.on("response", (response) => {
      if (["document", "script", "stylesheet"].includes(response.request().resourceType()))
        bodies.push(response.text().catch(() => ""));
    });
    const received = async () => {
      const all = (await Promise.all(bodies)).join();
      return ["/api/work-day/commit", "Добавить выход</button>", ".beta-details"].map((mark) => all.includes(mark));
    };
    await page.goto(`/#${route}`, { waitUntil: "commit" });
    await app.booted(page);
    await untilSettled(page);
    expect(await received()).toEqual([false, false, false]);
    // The manager's run goes on to open the day, which proves that the same marks can be found.
    if (login === "photographer") return;

    await page.locator('.nav-item[data-route="today"]').click();
    await expect(page.locator(".beta-row").first()).toBeVisible();
    await expect.poll(received).toEqual([true, true, true]);
  });
}
