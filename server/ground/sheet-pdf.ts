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
/** Between two columns, in units of the text's size. */
const GAP = 1.2;

/** From the disk, so only where the server runs under Node. */
function fontFile(name: string): Uint8Array {
  const { resolve } = process.getBuiltinModule("node:module").createRequire(import.meta.url);
  return process.getBuiltinModule("node:fs").readFileSync(resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`));
}

function textOf(cell: Cell): string {
  return typeof cell === "number" ? formatNumber(cell) : (cell ?? "").replace(/\p{Cc}/gu, " ");
}

/** The first column is words and the others are figures. The text shrinks until all fit: nothing is cut short. */
export async function pdfResponse(name: string, { title, head, rows, totals }: Sheet): Promise<Response> {
  const [{ PDFDocument, grayscale }, { default: fontkit }] = await Promise.all([
    import("@cantoo/pdf-lib"),
    import("@cantoo/fontkit"),
  ]);
  const pdf = await PDFDocument.create();
  pdf.registerFontkit(fontkit);
  pdf.setTitle(title);
  const plain = await pdf.embedFont(fontFile("DejaVuSansCondensed"), { subset: true });
  const bold = await pdf.embedFont(fontFile("DejaVuSansCondensed-Bold"), { subset: true });

  const needs = head.map(
    (_heading, column) =>
      Math.max(...[head, ...rows, ...totals].map((row) => bold.widthOfTextAtSize(textOf(row[column]), 1))) + GAP,
  );
  const unit = (PAGE[0] - 2 * MARGIN) / needs.reduce((sum, need) => sum + need, 0);
  const size = Math.min(TEXT_SIZE, unit);
  let page = pdf.addPage(PAGE);
  let y = PAGE[1] - MARGIN - TITLE_SIZE;

  function drawRow(row: readonly Cell[], font: PDFFont): void {
    y -= ROW_HEIGHT;
    let right = MARGIN;
    for (const [column, need] of needs.entries()) {
      const text = textOf(row[column]);
      right += need * unit;
      page.drawText(text, { x: column ? right - font.widthOfTextAtSize(text, size) : MARGIN, y, size, font });
    }
    const line = { start: { x: MARGIN, y: y - 5 }, end: { x: right, y: y - 5 } };
    page.drawLine({ ...line, thickness: 0.5, color: grayscale(font === bold ? 0.3 : 0.8) });
  }

  page.drawText(textOf(title), { x: MARGIN, y, size: TITLE_SIZE, font: bold });
  y -= ROW_HEIGHT / 2;
  drawRow(head, bold);
  for (const row of [...rows, ...totals]) {
    if (y < MARGIN + ROW_HEIGHT) {
      page = pdf.addPage(PAGE);
      y = PAGE[1] - MARGIN;
      drawRow(head, bold);
    }
    drawRow(row, totals.includes(row) ? bold : plain);
  }
  const content = new Uint8Array(await pdf.save());
  return fileResponse({ name: `${name}.pdf`, type: "application/pdf", content }, { download: true });
}
