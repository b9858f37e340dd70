/*
 * Follows one expense on the owner's open approvals screen while a manager writes through the API.
 * Its creation adds a card and raises the badge by one, a key press rejects it, and the manager's
 * correction brings it back with the new amount. The test never reloads the screen, so each change
 * has to reach it while it is open.
 */
import type { ExpenseWriteReply } from "../contracts/expenses";
import { expect, TEST_DATE, test } from "./support/app";

test("a manager's expense reaches the open queue, is rejected there, and waits again once corrected", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "approvals-penalties" });
  await expect(page.locator("[data-approval-penalty-id]").first()).toBeVisible();
  await expect(page.locator("#approvalsTopBadge")).toBeVisible();
  const waiting = Number(await page.locator("#approvalsNavBadge").textContent());
  await page.locator("#approvalsTopButton").click();
  await expect(page.locator(".apvb-card")).toHaveCount(waiting);

  const manager = app.api("manager");
  const spent = { city: "severogorsk", kind: "expense", date: TEST_DATE, amount: 777, comment: "Штатив" };
  const { item } = (await manager.post<ExpenseWriteReply>("/api/expenses", { ...spent, clientKey: "one-tripod" })).body;
  const card = page.locator(".apvb-card", { hasText: "Штатив" });
  await expect(card).toBeVisible();
  await expect(page.locator("#approvalsNavBadge")).toHaveText(String(waiting + 1));

  // The key press names no card, so the click on this one has to come before it.
  await card.getByText("Штатив").click();
  await page.keyboard.press("d");
  // It leaves with the pointer.
  await expect(card.getByRole("button", { name: "Отклонён" })).toBeDisabled();
  await page.mouse.move(0, 0);
  await expect(card).toHaveCount(0);
  await manager.send("PATCH", `/api/expenses/${item.id}`, { amount: 778 });
  await expect(card).toContainText("778");
});
