import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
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
  // The hand that has opened the screen. Else that of the last test would still be at work on 1 August.
  touch();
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

test("the month of a pay-in that is typed and not recorded yet stays", async () => {
  const { reload, open } = await mountScreen("dir", "owner");
  const find = (selector: string) =>
    vi.waitUntil(() => document.querySelector<HTMLInputElement>(`#dirPage ${selector}`), 8000);
  (await find("[data-ddbt-view=finance]")).click();
  const field = await find("[data-dirb-settle-input]");
  await userEvent.fill(field, "5000");
  setTime("2026-08-01T11:00");
  const shown = async () => [(await find("#dirbMonthTitle")).textContent, field.value];
  for (const comeBack of [reload, () => open("dir")]) {
    await comeBack();
    expect(await shown()).toEqual(["Июль 2026", "5000"]);
  }
  await userEvent.fill(field, "");
  await open("dir");
  expect((await shown())[0]).toBe("Август 2026");
});
