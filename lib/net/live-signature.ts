import { createTextMemo, REPLIES_KEPT } from "./reply-text";

/** They differ in every reply and say nothing about the data. */
const READ_STAMPS = new Set(["syncedAt", "generatedAt", "serverTime", "readBoundary", "fileObservation"]);

/** Equal for two replies that would paint the same. */
export function liveSig(value: unknown): string {
  try {
    return JSON.stringify(value, (name, member) => (READ_STAMPS.has(name) ? undefined : member)) ?? "";
  } catch {
    return String(Math.random());
  }
}

/** Of the last replies: the screen and the saved reads both ask, at every tick. */
const known = createTextMemo<string>(REPLIES_KEPT);

/** A reply's text without the moment of its reading, in which alone many differ from the last. */
export function withoutSyncTime(text: string): string {
  return known(text, () => text.replace(/"syncedAt":"[^"]*"/, '"syncedAt":""'));
}

const STAMPS = /"(?:readBoundary|fileObservation)":\{[^{}]*\}|"(?:generatedAt|serverTime)":"[^"]*"/g;

/** Also without `readBoundary` and its like. Only for two replies of one address, whose figures are not combined with others. */
export function withoutObservation(text: string): string {
  return withoutSyncTime(text).replace(STAMPS, "");
}
