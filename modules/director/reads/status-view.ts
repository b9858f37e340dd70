// Puts the read status into the board's own markup. A part that the board lacks is passed over.
import type { Host } from "../../../contracts/host";
import type { DirectorReads } from "./index";

export function bindReadStatus(reads: DirectorReads, host: Pick<Host, "city">, board: HTMLElement): void {
  const part = (selector: string) => board.querySelector<HTMLElement>(selector);
  /** The page's own text may be a translation, so what was written last is kept here. */
  const written = new WeakMap<Element, string>();

  function write(element: Element | null, text: string): void {
    if (!element || (written.get(element) === text && element.textContent)) return;
    written.set(element, text);
    element.textContent = text;
  }

  function disable(selector: string, isDisabled: boolean): void {
    const button = part(selector);
    button?.toggleAttribute("disabled", isDisabled);
    button?.setAttribute("aria-disabled", String(isDisabled));
  }

  function paint(): void {
    const { kind, text, loading, ready, cover } = reads.status();
    const [badge, loadingState] = [part("#dirbSyncState"), part("#dirbLoadingState")];
    write(badge, text);
    badge?.classList.toggle("loading", kind === "loading");
    badge?.classList.toggle("error", kind === "error" || kind === "warn");
    // On a phone only what is wrong takes a line.
    badge?.parentElement?.classList.toggle("folds", kind === "ok" || kind === "loading");

    board.classList.toggle("is-loading", cover !== undefined);
    board.classList.toggle("is-refreshing", loading && ready);
    board.setAttribute("aria-busy", String(loading));
    for (const cards of board.querySelectorAll("#dirbRegionalPayroll, #dirbLeaderPayroll"))
      cards.setAttribute("aria-busy", String(loading && reads.view() === "payroll"));

    loadingState?.toggleAttribute("hidden", !cover);
    loadingState?.classList.toggle("is-error", cover?.isError === true);
    write(part("#dirbLoadingTitle"), cover?.title ?? "");
    write(part("#dirbLoadingHint"), cover?.hint ?? "");

    disable("[data-dirb-prev]", loading);
    disable("[data-dirb-next]", loading || reads.month() >= host.city.businessDate().slice(0, 7));
  }

  reads.on("status", paint);
}
