import type { OutboxEntry, ResourceEngine } from "../../../contracts/outbox";
import { resourceEngine } from "./owners";

/** How the task and document screens reach the resource engine. */

type Doors = Required<ResourceEngine>;

function door<Name extends keyof Doors>(name: Name): NonNullable<Partial<Doors>[Name]> {
  const engine: Partial<Doors> = resourceEngine() ?? {};
  const operation = engine[name];
  if (!operation) throw new Error("Это действие нельзя безопасно сохранить офлайн");
  return operation;
}

function read(kind: "tasks" | "documents", path: string, init?: RequestInit): Promise<Response> {
  return resourceEngine()?.read?.(kind, path, init) ?? fetch(path, init);
}

export const resourceDoors = {
  pwaTaskRead: (path: string, init?: RequestInit): Promise<Response> => read("tasks", path, init),
  pwaDocumentsRead: (path: string, init?: RequestInit): Promise<Response> => read("documents", path, init),
  pwaTaskCommand: async (task: object, action: string, fields?: object): Promise<OutboxEntry> =>
    door("commandTask")(task, action, fields),
  pwaTaskFileEnqueue: async (task: object, file: Blob): Promise<OutboxEntry> => door("uploadTask")(task, file),
  pwaDocumentEnqueue: async (file: Blob, payload: object, capability: object): Promise<OutboxEntry> =>
    door("uploadDocument")(file, payload, capability),
  pwaDocumentSaveFile: async (manifest: object | string): Promise<unknown> => door("saveDocument")(manifest),
  pwaDocumentGetSavedFile: async (manifest: object | string): Promise<unknown> => door("getDocumentFile")(manifest),
  pwaDocumentSaveFolderSnapshot: async (manifest: object): Promise<unknown> =>
    door("saveDocumentFolderSnapshot")(manifest),
  pwaDocumentGetSavedFolder: async (id: string): Promise<unknown> => door("getSavedDocumentFolder")(id),
};
