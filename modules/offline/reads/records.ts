import type { SavedStartup } from "../../../contracts/state";
import type { Owner } from "./owner";

export interface SavedRead {
  /** The read scope, "|" and the normalised address. */
  id: string;
  schema: 1;
  actor: string;
  scope: string;
  title: string;
  path: string;
  context: string;
  savedAt: number;
  /** The projection, where the complete reply was not accepted. */
  data?: unknown;
  runtimeData?: unknown;
  chatHistory?: true;
  chatRoomId?: string;
  chatCatalogVersion?: number;
  /** Indexed, so that a save can judge every row without reading one. */
  ledger: [savedAt: number, bytes: number, startedAt: number];
}

/** Written under one revision and one revoke stamp; worthless once either has moved. */
export interface Stamped {
  schema: 1;
  savedAt: number;
  revision: string;
  revokeStamp: string;
}

/** The least that lets rows be shown. It never holds the profile. */
export interface SavedReadLease extends Owner, Stamped {
  id: "lease";
  lastId: string;
}

export interface StoredStartup extends Omit<SavedStartup, "portalMode">, Stamped {
  id: "startup";
  actor: string;
  scope: string;
  portalMode: true | "";
}

export interface SavedChatCatalog {
  id: "chatCatalog";
  scope: string;
  version: number;
  startedAt: number;
  acceptedAt: number;
  savedAt: number;
  roomIds: string[];
  /** By room: it moves when something that was said there is changed or taken back. */
  texts: Record<string, number>;
  actorId: string;
  coldTextProtocol: 0 | 1;
  sessionPrincipal: string;
  coldRooms: { id: string; title: string; kind: string; city: string }[];
}

interface Revision {
  id: "revision";
  value: string;
  revokedAt: number;
}

export interface MetaRecords {
  lease: SavedReadLease;
  startup: StoredStartup;
  chatCatalog: SavedChatCatalog;
  revision: Revision;
}
