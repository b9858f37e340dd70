import { cityWallClock } from "../../lib/domain/dates";

/** With the city's zone the day is today, and interviews that are over do not count. */
export function nextInterviewLabel(interviews: readonly { time?: string | null }[], todayIn?: string): string {
  if (!interviews.length) return "встреч нет";
  const now = todayIn ? cityWallClock(todayIn).time : "";
  const times = interviews.map((interview) => interview.time ?? "").sort();
  const next = times.find((time) => time >= now);
  return next === undefined ? "все встречи прошли" : `ближайшее в ${next || "—"}`;
}
