/**
 * A list that is too long to be drawn at once: its first rows come now, the rest when somebody gets near their end, prints
 * the page or searches it. For a browser's search without a key, as on a phone, the names of the others wait in the page.
 *
 *   const list = createLongList(page, repaint, host.signal);
 *   patchList(rows, list.shown(people).map(rowHtml));
 *   list.follow(people, ({ name }) => name, rows.lastElementChild);
 */
import { isRendered } from "../dom/dom";
import { html } from "../dom/html";
import { patch } from "../dom/patch";
import { showAsIs } from "../dom/still-rows";

function asksForSearch({ code, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return code === "F3" || (code === "KeyF" && (ctrlKey || metaKey));
}

export interface LongList {
  /** A row that is needed, such as one that is open, is drawn with all before it. */
  shown<Row>(rows: readonly Row[], isNeeded?: (row: Row) => boolean): readonly Row[];
  /** After painting: what is left, and the last row that was drawn, in each form of the list. */
  follow<Row>(rows: readonly Row[], nameOf: (row: Row) => string, ...last: (Element | null | undefined)[]): void;
  /** Another list begins at its top. */
  restart(): void;
}

interface Portions {
  first: number;
  step: number;
  /** How near the window, in its heights, the end may come before more is drawn. */
  ahead: number;
}

const USUAL: Portions = { first: 40, step: 100, ahead: 1 };

export function createLongList(
  page: Element,
  repaint: () => void,
  signal: AbortSignal,
  { first, step, ahead } = USUAL,
): LongList {
  let drawn = first;
  let left = 0;
  const names = document.createElement("div");
  names.style.display = "contents";

  function draw(count: number): void {
    if (left === 0 || !isRendered(page)) return;
    drawn = count;
    showAsIs(repaint);
  }
  const drawAll = () => draw(Number.POSITIVE_INFINITY);

  const ends = new IntersectionObserver(
    (entries) => entries.some(({ isIntersecting }) => isIntersecting) && draw(drawn + step),
    { rootMargin: `${ahead * 100}% 0px` },
  );
  signal.addEventListener("abort", () => ends.disconnect());
  addEventListener("keydown", (event) => asksForSearch(event) && drawAll(), { signal, capture: true });
  addEventListener("beforeprint", drawAll, { signal });
  names.addEventListener("beforematch", drawAll);

  return {
    shown(rows, isNeeded = () => false) {
      drawn = Math.max(drawn, rows.findLastIndex(isNeeded) + 1);
      return rows.slice(0, drawn);
    },
    follow(rows, nameOf, ...last) {
      const others = rows.slice(drawn);
      left = others.length;
      ends.disconnect();
      if (left > 0) for (const row of last) if (row) ends.observe(row);
      // Whoever paints the page itself has taken them out.
      if (names.parentElement !== page) page.append(names);
      const text = others.map(nameOf).join(" · ");
      patch(names, html`${left > 0 && html`<p hidden="until-found" data-i18n-skip>${text}</p>`}`);
    },
    restart() {
      drawn = first;
    },
  };
}
