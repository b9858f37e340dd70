import { formatNumber } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import type { Tone } from "../../lib/screen/look/tone";
import { decadeFulfilTone } from "./month/model";

/** Rounded, and 0 of a whole that is nothing or a loss. */
export function wholePercent(part: number, whole: number): number {
  return planReached(part, whole) ?? 0;
}

/** «67», «−12»: the same, to stand before a per cent sign. */
export function percentText(part: number, whole: number): string {
  return formatNumber(wholePercent(part, whole));
}

/** The hue in which the fulfilment of a plan is shown. */
export function fulfilmentHue(percent: number): Tone {
  const tone = decadeFulfilTone(percent);
  return tone === "ok" ? "good" : tone;
}
