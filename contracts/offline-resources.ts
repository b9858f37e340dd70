import type { ExpectedActor } from "./offline-operations";
import type { OutboxEntry, WriteHooks } from "./outbox";
import type { Reply } from "./reply";

export type ResourceListKind = "tasks" | "documents";

/** A reply that was kept for its lease. */
export interface ResourceSnapshot {
  id: string;
  schema: 1;
  kind: ResourceListKind;
  /** With its query sorted by name. */
  path: string;
  value: Reply;
  resourceScope: string;
  savedAt: number;
  expiresAt: number;
}

export type TaskAction =
  "take" | "check" | "submit" | "attach" | "comment" | "edit" | "return" | "cancel" | "done" | "reassign";

/** What offline work needs of a task. */
export interface OfflineTask {
  id: number;
  title?: string;
  city?: string;
  checklist?: { text: string; done: boolean | 0 | 1; localPending?: boolean }[];
  offlineProtocol?: number;
  /** The server's fingerprint of the task's state. */
  offlineBaseline?: string;
  /** Task actions, and "upload". */
  offlineActions?: string[];
  /** 3 where a full edit and a move to another city may wait on the device. */
  offlineTaskExtensions?: number;
  _serverBaseline?: string;
}

/** A saved task with the person's own waiting changes folded in. Its baseline is that of a running chain. */
export interface EffectiveTask extends OfflineTask {
  _resourceExpiresAt: number;
  localPending?: boolean;
  pendingActions?: string[];
  localStatus?: string;
  /** "local-<key>" of each queued file that no command uses yet. */
  pendingPhotoIds?: string[];
  [field: string]: unknown;
}

export interface DocumentCapability {
  offlineProtocol: 1;
  uploadAllowed: boolean;
  actor: ExpectedActor;
  destination: { city: string; folderId: string | null; folderVersion: string };
  expectedEmployee?: { id: string | number } | null;
  ownerName?: string;
  maxBytes: number;
  expiresAt: number;
}

export interface DocumentFileManifest {
  id: string;
  name?: string;
  version: string;
  contentSha256: string;
  sizeBytes: number;
  downloadUrl: string;
  actor: ExpectedActor;
  expiresAt: number;
}

export interface FolderManifestFile extends DocumentFileManifest {
  path: string;
  mime: string;
  city?: string;
}

export interface DocumentFolderManifest {
  ok: true;
  offlineProtocol: 1;
  id: string;
  complete: true;
  actor: ExpectedActor;
  version: string;
  city: string;
  /** Of the archive. */
  name: string;
  expiresAt: number;
  /** Each ends in a slash. */
  directories: string[];
  files: FolderManifestFile[];
  fileCount: number;
  totalBytes: number;
}

export interface SavedDocumentFile {
  id: string;
  type: "resource-file";
  schema: 1;
  revision: number;
  kind: "documents";
  resourceScope: string;
  file: Blob;
  manifest: DocumentFileManifest;
  savedAt: number;
  expiresAt: number;
}

export interface SavedFileHandle {
  file: Blob;
  manifest: DocumentFileManifest;
  /** False once the document, the account or offline access has changed. */
  valid(): boolean;
}

export interface SavedFolderView {
  manifest: DocumentFolderManifest;
  files: { row: SavedDocumentFile; item: FolderManifestFile; valid(): boolean }[];
  valid(): boolean;
}

export type DocumentReference = string | { id: string; version?: string };
export type QueuedWrite = OutboxEntry & { clientKey: string };

/** Tasks and documents without a network. Every failure is an error with the person's text. */
export interface TaskAndDocumentResources extends WriteHooks {
  /** As `fetch`. A reply with a lease is kept, and answered again only when the network itself fails. */
  read(kind: ResourceListKind, address: string, init?: RequestInit): Promise<Response>;
  getSavedRead(
    kind: ResourceListKind,
    address: string,
  ): Promise<(ResourceSnapshot & { selectedForOfflineUI: boolean }) | null>;

  listTasks(): Promise<EffectiveTask[]>;
  commandTask(task: OfflineTask, action: TaskAction, fields?: object): Promise<QueuedWrite>;
  /** A later "submit" or "attach" names the file as "local-" and the answered `clientKey`. */
  uploadTask(task: OfflineTask, file: Blob): Promise<QueuedWrite>;
  /** The saved reply of `/api/tasks/assignees`. */
  taskCatalog(): Promise<Reply | undefined>;
  createTaskWithFiles(payload: object, files: Blob[]): Promise<QueuedWrite>;
  /** Reads the files of an unfinished form or, given a list, replaces them. */
  taskDraftFiles(key: string, files?: Blob[]): Promise<Blob[]>;

  listDocuments(): Promise<Record<string, unknown>[]>;
  getDocumentCapabilities(): Promise<DocumentCapability[]>;
  uploadDocument(file: Blob, payload: object, capability: DocumentCapability): Promise<QueuedWrite>;
  saveDocument(document: DocumentReference): Promise<SavedFileHandle | null>;
  getDocumentFile(document: DocumentReference): Promise<SavedFileHandle | null>;
  invalidateDocument(id: string): Promise<void>;
  /** After each of the manifest's files was saved with `saveDocument`. */
  saveDocumentFolderSnapshot(manifest: unknown): Promise<SavedFolderView | null>;
  getSavedDocumentFolder(id: string): Promise<SavedFolderView | null>;
  listDocumentFolders(): Promise<DocumentFolderManifest[]>;
  invalidateDocumentFolders(valid?: () => boolean): Promise<void>;
}

declare global {
  interface Globals {
    /** Loads them on first use, and answers nothing while they cannot be had. */
    offlineResources(): Promise<TaskAndDocumentResources | undefined>;
  }

  interface WindowEventMap {
    /** A list was read again after a confirmed write, or a document's saved copies were dropped. */
    "tarkel:offline-resource-updated": CustomEvent<{ kind: ResourceListKind; documentId?: string }>;
  }
}
