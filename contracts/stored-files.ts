import type { ExpectedActor, OfflineCapabilityLease } from "./offline-operations";

/** A verified copy from the device, shown through an object URL until it is revoked. */
export interface StoredFileHandle {
  url: string;
  mime: string;
  title: string;
  valid(): boolean;
  /** Runs at once when the URL is revoked already. */
  onRevoke(callback: () => void): void;
  revoke(): void;
}

/** One version of a file that its owning read allows on the device. Further fields count as part of the version. */
export interface InventoryFileDescriptor {
  domain: "inventory" | "galleries";
  kind: "item-file" | "model-photo" | "audit-photo" | "gallery-photo";
  fileId: string;
  city: string;
  actor: ExpectedActor;
  expiresAt: number;
  version: string;
  sha256: string;
  bytes: number;
  mime: string;
  readPath: string;
  url: string;
  [field: string]: unknown;
}

/** A photo's `offlineMedia` in a gallery's review. */
export interface GalleryPhotoMedia {
  schema: 1;
  /** "gallery-photo:<galleryId>:<photoId>" */
  resourceKey: string;
  galleryId: string;
  photoId: string;
  url: string;
  sha256: string;
  bytes: number;
  mime: string;
}

export interface GalleryContext {
  /** The review's `offlineOperations`. */
  capability: OfflineCapabilityLease;
  readPath: string;
}

/** Descriptors come from a read's `binaryFiles` and are validated here. Every failure carries the person's text. */
export interface InventoryOfflineFiles {
  descriptor(value: unknown): InventoryFileDescriptor;
  save(descriptor: unknown): Promise<{ saved: true; bytes: number }>;
  get(descriptor: unknown): Promise<Blob | null>;
  /** Whether this version is on the device. Its content is proven only when it is opened. */
  has(descriptor: unknown): Promise<boolean>;
  /** Revokes the copies opened before unless `exclusive` is false. Null only with `allowMissing`. */
  open(
    descriptor: unknown,
    options?: { exclusive?: boolean; allowMissing?: boolean },
  ): Promise<StoredFileHandle | null>;
  remove(descriptor: unknown): Promise<{ removed: true }>;
  /** Without gallery photos. */
  list(): Promise<InventoryFileDescriptor[]>;
  forget(): Promise<void>;
  revoke(): void;
}

export interface GalleryOfflineMedia {
  save(media: GalleryPhotoMedia, context: GalleryContext): Promise<{ saved: true; bytes: number }>;
  /** Null when no copy is kept. Any number may be open side by side. */
  resolve(media: GalleryPhotoMedia, context: GalleryContext): Promise<StoredFileHandle | null>;
  remove(media: GalleryPhotoMedia, context: GalleryContext): Promise<{ removed: true }>;
}

export interface LessonMediaFile {
  /** "<index>:<part>" */
  key: string;
  index: number;
  part: "url" | "before" | "after";
  url: string;
  mime: string;
  bytes: number;
  sha256: string;
  version: string;
  title: string;
}

/** A lesson's `mediaOffline` (our own assets) or `mediaExternalOffline` (public files of other hosts). */
export interface LessonMediaManifest {
  protocol: 1 | "external-1";
  lessonId: string;
  lessonVersion: string;
  actor: ExpectedActor;
  city: string;
  expiresAt: number;
  files: LessonMediaFile[];
}

export interface AcademyMediaOffline {
  manifest(value: unknown): LessonMediaManifest;
  externalManifest(value: unknown): LessonMediaManifest;
  externalLinks(media: unknown): { url: string; title: string; type: string }[];
  /** To be called with every lesson that was read: a new version takes the open copies off the screen. */
  observeLesson(lesson: unknown): void;
  save(manifest: unknown, key: string): Promise<{ saved: true; key: string; bytes: number }>;
  get(manifest: unknown, key: string): Promise<Blob | null>;
  /** Whether this version is on the device. Its content is proven only when it is opened. */
  has(manifest: unknown, key: string): Promise<boolean>;
  open(manifest: unknown, key: string): Promise<StoredFileHandle>;
  remove(manifest: unknown, key: string): Promise<{ removed: true } | null>;
  revoke(): void;
}

declare global {
  /** These are in the page once one of the names below has been called. */
  var TarkelInventoryOfflineFiles: InventoryOfflineFiles | undefined;
  var TarkelAcademyMediaOffline: AcademyMediaOffline | undefined;

  /** Each loads its store on first use, and answers nothing while it cannot be had. */
  interface Globals {
    inventoryOfflineFiles(): Promise<InventoryOfflineFiles | undefined>;
    galleryOfflineMedia(): Promise<GalleryOfflineMedia | undefined>;
    academyMediaOffline(): Promise<AcademyMediaOffline | undefined>;
  }
}
