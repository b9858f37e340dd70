import type { SplitPane, SplitResizerConfig } from "../../contracts/layout";
import { readStored, writeStored } from "../../lib/storage";

const DIVIDER_WIDTH = 12;
/** From the pointer, which holds the divider near its middle, to the rail's edge. */
const GRIP_OFFSET = 5;
/** The rail lies on the right, so the left arrow widens it. */
const KEY_STEPS: Readonly<Record<string, number>> = { ArrowLeft: 24, ArrowRight: -24 };

export function makeSplitResizer(config: SplitResizerConfig): SplitPane {
  const findHost = () => document.querySelector<HTMLElement>(config.hostSel);

  function announce(width: number): void {
    document.querySelector(config.handleSel)?.setAttribute("aria-valuenow", String(width));
  }

  /** Until somebody sets it, the sheet decides: the first step goes on from what is seen. */
  function widthOf(host: HTMLElement, divider: HTMLElement): number {
    const chosen = Number.parseFloat(getComputedStyle(host).getPropertyValue(config.cssVar));
    return chosen || host.getBoundingClientRect().right - divider.getBoundingClientRect().right || config.min;
  }

  /** On a wide board the rail may pass `max`, as long as the table keeps its least width. */
  function show(host: HTMLElement, wanted: number): number {
    const room = Math.round(host.getBoundingClientRect().width - DIVIDER_WIDTH - (config.tableMin ?? 360));
    const width = Math.round(Math.min(Math.max(config.max, room), Math.max(config.min, wanted)));
    host.style.setProperty(config.cssVar, `${width}px`);
    announce(width);
    return width;
  }

  function resize(widthOn: (host: HTMLElement) => number): void {
    const host = findHost();
    if (host) writeStored(config.key, String(show(host, widthOn(host))));
  }

  function apply(): void {
    const host = findHost();
    const stored = Number.parseInt(readStored(config.key) ?? "", 10);
    if (host && Number.isFinite(stored)) show(host, stored);
  }

  function setup(): void {
    const divider = document.querySelector<HTMLElement>(config.handleSel);
    if (!divider || divider.dataset.wired) return;
    divider.dataset.wired = "1";
    if (!divider.ariaValueNow) announce(config.min);

    divider.addEventListener("pointerdown", (event) => {
      if (innerWidth <= (config.mediaMax ?? 0)) return;
      event.preventDefault();
      divider.classList.add("is-drag");
      divider.setPointerCapture(event.pointerId);
    });
    divider.addEventListener("pointermove", (event) => {
      if (!divider.classList.contains("is-drag")) return;
      resize((host) => host.getBoundingClientRect().right - event.clientX - GRIP_OFFSET);
    });
    for (const end of ["pointerup", "pointercancel"]) {
      divider.addEventListener(end, () => divider.classList.remove("is-drag"));
    }
    divider.addEventListener("keydown", (event) => {
      const step = KEY_STEPS[event.key];
      // Without a width it divides nothing: the rail lies below the table.
      if (!step || !divider.offsetWidth) return;
      event.preventDefault();
      resize((host) => widthOf(host, divider) + step);
    });
  }

  return { apply, setup };
}
