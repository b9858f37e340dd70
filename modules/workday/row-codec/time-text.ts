import { twoDigits } from "../../../lib/text";

/** While typing: digits and one colon. No colon is put in for the person, since that would move the caret. */
export function formatTime24Live(typed: string | null | undefined): string {
  return (typed ?? "")
    .replace(/[^\d:]/g, "")
    .replace(/:.*/, (tail) => `:${tail.replaceAll(":", "")}`)
    .slice(0, 5);
}

function readTime(typed: string | null | undefined): { hours: number; minutes: number } | undefined {
  const text = (typed ?? "").replace(/[^\d:]/g, "");
  if (!/\d/.test(text)) return undefined;
  const digits = text.slice(0, 4);
  const bare = digits.length > 2 ? [digits.slice(0, -2), digits.slice(-2)] : [digits];
  const [hours = 0, minutes = 0] = (text.includes(":") ? text.split(":") : bare).map(Number);
  return { hours, minutes };
}

/** "930" is 09:30, "9" is 09:00, "24:00" is midnight, and a text without a digit is no time. */
export function clampTime24(typed: string | null | undefined): string {
  const time = readTime(typed);
  if (!time) return "";
  const { hours, minutes } = time;
  return `${twoDigits(hours === 24 ? 0 : Math.min(hours, 23))}:${twoDigits(Math.min(minutes, 59))}`;
}

/** «2575» is a slip, and no time near it is what the person meant. */
export function isImpossibleTime(typed: string): boolean {
  const time = readTime(typed);
  return time !== undefined && (time.hours > 24 || time.minutes > 59);
}
