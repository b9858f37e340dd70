/*
 * Turns a lead's status into a screen tone through its colour in `LEAD_STATUS_MAP`; a status
 * without one counts as blue, so "info".
 */
import { LEAD_STATUS_MAP } from "../../../lib/domain/staff-tables";
import type { Tone } from "../../../lib/screen/look/tone";

const TONES = { blue: "info", amber: "warn", muted: "muted", red: "bad", green: "good" } as const;

export function leadTone(status: string): Tone {
  return TONES[LEAD_STATUS_MAP[status]?.tone ?? "blue"];
}
