import type { OutboxChange, OutboxEntry, WriteEnding } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { asRecord, asText } from "../../../lib/parse";
import { actingRef } from "./fence";
import { isScopedKind } from "./kinds";
import { OFFLINE, refreshChip } from "./state";
import { noteChange } from "./stillness";

/** All tabs share the outbox and any of them may send a write, so the tab that made it must hear what became of it. */
let otherTabs: BroadcastChannel | undefined;

export function hearOtherTabs(): void {
  if (otherTabs || !globalThis.BroadcastChannel) return;
  otherTabs = new BroadcastChannel("tarkel-outbox-v1");
  otherTabs.onmessage = ({ data }) => {
    // Whoever hears of it below looks at once, perhaps before the other channel has said anything.
    noteChange();
    const { actorRef, type, detail } = asRecord(data);
    if (OFFLINE.paused || !actorRef || actorRef !== actingRef()) return;
    dispatchEvent(new CustomEvent(asText(type), { detail }));
    refreshChip();
  };
}

function announce(type: keyof WindowEventMap, detail: object): void {
  dispatchEvent(new CustomEvent(type, { detail }));
  try {
    otherTabs?.postMessage({ actorRef: actingRef(), type, detail });
  } catch {
    // They learn it from their next live tick.
  }
}

export function notifyQueueChanged(detail: OutboxChange): void {
  const { kind } = detail;
  if (!isScopedKind(kind)) announce("tarkel:pwa-outbox-changed", detail);
  else if (kind !== "hiring-create") announce("tarkel:offline-actions-outbox-changed", detail);
  if (kind === "hiring-create" || kind === "hiring-command") announce("tarkel:hiring-outbox-changed", detail);
}

export function describeEntry({ body, meta }: OutboxEntry): OutboxChange {
  return { kind: meta.kind, operation: body.offlineOperation, city: body.city, entityId: meta.entityId };
}

type OwnedWrite = Pick<OutboxEntry, "actorRef" | "body" | "meta">;

function endingOf({ actorRef, body, meta }: OwnedWrite): WriteEnding {
  return { kind: meta.kind, actorRef, clientKey: asText(body.clientKey ?? body.client_key), body };
}

export function announceConfirmed(entry: OwnedWrite, receipt: Reply): void {
  announce("tarkel:offline-actions-confirmed", { ...endingOf(entry), receipt });
}

export function announceRemoved(entry: OutboxEntry): void {
  announce("tarkel:offline-actions-removed", endingOf(entry));
}
