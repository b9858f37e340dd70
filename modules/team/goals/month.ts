// A city's month: four replies that are shown together.
import type {
  AwardStatus,
  EarnedBonuses,
  GoalBonusRule,
  GoalPair,
  GoalProgress,
  GoalsOfMonth,
} from "../../../contracts/goals";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { sumOf } from "../../../lib/domain/money";
import { exchange, withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText, errorMessage } from "../../../lib/parse";
import { createRead, type ReadOptions } from "../../../lib/screen/read";

/**
 * Spread into queries and request bodies as it is, so the field names double as parameter names.
 * The month has the form "2026-07".
 */
export type Selection = { city: string; month: string };

interface EmployeeGoals extends GoalsOfMonth {
  rules: GoalBonusRule[];
  earned: EarnedBonuses;
  bonusStatus: AwardStatus;
}

/** All that the views and the rail are drawn from. */
export interface GoalsView extends EmployeeGoals {
  month: string;
  money(amount: number): string;
  /** The city's currency sign. */
  sign: string;
}

/**
 * A negative target becomes 0, and 0 is what the views treat as no plan. `pct` is kept as sent, so
 * it may pass 100; `goalsBar` limits it for drawing.
 */
function parseProgress(value: unknown): GoalProgress {
  const { actual, target, pct, hit } = asRecord(value);
  return { actual: asNumber(actual), target: Math.max(0, asNumber(target)), pct: asNumber(pct), hit: Boolean(hit) };
}

function parsePair({ sbor, exits }: Record<string, unknown>): GoalPair {
  return { sbor: parseProgress(sbor), exits: parseProgress(exits) };
}

/**
 * Unknown values fall to a default: employee, sbor, fixed. A city rule loses its employee id,
 * because an empty id is how it is matched with the city's goal later on.
 */
function parseRule(rule: Record<string, unknown>): GoalBonusRule {
  return {
    id: asText(rule.id),
    scope: rule.scope === "city" ? "city" : "employee",
    employeeId: rule.scope === "city" ? "" : asText(rule.employeeId),
    metric: rule.metric === "exits" ? "exits" : "sbor",
    rewardKind: rule.rewardKind === "percent" ? "percent" : "fixed",
    reward: asNumber(rule.reward),
    enabled: Boolean(rule.enabled),
    month: asText(rule.month),
  };
}

/**
 * Expects the replies already merged into one: the month itself plus `rules`, `earned` and
 * `bonusStatus`. The rules lie one level deeper because their whole reply is kept under that name.
 * An empty reply gives zeros and empty lists, which the screen uses before it has data.
 */
export function parseGoals(reply: Reply): EmployeeGoals {
  const [earned, status] = [asRecord(reply.earned), asRecord(reply.bonusStatus)];
  const person = ({ employeeId, name }: Record<string, unknown>) => ({
    employeeId: asText(employeeId),
    name: asText(name) || "—",
  });
  return {
    city: parsePair(asRecord(reply.city)),
    employees: asRecords(reply.employees).map((row) => ({ ...person(row), ...parsePair(row) })),
    rules: asRecords(asRecord(reply.rules).rules).map(parseRule),
    earned: {
      employees: asRecords(earned.employees).map((row) => ({ ...person(row), bonus: asNumber(row.bonus) })),
      cityBonus: asNumber(earned.cityBonus),
      total: asNumber(earned.total),
    },
    bonusStatus: {
      awarded: asNumber(status.awarded),
      total: asNumber(status.total),
      awardedAt: asText(status.awardedAt) || null,
    },
  };
}

/** What an award would put into the payroll. */
export function payableOf({ earned }: EmployeeGoals): number {
  // The city's bonus is for reference and is left out: people with 500 and 300 beside a city bonus
  // of 1000 make 800.
  return sumOf(earned.employees, ({ bonus }) => bonus);
}

export function createMonthRead(
  host: Host,
  chosen: Selection,
  showing: Pick<ReadOptions<EmployeeGoals>, "paint" | "notice">,
) {
  /** One that the server refuses counts as empty; a lost line fails the whole month. */
  async function alongside(signal: AbortSignal): Promise<Reply> {
    // A refusal turns into undefined, which `parseGoals` reads as empty. An exception from the
    // exchange is not caught here and reaches the handler around the three requests.
    async function side(name: string): Promise<Reply | undefined> {
      const { reply } = await exchange(host.transport, withQuery(`/api/goals/${name}`, chosen), {
        cache: "no-store",
        signal,
      });
      return reply.ok ? reply : undefined;
    }
    try {
      // The names and the variables on the left are paired by position, so reorder them together.
      // The requests run side by side, and one that throws fails them as a group.
      const [rules, earned, bonusStatus] = await Promise.all(["bonus-rules", "bonus", "bonus-status"].map(side));
      return { ok: true, rules, earned, bonusStatus };
    } catch (error) {
      // The error is handed on as an ordinary reply with `ok` false, for `complete` to raise.
      return { ok: false, error: errorMessage(error, "Ошибка загрузки целей") };
    }
  }

  return createRead(host, {
    ...showing,
    // With no city chosen there is no address, and so nothing to ask for.
    url: () => (chosen.city ? withQuery("/api/goals", chosen) : undefined),
    bare: true,
    alongside,
    // Throws when the side replies are lacking or failed, so that a month is not shown as having
    // no rules merely because the connection broke. The side replies are spread last and win over
    // fields of the same name.
    async complete(reply, _signal, sides) {
      if (!sides?.ok) throw new Error(sides?.error);
      return { ...reply, ...sides };
    },
    parse: parseGoals,
    failure: "Не удалось загрузить цели",
  });
}
