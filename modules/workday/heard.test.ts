import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { listen } from "../../tests/support/ear";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

/** Types so much more into the first shift's takings. */
async function raiseTakings(by: number): Promise<string[]> {
  await mountScreen("today", "manager");
  const { heard, stop } = listen();
  onTestFinished(stop);
  const field = find<HTMLInputElement>("#betaList [data-field=revenue]");
  await userEvent.click(field);
  await userEvent.keyboard(`${Number(field.value) + by}{Enter}`);
  return heard;
}

test("of a typed sum only the last word is heard: whose it is, and what the server has", async () => {
  const heard = await raiseTakings(1);
  await expect.poll(() => heard, { timeout: 15_000 }).toHaveLength(1);
  await sleep(1000);
  expect(heard).toEqual([expect.stringMatching(/^Анна Ветрова: сбор [\d\s]+1\s₽ сохранён$/)]);
});

test("takings that were not lowered after all are said to be unchanged", async () => {
  const heard = await raiseTakings(-1);
  const cancel = "#dangerActionDialog[open] [data-dialog-cancel]";
  await expect.poll(() => document.querySelector(cancel), { timeout: 15_000 }).not.toBeNull();
  find(cancel).click();
  await expect.poll(() => heard, { timeout: 15_000 }).toEqual(["Анна Ветрова: сбор не изменён"]);
});
