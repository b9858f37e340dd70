import type { DocumentSort } from "../../contracts/documents";
import { withQuery } from "../../lib/net/api";

/** What the person looks at. */
export interface View {
  /** Empty for all cities that the person may see. */
  city: string;
  /** Empty for the root. */
  folder: string;
  category: string;
  sort: DocumentSort;
  /** From two characters on, the whole drive is searched. */
  search: string;
}

const PAGE_SIZE = 60;
const SEARCH_FROM = 2;

export function isSearch({ search }: Pick<View, "search">): boolean {
  return search.trim().length >= SEARCH_FROM;
}

/**
 * The whole drive is listed, not a level of it: for a search, and at the root for a category, whose chip counts the files
 * of all folders.
 */
export function isWhole(view: View): boolean {
  return isSearch(view) || (view.category !== "" && !view.folder);
}

/** The address of a page; `more` adds to its query, also in place of the view's own members. */
export function pageUrl(view: View, more: Record<string, string> = {}): string {
  const { city, folder, category, sort, search } = view;
  const query = { pageSize: String(PAGE_SIZE), sort, city, folder, category, q: search.trim(), ...more };
  const named = Object.entries(query).filter(([name, value]) => value && !(isWhole(view) && name === "folder"));
  return withQuery(isWhole(view) ? "/api/documents/search" : "/api/documents/browse", Object.fromEntries(named));
}
