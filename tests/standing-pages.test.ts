// What can be seen while a slow answer is on its way stays where it is once that has come: a press is under way to it.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { expect, test } from "./support/app";
import { untilLatePage, untilSettled } from "./support/late-parts";

/**
 * Real time for the answers that are not held back, so that their own shifts are over before the
 * places are noted.
 */
const OTHERS_COME_MS = 1000;

interface Late {
  /** What is pressed after the opening, one after the other. */
  presses?: string[];
  /** The read that is late, and what it brings. */
  read: RegExp;
  /**
   * Selector of what the late answer draws. Its first match becoming visible is the sign that the
   * answer has reached the screen.
   */
  brings: string;
}

/**
 * The key is the login, then the route; further words only keep keys apart. "owner team bonuses"
 * opens `team` as `owner`, just as "owner team" does, but holds back another read.
 */
const PAGES: Readonly<Record<string, Late>> = {
  "manager today": { read: /^\/api\/work-day\?/, brings: ".beta-row" },
  "manager summary": { read: /^\/api\/summary\?/, brings: ".is-today" },
  "manager shifts": { read: /^\/api\/employees\?/, brings: ".sfb-levels span" },
  "owner home": { read: /^\/api\/dashboard\?/, brings: ".homeb-takings" },
  "owner documents": { read: /^\/api\/quick-links/, brings: ".qlinks :is(.qlinks-slot, [aria-expanded=false])" },
  "owner finance": { read: /^\/api\/expenses\?/, brings: "#finbList [data-key]" },
  "owner leads": { read: /^\/api\/leads/, brings: "#leadsList [data-key]" },
  "owner settings": {
    presses: ["[data-settings-group=service]", "#systemStatusTabBtn"],
    read: /^\/api\/system\/health/,
    brings: ".system-row",
  },
  "owner team bonuses": { read: /^\/api\/employee-bonuses\/waiting/, brings: "#teamBonusesLate" },
  "owner team": { presses: ["[data-tmb-mode=rank]"], read: /^\/api\/ratings\/employees/, brings: ".ranking" },
};

/** Keeps the places of all that can be pressed or filled in, and answers later which of it has moved. */
async function watchPlaces(page: Page): Promise<() => Promise<string[]>> {
  // The map stays in the page behind a handle, because its keys are live elements that could not
  // be sent to the test and back. Only the texts about moved controls cross over.
  const places = await page.evaluateHandle(() => {
    const controls = document.querySelectorAll<HTMLElement>(
      "[data-route-page]:not([hidden]) :is(a, button, input, select, summary, textarea)",
    );
    const seen = [...controls].filter((control) => control.checkVisibility({ visibilityProperty: true }));
    return new Map(seen.map((control) => [control, control.getBoundingClientRect()]));
  });
  return () =>
    places.evaluate((before) =>
      [...before].flatMap(([control, { top, bottom }]) => {
        // What was out of sight at first, or has since been removed or hidden, does not count as
        // moved.
        if (!control.isConnected || top > innerHeight || bottom < 0 || !control.checkVisibility()) return [];
        // Measured against the window, so a scroll counts too. From 200 to 206 is 6 and gets
        // reported; from 200 to 203 is within the 4 px allowed.
        const moved = Math.round(control.getBoundingClientRect().top - top);
        return Math.abs(moved) > 4 ? `${control.ariaLabel || control.textContent?.trim() || control.id}: ${moved}` : [];
      }),
    );
}

for (const [visit, { presses = [], read, brings }] of Object.entries(PAGES)) {
  const [login = "", route = ""] = visit.split(" ");
  for (const phone of [false, true]) {
    test(`${visit}${phone ? " on a phone" : ""}: a late answer moves nothing`, async ({ app }) => {
      // Held before the page opens, or the read could be answered before anyone holds it.
      const late = app.switches.holdReply({ method: "GET", path: read });
      const page = await app.open(login, { route, phone });
      for (const control of presses) await page.locator(control).click();
      // The places may be noted only once the held read has really been sent; otherwise the late
      // answer might not be the one under test.
      await Promise.all([late.hit, untilLatePage(page)]);
      await sleep(OTHERS_COME_MS);
      // Noted while the answer is still held, compared after it is drawn and the page has settled.
      // Releasing it earlier would put its shift into the starting places.
      const movedSince = await watchPlaces(page);
      late.off();
      await expect(page.locator(brings).first()).toBeVisible();
      await untilSettled(page);
      expect(await movedSince()).toEqual([]);
    });
  }
}

test("whoever chooses one period of the expenses after the other finds the choice where it was", async ({ app }) => {
  const page = await app.open("owner", { route: "finance" });
  await expect(page.locator("#finbList [data-key]").first()).toBeVisible();
  const choice = page.locator("[data-finb-period=all]");
  const before = await choice.boundingBox();
  // The place of the "all" button is compared in each round, whichever period is pressed: once
  // while the answer is held and once when the list is no longer inert.
  for (const period of ["prev", "all", "cur"]) {
    const late = app.switches.holdReply({ method: "GET", path: /^\/api\/expenses\?/ });
    await page.locator(`[data-finb-period=${period}]`).click();
    await late.hit;
    expect(await choice.boundingBox()).toEqual(before);
    late.off();
    await expect(page.locator("#finbList:not([inert])")).toBeVisible();
    expect(await choice.boundingBox()).toEqual(before);
  }
});
