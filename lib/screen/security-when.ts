import { parseTimestamp } from "../domain/dates";

/** In the device's zone, not a city's: a person compares it with their own day. A stamp without a zone is UTC. */
export function securityWhen(stamp?: string): string {
  if (!stamp) return "—";
  const moment = parseTimestamp(stamp);
  if (!moment) return stamp;
  return moment.toLocaleString("ru-RU", { day: "2-digit", month: "short", hour: "2-digit", minute: "2-digit" });
}
