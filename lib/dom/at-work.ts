import { holdPlaces, isOwn, isUnderHand, showLater, showsAll } from "./still-rows";

/**
 * Whether somebody's pointer or focus is in the list: then nothing may move in it that they have not moved themselves. A
 * button keeps the focus after a click, when the pointer is long gone.
 */
export function isAtWork(list: Element): boolean {
  const { activeElement } = document;
  return isUnderHand(list) || (list.contains(activeElement) && activeElement?.matches(":focus-visible") === true);
}

interface HeldRow<Row> {
  row: Row;
  /** It has left the list, or its place there. */
  isGone: boolean;
}

export interface StillList<Row> {
  /** The rows as they are to be drawn. `choice` names what the person wants to see: for another one nothing is held. */
  hold(rows: readonly Row[], choice?: string): readonly HeldRow<Row>[];
  /** For whoever has asked for the list as it is now. */
  letGo(): void;
}

/**
 * For a list that needs to know which rows it shows: to count or decide about them all, or to say what has become of those that
 * have left. They stand still by the same rules as any records (`still-rows.ts`), and for whoever works by keyboard, too.
 *
 *   const still = createStillList<Item>(list, ({ id }) => id, repaint);
 *   still.hold(items, filter).map(({ row, isGone }) => rowHtml(row, isGone))    // at each paint
 */
export function createStillList<Row>(
  list: HTMLElement,
  keyOf: (row: Row) => string,
  repaint: () => void,
): StillList<Row> {
  let drawn: readonly (HeldRow<Row> & { key: string })[] = [];
  let drawnFor: string | undefined;

  function letGo(): void {
    drawn = [];
  }

  const held = {
    host: list,
    isHeld: () => isAtWork(list),
    show() {
      letGo();
      repaint();
    },
  };

  function hold(rows: readonly Row[], choice = ""): readonly HeldRow<Row>[] {
    const present = rows.map((row) => ({ key: keyOf(row), row, isGone: false }));
    const keys = present.map(({ key }) => key);
    const isMoved = String(drawn.map(({ key }) => key)) !== String(keys);
    const isHeld = choice === drawnFor && isMoved && drawn.some(({ key }) => keys.includes(key)) && isAtWork(list);
    drawnFor = choice;
    drawn = isHeld
      ? holdPlaces(drawn, present, {
          left: (old) => ({ ...old, isGone: true }),
          comes: ({ key }, isLast) => isLast || isOwn(key),
        })
      : present;
    const shown = new Set(drawn.map(({ key }) => key));
    if (isHeld) showLater(held, held, keys.filter((key) => !shown.has(key)).length);
    else showsAll(held);
    return drawn;
  }

  return { hold, letGo };
}
