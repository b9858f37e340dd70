// What the pages may run and load: markup that somebody has smuggled into a record runs nothing, and no foreign page frames
// this one. The server sends it with each page.
import { createHash } from "node:crypto";
import { HOSTS, MAPS } from "../../lib/settings";

/** The map's provider may bring more from neighbours of the host that its script comes from. */
const MAP_HOSTS = MAPS.keyedScript
  ? [`https://*.${new URL(MAPS.keyedScript).hostname.split(".").slice(-2).join(".")}`]
  : [];

function hashesOf(page: string): string[] {
  const scripts = [...page.matchAll(/<script>([\s\S]*?)<\/script>/g)];
  return scripts.map(([, text = ""]) => `'sha256-${createHash("sha256").update(text).digest("base64")}'`);
}

export function contentPolicy(pages: readonly string[]): string {
  const directives: Record<string, readonly string[]> = {
    "default-src": ["'self'"],
    "script-src": ["'self'", "'wasm-unsafe-eval'", ...MAP_HOSTS, ...new Set(pages.flatMap(hashesOf))],
    "worker-src": ["'self'", "blob:"],
    "style-src": ["'self'", "'unsafe-inline'", ...MAP_HOSTS],
    "img-src": ["'self'", "data:", "blob:", "https:"],
    "media-src": ["'self'", "blob:", "data:", `https://${HOSTS.mediaCdnHost}`],
    "font-src": ["'self'", "data:", ...MAP_HOSTS],
    // A lesson may name a public file anywhere, which the device saves for reading without a network.
    "connect-src": ["'self'", "data:", "blob:", "https:"],
    "frame-src": ["'self'", "blob:", "https:"],
    // Chromium shows a PDF in a frame by an object of its own, which a stricter rule would stop with it.
    "object-src": ["'self'", "blob:"],
    "base-uri": ["'none'"],
    "form-action": ["'self'"],
    "frame-ancestors": ["'none'"],
  };
  return Object.entries(directives)
    .map(([name, sources]) => [name, ...sources].join(" "))
    .join("; ");
}
