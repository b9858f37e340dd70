import type { ChatView, ViewPart } from "./context";

/** Tells the style sheet how much of the screen an on-screen keyboard and the tab bar leave to the chat. */
export function createViewport({ chat, root, signal }: ChatView): ViewPart {
  const sizes = new Map<string, string>();

  function set(element: HTMLElement | null, name: string, pixels: number): void {
    const value = `${Math.max(0, Math.floor(pixels))}px`;
    if (!element || (element === root && sizes.get(name) === value)) return;
    element.style.setProperty(name, value);
    sizes.set(name, value);
  }

  function fit(): void {
    if (!root.isConnected) return;
    const { offsetTop = 0, height = innerHeight } = visualViewport ?? {};
    const dock = root.closest<HTMLElement>(".tq-dock");
    set(dock, "--tq-dock-viewport-height", height);
    set(dock, "--tq-dock-viewport-top", offsetTop);
    set(root, "--tq-viewport-top", offsetTop);
    set(root, "--tq-viewport-height", height);

    const top = Math.max(offsetTop, root.getBoundingClientRect().top);
    const bar = document.querySelector(".bottom-tabbar")?.getBoundingClientRect();
    const isOver = bar !== undefined && bar.height > 0 && bar.top < offsetTop + height && bar.bottom > top;
    const bottom = isOver ? Math.max(top, bar.top) : offsetTop + height;
    set(root, "--tq-chat-height", bottom - top);
  }

  addEventListener("resize", fit, { signal });
  // A line over the chat, such as the queue's, comes and goes with the network.
  chat.news.on("connection", fit, signal);
  for (const change of ["resize", "scroll"]) visualViewport?.addEventListener(change, fit, { signal });
  return { paint: fit, moved: fit };
}
