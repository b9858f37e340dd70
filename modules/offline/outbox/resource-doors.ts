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
  readTasks: (path: string, init?: RequestInit) => read("tasks", path, init),
  readDocuments: (path: string, init?: RequestInit) => read("documents", path, init),
  commandTask: door(({ commandTask }) => commandTask),
  enqueueTaskFile: door(({ uploadTask }) => uploadTask),
  enqueueDocument: door(({ uploadDocument }) => uploadDocument),
  keepDocumentFile: door(({ saveDocument }) => saveDocument),
  savedDocumentFile: door(({ getDocumentFile }) => getDocumentFile),
  keepDocumentFolder: door(({ saveDocumentFolderSnapshot }) => saveDocumentFolderSnapshot),
  savedDocumentFolder: door(({ getSavedDocumentFolder }) => getSavedDocumentFolder),
};
