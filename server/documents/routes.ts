import type { FoldersTreeReply, NoteReply } from "../../contracts/documents";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { isManagement } from "../ground/rights";
import { read } from "../ground/route";
import { inScope, levelReply, namedPlace, namedScope, newestReply, type Scope, searchReply } from "./listing";
import { destinationOf, documentBaseline, driveOf, type FoundDocument, foundDocument } from "./records";
import { folderRecord, leasesOf } from "./views";

function treeReply(call: Call, scope: Scope): FoldersTreeReply {
  const folders = driveOf(call.world).folders.filter(inScope(call, scope));
  return {
    ok: true,
    folders: folders.map((folder) => ({
      ...folderRecord(call.world, folder),
      _offlineMoveDestination: destinationOf(folder.city, folder),
    })),
    offlineMoveRoot: destinationOf(scope.city, undefined),
    ...leasesOf(call, scope.city),
  };
}

export function foundNote(call: Call): FoundDocument {
  const found = foundDocument(call);
  if (!found.record.isNote) throw new Refusal(404, "Заметка не найдена");
  return found;
}

function noteReply(call: Call, found: FoundDocument): NoteReply {
  const { id, title, content } = found.record;
  const text = new TextDecoder().decode(content);
  return { ok: true, id, title, text, _offlineCurrent: documentBaseline(found), ...leasesOf(call, found.city) };
}

export const routes = [
  read("GET /api/documents", { who: isManagement, find: namedScope, reply: newestReply }),
  read("GET /api/documents/browse", { who: isManagement, find: namedPlace, reply: levelReply }),
  read("GET /api/documents/search", { who: isManagement, find: namedScope, reply: searchReply }),
  read("GET /api/documents/folders-tree", { who: isManagement, find: namedScope, reply: treeReply }),
  read("GET /api/documents/:id/note", { who: isManagement, find: foundNote, reply: noteReply }),
];
