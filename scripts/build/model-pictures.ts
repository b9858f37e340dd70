import { readFileSync } from "node:fs";
import { extname } from "node:path";
import { MODELS } from "../../modules/inventory/artwork/models";
import type { Site } from "./site";

/** Every model has an address of its own, so that a drawing can give way to a better picture one at a time. */
export function addModelPictures({ files }: Site): void {
  for (const { src, shape } of Object.values(MODELS).flat()) {
    const [address = ""] = src.split("?");
    files.set(address, readFileSync(`assets/model-drawings/${shape}${extname(address)}`));
  }
}
