// The tabs of one device share the session cookie, so each has to know when another one is replacing it.
import { newClientKey } from "../../lib/net/client-key";
import { asRecord, asText } from "../../lib/parse";

export type CompleteWrite = (accepted: boolean) => void;

export interface CredentialChannel {
  announce(actor: string): CompleteWrite;
  /** `begin` gives nothing for a write that is not this tab's business. */
  listen(begin: (actor: string) => CompleteWrite | undefined): void;
}

/** A tab that is closed in the middle of its write never reports the end. */
const ABANDONED_AFTER_MS = 30_000;

export function openCredentialChannel(): CredentialChannel {
  // An old browser has no channel, and must start all the same.
  const channel = "BroadcastChannel" in globalThis ? new BroadcastChannel("tarkel:credential-writes") : undefined;
  return {
    announce(actor) {
      const id = newClientKey();
      channel?.postMessage({ id, actor });
      return (accepted) => channel?.postMessage({ id, accepted });
    },
    listen(begin) {
      const running = new Map<unknown, CompleteWrite | undefined>();
      function end(id: unknown, accepted: boolean): void {
        running.get(id)?.(accepted);
        running.delete(id);
      }
      channel?.addEventListener("message", ({ data }) => {
        const { id, actor, accepted } = asRecord(data);
        if (actor === undefined) return end(id, accepted === true);
        running.set(id, begin(asText(actor)));
        setTimeout(() => end(id, false), ABANDONED_AFTER_MS);
      });
    },
  };
}
