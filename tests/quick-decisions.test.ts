// Whoever decides fast decides about the records that they saw, and is not held up.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { expensesOf } from "../server/expenses/records";
import { interviewsOf } from "../server/hiring/records";
import { inventoryOf } from "../server/inventory/records";
import { expense } from "../server/summary/summary.fixture";
import { tasksOf } from "../server/tasks/records";
import { type App, expect, test } from "./support/app";

const DECISIONS = 10;

/**
 * One screen of decisions, as both tests below need it: prepare fills it before the page opens,
 * open leads to the right view if the route is not enough, and decided reads the outcome from the
 * server's own records. Its keys must equal the data-key of the rows.
 */
interface Desk {
  route: string;
  /** In each row. */
  button: string;
  prepare(app: App): unknown;
  open?(page: Page): Promise<unknown>;
  /** On a phone the row opens its record. */
  isForMouse?: true;
  /** By the rows' keys. */
  decided(app: App): string[];
}

/**
 * Makes a throw usable as an expression, to the right of ??.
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
      // Fourteen rows are enough for the longer of the two tests, which taps 5 + 8 = 13 times.
      const rows = Array.from({ length: 14 }, (_, index) =>
        expense("2026-06-01", 100 + index, { id: `many-${index}`, approval: "pending" }),
      );
      expensesOf(cityOf(app)).push(...rows);
    },
    decided: (app) =>
      app.world.cities.flatMap(expensesOf).flatMap(({ id, approval }) => (approval === "approved" ? id : [])),
  },
  "«Задачи»": {
    route: "tasks",
    button: "[data-tbx-action=done]",
    isForMouse: true,
    prepare(app) {
      const all = tasksOf(app.world);
      const handedIn = all.find(({ status }) => status === "review") ?? raise("No task is handed in");
      for (let index = 0; index < 14; index++)
        all.push({ ...structuredClone({ ...handedIn, city: undefined }), city: handedIn.city, id: 9000 + index });
    },
    // The ids are numbers, but the page's keys are text, so they are turned into strings for
    // comparison.
    decided: (app) => tasksOf(app.world).flatMap(({ id, status }) => (status === "done" ? `${id}` : [])),
  },
  "«Собеседования»": {
    route: "interviews",
    button: "#ivbList [data-interview-status=confirmed]",
    prepare(app) {
      const all = interviewsOf(cityOf(app));
      const planned = all.find(({ status }) => status === "planned") ?? raise("No interview is planned");
      // Each copy is a deep clone, so deciding about one cannot change another through a shared
      // nested object.
      for (let index = 0; index < 14; index++) all.push({ ...structuredClone(planned), id: `many-${index}` });
    },
    decided: (app) => interviewsOf(cityOf(app)).flatMap(({ id, status }) => (status === "confirmed" ? id : [])),
  },
  "«Инвентаризация»": {
    route: "inventory",
    button: "[data-inva-verdict=ok]",
    prepare: (app) => app.api("manager").post("/api/inventory/audit/start", { city: cityOf(app).code }),
    open: (page) => page.locator("[data-inv-mode=audit]").click(),
    decided: (app) =>
      inventoryOf(cityOf(app)).revisions.flatMap(({ lines }) =>
        lines.flatMap(({ id, verdict }) => (verdict === "ok" ? `${id}` : [])),
      ),
  },
};

interface Seen {
  /**
   * The record's key, and the middle of its button in viewport coordinates.
   */
  key: string;
  x: number;
  y: number;
}

/** Runs in the page: the next record in sight that can be decided about, as a person reads it. */
function findNext({ button, done }: { button: string; done: readonly string[] }): Seen | undefined {
  for (const control of document.querySelectorAll<HTMLButtonElement>(`main.screens ${button}`)) {
    const { left, top, width, height } = control.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const key = control.closest<HTMLElement>("[data-id], .board-row")?.dataset.key ?? "";
    // Keys already tapped are skipped even if their buttons are still there, as the server's
    // answer may not have come yet.
    if (control.disabled || control.closest("[inert]") || done.includes(key)) continue;
    // The topmost element at the button's middle must be the button or something inside it, such
    // as an icon. Outside the viewport there is no element, so rows that are covered or scrolled
    // away are passed over.
    if (control.contains(document.elementFromPoint(x, y))) return { key, x, y };
  }
  return undefined;
}

