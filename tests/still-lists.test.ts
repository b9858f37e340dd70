// Who aims at a row presses that row, whatever colleagues add or take away above it meanwhile. Lists are found by looking: whatever
// repeats, can be pressed and moves when others have changed something.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { asRecord } from "../lib/parse";
import { raiseCursor } from "../server/ground/live-cursor";
import { type App, expect, test } from "./support/app";
import { loaded, otherTabs, routes } from "./support/views";
import { lookAway, watchTraffic } from "./support/walk";

/** The form of the goals is one section of another screen. */
const SHUT = ["goals"];

interface Row {
  /** Equal for all rows of a list. */
  list: string;
  text: string;
  x: number;
  y: number;
}

/** Runs in the page: the rows that can be pressed, as they follow each other. One that is wanted is scrolled into sight. */
function findRows(wanted?: Pick<Row, "list" | "text">): Row[] {
  const PRESSED = "a[href], button, input, select, summary, label, [tabindex]";
  const kindOf = (element: Element) => `${element.localName}.${element.classList[0] ?? ""}`;
  const canBePressed = (element: Element) =>
    element.matches(PRESSED) ||
    element.querySelector(PRESSED) !== null ||
    getComputedStyle(element).cursor === "pointer";
  const found = new Map<Element, Row>();
  for (const place of document.querySelectorAll("main :not(svg, svg *)")) {
    if (place.childElementCount < 3 || !place.checkVisibility({ visibilityProperty: true })) continue;
    // A row's own buttons go with it.
    if ([...found.keys()].some((row) => row.contains(place))) continue;
    const children = [...place.children];
    for (const kind of new Set(children.map(kindOf))) {
      const rows = children.filter((child) => kindOf(child) === kind && child.checkVisibility());
      const list = `${place.closest("[id]")?.id}: ${kindOf(place)} > ${kind}`;
      // What is higher is a part of the screen, and may hold lists itself.
      const isHigh = rows.some((row) => row.clientHeight > innerHeight / 3);
      if (rows.length < 3 || isHigh || (wanted && wanted.list !== list)) continue;
      for (const row of rows.filter(canBePressed)) {
        const text = row.textContent.trim().replace(/\s+/g, " ");
        if (text === wanted?.text) row.scrollIntoView({ block: "center", behavior: "instant" });
        const { left, top, width, height } = row.getBoundingClientRect();
        found.set(row, { list, text, x: left + width / 2, y: top + Math.min(height / 2, 20) });
      }
    }
  }
  return [...found.values()];
}

/** What a text shares with a row's: that may have got another figure or another last message since it was read. */
function likeness(text: string, row: Row): number {
  const [words, rows] = [text, row.text].map((all) => new Set(all.trim().split(/\s+/))) as [Set<string>, Set<string>];
  return [...words].filter((word) => rows.has(word)).length / Math.max(words.size, rows.size);
}

/** Runs in the page before its own scripts: what goes by presses hears of them, but nothing else comes of them. */
function keepPresses(): void {
  const keep = (event: Event) => {
    if (!Reflect.get(window, "isTrying")) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const places = event.composedPath().filter((place) => place instanceof Element);
    Reflect.set(
      window,
      "met",
      places.map(({ textContent }) => textContent),
    );
  };
  document.addEventListener("click", keep, true);
}

/** Before each record in the reply's lists there is another one of the same kind. */
function withOthers(part: unknown, isOther = false): unknown {
  if (typeof part === "string") return isOther && /[а-я]{3}/.test(part) ? `Ещё ${part}` : part;
  if (!part || typeof part !== "object") return part;
  if (!Array.isArray(part))
    return Object.fromEntries(Object.entries(part).map(([name, value]) => [name, withOthers(value, isOther)]));
  const isList = !isOther && part.length > 2 && part.every((each) => asRecord(each).id !== undefined);
  return part.flatMap((each, index) => {
    const { id } = asRecord(each);
    const other = {
      ...asRecord(withOthers(each, true)),
      id: typeof id === "number" ? 900_000 + index : `90000${index}`,
    };
    return isList && index === 0 ? [other, withOthers(each)] : [withOthers(each, isOther)];
  });
}

