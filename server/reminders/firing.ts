/*
 * Sends a notice for a reminder that has come due, then moves the reminder to its next time or
 * switches it off. `run` goes through the world's reminders and hands the enabled, due ones to
 * `fire`. That function changes the stored record in place, so the next run sees the new time.
 */
import type { DueWork } from "../ground/due-work";
import { notify, settleNotice } from "../ground/notifications";
import { isStaff } from "../ground/rights";
import type { Author } from "../ground/world";
import { type Reminder, remindersOf } from "./records";
import { nextAfter } from "./schedule";

export const firingKey = ({ id }: Reminder) => `reminder ${id}`;

/** However many firings were missed, the person hears of it once. */
function fire(author: Author, reminder: Reminder): void {
  const { id, owner, text, kind, countLeft, nextAt } = reminder;
  // What repeats would count once for each day on which nobody has read it.
  settleNotice(author.world, firingKey(reminder));
  notify(author, {
    kind: "reminder",
    values: { text },
    city: null,
    route: "settings",
    entityId: `reminder:${id}`,
    audience: isStaff,
    to: { id: owner.id },
    key: firingKey(reminder),
  });
  // Comes before the check for 0 below: a count of 1 becomes 0 and ends the reminder.
  if (countLeft !== null) reminder.countLeft = countLeft - 1;
  reminder.isOver = kind === "once" || reminder.countLeft === 0;
  reminder.enabled = !reminder.isOver;
  // An interval of 45 minutes that was due at 12:00 but runs at 13:40 goes on at 14:15.
  if (reminder.enabled) reminder.nextAt = nextAfter(reminder, author.world.now(), nextAt);
}

export const firing: DueWork = {
  name: "personal reminders",
  everyMs: 0,
  run(author) {
    const now = author.world.now();
    for (const reminder of remindersOf(author.world))
      if (reminder.enabled && reminder.nextAt <= now) fire(author, reminder);
  },
};
