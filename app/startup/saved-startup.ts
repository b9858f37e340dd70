import type { StillCurrent } from "../../contracts/globals/shell";
import type { SignedInProfile } from "../../contracts/profile";
import { globals } from "../../lib/globals";
import { state } from "../../shell/state";
import { continueStartup, startInterface } from "./branches";
import { loadMe, OFFLINE_ACCESS_OFF } from "./profile-load";

function accessGeneration(): number | undefined {
  return globalThis.TarkelOfflineReads?.accessGeneration();
}

/** What a start from the device's copy rests on. A refusal of the server that comes later ends it. */
export function captureFence(accessHolds = globalThis.TarkelOfflineAccess?.capture() ?? (() => true)): StillCurrent {
  const describe = () =>
    JSON.stringify([
      accessGeneration(),
      state.profile,
      state.cities.map((city) => city.code).sort(),
      state.authenticatedProfileAt,
    ]);
  const { offlineStartup } = state;
  const authority = describe();
  return () => accessHolds() && !state.portalAs && state.offlineStartup === offlineStartup && describe() === authority;
}

/** Without a saved shell there may still be sections that work from the device alone. */
async function openSingleSections(): Promise<boolean> {
  const hasOpened = (await globals.openColdStart?.()) === true;
  if (hasOpened) startInterface(true);
  return hasOpened;
}

/** What the failure screen's offline button runs. It continues a halted boot at most once. */
export function createSavedStartupOpener(): () => Promise<boolean | string> {
  const generationAtHalt = accessGeneration();
  let continuation: Promise<boolean> | undefined;
  let restored: SignedInProfile | null = null;

  return async () => {
    const access = globalThis.TarkelOfflineAccess;
    if (accessGeneration() !== generationAtHalt) return "Аккаунт или доступ изменился. Повтори обычный вход.";
    if (access?.isEnabled() === false) return OFFLINE_ACCESS_OFF;
    if (continuation) return continuation;
    try {
      const accessHolds = access?.capture() ?? (() => true);
      await loadMe(null, { restoreOnly: true });
      if (state.bootHalted) return await openSingleSections();
      restored = state.profile;
      continuation = continueStartup(captureFence(accessHolds)).then(() => !state.bootHalted);
      return await continuation;
    } catch (error) {
      if (restored && state.profile !== restored) return true;
      state.bootHalted = true;
      // A shell that is half mounted can start again only through a reload.
      if (continuation) TarkelBootGuard?.setOfflineHandler(null);
      throw error;
    }
  };
}
