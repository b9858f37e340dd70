// Asks whoever answers for a city's interviews whether each candidate came, and then whether they started work.
import type { Host } from "../../../contracts/host";
import { defineEntry } from "../../../lib/define-entry";
import { isEntryField } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { hasExpenseInFlight } from "../../../lib/domain/expense-writes";
import { globals } from "../../../lib/globals";
import { currentAuthority } from "../../../lib/net/authority";
import { createCommands } from "./commands";
import { type AttendanceContext, createDesk } from "./desk";
import { createPanel } from "./panel";
import { createQuestion } from "./question";
import { createReads } from "./reads";
import { createRecovery } from "./recovery";
import { isCity, isPrincipal } from "./values";

/** Between two fields the focus is nowhere for a moment, and a press that took it has yet to become a click. */
const FOCUS_SETTLES_MS = 300;

function contextOf({ state, city }: Host): AttendanceContext | undefined {
  const { sessionKey, scopeKey, permissionsFresh } = currentAuthority();
  const actorPrincipal = state.profile?.actorRef;
  if (!permissionsFresh || !isPrincipal(actorPrincipal) || state.route === "hiring") return undefined;
  return { actorPrincipal, sessionKey, scopeKey, city: isCity(city.code()) ? city.code() : null };
}

/** Never over another dialog, nor over money that is being typed or saved. */
function safeToOpen(): boolean {
  const focused = document.activeElement;
  if (isEntryField(focused) && !focused.closest(".ha-duty")) return false;
  if (document.querySelector("dialog[open]:not(.ha-dialog)")) return false;
  return !hasExpenseInFlight() && !globals.hasPendingWorkdayWrites();
}

function changed(city: string | null): void {
  const resources = ["interviews", "leads"];
  globalThis.TarkelHiringSync?.publish({ source: "attendance", action: "ordinary-attendance", city, resources });
}

export default defineEntry({
  startsFor: ["manager", "recruiter"],
  offersQuietly: ["showHiringAttendance", "prepareCityDuty"],
  ifLoaded: ["syncHiringAttendanceService", "getCityDutyState"],
  mount(host) {
    const { transport, toast, signal } = host;
    const { hiringAttendanceDialog: dialog } = findElements({ hiringAttendanceDialog: "dialog" });
    const desk = createDesk({
      transport,
      toast,
      signal,
      render,
      changed,
      context: () => contextOf(host),
      // An open question has interrupted already, and must stay answerable whatever is saved behind it.
      safeToOpen: () => dialog.open || safeToOpen(),
    });
    const reads = createReads(desk);
    const commands = createCommands(desk, reads);
    const views = [
      createPanel(host, desk, reads, commands),
      createQuestion(host, dialog, desk, reads, commands),
      createRecovery(host, desk, reads, commands),
    ];
    let settling: ReturnType<typeof setTimeout> | undefined;

    function render(): void {
      if (signal.aborted) return;
      desk.sync();
      for (const view of views) view.render();
    }

    /** What waited for a field or a dialog, a question or a read, comes once that is left. */
    function offerSoon(): void {
      clearTimeout(settling);
      settling = setTimeout(() => {
        reads.pump();
        render();
      }, FOCUS_SETTLES_MS);
    }

    for (const cause of ["focus", "pageshow", "online", "tarkel:city-changed", "tarkel:hiring-data-changed"])
      addEventListener(cause, () => reads.refresh(), { signal });
    document.addEventListener("visibilitychange", () => (document.hidden ? reads.suspend() : reads.refresh()), {
      signal,
    });
    for (const cause of ["focusout", "close"]) document.addEventListener(cause, offerSoon, { capture: true, signal });

    return {
      start: () => reads.refresh({ reuseFresh: true }),
      syncHiringAttendanceService: reads.refresh,
      async showHiringAttendance() {
        reads.refresh({ reuseFresh: true });
        return true;
      },
      prepareCityDuty: reads.prepareCityDuty,
      getCityDutyState: reads.getCityDutyState,
    };
  },
});
