import { forwardUntyped } from "../bridge";
import { exposeFacades, linkModule } from "../link";

export function startCheckEditor(): void {
  const editor = linkModule({
    name: "TarkelCheckEditor",
    file: "check-editor",
    load: "start",
    publishReady: true,
    bridge: {
      ...forwardUntyped(["getState", "formatMoney", "fmtRub", "readJsonSafe", "showToast", "askDangerAction"]),
      ...forwardUntyped(["loadWorkDay", "loadCityChecks", "renderChecks", "loadCheckExtras", "loadMyChecksHistory"]),
      ...forwardUntyped(["withPortalAs"]),
    },
  });
  const writes = editor.effects("handleAdminCheckEdit", "submitCheckEdit");
  exposeFacades("check-editor", {
    ...editor.effects("setCheckDialogMode", "openEditCheck", "scheduleCheckEditExpiry", "stampCheckEditability"),
    // Their callers await them, so a failure has to arrive as a rejection.
    handleAdminCheckEdit: async (...args) => writes.handleAdminCheckEdit(...args),
    submitCheckEdit: async (...args) => writes.submitCheckEdit(...args),
  });
}
