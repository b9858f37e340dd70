import { expose, globals } from "../../../lib/globals";
import { asRecord } from "../../../lib/parse";
import { forward, forwardUntyped } from "../bridge";
import { exposeFacades, linkModule } from "../link";
import { operationsOf } from "../untyped";

export function startDocuments(): void {
  const documents = linkModule({
    name: "TarkelDocuments",
    file: "documents",
    load: "use",
    publishReady: true,
    failureToast: "Documents: раздел не загрузился. Проверь соединение и открой его ещё раз",
    bridge: {
      ...forward("getState", "readJsonSafe", "escapeHtml", "skeletonHtml", "showToast", "askConfirm", "askPrompt"),
      ...forward("currentCity", "cityColor", "fetchRetry", "layoutSweep", "makeBlockRail"),
      ...forwardUntyped(["liveRenderGate", "liveSig", "pluralRu", "syncQuickLinksForDocuments"]),
      isLiveSyncQuiet: () => globals.liveSyncQuiet,
    },
  });

  // What is written here before the module arrives is not carried over to the module's own state.
  const fallback = { items: [], folders: [], breadcrumb: [], selected: new Set() };
  const screenState = () => asRecord(documents.bound()?.getState?.() ?? fallback);
  const docsState = new Proxy<Record<string, unknown>>(
    {},
    {
      get: (_target, field) => Reflect.get(screenState(), field),
      set: (_target, field, value) => Reflect.set(screenState(), field, value),
      has: (_target, field) => field in screenState(),
      ownKeys: () => Reflect.ownKeys(screenState()),
      getOwnPropertyDescriptor: () => ({ configurable: true, enumerable: true, writable: true }),
    },
  );

  const calls = documents.effects("renderDocumentsBeta", "loadDocuments", "docsUploadFiles");
  expose({ docsState, ensureDocumentsModule: documents.load, loadDocumentsModule: documents.load });
  exposeFacades("documents", {
    ...operationsOf(documents, { texts: "docsFormatBytes docsFormatDate docsCityTitle" }),
    renderDocumentsBeta: calls.renderDocumentsBeta,
    loadDocuments: async (options) => calls.loadDocuments(options),
    docsUploadFiles: async (files) => calls.docsUploadFiles(files),
    bindDocumentsEvents: documents.binder("bindDocumentsEvents"),
  });
}
