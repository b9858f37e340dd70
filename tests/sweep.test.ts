// Every built route, for everybody who may and may not see it. A new screen is found here without being named.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { HIRING_ROUTES } from "../lib/domain/hiring-only";
import { expectSound, pinned } from "./support/accessibility";
import { type App, expect, test } from "./support/app";
import { expectNoNewFaults } from "./support/every-window";
import { expectFirstRecordsHigh } from "./support/first-record";
import { layoutFaults } from "./support/layout";
import { underMessage } from "./support/messages";
import { writesInReach } from "./support/observer";
import { loaded, otherTabs, routes } from "./support/views";

/**
 * Opens the app's routes in a browser under different logins and checks access, layout,
 * translation, focus and dialogs. Expected access comes from two tables: a route without an entry
 * in `ADMITTED` is open to the whole of `MANAGEMENT`, and one with an empty list to none of them.
 * Tests are generated from `routes`, while a few walk many routes on one page by changing the
 * hash. There the route's mark on the body is awaited before `loaded`, or the previous screen
 * could be the one checked. Many findings are soft, so that one run reports several.
 */
const MANAGEMENT = ["owner", "admin", "manager", "regional", "observer"];

/** Who of the management is let in, where not all of them are. */
const ADMITTED: Record<string, string[] | undefined> = {
  dir: ["owner", "observer"],
  approvals: ["owner", "observer"],
  regional: ["owner", "regional", "observer"],
  integrity: ["owner", "admin", "regional", "observer"],
  goals: [],
};

/** Names of people, points and goods come from the server and stay Russian; so do the languages' own names. */
function collectData(page: Page): () => Promise<string> {
  // Holds promises, not texts: a reply is read as it arrives, and one whose body cannot be read
  // counts as empty instead of failing the test. The listener hears only what comes after this
  // call, so it must be attached before the page is opened.
  const replies: Promise<string>[] = [];
  page.on("response", (reply) => reply.url().includes("/api/") && replies.push(reply.text().catch(() => "")));
  // Each call waits for the replies gathered so far, so a later poll also knows what arrived in
  // between. Lower case matches what `russianWords` returns.
  return async () => (await Promise.all(replies)).join().toLowerCase();
}

/**
 * Collects visible runs of at least four Cyrillic letters, in lower case and once each: «Смена на
 * 5 дней» gives «смена» and «дней», while «на» is too short.
 */
function russianWords(page: Page): Promise<string[]> {
  return page.locator("main.screens").evaluate((screens) => {
    const words = new Set<string>();
    const texts = document.createTreeWalker(screens, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      const holder = text.parentElement;
      if (!holder?.checkVisibility() || holder.closest("[data-i18n-skip], textarea")) continue;
      // «ё» is named separately because it lies outside the range а-я.
      for (const word of text.textContent?.toLowerCase().match(/[а-яё]{4,}/g) ?? []) words.add(word);
    }
    return [...words];
  });
}

async function openSettled(app: App, page: Page, route: string): Promise<void> {
  // Returns as soon as the navigation is committed; the two waits below decide when the screen is
  // ready.
  await page.goto(`/#${route}`, { waitUntil: "commit" });
  await app.booted(page);
  await loaded(page);
}

/** The settings' tabs have a test of their own. */
async function expectSoundTabs(page: Page, what: string): Promise<void> {
  for await (const tab of otherTabs(page)) await expectSound(page, `${what}, ${tab}`);
}

/** On every tab. A control that writes has to carry the mark by which it is hidden from them. */
async function expectNothingToWrite(page: Page): Promise<void> {
  // `otherTabs` skips the tab that is already selected, so that one is checked here first.
  await expect.soft.poll(() => writesInReach(page), "the observer's first tab").toEqual([]);
  for await (const tab of otherTabs(page)) await expect.soft.poll(() => writesInReach(page), tab).toEqual([]);
}

