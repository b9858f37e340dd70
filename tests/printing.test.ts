/*
 * Opens screens in a real browser, switches the page to print media and checks by measurement that
 * nothing is cut off, stacked or left lying below the content. For the payslip it renders an
 * actual PDF and counts the text commands on its pages. Screen media is restored between the
 * steps, since the emulation outlasts a navigation.
 */
import { decodePDFRawStream, PDFDocument, PDFRawStream } from "@cantoo/pdf-lib";
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

/** How many pieces of text stand on each page. */
async function textsPerPage(page: Page): Promise<number[]> {
  const pdf = await PDFDocument.load(await page.pdf({ format: "A4" }));
  return pdf.getPages().map(({ node }) => {
    const drawing = node.Contents();
    // Contents may be absent or an array of streams; such a page counts as having no text.
    const commands = drawing instanceof PDFRawStream ? decodePDFRawStream(drawing).decode() : new Uint8Array();
    // Tj and TJ are the PDF operators that show text, and the i flag catches both; a TJ with
    // several strings counts once.
    return new TextDecoder().decode(commands).match(/\bTj\b/gi)?.length ?? 0;
  });
}

test("the printed month has all its days, a period all its shifts, and a payslip begins on the first page", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "summary" });
  async function expectWhole(table: string): Promise<void> {
    const cutOff = () =>
      page.locator(`${table} .table-wrap`).evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight);
    // The table must overflow on screen first, or the zero under print would prove nothing: 900
    // pixels of rows in a 600 pixel box give 300.
    await expect.poll(cutOff).toBeGreaterThan(100);
    await page.emulateMedia({ media: "print" });
    await expect.poll(cutOff).toBe(0);
    await page.emulateMedia({ media: null });
  }
  await expectWhole("#summaryTable");
  await page.goto("/#today");
  await page.locator("#rangeToggle").click();
  await page.locator('.decade-quick[data-decade="1"]').click();
  await expectWhole("#rangeView");

  await page.goto("/#payroll");
  await page.locator("[data-payslip-emp]").first().click();
  await expect(page.locator(".payslip-print-foot")).toBeAttached();
  const [first = 0] = await textsPerPage(page);
  expect(first).toBeGreaterThan(20);
});

test("on upright paper the payroll is a table, and nothing can be printed over the last expense", async ({ app }) => {
  const page = await app.open("owner", { route: "payroll" });
  const row = page.locator("#payrollPage .ledger-row").first();
  await expect(row).toBeVisible();
  // A4 between the usual margins.
  await page.setViewportSize({ width: 718, height: 1047 });
  await page.emulateMedia({ media: "print" });
  const cells = row.locator("td:visible, th:visible");
  const tops = await cells.evaluateAll((all) => all.map((cell) => Math.round(cell.getBoundingClientRect().top)));
  // Cells of one table row share a top edge, so the set shrinks to one value; cells stacked as a
  // card would leave several.
  expect([tops.length > 8, new Set(tops).size]).toEqual([true, 1]);
  const width = await page.locator("#payrollPage .table").evaluate((table) => table.getBoundingClientRect().right);
  expect(width).toBeLessThanOrEqual(718);

  await page.emulateMedia({ media: null });
  await page.goto("/#finance");
  await expect(page.locator(".expense-card").last()).toBeVisible();
  await page.emulateMedia({ media: "print" });
  const below = await page
    .locator(".expense-card")
    .last()
    .evaluate((last) => {
      const { bottom } = last.getBoundingClientRect();
      const others = [...document.querySelectorAll("main.screens button, main.screens p, main.screens aside")];
      // Elements that the print styles hide fail checkVisibility and do not count.
      return others.filter((other) => other.checkVisibility() && other.getBoundingClientRect().top >= bottom).length;
    });
  expect(below).toBe(0);
});
