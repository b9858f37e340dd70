// What people look for when they open a screen, and whether it is there without scrolling.
import type { Page } from "@playwright/test";

interface Sight {
  /** The first that shows of each selector. */
  things?: string[];
  /** Those that only a window of this kind has room for, by its media query. */
  roomier?: Record<string, string>;
  /** Begins in the first half of a laptop's window of 768 px, and no lower in a lower one. */
  inFirstHalf?: string;
  /** Of the table's first row that matches, the cells under these headings. */
  row?: string;
  columns?: string[];
}

/** By screen and tab. Whatever money depends on belongs here. */
export const LOOKED_FOR: Record<string, Sight | undefined> = {
  summary: {
    things: [".is-today .comment-edit"],
    row: ".is-today",
    columns: ["Дата", "Оборот", "Чистая", "Регионал", "Отправка", "Отпр."],
  },
  "regional Сводные": { row: ".is-today", columns: ["День", "Оборот", "Чистая", "Отправка", "Статус", "Города"] },
  "dir Сводка": { row: ".is-today", columns: ["День", "Оборот", "Отправка", "Чистая"] },
  dir: { inFirstHalf: ".network-card" },
  "dir Переводы": { inFirstHalf: ".dirb-ship-day" },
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
  team: { inFirstHalf: ".team-card" },
  approvals: { inFirstHalf: ".apvb-card" },
  integrity: { inFirstHalf: "[data-integrity-issue]" },
  shifts: {
    things: [".shift-day.is-today > :first-child"],
    roomier: { "(min-width: 1200px)": ".shift-day:last-child > :first-child" },
    inFirstHalf: ".shift-chip",
  },
  "cabinet Сегодня": { things: ["#homeTakings"] },
  "cabinet Чеки": { things: ["#checkShiftTotal", "#checkAddBtn"] },
};

/** Runs in the page. */
function findOutOfSight({ things = [], roomier = {}, inFirstHalf, row = "", columns = [] }: Sight): string[] {
  const shows = (element: Element) => element.checkVisibility({ visibilityProperty: true });
  const pinned = (element: Element | null): Element | undefined => {
    if (!element || element === document.body) return;
    return /fixed|sticky/.test(getComputedStyle(element).position) && !element.matches(".toast")
      ? element
      : pinned(element.parentElement);
  };

  function isInSight(element: Element): boolean {
    const range = document.createRange();
    range.selectNodeContents(element);
    const content = range.getBoundingClientRect();
    const { left, right, top, bottom } = content.width ? content : element.getBoundingClientRect();
    if (left < 0 || top < 0 || right > innerWidth || bottom > innerHeight) return false;
    const middle = (top + bottom) / 2;
    return [left + 1, (left + right) / 2, right - 1].every((x) => {
      const cover = pinned(document.elementFromPoint(x, middle));
      const isThere = document.elementsFromPoint(x, middle).some((hit) => element.contains(hit));
      return isThere && (!cover || cover.contains(element) || element.contains(cover));
    });
  }

  const asked = Object.entries(roomier).flatMap(([kind, thing]) => (matchMedia(kind).matches ? thing : []));
  const find = (thing: string) => [...document.querySelectorAll(thing)].find(shows);
  const found = [...things, ...asked].map((thing) => ({ name: thing, element: find(thing) }));
  const cells = [...document.querySelectorAll(`main.screens ${row || "none"}`)].find(shows);
  const headings = [...(cells?.closest("table")?.querySelectorAll("thead th") ?? [])].map((th) =>
    th.textContent.trim(),
  );
  for (const name of columns) found.push({ name: `«${name}»`, element: cells?.children[headings.indexOf(name)] });
  const hidden = found.filter(({ element }) => !element || !isInSight(element)).map(({ name }) => name);
  const first = innerWidth > 1100 && inFirstHalf && find(inFirstHalf);
  if (first && first.getBoundingClientRect().top > Math.max(innerHeight, 768) / 2)
    hidden.push(`${inFirstHalf} in the first half`);
  return row && hidden.length === found.length ? [row] : hidden;
}

export const HIDDEN = "is out of sight";

export async function outOfSight(page: Page, sight: Sight | undefined): Promise<string[]> {
  return sight ? (await page.evaluate(findOutOfSight, sight)).map((name) => `${name} ${HIDDEN}`) : [];
}
