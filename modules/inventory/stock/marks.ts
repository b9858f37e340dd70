/*
 * Translates the tone names of the domain tables into those of the screen, and finds the label and
 * tone under which a stock condition is shown.
 */
import type { Tone as StatusTone } from "../../../lib/domain/staff-tables";
import { INV_STATUS_MAP } from "../../../lib/domain/stock-tables";
import type { Tone } from "../../../lib/screen/look/tone";

const TONES: Readonly<Record<StatusTone, Tone>> = {
  green: "good",
  amber: "warn",
  red: "bad",
  blue: "info",
  muted: "muted",
};

export const toneOf = (tone: StatusTone): Tone => TONES[tone];

/** A condition that the client does not know shows as working. */
export function statusOf(code: string): { code: string; label: string; tone: Tone } {
  // An unknown code takes the whole `working` entry, so the code handed back may differ from the
  // one passed in.
  const status = INV_STATUS_MAP[code] ?? INV_STATUS_MAP.working;
  return { code: status?.code ?? code, label: status?.label ?? code, tone: toneOf(status?.tone ?? "muted") };
}
