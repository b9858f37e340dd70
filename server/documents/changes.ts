// What may happen to a file or a folder, and who may do it. Every change leaves its event here.
import type { AuditAction } from "../../lib/domain/audit/actions";
import { asRecord, asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { Refusal } from "../ground/http";
import { amendKeptReplies } from "../ground/idempotency";
import { raiseCursor } from "../ground/live-cursor";
import type { Entity } from "../ground/offline/operation";
import { removeWhere } from "../ground/records";
import { isAdministrator, isManagement, seesCity } from "../ground/rights";
import type { Account, Author, City } from "../ground/world";
import type { Scope } from "./listing";
import {
  cityCode,
  documentBaseline,
  driveOf,
  type Folder,
  type FoundDocument,
  type FoundFolder,
  folderBaseline,
  type StoredDocument,
} from "./records";

const COMMON = "Все города";

export const documentTrail = auditTrail<Pick<Author, "world"> & { record: StoredDocument }>({
  entity: "document",
  right: isManagement,
  describe({ world, record: { id, city, content, isNote, ...record } }) {
    const { name, title, category, type, sha256, folderId, employeeId, expiresAt } = record;
    const folder = driveOf(world).folders.find((each) => each.id === folderId);
    return {
      id,
      city,
      fields: {
        name,
        title,
        category,
        type,
        sha256,
        size: content.length,
        city: cityCode(city),
        folderId,
        employeeId,
        expiresAt,
        folder: folder?.name ?? "Без папки",
        homeCity: city?.title ?? COMMON,
        ...(isNote && { body: new TextDecoder().decode(content) }),
      },
      target: { route: "documents", ...(employeeId && { employeeId }), recordLabel: title || name },
    };
  },
});

export const folderTrail = auditTrail<Folder>({
  entity: "document_folder",
  right: isManagement,
  describe: ({ id, city, name, parentId }) => ({
    id,
    city,
    fields: { name, parentId, city: cityCode(city) },
    target: { route: "documents", recordLabel: name },
  }),
});

/** "common" stands for no city, in leases and envelopes alike. */
const leaseCity = (city: City | null) => city?.code ?? "common";

/**
 * The baseline has the city too, so a device's next command may still name the one from before its own earlier command.
 * A file that has gone out of the caller's sight is a conflict, not a missing right.
 */
export const documentEntity: Entity<FoundDocument> = {
  entityKey: ({ record }) => `document:${record.id}`,
  baseline: documentBaseline,
  lastChange: ({ record }, call) => documentTrail.lastChange(call, record.id),
  conflictCode: "DOCUMENT_CONFLICT",
  city: ({ city }, { account, input }) => (!city || seesCity(account, city) ? asText(input.expectedCity) : city.code),
};

export const folderEntity: Entity<FoundFolder> = {
  entityKey: ({ record }) => `folder:${record.id}`,
  baseline: folderBaseline,
  lastChange: ({ record }, call) => folderTrail.lastChange(call, record.id),
  conflictCode: "DOCUMENT_CONFLICT",
  city: ({ city }) => leaseCity(city),
};

/** What is made in a city's folder may arrive under "common": the folder decides. */
export const creation: Omit<Entity<Scope>, "entityKey"> = {
  baseline: null,
  conflictCode: "DOCUMENT_CONFLICT",
  city: ({ city }, { input }) => (input.expectedCity === "common" ? "common" : leaseCity(city)),
};

/** The open listings of the city that it leaves must hear of it too. */
function changePlace(
  author: Author,
  record: StoredDocument,
  action: AuditAction,
  folder: Folder | undefined,
  city: City | null,
) {
  const before = record.city;
  documentTrail.changed(author, { world: author.world, record }, { action }, () =>
    Object.assign(record, { folderId: folder?.id ?? "", city }),
  );
  if (before !== city) raiseCursor(author.world, before);
}

/** Before any of several files is moved. */
export function demandMovable(account: Account, { city }: StoredDocument, folder: Folder | undefined): void {
  const changesAudience = folder && folder.city !== city && (!folder.city || !city);
  if (changesAudience && !isAdministrator(account))
    throw new Refusal(422, "Переносить файлы между городом и общими папками может только администратор");
}

/** A file takes the city of its folder. At the root it keeps its own. */
export function moveDocument(author: Author, record: StoredDocument, folder: Folder | undefined): void {
  changePlace(author, record, "document.move", folder, folder ? folder.city : record.city);
}

/** A city's folder holds nothing common, so the file leaves it for the root. */
export function makeCommon(author: Author, record: StoredDocument): void {
  if (record.city) changePlace(author, record, "document.set_city", undefined, null);
}

export function deleteDocuments(author: Author, records: readonly StoredDocument[]): void {
  const { world } = author;
  const ids = new Set<unknown>(records.map(({ id }) => id));
  removeWhere(driveOf(world).documents, ({ id }) => ids.has(id));
  for (const record of records) documentTrail.removed(author, { world, record }, { action: "document.delete" });
  // A device that never heard of its upload's end must learn that the file is gone, not that it is safe.
  amendKeptReplies(world, (reply: { id?: unknown; offlineReceipt?: unknown }) => {
    if (ids.has(reply.id) && asRecord(reply.offlineReceipt).operation === "document.upload")
      Object.assign(reply, { acceptedHistory: true, fileState: "missing" });
  });
}

type NewDocument = Omit<StoredDocument, "storedAt" | "place" | "uploadedByName">;

/** For what another event already tells of. */
export function fileDocument(author: Author, fields: NewDocument): StoredDocument {
  const drive = driveOf(author.world);
  drive.lastPlace += 1;
  const record = {
    ...fields,
    storedAt: author.world.now(),
    place: drive.lastPlace,
    uploadedByName: author.account.fullName,
  };
  drive.documents.push(record);
  return record;
}

export function addDocument(author: Author, fields: NewDocument): StoredDocument {
  const record = fileDocument(author, fields);
  documentTrail.created(author, { world: author.world, record }, { action: "document.upload" });
  return record;
}

export function removeFolder(author: Author, record: Folder): void {
  const { documents, folders } = driveOf(author.world);
  const isUsed =
    documents.some(({ folderId }) => folderId === record.id) || folders.some(({ parentId }) => parentId === record.id);
  if (isUsed) throw new Refusal(422, "Удалить можно только пустую папку.");
  removeWhere(folders, ({ id }) => id === record.id);
  folderTrail.removed(author, record, { action: "document.folder.delete" });
}
