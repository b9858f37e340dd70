import type { ResourceListKind, TaskAndDocumentResources } from "../../../contracts/offline-resources";
import { globals } from "../../../lib/globals";

/** How the task and document screens reach their resources, which are loaded on first use. */

function door<Args extends unknown[], Result>(
  pick: (resources: TaskAndDocumentResources) => (...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result> {
  return async (...args) => {
    const resources = await globals.offlineResources?.();
    if (!resources) throw new Error("Это действие нельзя безопасно сохранить офлайн");
    return pick(resources)(...args);
  };
}

async function read(kind: ResourceListKind, path: string, init?: RequestInit): Promise<Response> {
  return (await globals.offlineResources?.())?.read(kind, path, init) ?? fetch(path, init);
}

export const resourceDoors = {
  pwaTaskRead: (path: string, init?: RequestInit) => read("tasks", path, init),
  pwaDocumentsRead: (path: string, init?: RequestInit) => read("documents", path, init),
  pwaTaskCommand: door(({ commandTask }) => commandTask),
  pwaTaskFileEnqueue: door(({ uploadTask }) => uploadTask),
  pwaDocumentEnqueue: door(({ uploadDocument }) => uploadDocument),
  pwaDocumentSaveFile: door(({ saveDocument }) => saveDocument),
  pwaDocumentGetSavedFile: door(({ getDocumentFile }) => getDocumentFile),
  pwaDocumentSaveFolderSnapshot: door(({ saveDocumentFolderSnapshot }) => saveDocumentFolderSnapshot),
  pwaDocumentGetSavedFolder: door(({ getSavedDocumentFolder }) => getSavedDocumentFolder),
};
