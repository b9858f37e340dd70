// Personal reminders without a network: loaded by the settings' tab, and by the outbox itself when such a write waits.
import type { DomainHooks } from "../../contracts/outbox";
import type { ReminderOffline } from "../../contracts/reminders";
import { defineEntry } from "../../lib/define-entry";
import { acting } from "./reminders/acting";
import { enqueueReminder, verifyReminder } from "./reminders/commands";
import { readReminders } from "./reminders/read";
import { savedList } from "./reminders/snapshot";

const hooks: DomainHooks = { verify: verifyReminder };
const offline: ReminderOffline = {
  readReminders,
  savedReminders: () => savedList(acting()),
  enqueueReminder,
};

export default defineEntry({
  offersQuietly: ["reminderOutboxHooks", "reminderOffline"],
  mount: () => ({ reminderOutboxHooks: async () => hooks, reminderOffline: async () => offline }),
});
