import { closuresOf } from "../director/records";
import type { World } from "../ground/world";

/** Closes the month of this date, whatever would stand in the way, and answers how a write into it is refused. */
export function lockMonth(world: World, date: string): string {
  closuresOf(world).set(date.slice(0, 7), { closedAt: world.now(), closedBy: "" });
  return `Месяц ${date.slice(5, 7)}.${date.slice(0, 4)} закрыт — открыть его в «Дир» может только владелец или Зорвика`;
}
