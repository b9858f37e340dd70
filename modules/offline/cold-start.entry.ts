// Where the app could not start: opens the first section that the person of this device may work in without a network.
import { defineEntry } from "../../lib/define-entry";
import { globals } from "../../lib/globals";
import { openColdWorkspace } from "../../lib/screen/cold/workspace";
import { OPERATION_IDENTITY_ID } from "./operations/identity";
import { alive, type Lifetime } from "./operations/leases";
import { adoptPerson, adoptSavedIdentity, releaseIdentity, type SavedPerson } from "./outbox/adopt-identity";
import { RESOURCE_IDENTITY_ID } from "./resources/identity";
import { captureAccess } from "./workspace/saved-dialog";

declare global {
  interface Globals {
    /** Answers whether anything opened. */
    openColdStart?(): Promise<boolean | undefined>;
  }
}

interface Reader extends SavedPerson, Lifetime {
  resourceScope?: string;
  personalScope?: string;
}

/** Whoever may only read, or has no form of their own, still has what was saved under their name. */
async function openSavedSections(isAccessOn: () => boolean): Promise<boolean> {
  // The row has to be unexpired, and the scope worked out from its profile has to equal the stored
  // one. The personalScope is compared only where the row has no resourceScope.
  const isSamePerson = (row: Reader) =>
    alive(row) && globalThis.TarkelOfflineResources?.scope(row.profile) === (row.resourceScope ?? row.personalScope);
  const adopt = (id: string) => adoptPerson(id, isAccessOn, isSamePerson);
  const ofResources = await adopt(RESOURCE_IDENTITY_ID);
  // The operations record is tried only if the resources gave nobody. The first result is kept
  // apart because it later decides which view opens.
  const reader = ofResources ?? (await adopt(OPERATION_IDENTITY_ID));
  if (!reader) return false;
  const holds = captureAccess();
  const workspace = openColdWorkspace({
    id: "savedOfflineWorkspace",
    title: "Работа без связи",
    savedAt: reader.savedAt,
    isAccessOn,
    // Asked anew at each call, so the workspace stops being valid once the captured access is lost
    // or the reader's record runs out.
    isValid: () => holds() && alive(reader),
    hasShortcuts: true,
  });
  // The person was adopted above, so without a workspace the identity has to be given back before
  // answering false.
  if (!workspace) {
    releaseIdentity();
    return false;
  }
  if (ofResources) await globalThis.TarkelOfflineResources?.open("tasks");
  else await globalThis.TarkelOfflineOperations?.open();
  return true;
}

export default defineEntry({
  offersQuietly: ["openColdStart"],
  mount: () => ({
    async openColdStart() {
      // Captured once before the first wait, so turning the switch off and on again during the
      // start still ends this attempt. Where the switch isn't loaded, access counts as on.
      const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
      const identity = await adoptSavedIdentity(isAccessOn);
      if (identity) {
        const openers = [
          () => globals.openHiringWorkspace?.(identity),
          () => globals.openShiftsOffline?.(),
          () => globals.openRemindersOffline?.(),
        ];
        // Tried one after another, and the first that opens ends the search. An absent opener
        // gives undefined and a rejected one false, so if hiring is absent and shifts fail,
        // reminders still get their turn.
        for (const open of openers) if (await open()?.catch(() => false)) return true;
        // None of the sections opened, so this identity is let go before the saved sections adopt
        // one of their own.
        releaseIdentity();
      }
      return openSavedSections(isAccessOn);
    },
  }),
});
