// The documents drive and the quick links, as client and server agree on them.

import type { OfflineCapabilityLease } from "./offline-operations";
import type { DocumentCapability, DocumentFileManifest, DocumentFolderManifest } from "./offline-resources";

export type DocumentSort = "date" | "oldest" | "name" | "size";

/** What every command on a document names as its `current`, a move too. A screen reads nothing of it but `city`. */
export interface DocumentBaseline {
  row: {
    id: string;
    /** Empty for a common document. */
    city: string;
    folderId: string;
    title: string;
    name: string;
    expiresAt: string;
    /** Changes with the content. */
    version: string;
  };
}

/** What a change of a folder stands on. Nothing in it moves when the folder's contents change. */
export interface FolderBaseline {
  row: { id: string; city: string; parentId: string; name: string };
}

/** Where something may be put; `folderId` is empty for the root of that city's drive. */
export interface MoveDestination {
  destination: { city: string; folderId: string; parentId: string };
}

/** What `document.folder.create` and `document.note.create` name as their `current`. It is never a conflict. */
export type LevelBaseline = MoveDestination;

export interface DocumentRecord {
  /** 32 hexadecimal digits. */
  id: string;
  name: string;
  /** Empty where the name is shown. */
  title: string;
  /** What the first bytes say; only for text the sender's word. */
  mime: string;
  size: number;
  category: string;
  /** Empty for a common document. */
  city: string;
  /** The employee whom it concerns, or empty. */
  ownerId: string;
  /** Their name, in lists. */
  ownerName?: string;
  /** Empty for the root. */
  folderId: string;
  /** "YYYY-MM-DD HH:MM:SS" in UTC. */
  uploadedAt: string;
  uploadedByName: string;
  /** The last valid day, "YYYY-MM-DD", or empty. */
  expiresAt: string;
  /** Written in the app's editor: it opens there, by GET /api/documents/<id>/note. */
  isNote: boolean;
  /** In search results: the folders above it, parted by " / "; empty for the root. */
  pathText?: string;
  _offlineCurrent: DocumentBaseline;
}

export interface DocumentFolder {
  id: string;
  name: string;
  parentId: string;
  /** Everything in a folder has the folder's own city. */
  city: string;
  /** Directly inside. */
  docCount: number;
  subCount: number;
  size: number;
  pathText?: string;
  /** The caller has made it, and may rename it and delete it while it is empty, as those can who may change every folder. */
  isOwn?: boolean;
  _offlineCurrent: FolderBaseline;
}

export interface DocumentTotals {
  count: number;
  size: number;
  /** How many cities have a document. */
  cities: number;
  common: number;
  /** Bound to an employee. */
  named: number;
  categories: number;
  /** Of the last seven days. */
  recent: number;
}

/** On every read of the drive, so that any of them may be the one that a command stands on. */
export interface DocumentLeases {
  offlineDocuments: { protocol: 1; actor: OfflineCapabilityLease["actor"]; expiresAt: number };
  /** Of what the reply shows: the folder's city, else the asked city, else "common". */
  offlineOperations: OfflineCapabilityLease;
  /** "common" and each city of the caller. */
  offlineCityCapabilities: OfflineCapabilityLease[];
}

interface PageMembers extends DocumentLeases {
  ok: true;
  /** Empty on the last page. */
  nextCursor: string;
  /** Of all pages. */
  matched: { count: number; folders: number };
}

interface RowsPage extends PageMembers {
  folders: DocumentFolder[];
  /** These two do not heed the category filter. At the root they cover the whole scope, not only its top level. */
  totals: DocumentTotals;
  categories: Record<string, number>;
  offlineCurrent: LevelBaseline;
}

/** GET /api/documents/browse?pageSize&sort&city&folder&q&category&cursor */
export interface DocumentsLevelReply extends RowsPage {
  documents: DocumentRecord[];
  breadcrumb: { id: string; name: string }[];
  folder: DocumentFolder | null;
}

/** GET /api/documents/search with the same query but for `folder`. GET /api/documents?city lists the newest 200 as `documents`. */
export interface DocumentsSearchReply extends RowsPage {
  results: DocumentRecord[];
}

/** Either read with `idsOnly=1`: no folders, and only what a bulk command needs. */
export interface DocumentIdsReply extends PageMembers {
  ids: string[];
  offlineRecords: Pick<DocumentRecord, "id" | "_offlineCurrent">[];
}

/** GET /api/documents/folders-tree?city */
export interface FoldersTreeReply extends DocumentLeases {
  ok: true;
  folders: (DocumentFolder & { _offlineMoveDestination: MoveDestination })[];
  offlineMoveRoot: MoveDestination;
}

/** GET /api/documents/offline-capabilities?city&folder&employee */
export interface UploadCapabilityReply extends DocumentCapability {
  ok: true;
  destination: { city: string; folderId: string; folderVersion: string };
  expectedEmployee: { id: string } | null;
  ownerName: string;
}

/** POST /api/documents, directly. The outbox adds its own members and sends a "data:" address. */
export interface DocumentUploadBody {
  name: string;
  type: string;
  dataBase64: string;
  title?: string;
  city?: string;
  owner_id?: string;
  category?: string;
  folder?: string;
}

export interface DocumentUploadReply {
  ok: true;
  id: string;
  size: number;
  document: DocumentRecord;
}

/** POST /api/documents/<id> (title), /expiry (date), /city (city) and /move (folderId). */
export interface DocumentReply {
  ok: true;
  document: DocumentRecord;
}

/** POST /api/document-folders and /api/document-folders/<id>. */
export interface FolderReply {
  ok: true;
  id: string;
  folder: DocumentFolder;
}

/** GET /api/documents/<id>/note */
export interface NoteReply extends DocumentLeases {
  ok: true;
  id: string;
  title: string;
  text: string;
  _offlineCurrent: DocumentBaseline;
}

/** GET /api/documents/<id>/offline-manifest */
export interface FileManifestReply extends DocumentFileManifest {
  ok: true;
  offlineProtocol: 1;
  name: string;
  mime: string;
  city: string;
}

/** GET /api/document-folders/<id>/offline-manifest */
export type FolderManifestReply = DocumentFolderManifest;

export interface CityLinks {
  tg?: string;
  vk?: string;
}

export interface CustomLink {
  label: string;
  url: string;
}

/** GET and PUT /api/quick-links. An address that is not set is missing or empty. */
export interface QuickLinksRecord {
  ok: true;
  site: string;
  app: string;
  tg: string;
  vk: string;
  cities: Record<string, CityLinks>;
  custom: CustomLink[];
}
