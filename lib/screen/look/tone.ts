/** The hues of the style sheets. Turnover is info, net good, transfer teal, shares violet, spending bad. */
export type Tone = "info" | "good" | "warn" | "bad" | "teal" | "violet" | "pink" | "copper" | "gold" | "muted";

export function toneClass(tone: Tone | false | undefined): string {
  return tone ? `tone-${tone}` : "";
}
