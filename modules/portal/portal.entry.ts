// The photographer's cabinet: its frame and the checks. Every other tab is an entry of its own.
import { defineEntry } from "../../lib/define-entry";
import { publish } from "../../lib/publish";
import { cabinetHost, cabinetSelection, captureReadScope, fmtRub, portalHomeContext, portalTodayIso } from "./cabinet";
import { createChecks } from "./checks";
import { createFrame } from "./frame";
import { portalTabAvailable } from "./frame/tab-table";
import { isBoardEnabled, syncPreferenceUi } from "./home/preference";
// Other areas draw their tabs with these, too.
import "./figures.css";

publish("TarkelPortalShell", {
  captureReadScope,
  selection: cabinetSelection,
  portalHomeContext,
  portalTodayIso,
  portalTabAvailable,
  fmtRub,
});
publish("TarkelPortalHomeBeta", { isEnabled: isBoardEnabled });

export default defineEntry({
  offers: ["enterEmployeePortal", "openEmployeePortalPreview", "setPortalTab", "openCheckDialogForToday"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const checks = createChecks(host);
    syncPreferenceUi();
    return { ...createFrame(host, checks), openCheckDialogForToday: checks.openCheckDialogForToday };
  },
});