/** Each call lets colleagues add records to all lists, or take them away again, and write to each other. */
async function watchOthers(app: App, page: Page, settled: () => Promise<void>) {
  let hasOthers = false;
  const colleague = app.api("manager");
  await page.route("**/api/**", async (route) => {
    const isList =
      route.request().method() === "GET" && !/live-cursor|cities|\/api\/me\b|team-chat/.test(route.request().url());
    if (!hasOthers || !isList) return route.fallback();
    const response = await route.fetch();
    const reply = await response.json().catch(() => undefined);
    await route.fulfill({ response, ...(reply && { json: withOthers(reply) }) });
  });
  async function act(hand: Pick<Row, "x" | "y"> = { x: 1, y: 1 }): Promise<void> {
    // The page looks for news every few seconds.
    await app.fastForward(4000);
    await page.mouse.move(hand.x, hand.y);
    hasOthers = !hasOthers;
    // Elsewhere a notice of it would lie over the page.
    if ((await page.locator("body").getAttribute("data-mono-route")) === "chats") {
      const room = encodeURIComponent(hasOthers ? "staff" : "team:severogorsk");
      const message = { body: "Новое", clientKey: crypto.randomUUID() };
      await colleague.post(`/api/team-chat/rooms/${room}/messages`, message);
    }
    raiseCursor(app.world, null);
    const begins = page.waitForResponse(/\/api\//, { timeout: 2000 }).catch(() => undefined);
    await page.evaluate(lookAway);
    await begins;
    await settled();
    await app.fastForward(1500);
    await settled();
  }
  return { act, areHere: () => hasOthers };
}

const DELAYS = [0, 200, 400, 800];
const PARTS = 2;

for (let part = 0; part < PARTS; part++) {
  test(`each press meets the row that was read, ${part + 1} of ${PARTS}`, async ({ app }) => {
    test.slow();
    app.expectError(/\/90000\d/);
    const page = await app.device("owner");
    await page.addInitScript(keepPresses);
    await page.goto("/");
    await app.booted(page);
    const settled = watchTraffic(page);
    const others = await watchOthers(app, page, settled);
    const known = new Set<string>();
    const tried: string[] = [];

    /** Answers the texts of all that the press was in. */
    async function press(x: number, y: number): Promise<string[]> {
      await page.evaluate(() => Object.assign(window, { isTrying: true, met: [] }));
      await page.mouse.click(x, y);
      return page.evaluate(() => Reflect.get(Object.assign(window, { isTrying: false }), "met"));
    }

    /** Answers whether the press has met the row that was read. Nothing where another part of the page lies over it. */
    async function tryList(wanted: Row): Promise<boolean | undefined> {
      if (others.areHere()) await others.act();
      await page.evaluate(findRows, wanted);
      // What comes into sight may have to be drawn first.
      await settled();
      const rows = await page.evaluate(findRows, wanted);
      const row = rows.find(({ text }) => text === wanted.text);
      if (!row) return undefined;
      async function meets({ text, x, y }: Row): Promise<boolean> {
        const met = await press(x, y);
        const closeness = (each: Row) => Math.max(0, ...met.map((part) => likeness(part, each)));
        const own = closeness({ list: "", text, x, y });
        return own > 0.5 && rows.every((each) => closeness(each) <= own);
      }
      await page.mouse.move(row.x, row.y, { steps: 3 });
      if (!(await meets(row))) return undefined;
      await others.act({ x: row.x + 1, y: row.y });
      await sleep(DELAYS[known.size % DELAYS.length] ?? 0);
      const isMet = await meets(row);
      await page.mouse.move(1, 1);
      return isMet;
    }

    /** Once nothing more is drawn. */
    async function drawnRows(known = -1): Promise<Row[]> {
      await sleep(100);
      await settled();
      const rows = await page.evaluate(findRows, undefined);
      return rows.length === known ? rows : drawnRows(rows.length);
    }

    async function visit(view: string): Promise<void> {
      const before = await drawnRows();
      await others.act();
      const after = await page.evaluate(findRows, undefined);
      for (const list of new Set(before.map((row) => row.list))) {
        const [old = [], now = []] = [before, after].map((rows) => rows.filter((row) => row.list === list));
        if (known.has(list) || old.every(({ text }, index) => text === now[index]?.text)) continue;
        known.add(list);
        const stays = now.filter(({ text }, index) => index > 0 && old.some((row) => row.text === text));
        const middle = stays[Math.floor(stays.length / 2)];
        const isMet = middle && (await tryList(middle));
        if (isMet !== undefined) tried.push(list);
        expect.soft(isMet, `${view}, ${list}: the press has met the row that was read`).not.toBe(false);
      }
    }

    for (const route of routes.filter((name, index) => index % PARTS === part && !SHUT.includes(name))) {
      await page.evaluate((name) => void location.assign(`#${name}`), route);
      await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
      await loaded(page);
      await visit(route);
      for await (const tab of otherTabs(page)) await visit(`${route}, ${tab.trim()}`);
    }
    // What finds no list proves nothing.
    expect(tried.length).toBeGreaterThan(4);
  });
}
