// Tasks and documents without a network: loaded by their screens, and by the outbox when one of their writes waits.
import type { TaskAndDocumentResources } from "../../contracts/offline-resources";
import { defineEntry } from "../../lib/define-entry";
import { authorityFor, chain } from "./resources/admission";
import { confirmed, verify, wireBody } from "./resources/delivery";
import { invalidateDocument, invalidateDocumentFolders } from "./resources/document-changes";
import { getDocumentFile, saveDocument } from "./resources/document-files";
import { getSavedDocumentFolder, listDocumentFolders, saveDocumentFolderSnapshot } from "./resources/document-folders";
import { getDocumentCapabilities, listDocuments, uploadDocument } from "./resources/documents";
import { queueable } from "./resources/queueable";
import { read } from "./resources/read";
import { acknowledged } from "./resources/receipts";
import { commandTask, createTaskWithFiles, taskDraftFiles, uploadTask } from "./resources/task-commands";
import { getSavedRead, listTasks, taskCatalog } from "./resources/task-view";

/**
 * Frozen, since all callers share this one object and none may exchange a function for the others.
 * The first groups serve the screens; the last one is for the outbox, which gets the whole life of
 * a write from it: admission, order, checks before sending, the body to send and the reads
 * afterwards.
 */
const resources: TaskAndDocumentResources = Object.freeze({
  read,
  getSavedRead,

  listTasks,
  commandTask,
  uploadTask,
  taskCatalog,
  createTaskWithFiles,
  taskDraftFiles,

  listDocuments,
  getDocumentCapabilities,
  uploadDocument,
  saveDocument,
  getDocumentFile,
  invalidateDocument,
  saveDocumentFolderSnapshot,
  getSavedDocumentFolder,
  listDocumentFolders,
  invalidateDocumentFolders,

  // What the outbox asks
  queueable,
  authorityFor,
  chain,
  verify,
  wireBody,
  acknowledged,
  confirmed,
});

/**
 * What `offers` names has to match the key that mount returns.
 */
export default defineEntry({
  offers: ["offlineResources"],
  // Each call answers with the same object, so callers also share the change counters that the
  // document modules keep in memory.
  mount: () => ({ offlineResources: async () => resources }),
});
