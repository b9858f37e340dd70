// What the speed of all other screens rests on, counted: times would only tell how busy the machine is.
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

function goTo(page: Page, route: string): Promise<void> {
  return page.evaluate(async (name) => {
    const changed = new Promise((resolve) => addEventListener("hashchange", resolve, { once: true }));
    location.hash = name;
    await changed;
    await new Promise((resolve) => setTimeout(resolve));
    const router = Reflect.get(window, "TarkelAppRouter");
    await router?.waitForLatestRoute();
    await router?.firstLoads();
    // What the change leaves for after its frame.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(() => setTimeout(resolve))));
  }, route);
}

test("going back to a screen searches no part of the document that is out of sight", async ({ app }) => {
  const page = await app.open("owner", { route: "team" });
  for (const route of ["tasks", "team"]) await goTo(page, route);

  await page.evaluate(() => {
    const searches: string[] = [];
    Reflect.set(window, "wholeSearches", searches);
    const { querySelector, querySelectorAll } = Document.prototype;
    const note = (selector: string) => selector.startsWith("#") || searches.push(selector);
    Document.prototype.querySelectorAll = function (selector: string) {
      note(selector);
      return querySelectorAll.call(this, selector);
    };
    Document.prototype.querySelector = function (selector: string) {
      const found = querySelector.call(this, selector);
      // What is found ends the search.
      if (!found) note(selector);
      return found;
    };
  });
  for (const route of ["tasks", "team"]) await goTo(page, route);
  expect(await page.evaluate(() => Reflect.get(window, "wholeSearches"))).toEqual([]);
});
