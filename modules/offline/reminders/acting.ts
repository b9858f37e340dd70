import { accessFence } from "../outbox/fence";
import { canWriteReminders, reminderScope } from "../outbox/rights";

export const REMINDERS_PATH = "/api/reminders";
export const ACCOUNT_CHANGED = "Аккаунт изменился";

export interface Acting {
  actorRef: string;
  personalScope: string;
  /** The same person is still acting under the same account, with the same access. */
  holds(): boolean;
}

/** Captured before an operation's first wait and asked after every one. */
export function acting(actor?: string): Acting {
  const fence = accessFence(actor);
  const personalScope = reminderScope();
  const holds = () => fence.holds() && canWriteReminders() && reminderScope() === personalScope;
  return { actorRef: fence.actor, personalScope, holds };
}
