// Where a press makes rows leave or change places, the next press decides about none that has come under the hand, whoever
// has moved the list. Such lists are found by pressing, so a new one is tried here unasked.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { type App, expect, test } from "./support/app";
import { loaded, routes } from "./support/views";
import { closeDialogs } from "./support/walk";

/** The form of the goals is one section of another screen. */
const SHUT = ["goals"];

interface Place {
  /** Equal for the same control of another record. */
  kind: string;
  x: number;
  y: number;
}

/** Runs in the page: a control that several records have, of the kind that is wanted or of one that is not known yet. */
function findPlace(search: { wanted?: string; known?: readonly string[]; nth?: number }): Place | undefined {
  const kinds = new Map<string, HTMLElement[]>();
  const rows = "[role=group][aria-label], article, li, tr";
  const controls = "button:enabled, input[type=checkbox]:enabled, [role=switch]";
  for (const control of document.querySelectorAll<HTMLElement>(`main.screens :is(${rows}) :is(${controls})`)) {
    // What unfolds a row is named after its person, and decides nothing.
    if (control.closest("[role=tablist], [role=radiogroup], [inert], [aria-expanded]")) continue;
    const marks = control.getAttributeNames().filter((name) => name.startsWith("data-") && name !== "data-key");
    const kind = `${(control.ariaLabel ?? control.textContent).trim().split(/[\s:]/)[0]} ${marks.join()}`;
    if (search.wanted ? search.wanted !== kind : search.known?.includes(kind)) continue;
    if (control.checkVisibility({ visibilityProperty: true })) kinds.set(kind, [...(kinds.get(kind) ?? []), control]);
  }
  for (const [kind, all] of kinds) {
    const control = all[search.nth ?? 0];
    if (!control || (!search.wanted && all.length < 2)) continue;
    control.scrollIntoView({ block: "center", behavior: "instant" });
    const { left, top, width, height } = control.getBoundingClientRect();
    return { kind, x: left + width / 2, y: top + height / 2 };
  }
  return undefined;
}

/** Runs in the page: the record that a press there would be about, as a person reads it. */
function rowAt({ x, y }: Place): string {
  const row = document.elementFromPoint(x, y)?.closest("[role=group][aria-label], article, li, tr");
  return row?.ariaLabel ?? row?.textContent ?? "";
}

/** What a write is about. The rest of it may differ when one record's control is pressed twice. */
function subjectOf({ path, body }: { path: string; body: object }): string {
  const names = Object.entries(body).filter(([name]) => /^(id|city|date|kind|key)$|[a-z](_id|Id)$/.test(name));
  return JSON.stringify([path, names.filter(([name]) => !/actor|client/i.test(name))]);
}

const HANDS = {
  mouse: (page: Page, { x, y }: Place) => page.mouse.click(x, y),
  finger: (page: Page, { x, y }: Place) => page.touchscreen.tap(x, y),
  Enter: (page: Page) => page.keyboard.press("Enter"),
};

/** From the move to the presses that were meant for what had stood there. */
const TOO_LATE = [100, 250, 400];

/** Answers what has been decided since, each record once. */
function watchDecisions({ switches }: App): () => string[] {
  const isByItself = /presence|user-prefs|bootstrap|seen|read$/;
  const all = () => switches.requests({ method: "WRITE" }).filter(({ path }) => !isByItself.test(path));
  const before = all().length;
  return () => [...new Set(all().slice(before).map(subjectOf))];
}

async function settled(page: Page): Promise<void> {
  await page.waitForLoadState("networkidle");
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
}

interface View {
  route: string;
  tab?: string;
}

const tabsOf = (page: Page) =>
  page.locator("main.screens [role=tablist]:visible").first().locator("[role=tab]:not([hidden])");

