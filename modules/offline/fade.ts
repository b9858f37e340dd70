const FADE_MS = 220;

const wanted = new WeakMap<HTMLElement, boolean>();

/** The sheet fades on `visible`; `hidden` comes before a fade in and after a fade out. The last call wins. */
export function fade(element: HTMLElement, isShown: boolean): void {
  wanted.set(element, isShown);
  if (isShown) {
    element.hidden = false;
    const reveal = () => element.classList.toggle("visible", wanted.get(element));
    requestAnimationFrame(() => requestAnimationFrame(reveal));
  } else if (!element.hidden) {
    element.classList.remove("visible");
    setTimeout(() => element.toggleAttribute("hidden", !wanted.get(element)), FADE_MS);
  }
}
