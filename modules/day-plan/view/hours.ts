// How long a row works, and over which hours each point is covered.
import { parseTimeInput } from "../../../lib/domain/typed-time";
import { twoDigits } from "../../../lib/text";
import { inLowerCase } from "./parts";

const DAY_MINUTES = 1440;

/** A row's point and times as they stand in its fields. */
interface Outing {
  id: string;
  point: string;
  start: string;
  end: string;
}

interface PointGroup {
  name: string;
  ids: string[];
  label: string;
  /** Rows without a usable time. */
  unknown: number;
}

type Interval = [start: number, end: number];

/**
 * Needs the fixed five-character form: "09:15" gives 9 * 60 + 15 = 555. Raw typed text must go
 * through parseTimeInput first.
 */
function minutesOf(time: string): number {
  return Number(time.slice(0, 2)) * 60 + Number(time.slice(3));
}

/** In minutes from the day's midnight; an end before its start lies in the next day. */
function intervalOf(typedStart: string, typedEnd: string): Interval | undefined {
  const [start, end] = [parseTimeInput(typedStart), parseTimeInput(typedEnd)];
  // Unreadable, empty and equal times all end here, so an interval returned has a length above
  // zero.
  if (!start || !end || start === end) return undefined;
  // Padded times sort as text in clock order, so comparing the strings is enough. 22:00 to 02:30
  // becomes 1320 to 150 + 1440 = 1590.
  return [minutesOf(start), minutesOf(end) + (end < start ? DAY_MINUTES : 0)];
}

/**
 * Called once intervalOf has found nothing. Null means unreadable text and an empty string means
 * nothing typed, so null is tested first. If both times are present, equality is the one cause
 * left.
 */
function whatIsMissing(start: string | null, end: string | null): string {
  if (start === null || end === null) return "Проверьте время";
  if (!start) return end ? "Укажите начало" : "Время не указано";
  return end ? "Начало совпадает с окончанием" : "Укажите окончание";
}

export function durationInfo(start: string, end: string): { label: string; missing: boolean } {
  const interval = intervalOf(start, end);
  if (!interval) return { label: whatIsMissing(parseTimeInput(start), parseTimeInput(end)), missing: true };
  const length = interval[1] - interval[0];
  const [hours, minutes] = [Math.floor(length / 60), length % 60];
  // A zero part is dropped: 300 minutes read «5 ч», 30 read «30 мин».
  const label = [hours && `${hours} ч`, minutes && `${minutes} мин`].filter(Boolean).join(" ");
  // An end at midnight exactly already belongs to the next day: 19:00 to 0 ends at 1440.
  return { label: interval[1] >= DAY_MINUTES ? `${label} · до следующего дня` : label, missing: false };
}

/**
 * Sorting by start means an interval can touch only the last one joined. The copy keeps the
 * caller's order, and the pushed pairs are new, so extending one leaves the input alone.
 */
function merged(intervals: readonly Interval[]): Interval[] {
  const joined: Interval[] = [];
  for (const [start, end] of [...intervals].sort((one, other) => one[0] - other[0])) {
    const last = joined.at(-1);
    // Touching ends count as joined. The maximum matters when an interval lies inside the previous
    // one, whose later end would otherwise be cut short.
    if (last && start <= last[1]) last[1] = Math.max(last[1], end);
    else joined.push([start, end]);
  }
  return joined;
}

/**
 * Wraps past midnight: 1560 minutes give hour 26, shown as «02:00 (+1 день)».
 */
function clockText(minutes: number): string {
  const time = `${twoDigits(Math.floor(minutes / 60) % 24)}:${twoDigits(minutes % 60)}`;
  return minutes >= DAY_MINUTES ? `${time} (+1 день)` : time;
}

/** In the order of first appearance, each under its main name or else its first spelling. */
export function pointGroups(outings: readonly Outing[], mainNames?: ReadonlyMap<string, string>): PointGroup[] {
  const groups = new Map<string, { name: string; members: Outing[] }>();
  for (const outing of outings) {
    const typed = outing.point.trim() || "Без точки";
    // The main name is resolved before grouping, so an alias and its point share a group. Keys are
    // in lower case, while the name shown is the one that opened the group.
    const name = mainNames?.get(inLowerCase(typed)) ?? typed;
    const group = groups.get(inLowerCase(name)) ?? { name, members: [] };
    group.members.push(outing);
    groups.set(inLowerCase(name), group);
  }
  return [...groups.values()].map(({ name, members }) => {
    // Rows without an interval keep their id in the group and are counted as the difference in
    // lengths.
    const intervals = members.map(({ start, end }) => intervalOf(start, end)).filter((found) => found !== undefined);
    const label = merged(intervals).map((interval) => interval.map(clockText).join("–"));
    return {
      name,
      ids: members.map(({ id }) => id),
      label: label.join(", ") || "Время не указано",
      unknown: members.length - intervals.length,
    };
  });
}
