// What somebody types is kept on the device, which all tabs share. Another tab may take it up only once the page that it
// stands in is gone. The browser holds a lock for as long as a page lives, and tells every tab which ones are held.
import { newClientKey } from "./net/client-key";

export const PAGE_MARK = "tarkel-page-";

/**
 *   const page = markPage(signal);
 *   page.hold();                                   // once something is kept under `page.name`
 *   const isLiving = await page.whoLives();
 */
export function markPage(signal: AbortSignal) {
  const name = PAGE_MARK + newClientKey();
  const isGone = new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve()));
  let isHeld = false;

  return {
    name,

    hold(): void {
      if (isHeld) return;
      isHeld = true;
      navigator.locks?.request(name, () => isGone).catch(() => undefined);
    },

    /** Where the browser cannot tell, every other page counts as gone. */
    async whoLives(): Promise<(page: string) => boolean> {
      const locks = await navigator.locks?.query().catch(() => undefined);
      const living = new Set([name, ...(locks?.held ?? []).map((lock) => lock.name)]);
      return (page) => living.has(page);
    },
  };
}
