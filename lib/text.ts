/** The Russian form for a count: 1 чек, 2 чека, 5 чеков. */
export function pluralize(count: number, one: string, few: string, many: string): string {
  const lastTwo = Math.abs(Math.trunc(count)) % 100;
  const last = lastTwo % 10;
  if (lastTwo >= 11 && lastTwo <= 14) return many;
  if (last === 1) return one;
  return last >= 2 && last <= 4 ? few : many;
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}

/** Hours as "7:42". */
export function formatDuration(hours: number): string {
  const minutes = Math.max(0, Math.round(hours * 60)) || 0;
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}`;
}

export function fmtPct(percent: number): string {
  return `${percent.toLocaleString("ru-RU").replace("-", "−")} %`;
}

/** A stored text, trimmed. Old records spell out that they have none: "None", "null", "undefined". */
export function storedText(value: string | null | undefined): string {
  const text = (value ?? "").trim();
  return /^(?:none|null|undefined)$/i.test(text) ? "" : text;
}

/**
 * «Чек исправлен · Марья Ёлкина, 1 403 ₽». Whatever has changed a sum says whose it is and what it is now: the list may have
 * moved under the hand, and nobody else would notice.
 */
export function withSum(done: string, whose: string, sum: string): string {
  return `${done} · ${[whose.trim(), sum].filter(Boolean).join(", ")}`;
}
