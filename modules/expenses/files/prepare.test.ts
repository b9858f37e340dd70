/*
 * Checks which files are converted before upload and which come back untouched, with real images
 * drawn on a canvas.
 */
import { expect, test } from "vitest";
import { prepareExpenseFile } from "./prepare";

/**
 * Only a small corner is painted. The size in pixels is what the tests vary.
 */
async function photo(name: string, type: string, width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")?.fillRect(0, 0, 10, 10);
  return new File([await canvas.convertToBlob({ type, quality: 0.5 })], name, { type });
}

test("a large photo becomes one smaller JPEG, however often it is asked for", async () => {
  const source = await photo("чек 1.2.png", "image/png", 4000, 3000);
  const prepared = await prepareExpenseFile(source);
  const { width, height } = await createImageBitmap(prepared);
  // The longer side goes from 4000 to 2200, a factor of 0.55, so 3000 becomes 1650. Only the last
  // extension is replaced, and the dot in "1.2" stays.
  expect([prepared.name, prepared.type, width, height]).toEqual(["чек 1.2.jpg", "image/jpeg", 2200, 1650]);
  // `toBe` asks for the very same object: a second conversion, even an equal one, would fail.
  expect(await prepareExpenseFile(source)).toBe(prepared);
});

test("a small JPEG, a photo that would not shrink, a broken one and a PDF go as they are", async () => {
  const files = [
    await photo("a.jpg", "image/jpeg", 1600, 1200),
    await photo("b.webp", "image/webp", 800, 600),
    new File(["no picture"], "c.png", { type: "image/png" }),
    new File(["%PDF-1.4"], "d.pdf", { type: "application/pdf" }),
  ];
  for (const file of files) expect(await prepareExpenseFile(file), file.name).toBe(file);
});
