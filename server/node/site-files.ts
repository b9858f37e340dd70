/*
 * Serves a built site from one folder: it turns a path into a response with type, cache rules and
 * entity tag, or into undefined when there is nothing to serve. `serve` gets its bytes through
 * `read`, which keeps to the folder, and prefers a Brotli copy lying beside the file. The
 * build.json in the same folder is read anew each time and supplies the build name, the policy and
 * whether versioned assets may be cached for good.
 */
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { asRecord, asText, parseJson } from "../../lib/parse";
import { askedRange } from "../ground/http";
import type { SiteFiles } from "../site/pages";

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".gz": "application/gzip",
  ".json": "application/json",
  ".map": "application/json",
  ".webmanifest": "application/manifest+json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".mp4": "video/mp4",
  ".pdf": "application/pdf",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

/** Reads the disk on every request, so a new build is served without a restart. */
export function siteFiles(folder: string): SiteFiles {
  const root = resolve(folder);

  async function read(path: string) {
    const file = join(root, path);
    // `join` has already resolved any "..", so the prefix shows where the path really ends. The
    // separator keeps a sibling such as "site-old" from passing for "site". A failed read counts
    // as no file.
    return file.startsWith(root + sep) ? readFile(file).catch(() => undefined) : undefined;
  }

  const readBuild = async () => asRecord(parseJson(String(await read("/build.json"))));

  async function serve(path: string, request: Request): Promise<Response | undefined> {
    const twin = /\bbr\b/.test(request.headers.get("Accept-Encoding") ?? "") ? await read(`${path}.br`) : undefined;
    const content = twin ?? (await read(path));
    const type = CONTENT_TYPES[extname(path)];
    if (!content || !type) return undefined;

    const build = await readBuild();
    const immutable = build.immutableAssets === true && new URL(request.url).searchParams.has("v");
    // Hashed from the bytes about to be sent, so the Brotli copy and the plain file have different
    // tags.
    const tag = `W/"${createHash("sha256").update(content).digest("base64url").slice(0, 20)}"`;
    const headers = {
      ETag: tag,
      Vary: "Accept-Encoding",
      "Cache-Control": immutable && path !== "/index.html" ? "public, max-age=31536000, immutable" : "no-cache",
      // Tells the service worker whether the files that it keeps belong to this page.
      "X-Tarkel-Build": asText(build.build),
    };
    if (request.headers.get("If-None-Match") === tag) return new Response(null, { status: 304, headers });
    // Positions count in the plain file, so a compressed answer goes out whole. The end is
    // inclusive: 0-99 of 1000 bytes sends 100, hence the added one below.
    const range = !twin && askedRange(request, content.length);
    if (range) {
      const piece = { "Content-Type": type, "Content-Range": `bytes ${range.join("-")}/${content.length}` };
      return new Response(content.subarray(range[0], range[1] + 1), { status: 206, headers: { ...headers, ...piece } });
    }
    return new Response(content, {
      headers: { ...headers, "Content-Type": type, ...(twin && { "Content-Encoding": "br" }) },
    });
  }

  return {
    serve,
    text: (path) => readFile(join(root, path), "utf8"),
    policy: async () => asText((await readBuild()).policy),
  };
}
