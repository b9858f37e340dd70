import { twoDigits } from "../text";

const TYPED_TIMES = [/^(\d{1,2})(?:\s*[:.,]\s*|\s+)(\d{2})$/, /^(\d{1,2})(\d{2})$/, /^(\d{1,2})$/];

/** "HH:MM"; empty for no time; null for a text that is no time. */
export function parseTimeInput(typed: string): string | null {
  const text = typed.trim();
  if (!text) return "";
  const [, hour, minutes = "00"] = TYPED_TIMES.map((form) => form.exec(text)).find(Boolean) ?? [];
  if (hour === undefined || Number(hour) > 23 || Number(minutes) > 59) return null;
  return `${twoDigits(Number(hour))}:${minutes}`;
}
