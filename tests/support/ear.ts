// What somebody hears who does not see the page.

/** Runs in the page, and by itself: everything that a screen reader says unasked from now on. */
export function listen() {
  const heard: string[] = [];
  /** What a line has said after its first words. */
  const again: string[] = [];
  const spoken = new Set<Element>();
  const observer = new MutationObserver((changes) => {
    const touched = changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes]);
    const elements = touched.map((node) => (node instanceof Element ? node : node.parentElement));
    const lines = new Set(
      elements.map((element) => element?.closest("[role=status], [role=alert], [aria-live], output")),
    );
    const dialog = [...document.querySelectorAll("dialog:modal")].at(-1);
    for (const line of lines) {
      if (!line?.checkVisibility() || line.ariaLive === "off" || (dialog && !dialog.contains(line))) continue;
      const text = line.textContent.trim();
      if (!text || heard.at(-1) === text) continue;
      heard.push(text);
      if (spoken.has(line)) again.push(text);
      spoken.add(line);
    }
  });
  observer.observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ["hidden"] });
  return { heard, again, stop: () => observer.disconnect() };
}
