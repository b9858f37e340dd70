/*
 * Writes small sheets as CSV and as a workbook, then reads them back to check which cells become
 * numbers, dates or plain text. The workbook's print setup and alignment are checked the same way.
 */
import excel from "exceljs";
import { expect, test } from "vitest";
import { csvResponse, workbookResponse } from "./sheets";

/**
 * The text "-12" stands beside the number -1250 on purpose: they look alike but must be written
 * differently. The undefined cell must come out empty.
 */
const SHEET = {
  title: "Отчёт",
  head: ["Дата", "Выплачено", "Коммент"],
  rows: [["2026-07-09", 1500.5, "-12"]],
  totals: [["Итого", -1250, undefined]],
};

test("a spreadsheet takes hundredths for numbers and dates for dates", async () => {
  const lines = (await csvResponse("a", SHEET).text()).trim().split("\r\n");
  expect(lines.slice(1)).toEqual([`2026-07-09;"1500,5";'-12`, "Итого;-1250;"]);

  // "1-2" and "12.5" would be taken for a date or a number, so an apostrophe keeps them text; a
  // comment that starts with a word needs none.
  const comments = { ...SHEET, rows: [["1-2", "12.5", "с 1-2 августа"]], totals: [] };
  expect((await csvResponse("a", comments).text()).trim()).toMatch(/\r\n'1-2;'12\.5;с 1-2 августа$/);

  const workbook = await new excel.Workbook().xlsx.load(await (await workbookResponse("a", SHEET)).arrayBuffer());
  // Rows 1 and 2 hold the title and the headings, so the figures start at row 3.
  const cells = [3, 4].map((row) => workbook.worksheets[0]?.getRow(row));
  expect(cells.map((row) => [1, 2, 3].map((column) => row?.getCell(column).value))).toEqual([
    [new Date("2026-07-09"), 1500.5, "-12"],
    ["Итого", -1250, null],
  ]);
  expect([1, 2].map((column) => cells[0]?.getCell(column).numFmt)).toEqual(["dd.mm.yyyy", "#,##0.00"]);
});

test("a workbook prints on one page's width, with each heading over its figures", async () => {
  const head = ["Дата", ...Array.from({ length: 16 }, () => "ЗП фото"), "Коммент"];
  const rows = [["2026-07-09", ...head.slice(1, -1).map(() => 18_863), "Дождь"]];
  const file = await workbookResponse("a", { title: "Отчёт", head, rows, totals: [] });
  const workbook = await new excel.Workbook().xlsx.load(await file.arrayBuffer());
  const page = workbook.worksheets[0];
  // A height of 0 leaves the number of pages downwards open.
  expect(page?.pageSetup).toMatchObject({
    orientation: "landscape",
    fitToPage: true,
    fitToWidth: 1,
    fitToHeight: 0,
    printTitlesRow: "2:2",
  });
  const sides = [1, 2, 18].map((column) => page?.getRow(2).getCell(column).alignment.horizontal);
  expect(sides).toEqual(["left", "right", "left"]);
});
