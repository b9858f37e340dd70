/*
 * Serves the folders of the drive: a tree of them to pick from, and the routes that make, rename,
 * delete and download one. The `find` of a route settles which folder or scope is meant and throws
 * if there is none or the caller lacks the right, and its result is handed to `reply` or `apply`.
 * A change works on the stored record itself, so the answer built afterwards shows the new state.
 */
import type { FolderReply, FoldersTreeReply } from "../../contracts/documents";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { demand, isAdministrator, isApprover, isManagement } from "../ground/rights";
import { read, write } from "../ground/route";
import { folderArchive, folderManifest } from "./archives";
import { creation, folderEntity, folderTrail, removeFolder } from "./changes";
import { inScope, namedScope, type Scope } from "./listing";
import { readName } from "./notes";
import {
  destinationOf,
  driveOf,
  type Folder,
  type FoundFolder,
  folderBaseline,
  folderNamed,
  foundFolder,
  newDriveId,
} from "./records";
import { folderRecord, leasesOf } from "./views";

/** Whoever has made a folder also puts its name right, and takes it away again while it is empty. */
function changeableFolder(call: Call): FoundFolder {
  // The folder is found first, so an unknown id ends in 404 before any right is asked about. A
  // folder without `madeBy` matches no account and is left to approvers and administrators.
  const { account } = call;
  const found = foundFolder(call);
  demand(isApprover(account) || isAdministrator(account) || found.record.madeBy === account.id);
  return found;
}

/** Only an administrator may take a city's file into a common folder, so nobody else is offered one for it. */
function treeReply(call: Call, scope: Scope): FoldersTreeReply {
  // `inScope` lets common folders through beside those of the city, and this takes them out again
  // for everybody but an administrator. Without a city in the scope nothing more is removed.
  const isOffered = ({ city }: Folder) => !scope.city || city === scope.city || isAdministrator(call.account);
  const folders = driveOf(call.world).folders.filter(inScope(call, scope)).filter(isOffered);
  return {
    ok: true,
    folders: folders.map((folder) => ({
      ...folderRecord(call, folder),
      _offlineMoveDestination: destinationOf(folder.city, folder),
    })),
    offlineMoveRoot: destinationOf(scope.city, undefined),
    ...leasesOf(call, scope.city),
  };
}

/**
 * A parent decides the city, and a city sent along with it is not read: everything inside a folder
 * must share its city. Without a parent the new folder stands at the root of the named city, or at
 * the common root if none is named.
 */
function placeOfNew(call: Call): Scope {
  const folder = folderNamed(call.world, call.input.parentId);
  return folder ? { city: folder.city, folder } : namedScope(call);
}

const reply = (call: Call, folder: Folder): FolderReply => ({
  ok: true,
  id: folder.id,
  folder: folderRecord(call, folder),
});

export const folderRoutes = [
  read("GET /api/documents/folders-tree", { who: isManagement, find: namedScope, reply: treeReply }),
  write("POST /api/document-folders", {
    who: isManagement,
    find: placeOfNew,
    offline: {
      ...creation,
      name: "document.folder.create",
      entityKey: () => /^folders:/,
      // `folderNamed` gives undefined for an empty id alone, and throws for one that is not in the
      // drive.
      created: ({ id }, { world }) => {
        const record = folderNamed(world, id);
        return record && folderBaseline({ record });
      },
    },
    apply(call, { city, folder }) {
      // The root is stored as an empty string, which is what a listing of the root level compares
      // with.
      const place = { parentId: folder?.id ?? "", city };
      const made: Folder = { id: newDriveId(), name: readName(call.input.name), ...place, madeBy: call.account.id };
      driveOf(call.world).folders.push(made);
      folderTrail.created(call, made, { action: "document.folder.create" });
      return reply(call, made);
    },
  }),
  write("POST /api/document-folders/:id", {
    who: isManagement,
    find: changeableFolder,
    offline: { ...folderEntity, name: "document.folder.rename" },
    apply(call, { record }) {
      // Read before the trail is called, so a refused name leaves the folder as it was.
      const name = readName(call.input.name);
      folderTrail.changed(call, record, { action: "document.folder.rename" }, () => Object.assign(record, { name }));
      return reply(call, record);
    },
  }),
  write("POST /api/document-folders/:id/delete", {
    who: isManagement,
    find: changeableFolder,
    offline: { ...folderEntity, name: "document.folder.delete" },
    apply(call, { record }) {
      removeFolder(call, record);
      return { ok: true, id: asText(record.id) };
    },
  }),
  read("GET /api/document-folders/:id/download", { who: isManagement, find: foundFolder, reply: folderArchive }),
  read("GET /api/document-folders/:id/offline-manifest", {
    who: isManagement,
    find: foundFolder,
    reply: folderManifest,
  }),
];
