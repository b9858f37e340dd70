// The one catalogue of categories for all cities, as last read.
import type { ExpenseCategory } from "../../../contracts/expense-files";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { categoryKey, FINB_BASE_CATS } from "../../../lib/domain/expenses";
import { acceptedRead, exchange, isSavedCopy } from "../../../lib/net/api";
import { asNumber, asRecords, asText } from "../../../lib/parse";

export interface Catalogue {
  /** False: the read failed, and the rest is what was held before. */
  ok: boolean;
  /** In their order. */
  items: readonly ExpenseCategory[];
  canManage: boolean;
}

let held: Catalogue = {
  ok: true,
  items: FINB_BASE_CATS.map((name, place) => ({ id: String(place + 1), name, sortOrder: place + 1, active: true })),
  canManage: false,
};

/** When the request left that brought what is held, by `performance.now()`. */
let heldSince = Number.NEGATIVE_INFINITY;

interface LoadOptions {
  includeInactive?: boolean;
  /** The live refresh's: what was read since that moment is not read again. */
  currentSince?: number;
}

function parseCategories(items: unknown[]): ExpenseCategory[] {
  return asRecords(items)
    .map(({ id, name, sortOrder, active }) => ({
      id: asText(id),
      name: asText(name),
      sortOrder: asNumber(sortOrder),
      active: active !== false,
    }))
    .sort((one, other) => one.sortOrder - other.sortOrder);
}

/** Never rejects, and answers the same record while nothing has changed. Only the read without the switched-off ones has a saved copy. */
export async function loadExpenseCategories(
  { transport }: Pick<Host, "transport">,
  { includeInactive = false, currentSince = Number.POSITIVE_INFINITY }: LoadOptions = {},
): Promise<Catalogue> {
  if (heldSince >= currentSince) return held;
  const leftAt = performance.now();
  const url = includeInactive ? "/api/expense-categories?all=1" : "/api/expense-categories";
  try {
    const answer = await exchange(transport, url, { cache: "no-store" });
    const { items, canManage } = acceptedRead(answer, "");
    const next = {
      ok: true,
      items: Array.isArray(items) ? parseCategories(items) : held.items,
      canManage: canManage === true,
    };
    if (JSON.stringify(next) !== JSON.stringify(held)) held = next;
    if (!isSavedCopy(answer)) heldSince = leftAt;
    return held;
  } catch {
    return { ...held, ok: false };
  }
}

function activeExpenseCategoryNames(): string[] {
  return held.items.flatMap(({ name, active }) => (active && name.trim()) || []);
}

/** The catalogue's own spelling of a name that it offers. */
export function offeredCategory(name: string): string | undefined {
  return activeExpenseCategoryNames().find((offered) => categoryKey(offered) === categoryKey(name));
}

/** An expense keeps a category that is no longer offered, and shows it. */
export function expenseCategoryOptionsHtml(selected = "", { placeholder = false } = {}): Html {
  const wanted = selected.trim();
  const offered = offeredCategory(wanted);
  return html`${[
    placeholder && html`<option value="">Выбери категорию</option>`,
    wanted && !offered && html`<option value="${wanted}" selected>История · ${wanted}</option>`,
    activeExpenseCategoryNames().map(
      (name) => html`<option value="${name}"${name === offered && html` selected`}>${name}</option>`,
    ),
  ]}`;
}
