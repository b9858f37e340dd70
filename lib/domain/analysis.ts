import { nameKey } from "./checks";

/** By this the analysis groups people and points, which the shifts know by their typed names. */
export function analysisKey(name: string | null | undefined): string {
  return nameKey(name).replace(/\s+/g, " ") || "-";
}
