/*
 * Checks QR drawing and picture resizing on real canvases by reading back what they produce. Codes
 * pass through the fixture's reader, first as bare matrices and then as modules sampled from
 * canvas pixels, so encoding and drawing are tested apart. Penalty scores and resized pictures are
 * compared with values worked out by hand.
 */
import { expect, test, vi } from "vitest";
import { renderQrToCanvas, resizeImage } from ".";
import { buildQrMatrix, penalty } from "./qr-matrix";
import { readQr } from "./qr-reader.fixture.ts";

/**
 * Most bytes per version, starting at version 1. Each range begins one past the previous entry, so
 * version 2 covers 15 to 26.
 */
const CAPACITIES = [14, 26, 42, 62, 84, 106, 122, 152, 180, 213];

/**
 * ASCII only, so the length in characters is also the length in bytes.
 */
const link = (length: number) => "https://crm.example/g/".padEnd(length, "Zq7-kP0_").slice(0, length);
const canvasOf = (width: number, height = width) => Object.assign(document.createElement("canvas"), { width, height });
const pixel = (canvas: HTMLCanvasElement, x: number, y: number) => [
  ...(canvas.getContext("2d")?.getImageData(x, y, 1, 1).data.slice(0, 3) ?? []),
];

test.each(CAPACITIES.map((most, index) => ({ version: index + 1, least: (CAPACITIES[index - 1] ?? 0) + 1, most })))(
  "version $version holds $least to $most bytes and reads back",
  ({ version, least, most }) => {
    for (const text of [link(least), link(most)]) expect(readQr(buildQrMatrix(text))).toEqual({ version, text });
  },
);

test("the penalty adds up runs, squares, false finders and imbalance", () => {
  const rows = (...lines: string[]) => lines.map((line) => [...line].map(Number));
  // Twelve lines with a run of six cost 4 each, 25 overlapping two-by-two squares cost 3 each, and
  // all dark adds 100.
  expect(penalty(rows(...new Array(6).fill("111111")))).toBe(12 * 4 + 25 * 3 + 100);
  const chequered: string[] = Array.from({ length: 11 }, (_, row) => (row % 2 ? "01010101010" : "10101010101"));
  // Only the new top row costs anything: 1011101 followed by four light modules.
  expect(penalty(rows(...chequered.with(0, "10111010000")))).toBe(40);
});

test("a drawn code has whole pixels per module and a quiet zone, and reads back from them", () => {
  const canvas = canvasOf(240);
  renderQrToCanvas(canvas, "Галерея 📸");
  // 19 bytes need version 2: 25 modules plus 4 quiet ones per side make 33, and 240 / 33 rounds
  // down to 7 pixels, hence 231. Pixel 27 is the last quiet one.
  expect([canvas.width, canvas.style.width, pixel(canvas, 27, 27)]).toEqual([231, "231px", [255, 255, 255]]);
  const modules = Array.from({ length: 25 }, (_, index) => (index + 4) * 7 + 3);
  const matrix = modules.map((y) => modules.map((x) => (pixel(canvas, x, y)[0] ? 0 : 1)));
  expect(readQr(matrix)).toEqual({ version: 2, text: "Галерея 📸" });
});

test("a text that no version holds says so on the canvas", () => {
  const written = vi.spyOn(CanvasRenderingContext2D.prototype, "fillText");
  // One byte more than version 10 holds.
  renderQrToCanvas(canvasOf(240), link(214));
  expect(written).toHaveBeenCalledWith("QR недоступен", 120, 120);
});

test("resizing keeps the centre square and puts transparency on white", async () => {
  const wide = canvasOf(300, 100);
  const context = wide.getContext("2d");
  context?.fillRect(0, 0, 100, 100);
  context?.fillRect(200, 0, 100, 100);
  // The centre square is dark above and transparent below; squeezing in the dark sides would
  // blacken the lower corners, as would a black background.
  context?.fillRect(100, 0, 100, 50);
  const image = new Image();
  image.src = await resizeImage(await (await fetch(wide.toDataURL())).blob(), 64);
  await image.decode();
  const square = canvasOf(64);
  square.getContext("2d")?.drawImage(image, 0, 0);
  expect([image.src.slice(0, 15), image.width, image.height]).toEqual(["data:image/jpeg", 64, 64]);
  const dark = (x: number, y: number) => (pixel(square, x, y)[0] ?? 0) < 128;
  expect([dark(32, 8), dark(4, 56), dark(60, 56)]).toEqual([true, false, false]);
  await expect(resizeImage(new Blob(["no picture"]), 64)).rejects.toThrow();
});
