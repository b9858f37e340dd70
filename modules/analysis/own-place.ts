import type { Html } from "../../contracts/html";
import { patch } from "../../lib/dom/patch";

/** For a tab with a read of its own, whose `notice` stands above what the tab shows. */
export function createOwnPlace() {
  const notice = document.createElement("div");
  const body = document.createElement("div");
  body.className = "stack";
  return {
    notice: () => notice,
    show(place: HTMLElement, content: Html): void {
      if (!body.parentElement) place.append(notice, body);
      patch(body, content);
    },
  };
}
