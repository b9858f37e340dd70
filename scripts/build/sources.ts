import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

export interface Source {
  /** From the repository root, with forward slashes. */
  path: string;
  text: string;
}

export function readSources(folders: readonly string[], names = /\.(ts|html)$/): Source[] {
  return folders
    .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: "utf8" }).map((name) => join(folder, name)))
    .filter((path) => names.test(path))
    .map((path) => ({ path: path.replaceAll("\\", "/"), text: readFileSync(path, "utf8") }));
}

export function isTestSource(path: string): boolean {
  return /\.(test|fixture)\.ts$/.test(path);
}

export function captures(text: string, pattern: RegExp): string[] {
  return [...text.matchAll(pattern)].flatMap((match) => match.slice(1).find(Boolean) ?? []);
}

/** The area of the product to which a file belongs. The frame that every screen stands in counts as one. */
export function areaOf(path: string): string | undefined {
  return captures(path, /^modules\/([^/]+)\/|^(shell)\//g)[0];
}
