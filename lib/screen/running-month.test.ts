import { expect, test, vi } from "vitest";
import { mountScreen } from "../../tests/support/mount-screen";

const setTime = (moment: string) => vi.setSystemTime(Date.parse(`${moment}+03:00`));
const touch = () => document.dispatchEvent(new Event("pointerdown"));

test.each([
  ["dir", "#dirbMonthTitle", "Июль 2026", "Август 2026"],
  ["summary", "#summaryPage [data-month-select]", "2026-07", "2026-08"],
])("«%s» goes on to the new month once whoever worked on the old one has left", async (route, label, july, august) => {
  const { reload } = await mountScreen(route, "owner");
  const shown = document.querySelector<HTMLSelectElement>(label);
  const month = () => shown?.value ?? shown?.textContent;
  setTime("2026-08-01T07:30");
  touch();
  await reload();
  setTime("2026-08-01T08:30");
  await reload();
  expect(month()).toBe(july);
  setTime("2026-08-01T11:00");
  await reload();
  await expect.poll(month).toBe(august);
});
