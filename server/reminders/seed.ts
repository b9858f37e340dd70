// One of each kind, for two of the sign-ins.

import { DAY_MS } from "../../lib/durations";
import type { World } from "../ground/world";
import { randomFor } from "../seed/random";
import type { Reminder } from "./records";
import { nextAfter } from "./schedule";

/**
 * Negative because the offset is UTC minus local time: UTC+3 gives -180.
 */
const MOSCOW_OFFSET_MIN = -180;

const BLANK = { timeHm: "", weekday: null, monthDay: null, intervalMin: null, countLeft: null };

/**
 * Weekday 4 is a Friday, and day 31 falls on the last day of a shorter month.
 */
const EXAMPLES: (Partial<Reminder> & Pick<Reminder, "kind" | "text">)[] = [
  { kind: "once", text: "Позвонить в типографию" },
  { kind: "daily", text: "Сверить кассу с чеками", timeHm: "21:30" },
  { kind: "weekly", text: "Собрать график на неделю", timeHm: "12:00", weekday: 4, countLeft: 6 },
  { kind: "monthly", text: "Оплатить аренду", timeHm: "10:30", monthDay: 31 },
  { kind: "interval", text: "Проверить точки", intervalMin: 120, enabled: false },
];

export function seedReminders({ accounts, startedAt }: World): Reminder[] {
  const owners = accounts.filter(({ login }) => login === "manager" || login === "owner");
  return owners.flatMap((owner) => {
    const random = randomFor(`${owner.login} reminders`);
    return EXAMPLES.map((example) => {
      const id = Array.from({ length: 24 }, () => random.between(0, 15).toString(16)).join("");
      // The order matters: an example's own fields come last, so the interval's `enabled: false`
      // wins over the default, and `countLeft: 6` over null.
      const reminder = { ...BLANK, tzOffsetMin: MOSCOW_OFFSET_MIN, enabled: true, isOver: false, ...example };
      // `nextAfter` does not serve a single one, which is set for a day after the start.
      const nextAt = example.kind === "once" ? startedAt + DAY_MS : nextAfter(reminder, startedAt);
      return { ...reminder, id, owner, nextAt, createdAt: startedAt - 9 * DAY_MS };
    });
  });
}
