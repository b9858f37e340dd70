// What is typed under each photo. It stays on the device until the server has confirmed that it was said.
import type { GalleryBaseline } from "../../../../contracts/galleries";
import type { Host } from "../../../../contracts/host";
import { warnOnFailure } from "../../../../lib/async";
import { asRecord } from "../../../../lib/parse";
import { type FollowedWrite, followWrite } from "../../../../lib/screen/follow";

export interface Draft {
  body: string;
  /** The review as it was when the text was begun. Without one, the answer stands on the present review. */
  baseline?: GalleryBaseline;
  expiresAt: number;
  /** The command that carries exactly this text. */
  sent?: { key: string; resolved: boolean };
}

export const draftKey = (galleryId: string, photoId: string) => `gallery-reply:${galleryId}:${photoId}`;

function isDraft(value: unknown): value is Draft {
  const { body, expiresAt } = asRecord(value);
  return typeof body === "string" && typeof expiresAt === "number";
}

interface Listener {
  /** A draft has come from the device, or was dropped. */
  changed(key: string): void;
  /** The server has refused an answer, and its text is a draft again. */
  refused(message: string): void;
}

export function createDrafts(host: Pick<Host, "signal">, { changed, refused }: Listener) {
  const drafts = new Map<string, Draft | undefined>();

  async function put(key: string, draft: Draft): Promise<void> {
    drafts.set(key, draft);
    await globalThis.TarkelOfflineOperations?.saveDraft(key, draft, draft.expiresAt);
  }

  /** In the queue it would hold back every later answer of its gallery. */
  async function takeBack({ message, entry }: Extract<FollowedWrite, { state: "refused" }>): Promise<void> {
    if (await globalThis.TarkelPWA?.discardRejected(entry)) refused(message);
  }

  /** Confirmed, the text is gone. Refused or removed, it stays, freed of the baseline that it failed on. */
  function follow(key: string, sentKey: string): void {
    followWrite(host, sentKey, (write) => {
      const { state } = write;
      if (state === "refused")
        return warnOnFailure("[galleries] a refused answer stays in the queue", () => takeBack(write));
      const draft = drafts.get(key);
      if (draft?.sent?.key !== sentKey) return;
      const { body, expiresAt, sent } = draft;
      const next = { body: state === "confirmed" ? "" : body, expiresAt, sent: state === "waiting" ? sent : undefined };
      warnOnFailure("[galleries] a draft was not settled", () => put(key, next));
      if (state === "confirmed") changed(key);
    });
  }

  async function restore(key: string): Promise<void> {
    if (drafts.has(key)) return;
    drafts.set(key, undefined);
    const stored = await globalThis.TarkelOfflineOperations?.getDraft(key);
    if (!isDraft(stored) || drafts.get(key)) return;
    drafts.set(key, stored);
    if (stored.sent) follow(key, stored.sent.key);
    changed(key);
  }

  addEventListener("tarkel:offline-access-paused", () => drafts.clear(), { signal: host.signal });
  return { get: (key: string) => drafts.get(key), put, follow, restore };
}
