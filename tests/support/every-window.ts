// Goes over a screen's tabs in all windows that people have, and collects what they would stumble over.
import { setTimeout } from "node:timers/promises";
import type { Page } from "@playwright/test";
import { cityCountryProfile } from "../../lib/domain/countries";
import { unitsPerRouble } from "../../lib/domain/usual-money";
import { ratesInCurrency } from "../../server/rates/rates";
import { type App, expect } from "./app";
import { HIDDEN, LOOKED_FOR, outOfSight } from "./in-sight";
import { layoutFaults } from "./layout";
import { STILL_OPEN } from "./still-open";
import { loaded } from "./views";

/** Screen and tab → fault → the windows in which it shows. */
type Faults = Record<string, Record<string, string>>;

const CHOSEN = process.env.WINDOWS?.split(" ");
const LAPTOPS = ["1280x720", "1366x768", "1440x900", "1536x864", "1920x1080"];
const DEVICES = [
  { phone: false, windows: LAPTOPS.flatMap((size) => [size, `${size}-folded`]) },
  { phone: true, windows: ["390x844", "844x390", "768x1024"] },
];

/** "Folded" is the sidebar. */
async function fitWindow(page: Page, name: string): Promise<void> {
  const [width = 0, height = 0] = name.split(/\D/).map(Number);
  await page.setViewportSize({ width, height });
  await page.evaluate((folds) => {
    const isFolded = document.body.classList.contains("sidebar-narrow");
    if (innerWidth > 1100 && isFolded !== folds) document.getElementById("sidebarModeToggle")?.click();
  }, name.endsWith("folded"));
}

/** Runs in the page: the look for faults has scrolled everything to its end. */
function scrollToStart(): void {
  for (const element of document.querySelectorAll("body *")) if (element.scrollTop) element.scrollTop = 0;
  scrollTo(0, 0);
}

/** What still loads or moves may pass for a fault, so whatever is not as known is looked at again. */
async function lasting(look: () => Promise<string[]>, known: string[]): Promise<string[]> {
  const patience = Date.now() + (CHOSEN ? 1000 : 5000);
  for (;;) {
    const faults = await look();
    if (faults.toSorted().join() === known.toSorted().join() || Date.now() > patience) return faults;
    await setTimeout(200);
  }
}

/** The widest sums that a city can have: long numbers behind which three letters stand for a sign. */
function countInUzbekSums({ world: { cities } }: App): void {
  const [city] = cities;
  if (!city) throw new Error("The world has no city");
  const { currency, locale } = cityCountryProfile("UZ");
  const moneyScale = unitsPerRouble(currency);
  const salaryRates = ratesInCurrency(city.salaryRates, moneyScale);
  Object.assign(city, { countryCode: "UZ", currencyCode: currency, locale, salaryRates });
  Object.assign(city.seed, { moneyScale, terms: { ...city.seed.terms, salaryRates } });
}

/** `route` is a screen of the owner's, or "cabinet". By hand, with windows chosen, every fault is told. */
export async function expectNoNewFaults(app: App, route: string): Promise<void> {
  const isCabinet = route === "cabinet";
  const login = isCabinet ? "photographer" : "owner";
  const allTabs = isCabinet
    ? "#portalTabs [data-portal-tab]:not([hidden])"
    : "main.screens [role=tablist]:visible >> nth=0 >> [role=tab]";
  const open = Object.entries(STILL_OPEN).filter(([view]) => !CHOSEN && view.split(" ")[0] === route);
  const stillOpen: Faults = Object.fromEntries(open);
  const found: Faults = {};
  countInUzbekSums(app);
  app.account(login).prefs = { "tk:prefs": JSON.stringify({ lessMotion: true }) };

  async function check(page: Page, view: string, size: string): Promise<void> {
    const known = (isSight: boolean) =>
      Object.entries(stillOpen[view] ?? {})
        .filter(([fault, sizes]) => fault.endsWith(HIDDEN) === isSight && sizes.split(" ").includes(size))
        .map(([fault]) => fault);
    for (const fault of [
      ...(await lasting(() => outOfSight(page, LOOKED_FOR[view]), known(true))),
      ...(await lasting(() => layoutFaults(page, { atEnd: true }), known(false))),
    ]) {
      const sizes = found[view]?.[fault];
      found[view] = { ...found[view], [fault]: sizes ? `${sizes} ${size}` : size };
    }
  }

  for (const { phone, windows } of DEVICES) {
    const sizes = windows.filter((size) => !CHOSEN || CHOSEN.includes(size));
    if (!sizes.length) continue;
    const page = await app.open(login, { phone, route: isCabinet ? "" : route });
    await loaded(page);
    const tabs = await page.locator(allTabs).all();
    const first = { view: route, press: async () => {} };
    const others = tabs.map(async (tab) => ({
      view: `${route} ${(await tab.textContent())?.trim().replace(/(?<=\p{L}\s*)\d+$/u, "")}`.trim(),
      press: () => tab.dispatchEvent("click"),
      isOpen: (await tab.getAttribute("aria-selected")) === "true",
    }));
    for (const { view, press } of [first, ...(await Promise.all(others)).filter(({ isOpen }) => !isOpen)]) {
      await press();
      for (const size of sizes) {
        await fitWindow(page, size);
        // What scrolls itself to today does so only when it opens.
        if (LOOKED_FOR[view]) {
          await page.reload();
          await app.booted(page);
          await loaded(page);
          await press();
        } else await page.evaluate(scrollToStart);
        await loaded(page);
        await check(page, view, size);
      }
    }
    await page.context().close();
  }
  expect(found).toEqual(stillOpen);
}
