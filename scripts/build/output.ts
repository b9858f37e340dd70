import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants } from "node:zlib";

const compress = promisify(brotliCompress);
/** At the best quality each core of the recognition engine would take longer than the rest of the build. */
const LARGE_BYTES = 3_000_000;

/** Writes a file of the site and, for text, its Brotli twin that the server prefers. Answers with the bytes sent. */
export async function emit(dist: string, url: string, content: string | Uint8Array, quality: number): Promise<number> {
  const path = join(dist, url);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  if (!/\.(html|js|css|svg|json|webmanifest)$/.test(url)) return content.length;
  const effort = content.length > LARGE_BYTES ? 1 : quality;
  const compressed = await compress(content, { params: { [constants.BROTLI_PARAM_QUALITY]: effort } });
  writeFileSync(`${path}.br`, compressed);
  return compressed.length;
}
