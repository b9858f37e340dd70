import { readFileSync } from "node:fs";
import { OCR_FOLDER } from "../../modules/expenses/recognition/folder";
import type { Site } from "./site";

/** The worker picks the one that the device's processor can run. */
const CORES = ["lstm", "simd-lstm", "relaxedsimd-lstm"].map((kind) => `tesseract-core-${kind}.wasm.js`);

/** The text recognition engine, so that reading a receipt asks nothing of another origin. */
export function addOcrAssets(site: Site): void {
  const copy = (from: string, to: string) => site.files.set(`${OCR_FOLDER}/${to}`, readFileSync(from));
  for (const name of ["tesseract.min.js", "worker.min.js"]) copy(`node_modules/tesseract.js/dist/${name}`, name);
  for (const name of CORES) copy(`node_modules/tesseract.js-core/${name}`, `core/${name}`);
  site.addFolder("assets/ocr", `${OCR_FOLDER}/lang`);
}
