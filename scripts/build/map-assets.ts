/*
 * Puts the map library's files among the site's own and answers, by role, with the address and
 * integrity hash of each. The hash is taken from the very bytes that are stored.
 */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Site } from "./site";

const MAP_FILES = {
  style: "leaflet/dist/leaflet.css",
  library: "leaflet/dist/leaflet.js",
  heat: "leaflet.heat/dist/leaflet-heat-global.js",
};

export function addMapAssets(site: Site): Record<string, { url: string; integrity: string }> {
  const entries = Object.entries(MAP_FILES).map(([role, file]) => {
    const content = readFileSync(join("node_modules", file));
    const url = `/vendor/map/${file.split("/").at(-1)}`;
    site.files.set(url, content);
    return [role, { url, integrity: `sha512-${createHash("sha512").update(content).digest("base64")}` }];
  });
  // Leaflet's sheet names its images relative to itself, so their folder must lie beside it.
  site.addFolder("node_modules/leaflet/dist/images", "/vendor/map/images");
  return Object.fromEntries(entries);
}
