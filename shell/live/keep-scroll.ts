const SCROLLERS = ["table-scroll", "dir-table-scroll", "history-feed"];

/**
 * Keeps the page and its tables where they are through a repaint. The positions follow the person's own scrolling
 * while the read is on its way, so that its answer never pulls the page back.
 */
export function keepScroll(): (restore: boolean) => void {
  const findScrollers = () => [
    document.documentElement,
    ...SCROLLERS.flatMap((name) => [...document.getElementsByClassName(name)]),
  ];
  const kept = findScrollers().map((element) => ({ element, left: element.scrollLeft, top: element.scrollTop }));

  function follow({ target }: Event): void {
    const scrolled = target === document ? document.documentElement : target;
    const position = kept.find(({ element }) => element === scrolled);
    if (!position) return;
    position.left = position.element.scrollLeft;
    position.top = position.element.scrollTop;
  }

  document.addEventListener("scroll", follow, { capture: true, passive: true });
  return (restore) => {
    document.removeEventListener("scroll", follow, true);
    if (!restore) return;
    const present = findScrollers();
    for (const [index, { element, left, top }] of kept.entries()) {
      // A screen that rebuilt its table has a new element in the old one's place.
      const scroller = element.isConnected ? element : present[index];
      if (scroller?.scrollLeft !== left || scroller.scrollTop !== top)
        scroller?.scrollTo({ left, top, behavior: "instant" });
    }
  };
}
