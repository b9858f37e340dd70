// A line that takes every request and answers none, as in a lift or under a bridge. Each screen and tab ends its waiting.
import { expect, test, vi } from "vitest";
import { ROUTES } from "../../shell/routing/routes";
import { mountScreen } from "../support/mount-screen";
import { pageShown } from "../support/on-page";

/** So often do the page's time limits pass sooner. */
const HASTE = 400;
const WAITS = /(загружа|загрузка|собира|счита|проверя|открыва|обновля|ищу)\S*[^.!?]*…/i;

/** The browser forgets the signal of a request that nothing holds. */
const taken: Request[] = [];

async function neverAnswers(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const request = new Request(input, init);
  request.signal.throwIfAborted();
  taken.push(request);
  return new Promise((_, reject) => request.signal.addEventListener("abort", () => reject(request.signal.reason)));
}

const tabs = () => [...(pageShown()?.querySelectorAll<HTMLElement>("[role=tablist] [role=tab]") ?? [])];

/** By its marks and by its words. */
function waitingIn(part: HTMLElement | null): string | undefined {
  const isSeen = (element: Element) => element.checkVisibility();
  const marked = [...(part?.querySelectorAll(".skeleton-wrap, [aria-busy=true]") ?? [])].find(isSeen);
  const [words] = WAITS.exec(String(Reflect.get(part ?? {}, "innerText"))) ?? [];
  return words ?? marked?.outerHTML.slice(0, 80);
}

test("on a line that never answers, no screen waits for ever", async () => {
  const { open } = await mountScreen("receipts", "owner");
  const { setTimeout: later } = globalThis;
  vi.stubGlobal("setTimeout", (work: () => void, ms = 0, ...args: []) =>
    later(work, ms < 100 ? ms : ms / HASTE, ...args),
  );
  vi.stubGlobal("fetch", neverAnswers);
  const stuck: string[] = [];
  async function look(where: string): Promise<void> {
    const start = performance.now();
    while (waitingIn(pageShown()) && performance.now() - start < 4000) await new Promise((go) => later(go, 50));
    const left = waitingIn(pageShown());
    if (left) stuck.push(`${where}: ${left}`);
  }
  for (const route of Object.keys(ROUTES)) {
    await open(route, false);
    await look(route);
    for (const place of tabs().keys()) {
      const tab = tabs()[place];
      if (!tab?.checkVisibility() || tab.ariaSelected === "true") continue;
      tab.click();
      await look(`${route}, ${tab.textContent?.trim()}`);
    }
  }
  expect(stuck).toEqual([]);
}, 180_000);
