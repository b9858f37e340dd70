// A press decides about the record that the person saw there, whoever moves the list, and whoever works fast is not held up.
import type { Page, Request } from "@playwright/test";
import { sleep } from "../lib/async";
import { expensesOf } from "../server/expenses/records";
import { inventoryOf } from "../server/inventory/records";
import { expense } from "../server/summary/summary.fixture";
import { tasksOf } from "../server/tasks/records";
import { type App, expect, test } from "./support/app";
import { loaded, otherTabs, routes } from "./support/views";

/**
 * Fewer than the 14 rows that two of the desks add, so others remain to move up into the places
 * set free.
 */
const DECISIONS = 10;

interface Desk {
  route: string;
  /** In each row. */
  button: string;
  prepare(app: App): unknown;
  open?(page: Page): Promise<unknown>;
  /** By the rows' keys. */
  decided(app: App): string[];
}

/**
 * A function, because a throw statement cannot stand after ??.
 */
function raise(message: string): never {
  throw new Error(message);
}

const cityOf = ({ world }: App) => world.cities.find(({ code }) => code === "severogorsk") ?? raise("No such city");

const DESKS: Record<string, Desk> = {
  "«Одобрения»": {
    route: "approvals",
    button: "[data-approval-action=approve]",
    prepare(app) {
      const rows = Array.from({ length: 14 }, (_, index) =>
        expense("2026-06-01", 100 + index, { id: `many-${index}`, approval: "pending" }),
      );
      expensesOf(cityOf(app)).push(...rows);
    },
    // May include records approved from the start, so the test subtracts what it found before the
    // first press.
    decided: (app) =>
      app.world.cities.flatMap(expensesOf).flatMap(({ id, approval }) => (approval === "approved" ? id : [])),
  },
  "«Задачи»": {
    route: "tasks",
    button: "[data-tbx-action=done]",
    prepare(app) {
      const all = tasksOf(app.world);
      const handedIn = all.find(({ status }) => status === "review") ?? raise("No task is handed in");
      // The city is left out of the cloning and put back as the same object; otherwise each copy
      // would carry a whole city of its own.
      for (let index = 0; index < 14; index++)
        all.push({ ...structuredClone({ ...handedIn, city: undefined }), city: handedIn.city, id: 9000 + index });
    },
    decided: (app) => tasksOf(app.world).flatMap(({ id, status }) => (status === "done" ? `${id}` : [])),
  },
  "«Инвентаризация»": {
    route: "inventory",
    button: "[data-inva-verdict=ok]",
    prepare: (app) => app.api("manager").post("/api/inventory/audit/start", { city: cityOf(app).code }),
    open: (page) => page.locator("[data-inv-mode=audit]").click(),
    // As text, since the keys read from the rows' attributes are text as well.
    decided: (app) =>
      inventoryOf(cityOf(app)).revisions.flatMap(({ lines }) =>
        lines.flatMap(({ id, verdict }) => (verdict === "ok" ? `${id}` : [])),
      ),
  },
};

