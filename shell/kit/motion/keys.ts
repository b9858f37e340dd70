import { BADGE, CELL, KPI, LIMITS } from "./vocabulary";

const SELECTORS = { value: KPI, badge: BADGE, cell: CELL, reveal: "[data-motion-item]" } as const;

export type KeyKind = keyof typeof SELECTORS;

export function normalizedText(element: Element): string {
  return (element.textContent ?? "").replace(/\s+/g, " ").trim();
}

/** Names an element by its place, since a repaint puts a new element there. Empty when it has no such name. */
export function semanticKey(element: Element, kind: KeyKind, route: string): string {
  if (element.id) return `${kind}:${element.id}`;
  const own = ["key", "kpi", "cell"].map((name) => element.getAttribute(`data-motion-${name}`)).find(Boolean);
  if (own) return `${kind}:${route}:${own}`;

  const positionIn = (parent: Element) => [...parent.querySelectorAll(SELECTORS[kind])].indexOf(element);
  const row = element.closest("[data-row-id]");
  if (row) {
    const field = element.closest("[data-field]")?.getAttribute("data-field");
    const column = field || (element instanceof HTMLTableCellElement ? element.cellIndex : positionIn(row));
    return `${kind}:${route}:row:${row.getAttribute("data-row-id")}:${column}`;
  }
  const anchor = element.parentElement?.closest("[id], [data-motion-key]");
  return anchor ? `${kind}:${route}:${anchor.id || anchor.getAttribute("data-motion-key")}:${positionIn(anchor)}` : "";
}

/** Forgets its oldest keys, so that a page left open for weeks does not grow. */
export class BoundedMemory {
  private readonly entries = new Map<string, string>();

  /** Answers what the key held before. */
  store(key: string, text = ""): string | undefined {
    if (!key) return undefined;
    const previous = this.entries.get(key);
    this.entries.delete(key);
    this.entries.set(key, text);
    const [oldest = ""] = this.entries.keys();
    if (this.entries.size > LIMITS.rememberedKeys) this.entries.delete(oldest);
    return previous;
  }

  isNew(key: string): boolean {
    return Boolean(key) && !this.entries.has(key) && this.store(key) === undefined;
  }
}
