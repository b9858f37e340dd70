/**
 * What a closed screen goes on sending by itself, one write at a time, and has not put into the outbox yet. The chip counts it,
 * signing out asks about it, and «Очередь на устройстве» lists it.
 */
export interface KeptDraft {
  /** Unique among all screens. */
  key: string;
  title: string;
  /** What was typed, as a person would say it. */
  details: string;
  /** Why it does not go by itself. */
  trouble?: string;
  /** Leads to where it was typed, with the values in it. */
  open(): unknown;
}

const kept = new Map<string, readonly KeptDraft[]>();

export const keptDrafts = (): readonly KeptDraft[] => [...kept.values()].flat();

/** All of one source, a record or a screen; an empty list once everything has left. */
export function keepDrafts(source: string, drafts: readonly KeptDraft[]): void {
  if (!drafts.length && !kept.has(source)) return;
  if (drafts.length) kept.set(source, drafts);
  else kept.delete(source);
  dispatchEvent(new CustomEvent("tarkel:outbox-status", { detail: {} }));
}
