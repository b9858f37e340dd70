/** What a module test sees of the page. `lookIn("#staffPage")` gives the same for one screen alone. */
export function lookIn(place: string) {
  return {
    find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
      const found = document.querySelector<Found>(`${place} ${selector}`);
      if (!found) throw new Error(`Nothing on the page is ${place} ${selector}`);
      return found;
    },
    /** With single spaces; undefined where nothing is, so that a missing text never passes for an empty one. */
    textOf: (selector: string) =>
      document.querySelector(`${place} ${selector}`)?.textContent?.replace(/\s+/g, " ").trim(),
  };
}

export const { find, textOf } = lookIn("");

/** The page of the open screen. */
export const pageShown = () => document.querySelector<HTMLElement>("[data-route-page]:not([hidden])");

/** Whether the browser would ask before it reloads or closes the page. */
export const isReloadAsked = () => !dispatchEvent(new Event("beforeunload", { cancelable: true }));
