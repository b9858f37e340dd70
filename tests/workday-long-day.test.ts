// Sixty shifts and hundreds of checks are painted in pieces. No piece may be left out.
import { expect, TEST_DATE, test } from "./support/app";
import { openWorkday, storedDay, YESTERDAY } from "./support/business-day";

test.use({ serverOptions: { size: "large" } });

test("every card comes, and all of them keep time while the caret stands in one", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  // Both counts are needed: the cards must match the stored shifts, and no place may be left
  // standing beside them.
  await expect(page.locator(".beta-row")).toHaveCount(storedDay(app).shifts.length);
  await expect(page.locator(".workday-row-place")).toHaveCount(0);

  const durations = page.locator(".beta-row:not(.is-ended) .workday-times > .workday-duration:not(.is-zero)");
  const before = await durations.allTextContents();
  // An empty list would satisfy the poll below at once, so a good number of running durations is
  // required first.
  expect(before.length).toBeGreaterThan(16);
  const takings = page.locator('[data-field="revenue"]').first();
  await takings.click();
  await app.fastForward(10 * 60_000);
  // Compares by position and returns the texts that have not changed. An empty result means that
  // ten minutes on the page's clock reached all of the durations, so the cards must keep their
  // order.
  const standingStill = async () => (await durations.allTextContents()).filter((text, card) => text === before[card]);
  await expect.poll(standingStill).toEqual([]);
  await expect(takings).toBeFocused();
});

test("the feed grows to the day's first check as it is scrolled", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const lines = page.locator("#betaChecks .workday-check-row");
  const { checks } = storedDay(app);
  await expect(lines.first()).toBeVisible();
  expect(await lines.count()).toBeLessThan(checks.length);

  // One jump to the bottom may bring just the next piece and make the list taller, so the scroll
  // is repeated until the count is full.
  await expect(async () => {
    await page.locator(".beta-checks-list").evaluate((list) => list.scrollTo(0, list.scrollHeight));
    expect(await lines.count()).toBe(checks.length);
  }).toPass({ intervals: [100] });
});

test("a notice leads to its check, however far down the feed it stands", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await expect(page.locator("#betaChecks .workday-check-row").first()).toBeVisible();
  // The id comes from the last item of the page's own data, because its row need not be painted
  // yet.
  const checkId = await page.evaluate<string>("state._dayChecksData.items.at(-1).id");
  const notice = { focusOnly: true, city: "severogorsk", businessDate: TEST_DATE, checkId };
  await page.evaluate(`openCheckDeliveryIncident(${JSON.stringify(notice)})`);
  await expect(page.locator(`#betaChecks [data-check-row="${checkId}"]`)).toBeInViewport();

  // The next visit of that day starts with a short feed again.
  const lines = page.locator("#betaChecks .workday-check-row");
  await page.locator(".beta-checks-list").evaluate((list) => list.scrollTo({ top: 0, behavior: "instant" }));
  await page.evaluate(`openBusinessDate("${YESTERDAY}")`);
  await page.evaluate(`openBusinessDate("${TEST_DATE}")`);
  // Row ids carry the date. Waiting for it keeps the count below from being taken on yesterday's
  // feed.
  await expect(lines.first()).toHaveAttribute("data-check-row", new RegExp(TEST_DATE));
  expect(await lines.count()).toBeLessThan(storedDay(app).checks.length);
});
