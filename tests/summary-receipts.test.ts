/*
 * Drops a PDF on yesterday's card while the upload's reply is spoiled, then sends it again from
 * the dialog. The card, the stored day and the workday screen must each count one receipt.
 */
import { expect, test } from "./support/app";
import { button, storedDay, YESTERDAY } from "./support/business-day";

test("a receipt dropped on a day of the cards loses its reply, is sent again, and is one file on that workday", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "summary" });
  await page.getByText("Карточки", { exact: true }).click();
  const cell = page.locator(`#sumbList [data-ship-day="${YESTERDAY}"]`);
  // Switched on before the drop, so the first upload meets it, and off before the retry.
  const lost = app.switches.garbleReply({ method: "POST", path: "/api/shipment-receipt" });
  // The file and the drop event are built inside the page, where these browser objects exist.
  await cell.evaluate((target) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["%PDF-1.4"], "перевод.pdf", { type: "application/pdf" }));
    target.dispatchEvent(new DragEvent("drop", { bubbles: true, cancelable: true, dataTransfer }));
  });
  await expect(page.locator("#receiptsDialog")).toContainText("Нет подтверждения сервера");
  lost.off();
  await button(page, "Повторить оставшиеся").click();
  await expect(button(page, "Повторить оставшиеся")).toHaveCount(0);
  await page.locator("#receiptsDialog").getByLabel("Закрыть").click();
  await expect(cell.getByRole("link", { name: "Открыть Чек" })).toHaveCount(1);
  // Two sends must leave one stored receipt.
  expect(storedDay(app, YESTERDAY).payments.shipment.receipts).toHaveLength(1);

  await page.evaluate("location.hash = 'today'");
  await button(page, "Предыдущий день").click();
  await expect(page.locator('[data-receipt-kind="shipment"]')).toContainText("Открыть · 1");
});
