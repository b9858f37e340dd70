// A photographer's own contacts and galleries without a network.
import type { GalleryCapability, PortalGalleryRow } from "./galleries";
import type { DomainHooks, OutboxEntry, OwnKind, ScopedConfirmation } from "./outbox";

export type OwnSection = "profile" | "galleries";

/** Null, never the empty text, for what is not known. */
export interface OwnContacts {
  full_name: string | null;
  telegram: string | null;
  vk_user_id: number | null;
}

/** The `offlineProfile` of GET /api/my/profile. */
export interface ProfileCapability {
  protocol: 1;
  capability: "profile.contacts";
  employeeId: string;
  city: string;
  accountPrincipal: string;
  expectedCurrent: OwnContacts;
}

/** All that the device keeps of a section's reply. */
export interface OwnValues {
  profile: { ok: true; employee: OwnContacts & { id: string; city: string }; offlineProfile: ProfileCapability };
  galleries: { ok: true; galleries: PortalGalleryRow[]; offlineGallery: GalleryCapability };
}

export interface OwnSnapshot<Section extends OwnSection = OwnSection> {
  id: string;
  schema: 1;
  actorRef: string;
  personalScope: string;
  value: OwnValues[Section];
  savedAt: number;
  /** Raised by every read that starts, in any tab. Only the last one may store. */
  requestVersion: number;
}

export type UsableSnapshot<Section extends OwnSection> = OwnSnapshot<Section> & { valid(): boolean };

export interface OwnFields {
  "profile-edit": {
    full_name: string;
    /** Blank keeps the present one. */
    telegram?: string;
    /** The contacts that the person saw; by default the saved ones. */
    expectedCurrent?: OwnContacts;
    vk_user_id?: number | string | null;
    clientKey?: string;
  };
  "gallery-create": { title: string; clientKey?: string };
  "gallery-photo": { galleryId: string; file: Blob; filename?: string; clientKey?: string };
}

export interface OwnRows {
  /** Waiting and failed. */
  pending: OutboxEntry[];
  confirmed: ScopedConfirmation[];
}

/** Screens reach these through `TarkelPWA`. Every failure is an error with the person's text. */
export interface OwnOffline extends DomainHooks {
  read(section: OwnSection, init?: RequestInit): Promise<Response>;
  saved<Section extends OwnSection>(section: Section): Promise<UsableSnapshot<Section> | null>;
  enqueue<Kind extends OwnKind>(kind: Kind, fields: OwnFields[Kind]): Promise<OutboxEntry>;
  galleries(): Promise<PortalGalleryRow[]>;
  rows(): Promise<OwnRows>;
  recoverProfile(row: OutboxEntry): Promise<boolean>;
}

declare global {
  interface Globals {
    ownOutboxHooks?(): Promise<OwnOffline | undefined>;
  }

  interface WindowEventMap {
    "tarkel:own-offline-snapshot-changed": CustomEvent<{ kind: OwnSection; actorRef: string; personalScope: string }>;
  }
}
