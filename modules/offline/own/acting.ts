import type { OutboxKind } from "../../../contracts/outbox";
import type { OwnSection } from "../../../contracts/own-offline";
import { learnNewGrant } from "../outbox/fence";

export const PATHS: Record<OwnSection, string> = { profile: "/api/my/profile", galleries: "/api/my/galleries" };

export function outbox() {
  if (!globalThis.TarkelPWA) throw new Error("Очередь не сохранена на устройстве");
  return globalThis.TarkelPWA;
}

export function sectionOf(kind: OutboxKind | undefined): OwnSection {
  return kind === "profile-edit" ? "profile" : "galleries";
}

export interface Acting {
  actorRef: string;
  personalScope: string;
  epoch: number;
  /** The same photographer is still acting as themselves, with the same access. */
  holds(): boolean;
}

/** Captured before an operation's first wait and asked after every one. */
export function acting(): Acting {
  const { accessFence, ownScope, canWriteOwn, offlineEpoch } = outbox();
  const fence = accessFence();
  const personalScope = ownScope();
  const holds = () => fence.holds() && canWriteOwn() && ownScope() === personalScope;
  return { actorRef: fence.actor, personalScope, epoch: offlineEpoch(), holds };
}

export const isDenied = ({ status }: Response) => status === 401 || status === 403;

/** It may be somebody else's by now, or one of another city. Paused, it takes no check, so it asks at once whose it is. */
export function distrustPage(): void {
  outbox().distrustIdentity();
  learnNewGrant();
}
