// The drive: one store for the whole network, since a file can pass from a city to all of them.
import type { DocumentBaseline, FolderBaseline, MoveDestination } from "../../contracts/documents";
import { asText } from "../../lib/parse";
import { readsDirectorBoard } from "../director/rights";
import { randomHex, sha256Of } from "../ground/bytes";
import type { Call } from "../ground/call";
import type { StoredFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { digestOf } from "../ground/offline/receipts";
import { worldRecords } from "../ground/records";
import { demand, seesCity } from "../ground/rights";
import type { Account, City, World } from "../ground/world";
import { seedDrive } from "./seed/drive";

export interface Folder {
  id: string;
  name: string;
  /** Empty at the root. */
  parentId: string;
  /** Null is common to all cities. Everything inside has the same. */
  city: City | null;
  /** The account that has made it. */
  madeBy?: number;
}

export interface StoredDocument extends StoredFile {
  title: string;
  category: string;
  city: City | null;
  folderId: string;
  /** Empty, or the employee whom it concerns. */
  employeeId: string;
  uploadedByName: string;
  expiresAt: string;
  isNote: boolean;
  /** The network's money, and not for everybody in management. */
  isForDirectors?: true;
  /** Rises with each new document: uploads of one second keep their order. */
  place: number;
}

export interface Drive {
  documents: StoredDocument[];
  folders: Folder[];
  lastPlace: number;
}

export const driveOf = worldRecords("documents.drive", (world): Drive => seedDrive(world));

export const newDriveId = () => randomHex(16);

export const cityCode = (city: City | null) => city?.code ?? "";

/** An archived city takes no changes: its files come back with it. */
export function isVisible(account: Account, { city }: { city: City | null }): boolean {
  return !city || (!city.isArchived && seesCity(account, city));
}

/** Undefined for the root. */
export function folderNamed(world: World, id: unknown): Folder | undefined {
  const wanted = asText(id);
  const folder = driveOf(world).folders.find((known) => known.id === wanted);
  if (wanted && !folder) throw new Refusal(404, "Папка не найдена");
  return folder;
}

export function mayRead(account: Account, { isForDirectors }: StoredDocument): boolean {
  return !isForDirectors || readsDirectorBoard(account);
}

export interface FoundDocument {
  city: City | null;
  record: StoredDocument;
}

export function documentNamed(world: World, wanted: unknown): StoredDocument {
  const record = driveOf(world).documents.find(({ id }) => id === wanted);
  if (!record) throw new Refusal(404, "Документ не найден");
  return record;
}

export function foundDocument({ world, account, input }: Call): FoundDocument {
  const record = documentNamed(world, input.id);
  demand(mayRead(account, record));
  return { city: record.city, record };
}

export interface FoundFolder {
  city: City | null;
  record: Folder;
}

export function foundFolder({ world, input }: Call): FoundFolder {
  const record = folderNamed(world, input.id);
  if (!record) throw new Refusal(404, "Папка не найдена");
  return { city: record.city, record };
}

/** From the top down, the folder itself last. */
export function pathOf(world: World, folder: Folder | undefined): Folder[] {
  return folder ? [...pathOf(world, folderNamed(world, folder.parentId)), folder] : [];
}

/** Of the content and the name under which a device keeps it. */
export function versionOf({ id, name, sha256 }: StoredDocument): string {
  return sha256Of(`${id} ${sha256} ${name}`);
}

export function documentBaseline({ record }: { record: StoredDocument }): DocumentBaseline {
  const { id, city, folderId, title, name, expiresAt } = record;
  return { row: { id, city: cityCode(city), folderId, title, name, expiresAt, version: versionOf(record) } };
}

export function folderBaseline({ record: { id, city, parentId, name } }: { record: Folder }): FolderBaseline {
  return { row: { id, city: cityCode(city), parentId, name } };
}

/** Without the name: a folder that was renamed is still the place that the person meant. */
export function destinationOf(city: City | null, folder: Folder | undefined): MoveDestination {
  const { id = "", parentId = "" } = folder ?? {};
  return { destination: { city: cityCode(folder ? folder.city : city), folderId: id, parentId } };
}

export function folderVersionOf(city: City | null, folder: Folder | undefined): string {
  return digestOf(destinationOf(city, folder));
}