async function goTo(page: Page, { route, tab }: View): Promise<void> {
  await page.evaluate((name) => void location.assign(`#${name}`), route);
  await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
  await loaded(page);
  // Some stand in a group of tabs that is not shown.
  if (tab) await tabsOf(page).filter({ hasText: tab }).first().dispatchEvent("click");
  await loaded(page);
}

/** Presses, and again where the hand is once the server has answered. Answers whether anything was decided. */
async function pressTooOften(app: App, page: Page, place: Place, hand: keyof typeof HANDS): Promise<boolean> {
  const decided = watchDecisions(app);
  if (hand === "Enter")
    await page.evaluate(({ x, y }) => document.elementFromPoint(x, y)?.closest("button")?.focus(), place);
  await HANDS[hand](page, place);
  // What may wait for a network is stored before it is sent.
  for (let wait = 0; wait < 10 && !decided().length; wait++) await sleep(40);
  const [first] = decided();
  if (!first || (await page.locator("dialog[open]").count())) {
    await closeDialogs(page);
    return false;
  }
  await settled(page);
  const start = Date.now();
  for (const delay of TOO_LATE) {
    await sleep(start + delay - Date.now());
    await HANDS[hand](page, place);
  }
  await sleep(100);
  const others = decided().filter((subject) => subject !== first);
  expect.soft(others, `${place.kind}, ${hand}: decided beside ${first}`).toEqual([]);
  await closeDialogs(page);
  return true;
}

const PARTS = 6;

for (let part = 0; part < PARTS; part++) {
  test(`no press meets a row that has just come under the hand, ${part + 1} of ${PARTS}`, async ({ app }) => {
    test.slow();
    // A press on the first that comes may be refused.
    app.expectError(/status of 4\d\d/);
    const laptop = await app.open("owner");
    const known: string[] = [];
    const moving: string[] = [];
    let phone: Page | undefined;

    /** Decides on the phone while the laptop's hand is on another row there. */
    async function tryColleague(view: View, kind: string): Promise<void> {
      phone ??= await app.open("owner", { phone: true });
      await goTo(phone, view);
      const theirs = await phone.evaluate(findPlace, { wanted: kind });
      const own = await laptop.evaluate(findPlace, { wanted: kind, nth: 1 });
      if (!theirs || !own) return;
      await laptop.mouse.move(own.x, own.y, { steps: 3 });
      const seen = await laptop.evaluate(rowAt, own);
      await pressTooOften(app, phone, theirs, "finger");
      await app.fastForward(6000);
      await settled(laptop);
      expect.soft(await laptop.evaluate(rowAt, own), `${kind}: under the hand after a colleague's press`).toBe(seen);
    }

    async function tryLists(view: View): Promise<void> {
      for (;;) {
        const place = await laptop.evaluate(findPlace, { known });
        if (!place) return;
        known.push(place.kind);
        const seen = await laptop.evaluate(rowAt, place);
        const decides = await pressTooOften(app, laptop, place, "mouse");
        if ((await laptop.locator("body").getAttribute("data-mono-route")) !== view.route) await goTo(laptop, view);
        if (!decides) continue;
        await laptop.mouse.move(1, 1);
        await settled(laptop);
        if ((await laptop.evaluate(rowAt, place)) === seen) continue;
        moving.push(view.route);
        await tryColleague(view, place.kind);
        const last = await laptop.evaluate(findPlace, { wanted: place.kind });
        if (last) await pressTooOften(app, laptop, last, "Enter");
      }
    }

    for (const route of routes.filter((name, index) => index % PARTS === part && !SHUT.includes(name))) {
      await goTo(laptop, { route });
      const tabs = await tabsOf(laptop).allTextContents();
      await tryLists({ route });
      // A tab's count may change.
      for (const tab of tabs.slice(1).map((text) => text.replace(/\d+$/, "").trim())) {
        await goTo(laptop, { route, tab });
        await tryLists({ route, tab });
      }
      // What finds no list proves nothing.
      if (route === "approvals") expect(moving).toContain(route);
    }
  });
}
