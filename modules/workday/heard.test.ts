import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

const LIVE = "[role=status], [role=alert], [aria-live]";

/** Everything that a screen reader says by itself from now on. */
function listen(): string[] {
  const heard: string[] = [];
  const observer = new MutationObserver((changes) => {
    const touched = changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes]);
    const elements = touched.map((node) => (node instanceof Element ? node : node.parentElement));
    const lines = new Set(elements.map((element) => element?.closest(LIVE)));
    for (const line of lines) {
      const text = line?.checkVisibility() && line.ariaLive !== "off" && line.textContent?.trim();
      if (text && heard.at(-1) !== text) heard.push(text);
    }
  });
  observer.observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ["hidden"] });
  onTestFinished(() => observer.disconnect());
  return heard;
}

test("of a typed sum only the last word is heard", async () => {
  await mountScreen("today", "manager");
  const heard = listen();
  const field = find<HTMLInputElement>("#betaList [data-field=revenue]");
  await userEvent.click(field);
  await userEvent.keyboard(`${Number(field.value) + 1}{Enter}`);
  await expect.poll(() => heard, { timeout: 15_000 }).toContain("Сохранено · видно всем");
  await sleep(1000);
  expect(heard).toEqual(["Сохранено · видно всем"]);
});
