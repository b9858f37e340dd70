/*
 * Makes a camera's name comparable by trimming it and collapsing whitespace.
 */
import { asText } from "../parse";

export function normalizeCamera(value: unknown): string {
  return asText(value).trim().replace(/\s+/g, " ");
}
