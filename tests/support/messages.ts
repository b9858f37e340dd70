import { expect, type Page } from "@playwright/test";

const PATIENCE_MS = 25_000;

/** Runs in every page from its start. A message is on screen for two seconds and may be replaced sooner, so all are kept. */
export function keepMessages(): void {
  const shown: string[] = [];
  Reflect.set(globalThis, "messagesShown", shown);
  const watch = () => {
    const toast = document.getElementById("toast");
    if (!toast) return;
    new MutationObserver((changes) => {
      for (const { textContent } of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
        const message = (textContent ?? "").replace(/\s/g, " ");
        shown.push(message);
        // Whoever listens hears it though the page is left at once.
        Reflect.get(globalThis, "hearMessage")?.(message);
      }
    }).observe(toast, { childList: true });
  };
  // The page is parsed, and none of its scripts has run yet.
  document.addEventListener("readystatechange", watch, { once: true });
}

export function messagesOf(page: Page): Promise<string[]> {
  // A page that is being left has none.
  return page.evaluate(() => Reflect.get(globalThis, "messagesShown") ?? []).catch(() => []);
}

/** Whether the page has shown this message since it was loaded, if only for a moment. */
export function saw(page: Page, message: unknown): Promise<void> {
  return expect.poll(() => messagesOf(page), { timeout: PATIENCE_MS }).toContainEqual(message);
}

/** The same from now on, for a message that was shown before. */
export async function watchToasts(page: Page) {
  const before = (await messagesOf(page)).length;
  const shown = async () => (await messagesOf(page)).slice(before);
  return {
    shown,
    saw: (message: unknown) => expect.poll(shown, { timeout: PATIENCE_MS }).toContainEqual(message),
  };
}

/** Runs in the page, halfway down. Whatever would take a press there, were it not for the message. */
async function findUnderMessage(): Promise<string[]> {
  scrollTo(0, (document.documentElement.scrollHeight - innerHeight) / 2);
  const toast = document.getElementById("toast");
  if (!toast) return ["no message"];
  Reflect.get(globalThis, "showToast")(
    "Не удалось сохранить: коллега изменил эту запись, проверь сумму и сохрани ещё раз",
    "error",
  );
  // It makes way for what has been scrolled there.
  await new Promise((resolve) => setTimeout(resolve, 300));
  const { left, top, right, bottom } = toast.getBoundingClientRect();
  toast.style.visibility = "hidden";
  const under = new Set<Element>(right - left < 100 ? [toast] : []);
  for (let x = left + 4; x < right; x += 8) {
    for (let y = top + 4; y < bottom - 4; y += 4) {
      const control = document.elementFromPoint(x, y)?.closest("a, button, input, select, textarea, summary");
      // A name by which its whole card opens takes presses far from itself.
      const box = control?.getBoundingClientRect();
      if (control && box && x >= box.left && x <= box.right && y >= box.top && y <= box.bottom) under.add(control);
    }
  }
  toast.style.visibility = "";
  toast.click();
  // Nobody who has just worked in a record needs the menu, the search or the bell next.
  return [...under].filter((control) => !control.closest("header")).map((control) => control.outerHTML.slice(0, 160));
}

export function underMessage(page: Page): Promise<string[]> {
  return page.evaluate(findUnderMessage);
}