/** On a busy machine something may still come above the list, and move what was just looked at before any hand is there. */
const allIsThere = (page: Page) => page.waitForLoadState("networkidle");

async function swipe(page: Page): Promise<void> {
  const input = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...ys: number[]) =>
    input.send("Input.dispatchTouchEvent", { type, touchPoints: ys.map((y) => ({ x: 195, y })) });
  await touch("touchStart", 600);
  // Nine moves, from 560 down to 240, bring the finger 360 pixels up from where it started.
  for (let y = 560; y >= 240; y -= 40) await touch("touchMove", y);
  // A finger that rests before it leaves throws nothing.
  await sleep(100);
  await touch("touchMove", 240);
  // The end of a touch is sent with an empty list of points.
  await touch("touchEnd");
}

/** From one tap to the next, and how many. */
const TAPS = [
  [1000, 5],
  [330, 8],
] as const;
/**
 * The delays are dealt out in turn and differ on purpose of overtaking: at a pace of 330, the
 * second tap's answer is due about 2330 ms after the first tap, the third's already at 1460.
 */
const ANSWERS = [300, 2000, 800, 1400];

for (const [name, desk] of Object.entries(DESKS)) {
  if (!desk.isForMouse)
    test(`${name}: each tap decides about what was read, and none is wasted`, async ({ app }) => {
      test.slow();
      desk.prepare(app);
      const page = await app.open("owner", { route: desk.route, phone: true });
      await desk.open?.(page);
      await expect(page.locator(`main.screens ${desk.button}`).first()).toBeVisible();
      await allIsThere(page);
      // Records that were decided from the start are left out of the result.
      const before = new Set(desk.decided(app));
      const meant: string[] = [];
      let line = app.switches.delay({ path: /^\/api\// }, 300);
      for (const [pace, taps] of TAPS) {
        // Only a real tap moves the count on. Swipes have their own limit of 20 for each pace, so
        // a list that has run out ends in an error and not in an endless loop.
        for (let tap = 0, swipes = 0; tap < taps; ) {
          const next = await page.evaluate(findNext, { button: desk.button, done: meant });
          if (next) {
            // The pause lies between reading and tapping. If the list moves in that time, the tap
            // lands on another record than the key noted, and the comparison at the end fails.
            await sleep(pace);
            line.off();
            // The delay is exchanged just before the tap, so that the request it causes gets its
            // own waiting time.
            line = app.switches.delay({ path: /^\/api\// }, ANSWERS[tap % ANSWERS.length] ?? 0);
            await page.touchscreen.tap(next.x, next.y);
            meant.push(next.key);
            tap++;
          } else if (swipes++ < 20) await swipe(page);
          else raise("The list has ended");
        }
      }
      line.off();
      const decided = () => desk.decided(app).filter((key) => !before.has(key));
      // Equality works both ways: a missing key is a wasted tap, an extra one a decision that
      // nobody meant.
      await expect.poll(() => decided().sort()).toEqual(meant.sort());
    });

  test(`${name}: ten quick decisions are the ten that were meant`, async ({ app }) => {
    desk.prepare(app);
    const page = await app.open("owner", { route: desk.route });
    // The window is tall so that the rows are in sight without scrolling, which would make the
    // measured positions wrong.
    await page.setViewportSize({ width: 1440, height: 2400 });
    await desk.open?.(page);
    const buttons = page.locator(`main.screens ${desk.button}`);
    await expect.poll(() => buttons.count()).toBeGreaterThanOrEqual(DECISIONS);
    await allIsThere(page);
    const before = new Set(desk.decided(app));
    const decided = () =>
      desk
        .decided(app)
        .filter((key) => !before.has(key))
        .sort();
    app.switches.delay({ path: /^\/api\// }, 300);
    // All positions are measured once, before the first click. If decided rows vanished and the
    // rest moved up under the pointer, later clicks would hit the wrong records.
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
      // With the pause above, clicks are at least 350 ms apart, so an answer delayed by 300 ms
      // tends to arrive just before the next click.
      await sleep(200);
    }
    await expect.poll(decided).toEqual(meant.map(({ key }) => key).sort());
  });
}
