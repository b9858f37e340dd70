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
      for (const { addedNodes } of changes)
        for (const { textContent } of addedNodes) shown.push((textContent ?? "").replace(/\s/g, " "));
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
