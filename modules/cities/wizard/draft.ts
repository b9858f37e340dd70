// The new city that somebody has begun. With a team it may not wait in the outbox, so the form itself is kept.
import type { CityCreateBody } from "../../../contracts/cities";
import { isRecord } from "../../../lib/parse";
import type { TeamMember } from "../team/member";

interface CityDraft {
  body: CityCreateBody;
  members: readonly TeamMember[];
  /** Whose it is. */
  actor: string;
}

const KEY = "city.create";

export function createDrafts() {
  let kept: CityDraft | undefined;

  return {
    /** Until the page goes. */
    keep(draft: CityDraft): void {
      kept = draft;
    },
    /** Also on the device, for as long as the cities that were read there. Answers whether it is there. */
    async store(draft: CityDraft): Promise<boolean> {
      kept = draft;
      const engine = globalThis.TarkelOfflineOperations;
      if (!engine) return false;
      try {
        const reads = (await engine.snapshots()).filter(({ domain }) => domain === "cities");
        await engine.saveDraft(KEY, draft, Math.max(0, ...reads.map(({ expiresAt }) => expiresAt)));
        return true;
      } catch {
        return false;
      }
    },
    async find(actor: string): Promise<CityDraft | undefined> {
      const draft = kept ?? (await globalThis.TarkelOfflineOperations?.getDraft(KEY).catch(() => undefined));
      return isRecord(draft) && draft.actor === actor && draft.body ? (draft as unknown as CityDraft) : undefined;
    },
    async drop(): Promise<void> {
      kept = undefined;
      await globalThis.TarkelOfflineOperations?.saveDraft(KEY, {}, Date.now() + 60_000).catch(() => undefined);
    },
  };
}
