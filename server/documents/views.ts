/*
 * Turns stored documents and folders into the records that the client receives. Cities become
 * codes, times become UTC text and contents become sizes, so file bytes do not travel with a list.
 * Each record also carries a baseline of its stored state for work offline, and `leasesOf`
 * supplies the leases that go with it. Nothing here changes the drive.
 */
import type { DocumentFolder, DocumentLeases, DocumentRecord } from "../../contracts/documents";
import { sumOf } from "../../lib/domain/money";
import type { Call } from "../ground/call";
import { documentLeaseOf, leaseOf } from "../ground/offline/leases";
import { visibleCities } from "../ground/rights";
import { type City, utcTime, type World } from "../ground/world";
import { mainIdOf } from "../team/aliases";
import { cardOf } from "../team/cards";
import {
  cityCode,
  documentBaseline,
  driveOf,
  type Folder,
  folderBaseline,
  folderNamed,
  pathOf,
  type StoredDocument,
} from "./records";

/** A command is checked against whichever read was saved last, so each of them grants everything. */
export function leasesOf(call: Call, city: City | null): DocumentLeases {
  // A null city stands for the common documents, which have a lease under the name "common". The
  // list holds that one and one for each city the account sees, whichever city was asked for.
  return {
    offlineDocuments: { ...documentLeaseOf(call), protocol: 1 },
    offlineOperations: leaseOf(call, city ?? "common"),
    offlineCityCapabilities: [
      leaseOf(call, "common"),
      ...visibleCities(call.world, call.account).map((each) => leaseOf(call, each)),
    ],
  };
}

export function pathText(world: World, folderId: string): string {
  // The names on the way to the folder become one line, such as "Договоры / Архив".
  return pathOf(world, folderNamed(world, folderId))
    .map(({ name }) => name)
    .join(" / ");
}

/**
 * The id is resolved through merges first, so a document still marked with a merged card shows the
 * name of the card that stayed. Without a card the name is empty.
 */
export function ownerNameOf(world: World, employeeId: string): string {
  return cardOf(world, mainIdOf(world, employeeId))?.employee.fullName ?? "";
}

export function documentRecord(record: StoredDocument): DocumentRecord {
  const { id, name, title, type, content, category, city, employeeId, folderId, storedAt } = record;
  const { uploadedByName, expiresAt, isNote } = record;
  // The baseline is made from the stored record, not from the reply, so the two can change shape
  // separately.
  return {
    id,
    name,
    title,
    mime: type,
    size: content.length,
    category,
    city: cityCode(city),
    ownerId: employeeId,
    folderId,
    uploadedAt: utcTime(storedAt),
    uploadedByName,
    expiresAt,
    isNote,
    _offlineCurrent: documentBaseline({ record }),
  };
}

/**
 * Counts only what lies directly inside. A folder with two documents and two subfolders has
 * `docCount` 2 and `subCount` 2, even if one subfolder holds a third document; that one is missing
 * from `size` as well.
 */
export function folderRecord({ world, account }: Call, record: Folder): DocumentFolder {
  // Both lists are searched anew for each folder, so the counts cannot lag behind the drive.
  const { documents, folders } = driveOf(world);
  const inside = documents.filter(({ folderId }) => folderId === record.id);
  const { id, name, parentId, city } = record;
  // `isOwn` is left out altogether when somebody else made the folder; it is never sent as false.
  return {
    id,
    name,
    parentId,
    city: cityCode(city),
    docCount: inside.length,
    subCount: folders.filter((folder) => folder.parentId === id).length,
    size: sumOf(inside, ({ content }) => content.length),
    ...(record.madeBy === account.id && { isOwn: true }),
    _offlineCurrent: folderBaseline({ record }),
  };
}
