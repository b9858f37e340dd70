import { ELEMENT_KINDS } from "../../lib/dom/element-ids";
import { publish } from "../../lib/publish";

/** Fills the map in place: modules hold it by reference from before the page was parsed. */
function cache(elements: PageElements, page: Document): void {
  for (const id of Object.keys(ELEMENT_KINDS)) Reflect.set(elements, id, page.getElementById(id) ?? undefined);
}

const domElements = publish("TarkelDomElements", { cache });

declare global {
  var TarkelDomElements: typeof domElements | undefined;
}
