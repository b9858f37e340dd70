// The course is edited over the catalogue that the device keeps. Its door is in «Работа без связи».
import type { AcademyCatalogue } from "../../../contracts/academy";
import type { OperationRead } from "../../../contracts/offline-operations";
import { defineEntry } from "../../../lib/define-entry";
import { asRecord, asText } from "../../../lib/parse";
import { openColdWorkspace } from "../../../lib/screen/cold/workspace";
import { CATALOGUE } from "./catalogue";
import { createContentEditor } from "./content";
import { mayEditAcademy } from "./rights";

declare global {
  interface Globals {
    /** False where this account has no saved catalogue that it may edit. */
    openOfflineAdmin(): Promise<boolean | undefined>;
  }
}

const WORKSPACE = "academyAdminOfflineWorkspace";
const HASH = /^[\da-f]{64}$/;

/**
 * The copy must have been given to exactly this actor. The comparison is of JSON text, so even a
 * different order of members makes the copy unusable. Both hashes must be there, because a change
 * names the state it starts from.
 */
function isUsable({ value }: OperationRead, identity: string): boolean {
  const { ok, offlineOperations, offlineCurrent } = value as unknown as AcademyCatalogue;
  const { protocol, city, actor } = asRecord(offlineOperations);
  const { contentHash, dependentStateHash } = asRecord(offlineCurrent);
  const isLeased = ok === true && protocol === 3 && city === "global" && JSON.stringify(actor) === identity;
  return isLeased && [contentHash, dependentStateHash].every((hash) => HASH.test(asText(hash)));
}

export default defineEntry({
  offers: ["openOfflineAdmin"],
  mount: (host) => ({
    async openOfflineAdmin() {
      const isOpen = document.getElementById(WORKSPACE);
      // A second call brings the open workspace into focus instead of building another over it,
      // which would put the typed text at risk.
      if (isOpen) {
        isOpen.querySelector("h1")?.focus();
        return true;
      }
      const engine = globalThis.TarkelOfflineOperations;
      const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
      if (!engine || !mayEditAcademy()) return false;
      // The guard and the identity are taken before the wait for the snapshots, so a change of
      // account during that wait can be noticed afterwards.
      const holds = engine.guard();
      const actor = engine.actor();
      // An actor who is read-only or bound to an employee or to cities is turned away, whatever
      // copies the device has.
      if (!holds() || actor.readOnly || actor.employeeId || actor.cities) return false;
      const identity = JSON.stringify(actor);

      // Several copies of the catalogue may be kept; the newest is used.
      const saved = (await engine.snapshots())
        .filter(({ path }) => path === CATALOGUE)
        .sort((one, other) => other.savedAt - one.savedAt)[0];
      if (!saved || !isUsable(saved, identity)) return false;
      // Asked again while the workspace is open, and given to the editor as its test of rights, so
      // expiry, lost rights or another account end the editing too.
      const isValid = () =>
        holds() && Date.now() < saved.expiresAt && mayEditAcademy() && JSON.stringify(engine.actor()) === identity;
      // The workspace needs a way to leave before the editor exists, and the editor needs the
      // workspace's body and signal. This stand-by agrees to leave until the editor's own function
      // replaces it.
      let leave = async () => true;
      const workspace = openColdWorkspace({
        id: WORKSPACE,
        title: "Редактор Академии без связи",
        savedAt: saved.savedAt,
        isAccessOn,
        isValid,
        async leave() {
          // The editor answers false when its form has to stay open; the error passes that on to
          // the workspace.
          if (!(await leave())) throw new Error("Форма осталась открытой");
        },
      });
      if (!workspace) return false;
      workspace.say(
        "Сохранённый каталог. Правки сохраняются на устройстве; сервер применит их после проверки актуальных прав и исходной версии.",
      );
      // The workspace's signal takes the place of the host's, so the editor's life is tied to the
      // workspace and not to the page beneath.
      const editor = createContentEditor({ ...host, signal: workspace.signal }, workspace.body, isValid);
      leave = editor.leave;
      editor.open();
      return true;
    },
  }),
});
