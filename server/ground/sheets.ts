// One table, as each of the files that an accountant asks for. Stays Russian: a file has one form, whoever saves it.
import { stringify } from "csv-stringify/browser/esm/sync";
import { isCalendarDate } from "../../lib/domain/dates";
import { fileResponse } from "./files";

export type Cell = string | number | undefined;

export interface Sheet {
  title: string;
  /** What its sums lack, for example. */
  note?: string;
  head: readonly string[];
  rows: readonly (readonly Cell[])[];
  /** Summing rows, under the others. */
  totals: readonly (readonly Cell[])[];
}

const WORKBOOK_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";
const COLUMN_WIDTH = { least: 10, most: 40 };
/** A wider table is printed across the sheet. In characters. */
const UPRIGHT_PAGE = 95;
const A4 = 9;

/**
 * A spreadsheet would run a text that begins like a formula, and keep of «1-2» only the 1st of February. Negative amounts are
 * numbers and stay as they are.
 */
export function defused(text: string): string {
  return /^\s*([=+\-@]|\d{1,2}[-/.]\d{1,2}\s*$)/.test(text) ? `'${text}` : text;
}

/** With a point it would take «1500.5» for a text, and «12.5» for the 12th of May. */
function csvCell(cell: Cell): Cell {
  if (typeof cell === "number" && !Number.isInteger(cell)) return String(cell).replace(".", ",");
  return typeof cell === "string" ? defused(cell) : cell;
}

export function titleOf({ title, note }: Sheet): string {
  return note ? `${title} · ${note}` : title;
}

/** Semicolons and the byte order mark are what a Russian spreadsheet opens without asking. */
export function csvResponse(name: string, { note, head, rows, totals }: Sheet): Response {
  const lines = [head, ...rows, ...totals, ...(note ? [[note]] : [])].map((row) => row.map(csvCell));
  const text = stringify(lines, { bom: true, delimiter: ";", record_delimiter: "windows", quoted_match: /[\r\n,\t]/ });
  const content = new TextEncoder().encode(text);
  return fileResponse({ name: `${name}.csv`, type: "text/csv; charset=utf-8", content });
}

/** Two characters that XML does not allow: with one of them a spreadsheet calls the whole workbook damaged. */
function workbookCell(cell: Cell): Cell | Date {
  if (typeof cell !== "string") return cell;
  return isCalendarDate(cell) ? new Date(cell) : cell.replace(/[\ufffe\uffff]/g, "");
}

/** A text goes into a text cell, which no spreadsheet runs, so it needs no defusing here. */
export async function workbookResponse(name: string, sheet: Sheet): Promise<Response> {
  const { head, rows, totals } = sheet;
  const { default: excel } = await import("exceljs");
  const workbook = new excel.Workbook();
  const cellsOf = (column: number) => [...rows, ...totals].map((row) => row[column]);
  const columns = head.map((heading, column) => {
    // A heading of several words takes several lines.
    const texts = [...heading.split(" "), ...cellsOf(column).map((cell) => String(cell ?? ""))];
    const longest = Math.max(...texts.map(({ length }) => length));
    return {
      width: Math.min(COLUMN_WIDTH.most, Math.max(COLUMN_WIDTH.least, longest + 3)),
      style: { numFmt: "#,##0" },
    };
  });
  const isWide = columns.reduce((sum, { width }) => sum + width, 0) > UPRIGHT_PAGE;
  const page = workbook.addWorksheet("Отчёт", {
    views: [{ state: "frozen", xSplit: 1, ySplit: 2 }],
    pageSetup: {
      paperSize: A4,
      orientation: isWide ? "landscape" : "portrait",
      fitToPage: true,
      fitToWidth: 1,
      // As many as the rows need, each with the headings.
      fitToHeight: 0,
      printTitlesRow: "2:2",
      margins: { left: 0.4, right: 0.4, top: 0.5, bottom: 0.5, header: 0.2, footer: 0.2 },
    },
  });
  page.columns = columns;
  page.addRow([workbookCell(titleOf(sheet))]).font = { bold: true, size: 13 };
  const headings = page.addRow([...head]);
  headings.font = { bold: true };
  headings.eachCell((cell, column) => {
    const isFigure = cellsOf(column - 1).some((value) => typeof value === "number");
    cell.alignment = { horizontal: isFigure ? "right" : "left", vertical: "bottom", wrapText: true };
  });
  for (const row of [...rows, ...totals]) {
    const line = page.addRow(row.map(workbookCell));
    if (totals.includes(row)) line.font = { bold: true };
    line.eachCell((cell) => {
      if (cell.value instanceof Date) Object.assign(cell, { numFmt: "dd.mm.yyyy", alignment: { horizontal: "left" } });
      // Or a spreadsheet makes a date of «1-2» as soon as somebody edits the cell.
      else if (typeof cell.value === "string") cell.numFmt = "@";
      else if (typeof cell.value === "number" && !Number.isInteger(cell.value)) cell.numFmt = "#,##0.00";
    });
  }
  const content = new Uint8Array(await workbook.xlsx.writeBuffer());
  return fileResponse({ name: `${name}.xlsx`, type: WORKBOOK_TYPE, content });
}
