import { defineEntry } from "../../lib/define-entry";
import { showViewer } from "./reads/viewer/dialog";

export default defineEntry({
  offers: ["showSavedReads"],
  mount: () => ({ showSavedReads: async (view) => showViewer(view) }),
});
