// The tests that replies and the journal share.

export function isPrincipal(value: unknown): value is string {
  return typeof value === "string" && /^(a:[0-9a-f]{32}|tg:[1-9]\d*)$/.test(value);
}

export function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

export function isCity(value: unknown): value is string {
  return isText(value) && value !== "all";
}

export function isInstant(value: unknown): value is string {
  return typeof value === "string" && Number.isFinite(Date.parse(value));
}

export function isOneOf<const Choice>(value: unknown, ...choices: Choice[]): value is Choice {
  return choices.some((choice) => choice === value);
}

export function demand(holds: unknown, problem: string): asserts holds {
  if (!holds) throw new Error(problem);
}

/** The full stop that a message lacks before the next sentence. */
export function stopAfter(message: string): string {
  return /[^.!?]$/.test(message) ? "." : "";
}
