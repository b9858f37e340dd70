import type { Html } from "../../contracts/html";

/** One node of the markup as it was produced, and the node of the page that shows it. */
export interface Drawn {
  /** Siblings with equal keys are the same thing before and after a repaint. */
  key: string;
  /** Empty for an element. */
  text: string;
  attributes: ReadonlyMap<string, string>;
  /** As they are shown. */
  children: readonly Drawn[];
  node: ChildNode;
}

const NO_ATTRIBUTES: Drawn["attributes"] = new Map();

/** What makes it the same thing as before. */
function identityOf(element: Element, attributes: Drawn["attributes"]): string | undefined {
  // By its place, an option would stand for another one as soon as the list grows.
  if (element instanceof HTMLOptionElement) return element.value;
  return (
    attributes.get("data-key") ??
    attributes.get("data-icon") ??
    attributes.get("data-field") ??
    attributes.get("class")?.split(" ", 1)[0]
  );
}

function describe(node: ChildNode): Drawn {
  if (!(node instanceof Element)) {
    return { key: node.nodeName, text: node.nodeValue ?? "", attributes: NO_ATTRIBUTES, children: [], node };
  }
  const attributes = new Map(node.getAttributeNames().map((name) => [name, node.getAttribute(name) ?? ""]));
  const children: Drawn[] = [];
  for (let child = node.firstChild; child; child = child.nextSibling) children.push(describe(child));
  return { key: `${node.nodeName} ${identityOf(node, attributes) ?? ""}`, text: "", attributes, children, node };
}

function parse(markup: string): DocumentFragment {
  const template = document.createElement("template");
  template.innerHTML = markup;
  return template.content;
}

/** Only for nodes that go on the page: most of a repaint's nodes are merely compared and thrown away. */
export function drawIcons(drawn: Drawn): void {
  const { node } = drawn;
  if (node instanceof Element && drawn.attributes.has("data-icon")) globalThis.TarkelIcons?.hydrate(node);
  else drawn.children.forEach(drawIcons);
}

export function drawnChildren(content: Html): Drawn[] {
  return Array.from(parse(content.markup).childNodes, describe);
}

export interface DrawnItem {
  key: string;
  markup: string;
  root: Drawn;
}

/** The items are parsed together, since a parser is slow to start. Each has one root, and is a record. */
export function drawItems(items: readonly { key: string; content: Html }[]): DrawnItem[] {
  if (!items.length) return [];
  const { children } = parse(items.map(({ content }) => content.markup).join(""));
  // One with more roots, or with none, must not shift the others.
  if (items.length > 1 && items.length !== children.length) return items.flatMap((item) => drawItems([item]));
  return items.map(({ key, content: { markup } }, place) => {
    const root = children[place];
    if (root && !root.hasAttribute("data-key")) root.setAttribute("data-key", key);
    root?.setAttribute("data-record", "");
    return { key, markup, root: describe(root ?? document.createTextNode("")) };
  });
}
