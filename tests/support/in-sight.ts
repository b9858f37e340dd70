// What people look for when they open a screen, and whether it is there without scrolling.
import type { Page } from "@playwright/test";

/**
 * Each field may be left out, and a Sight with none of them asks for nothing. `row` needs
 * `columns` beside it: the row itself isn't checked, only its cells are.
 */
interface Sight {
  /** The first that shows of each selector. */
  things?: string[];
  /** Those that only a window of this kind has room for, by its media query. */
  roomier?: Record<string, string>;
  /** Of the table's first row that matches, the cells under these headings. */
  row?: string;
  /**
   * Matched against the trimmed text of the table's `thead th`, letter for letter. The heading's
   * place is then used as the cell's place in the row, so both must count their cells alike.
   */
  columns?: string[];
}

/** By screen and tab. Whatever money depends on belongs here. */
export const LOOKED_FOR: Record<string, Sight | undefined> = {
  summary: {
    roomier: { "(min-width: 1101px)": ".is-today .comment-edit" },
    row: ".is-today",
    columns: ["Дата", "Оборот", "Чистая", "Регионал", "Отправка", "Отпр."],
  },
  "regional Сводные": { row: ".is-today", columns: ["День", "Оборот", "Чистая", "Отправка", "Статус", "Города"] },
  "dir Сводка": { row: ".is-today", columns: ["День", "Оборот", "Отправка", "Чистая"] },
  "dir Города": { row: ".is-today", columns: ["Дата", "За день"] },
  payroll: { row: "tbody tr", columns: ["Сотрудник", "К выплате", "Действия"] },
  home: { things: [".homeb-takings"], roomier: { "(min-height: 700px)": "#homebAlerts .homeb-row" } },
  today: {
    things: [".beta-hero b"],
    roomier: {
      "(min-height: 700px)": ".beta-row:nth-of-type(2) .money-input",
      "(min-width: 1200px)": ".beta-row:nth-of-type(3) .money-input",
    },
  },
  finance: { roomier: { "(min-width: 1200px)": ".expense-card:nth-of-type(3) .exp-approval > .chip" } },
  shifts: {
    things: [".shift-day.is-today > :first-child"],
    roomier: { "(min-width: 1200px)": ".shift-day:last-child > :first-child" },
  },
  "cabinet Сегодня": { things: ["#homeTakings"] },
  "cabinet Чеки": { things: ["#checkShiftTotal", "#checkAddBtn"] },
};

/** Runs in the page. */
function findOutOfSight({ things = [], roomier = {}, row = "", columns = [] }: Sight): string[] {
  const shows = (element: Element) => element.checkVisibility({ visibilityProperty: true });
  // Climbs from what was hit to the nearest fixed or sticky ancestor, up to the body. A toast is
  // passed over, so it never counts as a cover.
  const pinned = (element: Element | null): Element | undefined => {
    if (!element || element === document.body) return;
    return /fixed|sticky/.test(getComputedStyle(element).position) && !element.matches(".toast")
      ? element
      : pinned(element.parentElement);
  };

  // Measures the content, not the box: a short figure in a wide cell counts by its own width. A
  // field has no content to select, so its width there is 0 and its box is taken instead.
  function isInSight(element: Element): boolean {
    const range = document.createRange();
    range.selectNodeContents(element);
    const content = range.getBoundingClientRect();
    const { left, right, top, bottom } = content.width ? content : element.getBoundingClientRect();
    if (left < 0 || top < 0 || right > innerWidth || bottom > innerHeight) return false;
    const middle = (top + bottom) / 2;
    // Both ends and the middle must be free, so a half-covered number fails. The ends are tried
    // one pixel inside, as a point on the right edge already belongs to the neighbour: 100 to 180
    // is tried at 101, 140 and 179.
    return [left + 1, (left + right) / 2, right - 1].every((x) => {
      const cover = pinned(document.elementFromPoint(x, middle));
      const isThere = document.elementsFromPoint(x, middle).some((hit) => element.contains(hit));
      // Something pinned on top is no obstacle when it holds the element or is a part of it, such
      // as a sticky cell.
      return isThere && (!cover || cover.contains(element) || element.contains(cover));
    });
  }

  const asked = Object.entries(roomier).flatMap(([kind, thing]) => (matchMedia(kind).matches ? thing : []));
  const find = (thing: string) => [...document.querySelectorAll(thing)].find(shows);
  const found = [...things, ...asked].map((thing) => ({ name: thing, element: find(thing) }));
  // With no row given, "none" stands as a tag name that matches nothing; an empty string would
  // leave `main.screens` itself to be found.
  const cells = [...document.querySelectorAll(`main.screens ${row || "none"}`)].find(shows);
  const headings = [...(cells?.closest("table")?.querySelectorAll("thead th") ?? [])].map((th) =>
    th.textContent.trim(),
  );
  // An unknown heading gives index -1 and thus no cell, so it is told as hidden like a cell that
  // is really out of sight.
  for (const name of columns) found.push({ name: `«${name}»`, element: cells?.children[headings.indexOf(name)] });
  const hidden = found.filter(({ element }) => !element || !isInSight(element)).map(({ name }) => name);
  // When nothing at all was found in sight, the row's selector says it once instead of a line for
  // each column.
  return row && hidden.length === found.length ? [row] : hidden;
}

