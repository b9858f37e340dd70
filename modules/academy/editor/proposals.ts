/**
 * What was typed into a form and then not accepted. It leaves the outbox, where it would hold back every later change of
 * the course, and stays on the device until it is saved again or thrown away.
 */
import type { Host } from "../../../contracts/host";
import { actorRefOf } from "../../../lib/domain/identity";
import { durableKeys, readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asNumber, asRecord, asText, parseJson } from "../../../lib/parse";
import type { FollowedWrite } from "../../../lib/screen/follow";
import { type ContentKind, isContentKind, type Values } from "./forms";

export interface Proposal {
  key: string;
  kind: ContentKind;
  values: Values;
  /** The server's words. */
  message: string;
  /** In which they were made. */
  order: number;
}

const PREFIX = "tarkel:academy:unsent:";

/** "lesson" of "/api/academy/admin/lesson". */
export function kindOf({ path }: Pick<FollowedWrite, "path">): string {
  return path.split("/").at(-1) ?? "";
}

export function titleOf({ title, text }: Values): string {
  return asText(title) || asText(text);
}

export function createProposals({ state }: Pick<Host, "state">) {
  const prefix = () => `${PREFIX}${state.profile ? actorRefOf(state.profile) : ""}:`;

  function keep(write: FollowedWrite, message: string, order: number): boolean {
    const kind = kindOf(write);
    if (!isContentKind(kind) || write.body.delete === true) return true;
    const { key, body: values } = write;
    return writeDurable(prefix() + key, JSON.stringify({ key, kind, values, message, order })).stored;
  }

  return {
    restore: () => restoreDurable(PREFIX),

    list(): Proposal[] {
      const kept = durableKeys(prefix()).flatMap((name) => {
        const { key, kind, values, message, order } = asRecord(parseJson(readDurable(name)));
        const fields = { key: asText(key), values: asRecord(values), message: asText(message), order: asNumber(order) };
        return isContentKind(kind) ? [{ kind, ...fields }] : [];
      });
      return kept.sort((one, other) => one.order - other.order);
    },

    drop: (key: string) => void writeDurable(prefix() + key, null),

    /** Only what is safe here may leave the outbox. */
    async takeOver(refused: FollowedWrite & { state: "refused" }): Promise<void> {
      if (keep(refused, refused.message, Date.now())) await globalThis.TarkelPWA?.discardRejected(refused.entry);
    },
  };
}
