import type { Html } from "../../contracts/html";
import { drawnIcons } from "./icon";
import { PAINTED } from "./paint";
import { type Drawn, type DrawnItem, drawIcons, drawItems, drawnChildren } from "./patch-drawn";
import { holdOptions, holdValue, isControl } from "./patch-fields";
import { type Hold, paintStill } from "./still-rows";

/**
 * Painting for hosts that are repainted while somebody works in them. The new markup is compared with the markup
 * given last time, never with the page, and only that difference is applied. Icons, translated texts, and classes
 * or badges that other code added therefore stay, and so do the focus, the caret and scroll offsets.
 *
 * Siblings are matched by `data-key`, else by tag, field and first class, in order.
 */

interface Memory {
  markup?: string;
  children: Drawn[];
}

export interface ListItem {
  key: string;
  /** One root element. */
  content: Html;
}

// Kept on the element, so that two scripts painting one host agree on what it shows.
const PATCHED = Symbol.for("tarkel.patched");
const LISTED = Symbol.for("tarkel.listed");

function patchClasses(element: Element, before = "", after = ""): void {
  const [old, next] = [before.split(/\s+/), after.split(/\s+/)];
  const kept = [...element.classList].filter((name) => !old.includes(name) || next.includes(name));
  const added = next.filter((name) => name && !old.includes(name) && !kept.includes(name));
  // One write: each would be a change of its own for whoever watches the page.
  element.setAttribute("class", [...kept, ...added].join(" "));
}

function patchAttributes(element: Element, before: Drawn["attributes"], after: Drawn["attributes"]): void {
  if (before.get("class") !== after.get("class")) patchClasses(element, before.get("class"), after.get("class"));
  for (const name of before.keys()) if (name !== "class" && !after.has(name)) element.removeAttribute(name);
  for (const [name, value] of after)
    if (name !== "class" && value !== before.get(name)) element.setAttribute(name, value);
}

/**
 * What stands for the node among its siblings: an icon took its placeholder's place, perhaps late, and a date field is
 * put into a wrapper once it is in the page.
 */
function seatOf(drawn: Drawn): ChildNode {
  if (drawn.attributes.has("data-icon")) drawn.node = drawnIcons.get(drawn.node) ?? drawn.node;
  const { node } = drawn;
  return (node instanceof HTMLInputElement && node.dataset.rudate && node.parentElement) || node;
}

/** Makes `old`'s node show `next`, which takes the node over. */
function adopt(old: Drawn, next: Drawn, hold?: Hold): void {
  const { node } = old;
  next.node = node;
  if (!(node instanceof Element)) {
    if (next.text !== old.text) node.nodeValue = next.text;
    return;
  }
  const release = isControl(node) ? holdValue(node) : undefined;
  patchAttributes(node, old.attributes, next.attributes);
  next.children = patchChildren(node, old.children, next.children, hold);
  release?.();
}

/** Puts the nodes in order. The one that holds the focus never moves, for moving it would drop the focus. */
function arrange(parent: Element, nodes: readonly ChildNode[]): void {
  const own = new Set(nodes);
  const { activeElement } = document;
  const focused = nodes.find((node) => node.parentNode === parent && node.contains(activeElement));
  let cursor = parent.firstChild;
  for (const node of nodes) {
    while (cursor && !own.has(cursor)) cursor = cursor.nextSibling;
    if (node === cursor || node === focused) cursor = node.nextSibling;
    else parent.insertBefore(node, cursor);
  }
}

/** Answers what is shown. */
function patchChildren(
  parent: Element,
  before: readonly Drawn[],
  next: readonly Drawn[],
  hold?: Hold,
): readonly Drawn[] {
  // The coin display splits a text into nodes of its own. They are left alone until a text here really changes.
  const stillFits = (old: Drawn, next?: Drawn) =>
    old.key === next?.key && (seatOf(old).parentNode === parent || (old.text !== "" && old.text === next.text));
  if (before.length === next.length && before.every((old, index) => stillFits(old, next[index]))) {
    for (const [index, old] of before.entries()) adopt(old, next[index] ?? old, hold);
    return next;
  }
  const after = hold?.(parent, before, next) ?? next;
  if (before.some((child) => child.text && child.node.parentNode !== parent)) {
    const own = new Set(before.map(seatOf));
    for (const node of Array.from(parent.childNodes)) if (!own.has(node)) node.remove();
  }

  const unmatched = before.filter((child) => seatOf(child).parentNode === parent);
  for (const child of after) {
    const index = unmatched.findIndex((old) => old.key === child.key);
    const [old] = index < 0 ? [] : unmatched.splice(index, 1);
    if (old) adopt(old, child, hold);
    else drawIcons(child);
  }
  for (const gone of unmatched) seatOf(gone).remove();
  arrange(parent, after.map(seatOf));
  return after;
}

/** Shows the markup in the host and answers whether anything changed. */
export function patch(host: Element | null | undefined, content: Html): boolean {
  if (!host) return false;
  const memory: Memory | undefined = Reflect.get(host, PATCHED);
  const intact = memory?.children.every((child) => child.text || seatOf(child).parentNode === host)
    ? memory
    : undefined;
  if (intact?.markup === content.markup) return false;
  const release = holdOptions(host);
  if (!intact) host.replaceChildren();
  let children: readonly Drawn[] = drawnChildren(content);
  const paintAll = (hold?: Hold) => (children = patchChildren(host, intact?.children ?? [], children, hold));
  const isWhole = paintStill(host, paintAll, () => patch(host, content));
  release?.();
  Reflect.set(host, PATCHED, { markup: isWhole ? content.markup : undefined, children });
  Reflect.deleteProperty(host, PAINTED);
  return true;
}

/** For long lists: only an item whose own markup changed is parsed and compared. The host holds nothing else. */
export function patchList(host: Element | null | undefined, items: readonly ListItem[]): void {
  if (!host) return;
  const before: readonly DrawnItem[] = Reflect.get(host, LISTED) ?? [];
  const known = new Map(before.map((item) => [item.key, item]));

  const paintItems = (hold?: Hold) => {
    for (const item of drawItems(items.filter(({ key, content }) => known.get(key)?.markup !== content.markup))) {
      const old = known.get(item.key)?.root;
      if (old?.node.nodeName === item.root.node.nodeName) adopt(old, item.root, hold);
      else drawIcons(item.root);
      known.set(item.key, item);
    }
    const keys = new Set(items.map(({ key }) => key));
    const roots = [...keys].flatMap((key) => known.get(key)?.root ?? []);
    const shown =
      hold?.(
        host,
        before.map(({ root }) => root),
        roots,
      ) ?? roots;
    const byNode = new Map([...known.values()].map((item) => [item.root.node, item]));
    const listed = shown.flatMap((root) => {
      const item = byNode.get(root.node);
      if (!item || item.root === root) return item ?? [];
      // It has left, and stays greyed.
      adopt(item.root, root);
      return { ...item, markup: "", root };
    });
    const nodes = shown.map(({ node }) => node);
    const kept = new Set(nodes);
    for (const node of Array.from(host.childNodes)) if (!kept.has(node)) node.remove();
    arrange(host, nodes);
    Reflect.set(host, LISTED, listed);
  };

  paintStill(host, paintItems, () => patchList(host, items));
  Reflect.deleteProperty(host, PAINTED);
}
