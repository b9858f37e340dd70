/*
 * These browser tests open the board's ranking mode and check it against the dialogs reached from
 * it. The first follows a person from the podium to the analysis and also covers a failed read;
 * the second changes the formula's weights and expects a new order. Both start from `openRanking`,
 * which waits for the podium, so texts read afterwards belong to a loaded ranking.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { mountScreen } from "../../../tests/support/mount-screen";

/**
 * Empty for a missing element, so "not drawn" can be compared like any other text.
 */
const text = (selector: string) => document.querySelector(selector)?.textContent ?? "";
const button = (name: string) => page.getByRole("button", { name, exact: true });
const BEST = ".podium li:first-child";

/**
 * Ratings are requested only once this mode is drawn, hence the wait for the first place to fill.
 */
async function openRanking(login = "admin") {
  const mounted = await mountScreen("team-beta", login);
  document.querySelector<HTMLElement>("[data-tmb-mode=rank]")?.click();
  await expect.poll(() => text(BEST)).not.toBe("");
  return mounted;
}

test("last month's podium shows the dialog's score; a failed read shows no ranking until it is retried", async () => {
  const { server } = await openRanking();
  // Only one request is refused, so the retry gets through.
  server.switches.refuse({ path: "/api/ratings/employees", times: 1 }, 500);
  // A different month changes the address of the read, which is what sends the request that fails.
  await userEvent.selectOptions(page.getByRole("combobox", { name: "Период рейтинга (месяц)" }), "2026-06");
  await expect.element(button("Повторить")).toBeVisible();
  expect(text(".ranking")).toBe("");
  await button("Повторить").click();
  await expect.poll(() => text(BEST)).not.toBe("");

  document.querySelector<HTMLElement>(BEST)?.click();
  await expect.poll(() => text(".employee-rating-detail")).toContain("№1 в рейтинге");
  // Both figures must speak of the same month, the one picked above.
  expect(text(".rating-score")).toBe(text(`${BEST} .amount`));
});

test("weights that make 99 are not sent, and a new version ranks the board anew", async () => {
  await openRanking();
  const before = text(".ranking");
  await button("Формула").click();
  const weight = (name: string) => page.getByRole("spinbutton", { name }).first();
  // Lowering this weight by one leaves the sum at 99; putting back 10 further down makes it 100.
  await userEvent.fill(weight("Планы"), "9");
  await userEvent.fill(weight("Зарубы"), "30");
  await button("Активировать новую версию").click();
  expect(text("#ratingRuleForm")).toMatch(/сумма 99%.*В каждом блоке сумма должна быть ровно 100%/s);

  await userEvent.fill(weight("Планы"), "10");
  await button("Активировать новую версию").click();
  await expect.poll(() => text(".formula-version")).toContain("формула 2.1");
  // The board must reread on its own after activation, without leaving the mode.
  await expect.poll(() => text(".ranking")).not.toBe(before);
  await button("Снимок периода").click();
  await expect.poll(() => text("#ratingRuleStatus")).toContain("по последнему закрытому дню 2026-07-15");
});
