// Reads the conditions of a duel out of a request, in any of the forms' spellings.
import type { DuelConditions, StakeMode } from "../../contracts/arena";
import { MINUTE_MS } from "../../lib/durations";
import { asText } from "../../lib/parse";
import { readChoice, readText, readTime, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import type { City } from "../ground/world";
import { businessDate, momentOn } from "../workday/days";
import type { TimeWindow } from "./duel";

const MAX_STAKE = 1_000_000;
/**
 * These bounds are checked twice: on a duration sent as a number, and on the length worked out
 * from clock times.
 */
const [SHORTEST_MINUTES, LONGEST_MINUTES] = [15, 720];

export function readStakeAmount(value: unknown): number {
  return readWhole(value, "Ставка", 1, MAX_STAKE);
}

/**
 * Undefined, null and an empty string count as not given, but 0 counts as given. A stakePercent of
 * 0 therefore implies a percentage stake and then meets the lower bound of 1, instead of quietly
 * turning into a fixed stake.
 */
function isGiven(value: unknown): boolean {
  return (value ?? "") !== "";
}

/** A mode that is not named follows from what was sent. */
export function readConditions(body: Body): DuelConditions {
  const percent = body.stakePercent ?? body.participantAStakePercent;
  // When neither participant's percentage is sent, the two compare as equal, so forms with a
  // single stakePercent pass.
  if (asText(body.participantAStakePercent) !== asText(body.participantBStakePercent)) {
    throw new Refusal(400, "Процент ставки должен быть одинаковым у обоих участников");
  }
  const impliedStake: StakeMode = isGiven(percent) ? "percentage" : "fixed";
  const stakeMode = readChoice(body.stakeMode ?? impliedStake, "Тип ставки", ["fixed", "percentage"]);
  const impliedMode = isGiven(body.durationMinutes) ? "timed" : "day";
  const duelMode = readChoice(body.duelMode ?? impliedMode, "Период", ["day", "timed"]);
  // Fields of the mode not chosen are neither checked nor kept: a percentage stake stores a
  // stakeAmount of 0, and a day duel a null duration, whatever the request held.
  return {
    stakeMode,
    stakeAmount: stakeMode === "fixed" ? readStakeAmount(body.stakeAmount) : 0,
    stakePercent: stakeMode === "percentage" ? readWhole(percent, "Процент ставки", 1, 100) : 0,
    duelMode,
    durationMinutes:
      duelMode === "timed" ? readWhole(body.durationMinutes, "Длительность", SHORTEST_MINUTES, LONGEST_MINUTES) : null,
    metric: "total_revenue",
    wagerComment: readText(asText(body.wagerComment).trim(), "Комментарий", 160),
  };
}

export function readCityConditions(body: Body): DuelConditions {
  const metric = readChoice(body.metric, "Метрика", ["total_revenue", "revenue_per_exit"]);
  // The metric has to overwrite the total_revenue that readConditions sets, so the spread comes
  // first.
  return { ...readConditions(body), metric };
}

function readMoment(value: unknown, city: City, date: string): number | undefined {
  if (!isGiven(value)) return undefined;
  return momentOn(city, date, readTime(value));
}

/** The conditions of photographers of one city, whose window may be named by the clock. */
export function readLocalConditions(
  body: Body,
  city: City,
  date: string,
): { conditions: DuelConditions; window?: TimeWindow } {
  const start = readMoment(body.startLocal, city, date);
  const end = readMoment(body.endLocal, city, date);
  // A named end outweighs any duration sent with it. The duration is blanked here and worked out
  // again from the window below.
  const conditions = readConditions(end === undefined ? body : { ...body, durationMinutes: null });
  // A start without an end or a duration makes no window and is dropped. A duration alone makes
  // none either: course.ts sets the window once all sides have confirmed.
  if (end === undefined && (start === undefined || !conditions.durationMinutes)) return { conditions };

  const now = city.world.now();
  const from = start ?? now;
  const to = end ?? from + (conditions.durationMinutes ?? 0) * MINUTE_MS;
  // Part minutes round up: from 14:00:30 to 14:15:00 is 14.5 minutes, counted as 15 and accepted.
  // An end before the start gives a negative length, which the lower bound refuses.
  const durationMinutes = Math.ceil((to - from) / MINUTE_MS);
  if (date !== businessDate(city)) throw new Refusal(409, "Заруба по времени идёт только в текущий рабочий день");
  if (to <= now) throw new Refusal(409, "Время зарубы уже прошло. Выбери другое");
  if (durationMinutes < SHORTEST_MINUTES || durationMinutes > LONGEST_MINUTES) {
    throw new Refusal(400, "Длительность должна быть от 15 минут до 12 часов");
  }
  return { conditions: { ...conditions, duelMode: "timed", durationMinutes }, window: { from, to } };
}
