// "Задачи без связи" and "Документы без связи": saved tasks and files, and what can be done with them.
import type { ResourceListKind } from "../../contracts/offline-resources";
import { defineEntry } from "../../lib/define-entry";
import { createResourcesDialog } from "./resources-dialog/dialog";

declare global {
  interface Globals {
    /** Call `TarkelOfflineResources.open` instead. */
    openOfflineResources(kind: ResourceListKind): Promise<boolean>;
    closeOfflineResources(): void;
  }
}

export default defineEntry({
  offers: ["openOfflineResources"],
  ifLoaded: ["closeOfflineResources"],
  mount(host) {
    const { open, close } = createResourcesDialog(host);
    return { openOfflineResources: open, closeOfflineResources: close };
  },
});