for (const route of routes) {
  test(`#${route} opens for its people, fits and is translated, and stays shut for the others`, async ({ app }) => {
    test.slow();
    // For `dir` this gives owner and observer, for `goals` nobody of the management. The recruiter
    // is added by the hiring list alone. The first name matters below: it gets the full check and
    // the English visit.
    const admitted = [...(ADMITTED[route] ?? MANAGEMENT), ...(HIRING_ROUTES.includes(route) ? ["recruiter"] : [])];
    // Widths alternate by place: owner on a laptop, admin on a phone, manager on a laptop, and so
    // on. Reordering the logins changes who is seen at which width.
    const visits = [...MANAGEMENT, "recruiter", "photographer"].map((login, place) => ({
      login,
      phone: place % 2 > 0,
    }));
    // The first of its people sees it at both widths, the second time in English.
    const inEnglish = visits
      .filter(({ login }) => login === admitted[0])
      .map(({ login, phone }) => ({ login, phone: !phone }));

    for (const visit of [...visits, ...inEnglish]) {
      const { login, phone } = visit;
      // Compares by identity. The English visits are objects of their own, so the same login's
      // Russian visit is not mistaken for one.
      const language = inEnglish.includes(visit) ? "en" : "ru";
      // Set before the device is opened, so that the page starts in this language.
      app.account(login).prefs = { "tk:prefs": JSON.stringify({ language, lessMotion: true }) };
      const page = await app.device(login, { phone });
      const data = collectData(page);
      await openSettled(app, page, route);
      const what = `${login} on a ${phone ? "phone" : "laptop"} (${language})`;
      const isOpen = await page.evaluate((name) => document.body.dataset.monoRoute === name, route);
      // Checks both directions: a login that is not admitted must not end up on the route.
      expect.soft(isOpen, what).toBe(admitted.includes(login));
      if (isOpen && login === admitted[0]) await expectSound(page, what);
      else if (isOpen) await expect.soft.poll(() => layoutFaults(page), what).toEqual([]);
      if (language === "en") {
        await expect(page.locator("html")).toHaveAttribute("lang", "en");
        // Both sides are read anew at each poll, since texts and replies may still be coming. A
        // word is excused if it occurs anywhere in the replies, even inside a longer one: «иван»
        // passes where they contain «иванова».
        const untranslated = async () => {
          const [words, known] = [await russianWords(page), await data()];
          return words.filter((word) => !known.includes(word));
        };
        await expect.soft.poll(untranslated, what).toEqual([]);
      }
      if (isOpen && login === "observer") await expectNothingToWrite(page);
      if (isOpen && language === "ru" && login === admitted[0] && route !== "settings")
        await expectSoundTabs(page, what);
      await page.context().close();
    }
  });
}

test("every tab of the cabinet can be used by everybody", async ({ app }) => {
  test.slow();
  const page = await app.open("photographer", { phone: true });
  const tabs = page.locator("#portalTabs [data-portal-tab]:not([hidden])");
  // `all()` does not wait, so without this an unfinished page could give an empty list and the
  // loop would check nothing.
  await expect(tabs.first()).toBeAttached();
  for (const tab of await tabs.all()) {
    // Sends the event straight to the tab, without the pointer and without requiring that the tab
    // be in view.
    await tab.dispatchEvent("click");
    await expect(page.locator("[data-portal-view]:visible .skeleton-wrap:visible")).toHaveCount(0);
    await expectSound(page, (await tab.textContent()) ?? "");
  }
});

test("at 400 % no bar stays over the page", async ({ app }) => {
  test.slow();
  const page = await app.open("owner");
  // A window of 1280 by 1024 enlarged four times has this much room left.
  await page.setViewportSize({ width: 320, height: 256 });
  // Leaves out routes with an empty list, which the owner cannot open either; a route without an
  // entry stays in.
  for (const route of routes.filter((name) => ADMITTED[name]?.length !== 0)) {
    await page.evaluate((name) => void location.assign(`#${name}`), route);
    await expect(page.locator(`body[data-mono-route=${route}]`)).toBeAttached();
    await loaded(page);
    await expect.soft.poll(() => pinned(page), route).toEqual([]);
  }
});

