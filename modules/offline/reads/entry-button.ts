/*
 * Puts one button into a container and, on a click, asks openSaved to show the saved sections. The
 * flag passed along is true when the fence finds no owner at that moment. If nothing opens, the
 * reason appears in a status line in the same container; a later success empties it.
 */
import type { Fence } from "./fence";

const NOTHING_SAVED = "Нет доступных сохранённых разделов. Откройте нужный раздел при подключении.";

/** The button that opens the viewer. `openSaved` takes whether nobody is signed in. */
export function createEntryButton(fence: Fence, openSaved: (cold: boolean) => Promise<boolean>) {
  function sayIn(container: Element, message: string): void {
    let notice = container.querySelector("[data-offline-reads-notice]");
    // With no notice yet and nothing to say, the container is left without an empty paragraph.
    if (!notice && !message) return;
    notice ??= container.appendChild(document.createElement("p"));
    notice.setAttribute("data-offline-reads-notice", "1");
    notice.setAttribute("role", "status");
    notice.textContent = message;
  }

  return function mountEntry(container: Element | null): HTMLElement | null {
    if (!(container instanceof Element)) return null;
    const mounted = container.querySelector<HTMLElement>("[data-offline-reads-entry]");
    // Mounting twice in one container returns the first button, so a click never runs two
    // listeners.
    if (mounted) return mounted;
    const button = Object.assign(document.createElement("button"), { type: "button", className: "btn" });
    button.textContent = "Сохранённые разделы";
    button.dataset.offlineReadsEntry = "1";
    button.addEventListener("click", async () => {
      const opened = await openSaved(!fence.observe());
      sayIn(container, opened ? "" : fence.storage.message || NOTHING_SAVED);
    });
    return container.appendChild(button);
  };
}
