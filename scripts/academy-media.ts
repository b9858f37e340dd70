// Draws the files of the academy's first course. The results are committed; after a change run `npm run academy`.
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import fontkit from "@cantoo/fontkit";
import { PDFDocument, rgb } from "@cantoo/pdf-lib";
import { chromium } from "@playwright/test";
import { passage, pose, softLight } from "./academy/scenes";
import { launchOptions } from "./chromium.mjs";
import { mp4Of } from "./memes/mp4";
import { clipOf, render, studioIn } from "./memes/render";

/**
 * The closing slash matters: names resolved against this URL land inside the folder, while without
 * it the last segment would be replaced.
 */
const FOLDER = new URL("../assets/academy/", import.meta.url);
/**
 * Goes both to the renderer and to `clipOf`, so the frames and the clip that describes them agree.
 * The size must match the square of 480 that `passage` draws.
 */
const FORMAT = { size: 480, framesPerSecond: 16, bitrate: 500_000 };
/**
 * Keep this whole. `passage` repeats after one second, so the film's end then runs into its start
 * without a jump when it loops.
 */
const SECONDS = 4;

/**
 * The first string of a row is its heading, the rest are its steps. The page has no overflow
 * check: a row with two steps takes 34 + 34 + 54 = 122 points, so four rows bring `y` from 676 to
 * 188. A fifth would still end above the warning at 92, a sixth would run into it.
 */
const CHECKLIST = [
  ["Сразу после съёмки", "Выключить камеру и закрыть объектив крышкой", "Сдуть пыль грушей с корпуса и линзы"],
  ["Чистка", "Протереть корпус сухой салфеткой", "Протереть линзу от центра к краю, без нажима"],
  [
    "Зарядка и память",
    "Поставить все аккумуляторы на зарядку",
    "Проверить, что снимки сданы, и вернуть карту в камеру",
  ],
  ["Осмотр", "Ремень, крышки и кнопки целы", "О неисправности написать руководителю в тот же день"],
];

/** A day that never changes: a new run gives the same bytes. */
const DRAWN_ON = new Date("2026-01-01T00:00:00Z");

async function checklist(): Promise<Uint8Array> {
  const { resolve } = createRequire(import.meta.url);
  const pdf = await PDFDocument.create();
  // Must come before `embedFont`, which needs fontkit to read a font file. The built-in PDF fonts
  // have no Cyrillic.
  pdf.registerFontkit(fontkit);
  const [plain, bold] = await Promise.all(
    ["DejaVuSans", "DejaVuSans-Bold"].map((name) =>
      pdf.embedFont(readFileSync(resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`)), { subset: true }),
    ),
  );
  pdf.setTitle("Уход за техникой: пять минут после смены");
  // Without fixed dates pdf-lib would write the current time, and the committed file would differ
  // after each run.
  pdf.setCreationDate(DRAWN_ON);
  pdf.setModificationDate(DRAWN_ON);
  // PDF coordinates start at the bottom left and grow upwards, so the band from 722 to 842 is the
  // top of the page and the list below moves down by subtracting.
  const page = pdf.addPage([595, 842]);
  const [ink, accent] = [rgb(0.13, 0.16, 0.23), rgb(0.18, 0.56, 0.53)];
  page.drawRectangle({ x: 0, y: 722, width: 595, height: 120, color: accent });
  page.drawText("Пять минут после смены", { x: 48, y: 776, size: 27, font: bold, color: rgb(1, 1, 1) });
  page.drawText("Памятка по уходу за техникой", { x: 48, y: 748, size: 14, font: plain, color: rgb(1, 1, 1) });
  let y = 676;
  for (const [heading = "", ...steps] of CHECKLIST) {
    page.drawText(heading, { x: 48, y, size: 16, font: bold, color: accent });
    for (const step of steps) {
      y -= 34;
      page.drawRectangle({ x: 48, y: y - 4, width: 16, height: 16, borderWidth: 1.5, borderColor: ink });
      page.drawText(step, { x: 78, y, size: 13, font: plain, color: ink });
    }
    y -= 54;
  }
  page.drawText("Не дуй на линзу ртом и не протирай её одеждой: останутся царапины.", {
    x: 48,
    y: 92,
    size: 12,
    font: bold,
    color: rgb(0.75, 0.24, 0.2),
  });
  return pdf.save();
}

const browser = await chromium.launch(launchOptions());
try {
  // The font travels inside the page as a data URL, so the page has no file to fetch. The family
  // name must stay the one that `label` asks for.
  const font = (part: string) => {
    const file = `../node_modules/@fontsource-variable/golos-text/files/golos-text-${part}-wght-normal.woff2`;
    const content = readFileSync(new URL(file, import.meta.url)).toString("base64");
    return `@font-face{font-family:"Golos Text";font-weight:400 900;src:url(data:font/woff2;base64,${content})}`;
  };
  const easel = await browser.newPage();
  for (const [name, picture] of Object.entries({
    "soft-light": softLight(),
    "pose-before": pose(false),
    "pose-after": pose(true),
  })) {
    await easel.setContent(`<style>${font("cyrillic")}body{margin:0}svg{display:block}</style>${picture}`);
    // A screenshot taken earlier could show the fallback font. The result is mapped to undefined
    // because the font set itself need not travel back from the browser.
    await easel.evaluate(() => document.fonts.ready.then(() => undefined));
    const content = await easel.locator("svg").screenshot({ type: "jpeg", quality: 82 });
    writeFileSync(new URL(`${name}.jpg`, FOLDER), content);
  }

  // 4 × 16 gives 64 drawings, at 0, 1/16, 2/16 and so on up to 63/16 of a second.
  const drawings = Array.from({ length: SECONDS * FORMAT.framesPerSecond }, (_unused, frame) =>
    passage(frame / FORMAT.framesPerSecond),
  );
  // `render` runs inside the browser page and can't see this module's variables, so whatever it
  // needs is passed as its argument.
  const film = await (await studioIn(browser)).evaluate(render, { ...FORMAT, drawings });
  writeFileSync(new URL("passage.mp4", FOLDER), mp4Of(clipOf(FORMAT, film)));
} finally {
  await browser.close();
}
writeFileSync(new URL("care-checklist.pdf", FOLDER), await checklist());