test("on a phone, upright and sideways, no message lies on the buttons that one needs next", async ({ app }) => {
  test.slow();
  const page = await app.open("owner", { phone: true });
  for (const route of routes.filter((name) => ADMITTED[name]?.length !== 0)) {
    await page.evaluate((name) => void location.assign(`#${name}`), route);
    await expect(page.locator(`body[data-mono-route=${route}]`)).toBeAttached();
    await loaded(page);
    for (const [width, height] of [
      [390, 844],
      [844, 390],
    ] as const) {
      // The size outlasts the loop: from the second route on, a screen is opened sideways and then
      // turned upright.
      await page.setViewportSize({ width, height });
      await expect.soft.poll(() => underMessage(page), `${route}, ${width} pixels wide`).toEqual([]);
    }
  }
});

for (const route of [...routes.filter((name) => ADMITTED[name]?.length !== 0), "cabinet"]) {
  test(`#${route} holds in every window, with what people look for in sight`, async ({ app }) => {
    test.slow();
    await expectNoNewFaults(app, route);
  });
}

for (const login of ["owner", "manager", "recruiter"]) {
  test(`the first record of each list ends in the upper half of the phone of ${login}`, async ({ app }) => {
    test.slow();
    // For the manager `dir` is false and a route without an entry true; the recruiter is judged by
    // the hiring list alone.
    const isOpen = (route: string) =>
      login === "recruiter" ? HIRING_ROUTES.includes(route) : (ADMITTED[route] ?? MANAGEMENT).includes(login);
    // The settings are forms.
    await expectFirstRecordsHigh(app, login, (route) => route !== "settings" && isOpen(route));
  });
}

/** The route, what opens the dialog, and the dialog. */
const DIALOGS = [
  ["today", "[data-dp-open]", "#dayPlanDialog"],
  ["team", ".card-open", "#empAnalyticsDialog"],
  ["team", "[data-team-action=edit]", "#employeeDialog"],
  ["shifts", ".shift-chip .card-open", "#shiftSlotDialog"],
  ["interviews", "[data-ivb-add]", "#interviewDialog"],
  ["leads", "[data-lb-add]", "#leadDialog"],
  ["finance", "[data-finb-add]", "#expenseDialog"],
  ["payroll", "[data-payouts-open]", "#payoutsDialog"],
  ["posts", "[data-post-new]", "#postDialog"],
  ["tasks", "[data-tbx-create]", "#taskDialog"],
] as const;

test("the large dialogs can be used by everybody; Escape and the cross close them and lead back to what opened them", async ({
  app,
}) => {
  test.slow();
  const page = await app.open("owner", { route: "posts" });
  for (const [route, opener, dialog] of DIALOGS) {
    await page.evaluate((name) => void location.assign(`#${name}`), route);
    // The locator is resolved at each use, so the focus checks below also hold if the list was
    // redrawn and the button replaced.
    const button = page.locator(opener).locator("visible=true").first();
    // Focuses the button before pressing, which gives the dialog a place to lead back to.
    await button.press("Enter");
    await expect(page.locator(dialog)).toBeVisible();
    await expect(page.locator(`${dialog} .skeleton-wrap:visible`)).toHaveCount(0);
    await expectSound(page, dialog);
    await page.keyboard.press("Escape");
    await expect(page.locator(dialog)).toBeHidden();
    await expect.soft(button, dialog).toBeFocused();

    // Goes to whatever has the focus, so the dialog opens again only if Escape really led back to
    // its button.
    await page.keyboard.press("Enter");
    await expect(page.locator(dialog)).toBeVisible();
    // An Enter that comes as it opens was meant for what opened it.
    await sleep(800);
    // The pattern takes «Закрыть» and «Закрыть план» but no longer name, so another button that
    // closes something else is not pressed.
    await page
      .locator(dialog)
      .getByRole("button", { name: /^Закрыть( план)?$/ })
      .first()
      .press("Enter");
    await expect(page.locator(dialog)).toBeHidden();
    await expect.soft(button, dialog).toBeFocused();
  }
});
