import { ELEMENT_KINDS } from "../../lib/dom/element-ids";

/** Fills the map in place: modules hold it by reference from before the page was parsed. */
export function cacheElements(elements: PageElements, page: Document): void {
  for (const id of Object.keys(ELEMENT_KINDS)) Reflect.set(elements, id, page.getElementById(id) ?? undefined);
}
