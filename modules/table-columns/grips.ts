import { isRendered } from "../../lib/dom/dom";
import { followDrag } from "../../lib/dom/drag";
import { MIN_COLUMN_WIDTH, readPrefs, writePrefs } from "./prefs";
import { applyStyle, headCells } from "./style";

const USUAL_COLUMN_WIDTH = 100;
const MIN_BOX_WIDTH = 320;
const MIN_GRIP_HEIGHT = 40;
const NARROW = "(max-width: 1024px)";

/** All are looked at before the first is changed: looking in between would style the page anew for each. */
function givePosition(elements: readonly HTMLElement[]): void {
  const unplaced = elements.filter((element) => getComputedStyle(element).position === "static");
  for (const element of unplaced) element.style.position = "relative";
}

function addGrip(parent: HTMLElement, className: string): HTMLElement {
  const grip = Object.assign(document.createElement("span"), { className, ariaHidden: "true" });
  return parent.appendChild(grip);
}

async function dragColumn(
  table: HTMLTableElement,
  key: string,
  position: number,
  grip: HTMLElement,
  press: PointerEvent,
) {
  const prefs = readPrefs(key);
  // The first drag fixes every column as it stands, or the others would collapse. A hidden one has no width to measure.
  const measured = headCells(table).map((cell, index) => [index + 1, cell.offsetWidth || USUAL_COLUMN_WIDTH]);
  const widths: Record<string, number> = { ...Object.fromEntries(measured), ...prefs.widths };
  const start = widths[position] ?? USUAL_COLUMN_WIDTH;
  let hasMoved = false;
  await followDrag(grip, press, (moved) => {
    hasMoved = true;
    widths[position] = Math.max(MIN_COLUMN_WIDTH, Math.round(start + moved / (prefs.scale ?? 1)));
    applyStyle(table, key, { ...prefs, widths });
  });
  if (hasMoved) writePrefs(key, { ...prefs, widths });
}

/** Cells that a screen has rebuilt get their grips back. */
export function attachColumnGrips(table: HTMLTableElement, key: string): void {
  const bare = headCells(table).filter((heading) => !heading.querySelector(".coledit-grip"));
  givePosition(bare);
  for (const cell of bare) {
    const grip = addGrip(cell, "coledit-grip");
    grip.addEventListener("pointerdown", (press) => dragColumn(table, key, cell.cellIndex + 1, grip, press));
    // A heading may sort its table.
    grip.addEventListener("click", (event) => event.stopPropagation());
  }
}

/** The grip along the right edge of the scroll box. Answers with what fits the box to its stored width again. */
export function attachBoxGrip(table: HTMLTableElement, key: string, box: HTMLElement, parent: HTMLElement): () => void {
  givePosition([parent]);
  const grip = addGrip(parent, "coledit-wgrip");
  grip.title = "Тяни — ширина таблицы · двойной клик — сброс";
  const fitted = (width: number) => Math.max(MIN_BOX_WIDTH, Math.min(Math.round(width), parent.clientWidth));

  function place(): void {
    const head = table.tHead?.offsetHeight ?? 0;
    grip.style.top = `${box.offsetTop + head}px`;
    grip.style.left = `${box.offsetLeft + box.offsetWidth - 5}px`;
    grip.style.height = `${Math.max(MIN_GRIP_HEIGHT, box.clientHeight - head)}px`;
  }

  function show(width: number | undefined): void {
    const applies = width !== undefined && !matchMedia(NARROW).matches;
    box.style.width = applies ? `${fitted(width)}px` : "";
    box.style.maxWidth = applies ? "100%" : "";
    place();
  }

  function store(boxW: number | undefined): void {
    writePrefs(key, { ...readPrefs(key), boxW });
    show(boxW);
  }

  async function drag(press: PointerEvent): Promise<void> {
    if (matchMedia(NARROW).matches) return;
    const start = box.offsetWidth;
    let width: number | undefined;
    await followDrag(grip, press, (moved) => {
      width = fitted(start + moved);
      show(width);
    });
    if (width !== undefined) store(width);
  }

  grip.addEventListener("pointerdown", drag);
  grip.addEventListener("dblclick", () => store(undefined));
  new ResizeObserver(place).observe(box);
  // To measure a hidden one would lay out its whole screen: it is fitted by the sweep that follows its showing.
  return () => void (isRendered(parent) && show(readPrefs(key).boxW));
}
