// "Работа без связи": every section that this device has saved, and the forms that propose changes to them.
import { defineEntry } from "../../lib/define-entry";
import { createWorkspace } from "./workspace/dialog";

declare global {
  interface Globals {
    /** Answers whether it opened: not without a saved section. Call `TarkelOfflineOperations.open` instead. */
    openOfflineWorkspace(): Promise<boolean>;
    closeOfflineWorkspace(): void;
  }
}

export default defineEntry({
  offers: ["openOfflineWorkspace"],
  ifLoaded: ["closeOfflineWorkspace"],
  mount(host) {
    const { open, close } = createWorkspace(host);
    return { openOfflineWorkspace: open, closeOfflineWorkspace: close };
  },
});
