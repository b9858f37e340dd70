// A table on landscape A4 pages. The fonts that every reader has know no Cyrillic, so ours is embedded.
import type { PDFFont } from "@cantoo/pdf-lib";
import { formatNumber } from "../../lib/domain/money";
import { fileResponse } from "./files";
import type { Cell, Sheet } from "./sheets";

const PAGE: [width: number, height: number] = [842, 595];
const MARGIN = 32;
const TITLE_SIZE = 13;
const TEXT_SIZE = 9;
const ROW_HEIGHT = 17;
const LINE_HEIGHT = 11;
/** Between two columns, in units of the text's size. */
const GAP = 1.1;

/** From the disk, so only where the server runs under Node. */
function fontFile(name: string): Uint8Array {
  const { resolve } = process.getBuiltinModule("node:module").createRequire(import.meta.url);
  return process.getBuiltinModule("node:fs").readFileSync(resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`));
}

function textOf(cell: Cell): string {
  return typeof cell === "number" ? formatNumber(cell) : (cell ?? "").replace(/\p{Cc}/gu, " ");
}

/** Over two lines where that makes its column narrower; `least` is what the cells need. */
function headingLines(heading: string, least: number, widthOf: (text: string) => number): readonly [string, string] {
  // No «К» stands alone above its «выплате».
  const words = heading.split(/(?<!(?:^| )\S) /);
  const ways = words.map((_word, cut) => [words.slice(0, cut).join(" "), words.slice(cut).join(" ")] as const);
  const needOf = (lines: readonly string[]) => Math.max(least, ...lines.map(widthOf));
  return ways.reduce((best, way) => (needOf(way) < needOf(best) ? way : best));
}

/** The first column is words and the others are figures. The text shrinks until all fit: nothing is cut short. */
export async function pdfResponse(name: string, { title, note = "", head, rows, totals }: Sheet): Promise<Response> {
  const [{ PDFDocument, grayscale }, { default: fontkit }] = await Promise.all([
    import("@cantoo/pdf-lib"),
    import("@cantoo/fontkit"),
  ]);
  const pdf = await PDFDocument.create();
  pdf.registerFontkit(fontkit);
  pdf.setTitle(title);
  const plain = await pdf.embedFont(fontFile("DejaVuSansCondensed"), { subset: true });
  const bold = await pdf.embedFont(fontFile("DejaVuSansCondensed-Bold"), { subset: true });

  const room = PAGE[0] - 2 * MARGIN;
  const widthOf = (text: string) => bold.widthOfTextAtSize(text, 1);
  const columns = head.map((heading, column) => {
    const widest = Math.max(...[...rows, ...totals].map((row) => widthOf(textOf(row[column]))));
    const lines = headingLines(heading, widest, widthOf);
    return { lines, need: Math.max(widest, ...lines.map(widthOf)) + GAP };
  });
  const unit = room / columns.reduce((sum, { need }) => sum + need, 0);
  const size = Math.min(TEXT_SIZE, unit);
  let page = pdf.addPage(PAGE);
  let y = PAGE[1] - MARGIN - TITLE_SIZE;

  function drawCells(row: readonly Cell[], font: PDFFont): void {
    let right = MARGIN;
    for (const [column, { need }] of columns.entries()) {
      const text = textOf(row[column]);
      right += need * unit;
      page.drawText(text, { x: column ? right - font.widthOfTextAtSize(text, size) : MARGIN, y, size, font });
    }
  }

  function drawRow(row: readonly Cell[], font: PDFFont): void {
    y -= ROW_HEIGHT;
    drawCells(row, font);
    const line = { start: { x: MARGIN, y: y - 5 }, end: { x: MARGIN + room, y: y - 5 } };
    page.drawLine({ ...line, thickness: 0.5, color: grayscale(font === bold ? 0.3 : 0.8) });
  }

  function drawHead(): void {
    const line = (place: 0 | 1) => columns.map(({ lines }) => lines[place]);
    y -= LINE_HEIGHT;
    drawCells(line(0), bold);
    y += ROW_HEIGHT - LINE_HEIGHT;
    drawRow(line(1), bold);
  }

  function drawAbove(text: string, font: PDFFont, most: number): void {
    page.drawText(text, { x: MARGIN, y, size: Math.min(most, room / font.widthOfTextAtSize(text, 1)), font });
    y -= ROW_HEIGHT;
  }

  drawAbove(textOf(title), bold, TITLE_SIZE);
  if (note) drawAbove(note, plain, TEXT_SIZE);
  drawHead();
  for (const row of [...rows, ...totals]) {
    if (y < MARGIN + ROW_HEIGHT) {
      page = pdf.addPage(PAGE);
      y = PAGE[1] - MARGIN;
      drawHead();
    }
    drawRow(row, totals.includes(row) ? bold : plain);
  }
  const content = new Uint8Array(await pdf.save());
  return fileResponse({ name: `${name}.pdf`, type: "application/pdf", content }, { download: true });
}
