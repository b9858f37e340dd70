import { coinsAreShown, decorateText, restoreText, withCoinWords } from "../coins";
import { readNumber } from "./patterns";
import { TRANSLATED_ATTRIBUTES } from "./phrases";
import type { Translate } from "./translator";

/** The Russian that a screen wrote, and what stands in its place now. */
interface Rewrite {
  source: string;
  output: string;
}

const SKIPPED = "[data-i18n-skip]";
/** The text inside these is code or somebody's input; their attributes are still interface. */
const VERBATIM = `${SKIPPED}, script, style, code, pre, textarea, [contenteditable]:not([contenteditable=false])`;
const WATCHED = { subtree: true, childList: true, characterData: true, attributeFilter: TRANSLATED_ATTRIBUTES };

const texts = new WeakMap<Text, Rewrite>();
const attributes = new WeakMap<Element, Map<string, Rewrite>>();
const pinnedValues = new WeakMap<HTMLOptionElement, string>();

let translate: Translate | undefined;
let observer: MutationObserver | undefined;

function sourceOf(shown: string, last: Rewrite | undefined): string {
  return last?.output === shown ? last.source : shown;
}

/** The Russian that a screen wrote into the element, whatever the person reads there now. */
export function sourceText(node: Node): string {
  return node instanceof Text ? sourceOf(node.data, texts.get(node)) : [...node.childNodes].map(sourceText).join("");
}

function translatePreservingWhitespace(text: string, outerCount?: number): string {
  const core = text.trim();
  return core && translate ? text.replace(core, () => translate?.(core, outerCount) ?? core) : text;
}

/** `<b>21</b> чек`: the number that a plural agrees with. */
function countBefore(node: Text): number | undefined {
  const before = node.previousSibling ?? node.parentElement?.previousSibling;
  return readNumber(/^\s*(\d[\d\s]*)$/.exec(before?.textContent ?? "")?.[1]);
}

/** An option without a value sends its text, and the server must go on receiving the Russian one. */
function pinOptionValue(option: HTMLOptionElement | null): void {
  if (!option || (option.hasAttribute("value") && option.value !== pinnedValues.get(option))) return;
  pinnedValues.set(option, option.text);
  option.value = option.text;
}

function translateTextNode(node: Text): void {
  const parent = node.parentElement;
  if (!parent || !node.data.trim() || parent.closest(VERBATIM)) return;
  const last = texts.get(node);
  const source = sourceOf(node.data, last);
  if (source !== last?.source) pinOptionValue(parent.closest("option"));
  const output = translatePreservingWhitespace(source, /^\s*[а-яё]/.test(source) ? countBefore(node) : undefined);
  if (node.data !== output) node.data = output;
  // In an option or a drawing the coin's word is written into the node itself.
  decorateText(node);
  texts.set(node, { source, output: node.data });
}

function translateAttributes(element: Element): void {
  if (!element.hasAttributes()) return;
  for (const name of TRANSLATED_ATTRIBUTES) {
    const shown = element.getAttribute(name);
    if (!shown || element.closest(SKIPPED)) continue;
    const memory = attributes.get(element) ?? new Map<string, Rewrite>();
    const source = sourceOf(shown, memory.get(name));
    const translated = translatePreservingWhitespace(source);
    const output = withCoinWords(translated, element);
    attributes.set(element, memory.set(name, { source, output }));
    if (output !== shown) element.setAttribute(name, output);
  }
}

function translateNode(node: Node): void {
  if (node instanceof Text) translateTextNode(node);
  else if (node instanceof Element) translateAttributes(node);
}

function walk(root: Node): void {
  // The pieces around a coin are already translated and know no source: the whole text comes back first.
  if (coinsAreShown() && (root instanceof Element || root instanceof Document)) restoreText(root);
  // Collected first: a coin replaces the text node that a walker would be standing on.
  const nodes = [root];
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) nodes.push(walker.currentNode);
  nodes.forEach(translateNode);
}

function translateChanges(changes: MutationRecord[]): void {
  for (const { type, target, addedNodes } of changes) {
    if (type !== "childList") translateNode(target);
    for (const node of addedNodes) if (node.isConnected) walk(node);
  }
  // Whatever was recorded meanwhile is this module's own writing. Answering it would never end.
  observer?.takeRecords();
}

/** The browser's tab shows the title. */
function shownParts(): Element[] {
  return [document.body, ...document.head.getElementsByTagName("title")];
}

/** Translates everything under `root` and, from then on, whatever the screens add or change. */
export function translateTree(root: Node | null = document.body): void {
  // A page that has only ever been Russian with roubles is neither walked nor watched.
  if (!root || !(observer || translate || coinsAreShown())) return;
  observer ??= new MutationObserver(translateChanges);
  for (const part of shownParts()) observer.observe(part, WATCHED);
  translateChanges(observer.takeRecords());
  walk(root);
  observer.takeRecords();
}

/** Without a translator the page shows its Russian sources. */
export function showPageThrough(translator: Translate | undefined): void {
  translate = translator;
  for (const part of shownParts()) translateTree(part);
}
