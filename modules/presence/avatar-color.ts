/*
 * Turns a seed into one of ten fixed colours by hashing its text.
 */
import { asText } from "../../lib/parse";

const AVATAR_PALETTE = [
  "#db493f",
  "#e0823a",
  "#caa23b",
  "#5aa469",
  "#3f9d9d",
  "#4f7fd0",
  "#7a6bd1",
  "#b85ec0",
  "#c85a86",
  "#6b8a3f",
] as const;

/** One person has one colour on every device. */
export function avatarColor(seed: string | number | null | undefined): string {
  // `>>> 0` keeps the sum an unsigned 32-bit number, so the index is never negative: "ab" gives 97
  // * 31 + 98 = 3105, index 5.
  const hash = asText(seed)
    .split("")
    .reduce((sum, unit) => (sum * 31 + unit.charCodeAt(0)) >>> 0, 0);
  return AVATAR_PALETTE[hash % AVATAR_PALETTE.length] ?? AVATAR_PALETTE[0];
}
