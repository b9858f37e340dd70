/** A card's menu closes on a choice, on a click elsewhere and on Escape. */
export function bindMenus(root: HTMLElement, signal: AbortSignal): void {
  function close({ target, type }: Event): void {
    const toggled = type === "click" && target instanceof Element ? target.closest("summary")?.parentElement : null;
    for (const menu of root.querySelectorAll("details.docs-menu[open]"))
      if (menu !== toggled) menu.removeAttribute("open");
  }
  document.addEventListener("click", close, { signal });
  root.addEventListener("keydown", (event) => event.key === "Escape" && close(event), { signal });
  // One at the foot of the screen would open out of sight.
  const showOpened = () => root.querySelector("details.docs-menu[open] > .menu")?.scrollIntoView({ block: "nearest" });
  root.addEventListener("toggle", showOpened, { signal, capture: true });
}
