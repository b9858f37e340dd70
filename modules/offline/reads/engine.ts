// Keeps copies of listed reads for one person, and answers them when the network itself fails. A copy is only ever
// shown: it grants nothing and proves nothing.
import type { OfflineReads } from "../../../contracts/saved-reads";
import { createFence } from "./fence";
import { createLookups, type Lookups } from "./lookups";
import { coveredEndpoints } from "./policy";
import { createRequestPath } from "./request-path";
import { createRewarming } from "./rewarming";
import { createStartup } from "./startup";
import { connectTabs } from "./tabs";
import { createViewing } from "./viewing";

/** `signal` ends its listening; the page's own engine listens for good. */
export function createOfflineReads(signal?: AbortSignal): OfflineReads {
  const fence = createFence({
    onInvalidated() {
      requests.dropRequests();
      viewing.close();
    },
    onForget() {
      rewarming.reset();
      tabs.announceForget();
    },
  });
  const tabs = connectTabs(
    {
      forget: fence.forget,
      invalidate: fence.invalidateLocal,
      chatMoved(isForeign) {
        if (isForeign || viewing.listsChat()) viewing.close();
      },
    },
    signal,
  );
  const lookups: Lookups = createLookups(fence, tabs, (input) => requests.whenReadSaved(input));
  const requests = createRequestPath(fence, tabs, lookups.getSavedEntry);
  const rewarming = createRewarming(fence, lookups, requests.whenReadSaved);
  const viewing = createViewing(fence, lookups);

  const engine: OfflineReads = {
    bind({ state, getEpoch }) {
      if (!state || typeof getEpoch !== "function") throw new TypeError("Нужен state и getEpoch");
      fence.bind(state, getEpoch);
      return engine;
    },
    accessGeneration: fence.generation,
    captureDenial: fence.captureDenial,
    forget: fence.forget,

    coveredEndpoints,
    request: requests.request,
    whenReadSaved: requests.whenReadSaved,
    cachedReadGeneration: requests.cachedReadGeneration,

    getSaved: lookups.getSaved,
    getSavedEntry: lookups.getSavedEntry,
    savedEntries: lookups.savedEntries,
    getChatCatalog: (profile) => requests.whenCatalogueSaved().then(() => lookups.getChatCatalog(profile)),

    ...createStartup(fence, rewarming.whenIdle),

    openSaved: () => viewing.openSaved(false),
    coldOpen: () => viewing.openSaved(true),
    mountEntry: viewing.mountEntry,
    close: viewing.close,
  };
  return engine;
}