/**
 * Runs in the page. A record is one of several elements that are built alike and say at least three things each. Whichever kind
 * takes most room is what the screen is for, unless it opens with a chart or with a form to fill in.
 */
function findLowList(): string[] {
  /** What stands beside the list or says how many it holds. */
  const besides = "aside, form, svg, thead, tfoot, .strip, .tile, .chart, [role=tablist]";
  const boxOf = (element: Element) => element.getBoundingClientRect();
  const roomOf = (element: Element) => boxOf(element).width * boxOf(element).height;
  const roomOfAll = (elements: Element[]) => elements.reduce((sum, element) => sum + roomOf(element), 0);
  // The upper of the two middle values when their number is even: 1, 3, 5, 9 gives 5. An empty
  // list gives 0.
  const middleOf = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
  const shows = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true }) && boxOf(element).height > 0;
  const screen = [...document.querySelectorAll("main.screens, [data-portal-view]")].findLast(shows);
  if (!screen) return [];
  const within = (element: Element) => [...element.querySelectorAll("*")].filter(shows);

  // Classes that begin with `is-` or `has-` tell a state, so today's row stays of one kind with
  // the others. A bare `li` or `tr` is named after its nearest ancestor with a class; other
  // elements without a name give "" and are no candidates.
  function kindOf({ localName, classList, parentElement }: Element): string {
    const name = [...classList].find((one) => !/^(is|has)-/.test(one));
    if (name) return `${localName}.${name}`;
    return /^(li|tr)$/.test(localName) ? `${localName} of ${parentElement?.closest("[class]")?.classList[0]}` : "";
  }

  function countTexts(element: Element): number {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    let count = 0;
    while (texts.nextNode()) {
      const { textContent, parentElement } = texts.currentNode;
      if (/[\p{L}\d]/u.test(textContent ?? "") && parentElement?.checkVisibility()) count++;
    }
    return count;
  }

  // Compares the first with up to nine others by the kinds of their parts, measured against the
  // smaller set: 3 shared of 5 and 4 is 0.75. The median decides, so one odd record doesn't spoil
  // the list.
  function areAlike([first, ...others]: Element[]): boolean {
    const parts = new Set(first && within(first).map(kindOf));
    const shares = others.slice(0, 9).map((other) => {
      const own = new Set(within(other).map(kindOf));
      return [...own].filter((part) => parts.has(part)).length / Math.max(1, Math.min(parts.size, own.size));
    });
    return middleOf(shares) > 0.6;
  }

  const candidates = within(screen).filter(
    (element) => kindOf(element) && !element.matches("fieldset, header, span, p") && !element.closest(besides),
  );
  // Of elements of one kind that lie within each other only the outermost stay, so that no room is
  // counted twice.
  const kinds = [...new Set(candidates.map(kindOf))]
    .map((kind) => candidates.filter((candidate) => kindOf(candidate) === kind))
    .map((alike) => alike.filter((one) => !alike.some((other) => other !== one && other.contains(one))))
    .filter((alike) => alike.length > 1 && middleOf(alike.map(countTexts)) > 2 && areAlike(alike))
    .map((records) => ({ records, each: middleOf(records.map(roomOf)), all: roomOfAll(records) }));
  /** A box that its records fill is only their frame. */
  const isFrame = (frame: (typeof kinds)[number]) =>
    kinds.some(({ records }) => {
      const inner = records.filter((record) => frame.records.some((box) => box !== record && box.contains(record)));
      // For 4 boxes it takes at least 7 inner records, which fill more than three quarters of the
      // boxes' room.
      return inner.length > 1.5 * frame.records.length && roomOfAll(inner) > 0.75 * frame.all;
    });
  const lists = kinds.filter((kind) => !isFrame(kind)).sort((a, b) => b.all - a.all);
  const [main] = lists;
  if (!main) return [];

  const records = lists
    .filter(({ each, all }) => all > main.all / 3 || each > main.each / 2)
    .flatMap((list) => list.records);
  // One probe 20 px inside the left edge of each column of records, so cards side by side are all
  // met.
  const columns = [...new Set(records.map((record) => Math.round(boxOf(record).left + 20)))];
  function recordAt(y: number): Element | undefined {
    const hits = columns.map((x) => document.elementFromPoint(x, y));
    return records.find((record) => hits.some((hit) => record.contains(hit)));
  }
  /** Where records show, by steps: a bar may cover them, and what has scrolled itself to today begins with a cut row. */
  const step = 4;
  const shown = Array.from({ length: innerHeight / step }, (_, place) => place * step).filter(recordAt);
  // Where no record shows, -1 lies outside the window and hits nothing, and the topmost by its box
  // is taken.
  const first = recordAt(shown[0] ?? -1) ?? records.sort((a, b) => boxOf(a).top - boxOf(b).top)[0];
  if (!first) return [];
  const top = shown[0] ?? boxOf(first).top;
  const { left, right } = boxOf(first);
  // On the narrowest laptops the filters may need one line more.
  const lowest = innerWidth < 1366 ? innerHeight * 0.6 : innerHeight / 2;
  // A wide window judges where the list begins: at 1280 × 720 below 432 px is low. A narrower one
  // asks only that 44 px of records show, which is 11 steps of 4.
  const isLow = innerWidth > 1100 ? top > lowest : shown.length * step < 44;
  const above = (selector: string) =>
    [...screen.querySelectorAll(selector)].filter((element) => {
      const box = boxOf(element);
      return shows(element) && box.top < top && box.left < right && box.right > left;
    });
  const isOfCharts = above("svg:not(.icon), .ranked, .hiring-funnel").some((chart) => boxOf(chart).height > 100);
  const fields = "input, select, textarea";
  // One such field may be a mere switch over the list; from two on the screen counts as a form.
  const isForm = above(`:is(${fields}):is(.switch, [data-requires-write], [data-requires-write] *)`).length > 1;
  return isLow && !isOfCharts && !isForm ? [`the first ${kindOf(first)}`] : [];
}

export const HIDDEN = "is out of sight";

/**
 * The functions are sent to the page as source, so they can use nothing from this module but their
 * argument. A phone on its side, such as 740 × 360, is spared the list check, but what `sight`
 * names is still looked for.
 */
export async function outOfSight(page: Page, sight: Sight = {}): Promise<string[]> {
  const { width, height } = page.viewportSize() ?? { width: 0, height: 0 };
  const isSideways = width > height && width <= 1100;
  const found = [await page.evaluate(findOutOfSight, sight), isSideways ? [] : await page.evaluate(findLowList)];
  return found.flat().map((name) => `${name} ${HIDDEN}`);
}
