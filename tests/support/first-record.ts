// Where the reader of a phone finds a list's first record. By hand, after a build, with every number told:
// ROUTES="payroll shifts" npx playwright test --workers=1 sweep -g "first record"
import { setTimeout } from "node:timers/promises";
import type { Page } from "@playwright/test";
import { type App, expect } from "./app";
import { loaded, otherTabs, routes } from "./views";

/** Views whose first record still ends too low, with those who see it so. The list only gets shorter. */
const STILL_LOW: Record<string, string> = {
  // Its first three stand high, on a podium; the list of all the others is longer.
  leaderboard: "owner",
};

const CHOSEN = process.env.ROUTES?.split(" ");

interface FirstRecord {
  /** Its name and its main figure, each with the pixel at which it ends. */
  what: string;
  end: number;
}

/**
 * Runs in the page, which has just been opened and stands at its top. Records are at least three blocks that are built alike, one
 * below the other, and say three things or more each. Nothing is answered where there are none.
 */
function findFirstRecord(): FirstRecord | undefined {
  interface Piece {
    text: string;
    size: number;
    /** How much it stands out: large and bold before small and light. */
    force: number;
    box: DOMRect;
  }
  interface Block {
    element: Element;
    depth: number;
    box: DOMRect;
    pieces: Piece[];
    /** Its types and where they stand in it. */
    makeUp: Set<string>;
  }
  const screen = document.querySelector("main.screens");
  if (!screen) return;
  const blocks = new Map<Element, Piece[]>();

  function addPiece(text: string, holder: Element, box: DOMRect): void {
    if (!/[\p{L}\d]/u.test(text) || !box.width || !holder.checkVisibility({ visibilityProperty: true })) return;
    const { fontSize, fontWeight } = getComputedStyle(holder);
    const size = Number.parseFloat(fontSize);
    const piece = { text: text.trim(), size, force: size * Number(fontWeight), box };
    for (let at: Element | null = holder; at && at !== screen; at = at.parentElement) {
      const pieces = blocks.get(at) ?? [];
      blocks.set(at, pieces);
      pieces.push(piece);
    }
  }

  const range = document.createRange();
  const nodes = document.createTreeWalker(screen, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  while (nodes.nextNode()) {
    const { currentNode: node } = nodes;
    if (node instanceof HTMLInputElement) {
      if (/text|number|tel/.test(node.type)) addPiece(node.value, node, node.getBoundingClientRect());
    } else if (node instanceof Text && node.parentElement && !node.parentElement.closest("select, textarea, svg")) {
      range.selectNodeContents(node);
      addPiece(node.data, node.parentElement, range.getBoundingClientRect());
    }
  }

  function areAlike(one: Block, other: Block): boolean {
    const heights = [one.box.height, other.box.height];
    if (one.depth !== other.depth || Math.abs(one.box.width - other.box.width) > 2) return false;
    const areNeighbours = one.element.parentElement === other.element.parentElement;
    if (!areNeighbours && Math.max(...heights) > 2.5 * Math.min(...heights)) return false;
    const shared = [...one.makeUp].filter((part) => other.makeUp.has(part)).length;
    const sizes = [one.makeUp.size, other.makeUp.size];
    return shared >= (areNeighbours ? 0.4 * Math.min(...sizes) : 0.5 * Math.max(...sizes));
  }

  const kinds: Block[][] = [];
  for (const [element, pieces] of blocks) {
    const box = element.getBoundingClientRect();
    const isWrapped = element.parentElement && blocks.get(element.parentElement)?.length === pieces.length;
    if (isWrapped || pieces.length < 3 || box.width < 0.4 * innerWidth || box.height < 20) continue;
    let depth = 0;
    for (let at: Element | null = element; at; at = at.parentElement) depth++;
    const makeUp = pieces.map((piece) => `${piece.force} ${Math.round((piece.box.left - box.left) / 10)}`);
    const block = { element, depth, box, pieces, makeUp: new Set(makeUp) };
    const kind = kinds.find((others) => others.some((other) => areAlike(other, block)));
    if (kind) kind.push(block);
    else kinds.push([block]);
  }

  const roomOf = (list: Block[]) =>
    list.reduce((sum, { box }) => sum + box.height * Math.min(box.width, innerWidth), 0);
  const alike = kinds.filter((kind) => new Set(kind.map(({ box }) => Math.round(box.top))).size > 2);
  /** A city with its people, or a month with its expenses, is only their frame. */
  const isFrame = (frames: Block[]) =>
    alike.some((kind) => {
      const inner = kind.filter(({ element }) =>
        frames.some((frame) => frame.element !== element && frame.element.contains(element)),
      );
      return inner.length > 1.5 * frames.length && roomOf(inner) > 0.6 * roomOf(frames);
    });
  const lists = alike.filter((kind) => !isFrame(kind)).sort((a, b) => roomOf(b) - roomOf(a));
  const [main] = lists;
  if (!main) return;
  const isOverview = roomOf(main) < (innerWidth * screen.scrollHeight) / 2 && screen.scrollHeight > 2 * innerHeight;

  const opening = ({ pieces }: Block) =>
    pieces
      .slice(0, 3)
      .map(({ text }) => text)
      .join(" ");
  const isDay = (block: Block) =>
    /^(\p{L}{1,2} )?(\d\d ?\.(0\d|1[0-2])|(\d\d? )?(пн|вт|ср|чт|пт|сб|вс)(?!\p{L}))/iu.test(opening(block));
  const areDays = main.filter(isDay).length > main.length / 2;

  /** What has scrolled past, or lies under a head that stays, is not the first that one reads. */
  function isPast({ element, pieces: [piece] }: Block): boolean {
    const { left = 0, right = 0, top = 0, bottom = 0 } = piece?.box ?? {};
    const [x, y] = [(left + right) / 2, (top + bottom) / 2];
    return (
      x < 0 || y < 0 || (y < 0.8 * innerHeight && x < innerWidth && !element.contains(document.elementFromPoint(x, y)))
    );
  }
  const records = lists.filter((list) => isOverview || roomOf(list) > roomOf(main) / 4).flat();
  const first = records
    .filter((block) => !isPast(block))
    .sort((a, b) => a.box.top - b.box.top || b.box.height - a.box.height)[0];
  if (!first) return;
  const strongest = (pieces: Piece[]) =>
    pieces.filter(({ force }) => force === Math.max(...pieces.map((piece) => piece.force)));
  const [name] = strongest(first.pieces.filter(({ text }) => /^\D*\p{L}{2}/u.test(text)));
  // Among equals the one that the reader came for may be the last.
  const figures = strongest(first.pieces.filter((piece) => piece !== name && /\d/.test(piece.text)));
  const figure = figures.at(-1);
  const parts = [name, figure].filter((piece) => piece !== undefined);
  const tell = ({ text, box }: Piece) => `«${text}» ${Math.round(box.bottom)}`;
  const record = {
    what: parts.map(tell).join(", ") + (figures.length > 1 ? ` (the last of ${figures.length} equal figures)` : ""),
    end: Math.round(Math.max(...parts.map(({ box }) => box.bottom))),
  };

  // A month by its days, and a screen of many parts, begin with their main figure.
  const pieces = [...new Set([...blocks.values()].flat())];
  const hasCaption = ({ box, size }: Piece) =>
    pieces.some(
      (piece) =>
        piece.size < size &&
        piece.box.bottom < box.top + 8 &&
        piece.box.bottom > box.top - 16 &&
        Math.abs(piece.box.left - box.left) < 30,
    );
  const hero = pieces
    .filter((piece) => piece.size >= 22 && piece.box.right < innerWidth && /\d/.test(piece.text) && hasCaption(piece))
    .sort((a, b) => a.box.top - b.box.top)[0];
  if (!hero || !(areDays || isOverview) || hero.box.bottom > record.end) return record;
  return {
    what: `${tell(hero)} of ${areDays ? "days" : "many parts"}; then ${record.what}`,
    end: Math.round(hero.box.bottom),
  };
}

/** What still loads may stand elsewhere in a moment. */
async function settled(page: Page): Promise<FirstRecord | undefined> {
  await page.evaluate(() => scrollTo(0, 0));
  let seen = await page.evaluate(findFirstRecord);
  for (let look = 0; look < 20; look++) {
    await setTimeout(150);
    const now = await page.evaluate(findFirstRecord);
    if (now?.what === seen?.what) break;
    seen = now;
  }
  return seen;
}

/** On a phone of 360 × 740, on each tab of each screen that is open to `login`. */
export async function expectFirstRecordsHigh(
  app: App,
  login: string,
  isOpen: (route: string) => boolean,
): Promise<void> {
  app.account(login).prefs = { "tk:prefs": JSON.stringify({ lessMotion: true }) };
  const page = await app.device(login, { phone: true });
  await page.setViewportSize({ width: 360, height: 740 });
  const low: string[] = [];

  async function look(view: string): Promise<void> {
    const first = await settled(page);
    const isLow = first && first.end > 740 / 2;
    if (isLow) low.push(view);
    if (CHOSEN || (isLow && !STILL_LOW[view]?.includes(login)))
      console.log(
        `${isLow ? "LOW " : "    "}${login}, ${view}: ${first ? `${first.end} px, ${first.what}` : "no list"}`,
      );
  }

  for (const route of routes.filter((name) => isOpen(name) && (CHOSEN?.includes(name) ?? true))) {
    await page.goto(`/#${route}`, { waitUntil: "commit" });
    await app.booted(page);
    await expect(page.locator(`body[data-mono-route=${route}]`)).toBeAttached();
    await loaded(page);
    await look(route);
    for await (const tab of otherTabs(page)) {
      // Some tabs are screens of their own.
      if (!(await page.locator(`body[data-mono-route=${route}]`).count())) continue;
      // A count behind the name changes from day to day.
      await look(`${route} ${tab.replace(/(?<=\p{L}\s*)\d.*$/su, "").trim()}`);
    }
  }
  const known = Object.keys(STILL_LOW).filter((view) => STILL_LOW[view]?.includes(login));
  expect(low.toSorted()).toEqual(known.filter((view) => CHOSEN?.includes(view.split(" ")[0] ?? "") ?? true).toSorted());
}
