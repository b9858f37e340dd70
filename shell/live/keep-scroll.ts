/**
 * Keeps the page where it is through a repaint. The position follows the person's own scrolling while the read is on its
 * way, so that its answer never pulls the page back. Tables keep their own: a patch leaves their elements in place.
 */
export function keepScroll(): (restore: boolean) => void {
  const page = document.documentElement;
  let { scrollLeft: left, scrollTop: top } = page;

  function follow({ target }: Event): void {
    if (target === document) ({ scrollLeft: left, scrollTop: top } = page);
  }

  document.addEventListener("scroll", follow, { capture: true, passive: true });
  return (restore) => {
    document.removeEventListener("scroll", follow, true);
    if (restore && (page.scrollLeft !== left || page.scrollTop !== top))
      page.scrollTo({ left, top, behavior: "instant" });
  };
}
