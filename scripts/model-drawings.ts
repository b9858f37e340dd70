// Draws the inventory's pictures: one for each shape of camera, lens and power bank, without anybody's marks. The
// results are committed; after a change run `npm run drawings`.
import { mkdirSync, writeFileSync } from "node:fs";
import { chromium } from "@playwright/test";
import { MODELS, type Shape } from "../modules/inventory/artwork/models";
import { launchOptions } from "./chromium.mjs";

const FOLDER = new URL("../assets/model-drawings/", import.meta.url);
/**
 * The drawings are in pixels and have the middle, 240, written into them: another size here would
 * not scale or centre them.
 */
const [WIDTH, HEIGHT] = [480, 270];
/** A tone between the light and the dark theme, so that the picture is at home in both. */
const GROUND = "#aab2ba";
const SHADOW = "#98a1aa";
const LIGHT = "#59626b";
const BODY = "#343b42";
const DARK = "#1f2429";
const GLASS = "#3d5568";
const SHINE = "#7d97ab";

const box = (x: number, y: number, width: number, height: number, fill: string, radius = 0) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}"/>`;
const disc = (x: number, y: number, radius: number, fill: string) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`;
/**
 * Always centred on 240, so whatever stands on it has to be centred there too.
 */
const shadow = (halfWidth: number, y: number) =>
  `<ellipse cx="240" cy="${y}" rx="${halfWidth}" ry="9" fill="${SHADOW}"/>`;

/** Seen from the front, with its grip on the left. `hump` is the height of the finder above the lens. */
function camera({ width, height, hump, lens }: { width: number; height: number; hump: number; lens: number }): string {
  // All bodies stand on the same line, 222, whatever their height. The slr, 236 by 142, gets its
  // left edge at 122 and its top at 80.
  const [left, top] = [240 - width / 2, 222 - height];
  // The lens sits a little right of the middle, which leaves room for the grip; for the slr its
  // centre is 250, 155.
  const [x, y] = [250, top + height / 2 + 4];
  // The foot of the finder reaches 4 below the body's top, so no gap shows between them. For the
  // slr it narrows from 104 wide at 84 to 68 wide at 40.
  const finder = `M${x - 52} ${top + 4}L${x - 34} ${top - hump}H${x + 34}L${x + 52} ${top + 4}Z`;
  // The order is the depth: the body covers the finder's foot, the grip covers the dark band, and
  // the lens is built of ever smaller discs. Without a hump the finder is a small window in the
  // body instead.
  return [
    shadow(width / 2, 224),
    hump ? `<path d="${finder}" fill="${BODY}" stroke="${BODY}" stroke-width="8" stroke-linejoin="round"/>` : "",
    box(left + 16, top - 10, 34, 14, LIGHT, 5),
    box(left + width - 58, top - 8, 36, 12, LIGHT, 4),
    box(left, top, width, height, BODY, 16),
    box(left, top + 18, width, height - 32, DARK),
    box(left - 4, top + 6, 50, height - 4, BODY, 16),
    hump ? "" : box(left + width - 48, top + 5, 26, 9, GLASS, 3),
    disc(left + 62, top + 9, 4, SHINE),
    disc(x, y, lens + 7, LIGHT),
    disc(x, y, lens, DARK),
    disc(x, y, lens * 0.82, BODY),
    disc(x, y, lens * 0.66, DARK),
    disc(x, y, lens * 0.5, GLASS),
    disc(x - lens * 0.16, y - lens * 0.18, lens * 0.15, SHINE),
  ].join("");
}

/** Lying on its side, the mount on the left. Each part of the barrel is its length and its height. */
function lens(parts: readonly [length: number, height: number, isRing?: boolean][]): string {
  // The start follows from the whole length, so a lens of any parts is centred: the prime is 100
  // long and begins at 190.
  const length = parts.reduce((sum, [part]) => sum + part, 0);
  const middle = 140;
  let x = 240 - length / 2;
  const drawn = [shadow(length / 2 + 6, middle + Math.max(...parts.map(([, height]) => height)) / 2)];
  // The mount reaches 3 into the barrel; the first part, drawn after it, covers that strip.
  drawn.push(box(x - 9, middle - 34, 12, 68, SHINE, 2));
  for (const [part, height, isRing] of parts) {
    drawn.push(box(x, middle - height / 2, part, height, isRing ? DARK : BODY, 4));
    drawn.push(box(x, middle - height / 2 + 5, part, 6, LIGHT, 3));
    // Ribs only on a ring, 8 apart and clear of its ends: the prime's ring runs from 216 to 260
    // and gets five, from 222 to 254.
    for (let rib = x + 6; isRing && rib < x + part - 4; rib += 8)
      drawn.push(box(rib, middle - height / 2 + 3, 3, height - 6, BODY, 1));
    x += part;
  }
  // By now `x` is the barrel's far end. The front glass takes its height from the last part, so
  // that part has to be higher than 26 for the inner ellipse to have any height.
  const front = parts.at(-1)?.[1] ?? 0;
  drawn.push(`<ellipse cx="${x}" cy="${middle}" rx="13" ry="${front / 2 - 2}" fill="${DARK}"/>`);
  drawn.push(`<ellipse cx="${x + 1}" cy="${middle}" rx="8" ry="${front / 2 - 13}" fill="${GLASS}"/>`);
  return drawn.join("");
}

/**
 * The case is 208 wide from 136, so its middle is 240 and its right edge 344, where the two
 * sockets end. Three of the four lights are lit.
 */
const powerBank = [
  shadow(104, 206),
  box(136, 74, 208, 132, BODY, 20),
  box(144, 82, 192, 116, DARK, 14),
  ...[0, 1, 2, 3].map((place) => disc(168 + place * 16, 180, 4, place < 3 ? SHINE : LIGHT)),
  box(344 - 8, 112, 8, 22, LIGHT, 3),
  box(344 - 8, 146, 8, 22, LIGHT, 3),
  `<path d="M246 104L222 144H240L234 172L260 130H242Z" fill="${SHINE}"/>`,
].join("");

/**
 * The type asks for every `Shape`: a new one does not pass the type check until it has a drawing
 * here.
 */
const DRAWINGS: Readonly<Record<Shape, string>> = {
  slr: camera({ width: 236, height: 142, hump: 40, lens: 58 }),
  mirrorless: camera({ width: 212, height: 124, hump: 26, lens: 54 }),
  compact: camera({ width: 204, height: 112, hump: 0, lens: 48 }),
  prime: lens([
    [26, 84],
    [44, 96, true],
    [30, 100],
  ]),
  zoom: lens([
    [28, 88],
    [40, 98, true],
    [18, 98],
    [54, 104, true],
    [30, 108],
  ]),
  tele: lens([
    [30, 84],
    [44, 94, true],
    [40, 94],
    [84, 102, true],
    [52, 108],
  ]),
  powerbank: powerBank,
};

/** Runs in the browser. */
async function render({
  source,
  width,
  height,
  type,
}: Record<"source" | "type", string> & Record<"width" | "height", number>) {
  // This runs from its source text inside the page, so the sizes come as arguments and not from
  // the constants above.
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const image = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(source)}` });
  await image.decode();
  canvas.getContext("2d")?.drawImage(image, 0, 0);
  // The quality counts for JPEG alone; PNG has no use for it.
  return canvas.toDataURL(type, 0.9);
}

/** "slr.jpg": only in the formats that the models' addresses ask for. */
const wanted = new Map(
  Object.values(MODELS)
    .flat()
    .map(({ src, shape }) => [`${shape}${/\.\w+/.exec(src)?.[0]}`, shape]),
);

const browser = await chromium.launch(launchOptions());
try {
  const page = await browser.newPage();
  mkdirSync(FOLDER, { recursive: true });
  // Models with the same shape and format share one entry of `wanted`, so each file is drawn once;
  // a shape asked for in two formats gives two files.
  for (const [file, shape] of wanted) {
    const size = `width="${WIDTH}" height="${HEIGHT}"`;
    const source = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><rect ${size} fill="${GROUND}"/>${DRAWINGS[shape]}</svg>`;
    const type = file.endsWith(".png") ? "image/png" : "image/jpeg";
    const address = await page.evaluate(render, { source, type, width: WIDTH, height: HEIGHT });
    // The page returns a data address; the picture's bytes are what follows its comma.
    writeFileSync(new URL(file, FOLDER), Buffer.from(address.split(",")[1] ?? "", "base64"));
  }
} finally {
  await browser.close();
}