for (const [name, desk] of Object.entries(DESKS)) {
  test(`${name}: ten quick decisions are the ten that were meant`, async ({ app }) => {
    desk.prepare(app);
    const page = await app.open("owner", { route: desk.route });
    // Tall enough to hold many rows at once: the places are measured a single time and would be
    // wrong after scrolling.
    await page.setViewportSize({ width: 1440, height: 2400 });
    await desk.open?.(page);
    const buttons = page.locator(`main.screens ${desk.button}`);
    await expect.poll(() => buttons.count()).toBeGreaterThanOrEqual(DECISIONS);
    const before = new Set(desk.decided(app));
    const decided = () =>
      desk
        .decided(app)
        .filter((key) => !before.has(key))
        .sort();
    // Answers come 300 ms late while one turn below sleeps for 350 ms, so the list may change just
    // around the next press.
    app.switches.delay({ path: /^\/api\// }, 300);
    // Keys and places are taken together before the first press. This is what the person saw, and
    // what each press is held to.
    const seen = await buttons.evaluateAll((all) =>
      all.map((button) => {
        const { left, top, width, height } = button.getBoundingClientRect();
        const key = button.closest<HTMLElement>("[data-id], .board-row")?.dataset.key ?? "";
        return { key, x: left + width / 2, y: top + height / 2 };
      }),
    );
    const meant = seen.slice(0, DECISIONS);
    for (const { x, y } of meant) {
      await page.mouse.move(x, y, { steps: 4 });
      await sleep(150);
      await page.mouse.click(x, y);
      await sleep(200);
    }
    // Both sides are sorted, so only the set counts: a decision missed and one made about another
    // record both fail.
    await expect.poll(decided).toEqual(meant.map(({ key }) => key).sort());
  });
}

interface Place {
  /** Equal for the same control of another record. */
  kind: string;
  x: number;
  y: number;
}

/** Runs in the page: a control that several records have, of the kind that is wanted or of one that is not known yet. */
function findPlace({ wanted, known }: { wanted?: string; known: readonly string[] }): Place | undefined {
  const kinds = new Map<string, HTMLElement[]>();
  for (const control of document.querySelectorAll<HTMLElement>("main.screens button[data-requires-write]:enabled")) {
    // Names of attributes only: their values differ from record to record. A button "Одобрить:
    // 100" with data-id and data-requires-write gives "Одобрить data-id,data-requires-write".
    const marks = control.getAttributeNames().filter((name) => name.startsWith("data-"));
    const kind = `${(control.ariaLabel ?? control.textContent).trim().split(/[\s:]/)[0]} ${marks.join()}`;
    // A wanted kind wins over the known ones, because tryLists has put it among them before it is
    // tried.
    if (wanted ? wanted !== kind : known.includes(kind)) continue;
    if (control.checkVisibility({ visibilityProperty: true })) kinds.set(kind, [...(kinds.get(kind) ?? []), control]);
  }
  for (const [kind, [control, another]] of kinds) {
    // A lone control has no neighbour that could slip into its place.
    if (!control || !another) continue;
    // Must be instant: the place is measured at once, and a smooth scroll would still be moving.
    control.scrollIntoView({ block: "center", behavior: "instant" });
    const { left, top, width, height } = control.getBoundingClientRect();
    return { kind, x: left + width / 2, y: top + height / 2 };
  }
  return undefined;
}

/** Runs in the page. */
function textAt({ x, y }: Place): string | undefined {
  const under = document.elementFromPoint(x, y);
  // The row's text, since the same button reads alike in each row.
  return (under?.closest("[data-key], article, li, tr") ?? under)?.textContent;
}

const HANDS = {
  mouse: (page: Page, { x, y }: Place) => page.mouse.click(x, y),
  finger: (page: Page, { x, y }: Place) => page.touchscreen.tap(x, y),
  // Goes to the focused button and takes no place, which is why pressTwice sets the focus first.
  Enter: (page: Page) => page.keyboard.press("Enter"),
};

interface Way {
  hand: keyof typeof HANDS;
  /** From the move to the press that was meant for what had stood there. */
  delay: number;
}

const LAPTOP: readonly Way[] = [
  { hand: "mouse", delay: 100 },
  { hand: "Enter", delay: 250 },
  { hand: "mouse", delay: 390 },
];
const PHONE: readonly Way[] = [{ hand: "finger", delay: 250 }];

function watchWrites(page: Page): string[] {
  const writes: string[] = [];
  // Requests that are not counted as decisions, told by their path.
  const isByItself = /presence|user-prefs|bootstrap|read$/;
  page.on("request", (request: Request) => {
    const { pathname } = new URL(request.url());
    if (request.method() !== "GET" && !isByItself.test(pathname)) writes.push(`${request.method()} ${pathname}`);
  });
  // The listener goes on filling this very array, so users empty it with splice and must not
  // replace it.
  return writes;
}

/**
 * Presses, and once more at the same place after what stands there has changed. The page's time stands in between: a busy
 * machine would press too late to show anything. Answers what each has written.
 */
async function pressTwice(page: Page, place: Place, { hand, delay }: Way, writes: string[]) {
  await page.clock.pauseAt(1000 + (await page.evaluate(() => Date.now())));
  if (hand === "Enter")
    await page.evaluate(({ x, y }) => document.elementFromPoint(x, y)?.closest("button")?.focus(), place);
  const before = await page.evaluate(textAt, place);
  writes.splice(0);
  await HANDS[hand](page, place);
  // The test's own clock, not the page's. Without a write the wait ends after 150 ms; with one it
  // lasts until the text at the place changes, or 2 s at most.
  const start = Date.now();
  const isOver = async () => {
    if (!writes.length) return Date.now() - start > 150;
    return Date.now() - start > 2000 || (await page.evaluate(textAt, place)) !== before;
  };
  // Steps of 20 ms, so a change is noticed up to 20 ms late by the page's time. That is taken off
  // the delay below: for 100 ms, 80 more are run.
  do await page.clock.runFor(20);
  while (!(await isOver()));
  // Takes the first press's writes out, leaving the array empty for the second's.
  const first = writes.splice(0);
  if (first.length) {
    await page.clock.runFor(delay - 20);
    await HANDS[hand](page, place);
    await page.clock.runFor(200);
  }
  await page.clock.resume();
  // A copy, because the next call empties the array.
  return { first, again: [...writes] };
}

async function closeDialogs(page: Page): Promise<void> {
  const [dialogs, discard] = [page.locator("dialog[open]"), page.locator("#confirmDialog[open] #confirmOkBtn")];
  async function leftAfterEscape(): Promise<number> {
    // One step for each poll: a question is confirmed, otherwise Escape goes to the open dialog.
    // Repeating this also clears dialogs that lie on one another.
    if (await discard.count()) await discard.click();
    else if (await dialogs.count()) await page.keyboard.press("Escape");
    return dialogs.count();
  }
  await expect.poll(leftAfterEscape, { intervals: [20] }).toBe(0);
}

async function goTo(page: Page, route: string): Promise<void> {
  await page.evaluate((name) => void location.assign(`#${name}`), route);
  await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
  await loaded(page);
}

/**
 * Routes are dealt out by their index: the first part takes 0, 2, 4, the second 1, 3, 5.
 */
const PARTS = 2;

for (let part = 0; part < PARTS; part++) {
  test(`a press too many decides about no other record, ${part + 1} of ${PARTS}`, async ({ app }) => {
    test.slow();
    // A press on the first that comes may be refused.
    app.expectError(/status of 4\d\d/);
    const laptop = await app.open("owner");
    const writes = watchWrites(laptop);
    // Kept across all routes of this part, so a kind met on one screen is not tried again on the
    // next.
    const known: string[] = [];
    let phone: Page | undefined;
    let phoneWrites: string[] | undefined;

    /** Answers whether it decides anything. */
    async function tryKind(page: Page, wanted: string, view: string, ways: readonly Way[], written = writes) {
      for (const way of ways) {
        // Looked up anew for each way, as the press before may have moved or removed records. Too
        // few left ends the trial, and the kind still counts as deciding.
        const place = await page.evaluate(findPlace, { wanted, known });
        if (!place) return true;
        const { first, again } = await pressTwice(page, place, way, written);
        await closeDialogs(page);
        // No write from the first press: the button only opens or shows something, so a second
        // press has nothing to get wrong.
        if (!first.length) return false;
        // Repeating the same write is allowed. After "POST /a/1", another "POST /a/1" passes,
        // while "POST /a/2" is a decision about something else.
        const others = again.filter((write) => !first.includes(write));
        expect.soft(others, `${view}: ${wanted}, ${way.hand}, ${way.delay} ms after the change`).toEqual([]);
      }
      return true;
    }

    async function tryLists(route: string, view = route): Promise<string[]> {
      const deciding: string[] = [];
      for (;;) {
        const place = await laptop.evaluate(findPlace, { known });
        if (!place) return deciding;
        // Noted before it is tried, so each round finds another kind and the loop comes to an end.
        known.push(place.kind);
        if (await tryKind(laptop, place.kind, view, LAPTOP)) deciding.push(place.kind);
        // A press may have led to another screen, where the search would go on under the wrong
        // route.
        if ((await laptop.locator("body").getAttribute("data-mono-route")) !== route) await goTo(laptop, route);
      }
    }

    // The goals' form is one section of another screen.
    for (const route of routes.filter((name, index) => index % PARTS === part && name !== "goals")) {
      await goTo(laptop, route);
      const deciding = await tryLists(route);
      if (route === "approvals") expect(deciding.join()).toContain("Одобрить");
      if (deciding.length) {
        // Opened at the first route that needs it and then kept, with a single listener for its
        // writes.
        phone ??= await app.open("owner", { phone: true });
        phoneWrites ??= watchWrites(phone);
        await goTo(phone, route);
        for (const kind of deciding) await tryKind(phone, kind, `${route} on a phone`, PHONE, phoneWrites);
      }
      // The tab's name only serves the message of a failure; these lists are tried on the laptop
      // alone.
      for await (const tab of otherTabs(laptop)) await tryLists(route, `${route}, ${tab.trim()}`);
    }
  });
}
