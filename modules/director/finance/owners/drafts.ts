// What is typed into the pay-in forms belongs to one person and one month, and lives as long as the page.
import type { Finance } from "../context";

export interface PayInDraft {
  amount: string;
  comment: string;
  file?: File;
  /** Under the form. */
  problem: string;
  /** From the question until the month is read again. */
  isRunning: boolean;
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts({ actor, director }: Finance) {
  const drafts = new Map<string, PayInDraft>();
  const owner = () => JSON.stringify([actor(), director.month()]);
  return {
    owner,
    of(partner: string): PayInDraft {
      const key = `${owner()} ${partner}`;
      const draft = drafts.get(key) ?? { amount: "", comment: "", problem: "", isRunning: false };
      drafts.set(key, draft);
      return draft;
    },
    hasText: () =>
      [...drafts].some(([key, draft]) => key.startsWith(owner()) && (draft.amount || draft.comment || draft.file)),
  };
}
