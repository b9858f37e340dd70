import type { OutboxEntry } from "./outbox";

/** The offline shell and its outbox. Not built yet: its block runs on a stand-by, and the outbox counts as empty. */
export interface OfflineShell {
  bind?(bridge: object): unknown;
  PWA?: { paused?: boolean };
  pwaActorRef?(): string;
  pwaAccessEpoch?(): number;
  pwaRefreshChip?(): unknown;
  pwaHiringForgetIdentity?(): Promise<void>;
  pwaActionsSnapshot?(): Promise<{ pending: OutboxEntry[] }>;
}

declare global {
  var TarkelPWA: OfflineShell | undefined;
}
