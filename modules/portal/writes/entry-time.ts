// When the check or the sale in an open dialog was put in. A phone can wake in the morning with last night's.
import type { Host } from "../../../contracts/host";
import { dayAndMonth } from "../../../lib/domain/calendar";
import { serverNow } from "../../../lib/net/server-clock";
import { earlierDayOf } from "./send";

export function createEntryTime(host: Host) {
  let enteredAt = 0;
  /** The entry of which the person has been told that it is an earlier day's. */
  let toldOf = 0;

  return {
    /** Something was typed or chosen. */
    touch(at = serverNow()): void {
      enteredAt = at;
    },
    enteredAt: () => enteredAt,
    /** That day's name, once for each entry: whoever then goes on means it. */
    earlierDayToTell(): string | undefined {
      const date = earlierDayOf(host, { source_event_at: new Date(enteredAt).toISOString() });
      if (!date || toldOf === enteredAt) return undefined;
      toldOf = enteredAt;
      return dayAndMonth(date);
    },
    /** The moment that the write names: now, unless it is meant for the earlier day. */
    moment: () => (toldOf === enteredAt ? enteredAt : serverNow()),
  };
}
