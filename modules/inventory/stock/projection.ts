// The order of the stock's cards, and the folding of single camera bodies of one model into a serial group.
import type { InventoryItem } from "../../../contracts/inventory";
import { INV_CATEGORIES, INV_STATUSES } from "../../../lib/domain/stock-tables";

export interface SerialGroup<Item extends InventoryItem = InventoryItem> {
  /**
   * Built from the normalised name and not from ids, so it stays the same while bodies join or
   * leave the group.
   */
  key: string;
  /**
   * Spelled as in the first body by serial, or a general word where that name is empty.
   */
  name: string;
  category: InventoryItem["category"];
  /** Two or more, in the order of their conditions. */
  items: readonly Item[];
}

type Entry<Item extends InventoryItem = InventoryItem> = Item | SerialGroup<Item>;

/**
 * A group is told by its `items` field alone, so a stock item must never get a field of that name.
 */
export function isGroup<Item extends InventoryItem>(entry: Entry<Item>): entry is SerialGroup<Item> {
  return "items" in entry;
}

/**
 * Puts an unknown category behind the known ones, as long as there are no more than 99 of them.
 */
const UNKNOWN_RANK = 99;
const byText = new Intl.Collator("ru").compare;

export const isSingleCamera = ({ category, qty }: Pick<InventoryItem, "category" | "qty">) =>
  category === "camera" && qty === 1;

/** It waits on this device, and has no id of the server's that a command could name. */
export const isNew = ({ id }: Pick<InventoryItem, "id">) => id.startsWith("local-");

/**
 * Case and extra spaces do not make another model: `sony  a6000` and `Sony A6000` share one key.
 */
const nameKey = (name: string) => name.trim().toLowerCase().replace(/\s+/g, " ");

function rankOf(category: string): number {
  const place = INV_CATEGORIES.findIndex(({ code }) => code === category);
  return place < 0 ? UNKNOWN_RANK : place;
}

export function serialTitle({ serial, id }: Pick<InventoryItem, "serial" | "id">): string {
  // Without a serial, the last six characters of the id keep two bodies of one model apart.
  return serial.trim() || ["без серийника", id.slice(-6)].filter(Boolean).join(" · ");
}

/**
 * Bodies in a group have a quantity of 1 each, so their number compares fairly with the quantity
 * of a plain row.
 */
const quantityOf = (entry: Entry) => (isGroup(entry) ? entry.items.length : entry.qty);

/**
 * Category first, then the larger quantity, then the name; each `||` moves on only when the step
 * before it ties at 0.
 */
function byDisplay(one: Entry, other: Entry): number {
  return (
    rankOf(one.category) - rankOf(other.category) ||
    quantityOf(other) - quantityOf(one) ||
    byText(nameKey(one.name), nameKey(other.name))
  );
}

function byItem(one: InventoryItem, other: InventoryItem): number {
  return byDisplay(one, other) || byText(serialTitle(one), serialTitle(other));
}

function byCondition(one: InventoryItem, other: InventoryItem): number {
  // A status that the table lacks gets -1 and so stands before the known ones.
  const placeOf = ({ status }: InventoryItem) => INV_STATUSES.findIndex(({ code }) => code === status);
  return placeOf(one) - placeOf(other) || byText(serialTitle(one), serialTitle(other));
}

/** What the filters leave, as it stands on the board. */
export function projected<Item extends InventoryItem>(items: readonly Item[]): Entry<Item>[] {
  // Holds the same arrays as `entries`: a body pushed through the map also lands in the group
  // already placed there.
  const models = new Map<string, Item[]>();
  const entries: (Item | Item[])[] = [];
  // Sorting before the folding settles which body comes first and so names the group.
  for (const item of items.toSorted(byItem)) {
    const key = nameKey(item.name);
    const isBody = isSingleCamera(item) && !isNew(item);
    const known = isBody ? models.get(key) : undefined;
    if (known) known.push(item);
    else if (isBody) {
      const members = [item];
      models.set(key, members);
      entries.push(members);
    } else entries.push(item);
  }
  const folded = entries.map((entry): Entry<Item> => {
    if (!Array.isArray(entry)) return entry;
    const [first] = entry as [Item];
    // A model with a single body goes back to being a plain item, which keeps groups at two or
    // more.
    if (entry.length === 1) return first;
    const { name, category } = first;
    const key = `camera:${nameKey(name)}`;
    return { key, name: name || "Фотоаппарат", category, items: entry.toSorted(byCondition) };
  });
  // Folding changes the quantities, so the order is made anew: three single bodies now go before a
  // row of 2. The sort is stable, so entries that tie keep their order by serial from the first
  // pass.
  return folded.toSorted(byDisplay);
}
