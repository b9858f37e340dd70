// Keeps copies of listed reads for one person, and answers them when the network itself fails. A copy is only ever
// shown: it grants nothing and proves nothing.
import type { OfflineReads } from "../../../contracts/saved-reads";
import { warnOnFailure } from "../../../lib/async";
import { latePage } from "../../../lib/net/late-page";
// Brings what the build makes of an `import()`.
import "../../../lib/net/later";
import type { Copies } from "./copies";
import { createEntryButton } from "./entry-button";
import { createFence } from "./fence";
import { createRequestPath } from "./request-path";
import { createStartup } from "./startup";
import { connectTabs } from "./tabs";

const loadCopies = () => import("./copies");

/** `signal` ends its listening; the page's own engine listens for good. */
export function createOfflineReads(signal?: AbortSignal): OfflineReads {
  let copies: Copies | undefined;
  const fence = createFence({
    onInvalidated() {
      requests.dropRequests();
      copies?.viewing.close();
    },
    onForget() {
      copies?.rewarming.reset();
      tabs.announceForget();
    },
  });
  const tabs = connectTabs(
    {
      forget: fence.forget,
      invalidate: fence.invalidateLocal,
    },
    signal,
  );

  async function bring(): Promise<Copies> {
    const { createCopies } = await loadCopies();
    copies ??= createCopies(fence, tabs, (input) => requests.whenReadSaved(input));
    return copies;
  }

  /** Nothing where the code cannot be had, or where somebody has forgotten the copies before it came. */
  async function look<Found>(find: (copies: Copies) => Promise<Found>): Promise<Found | undefined> {
    const isSameAccess = fence.captureAccess();
    const present = copies ?? (await bring().catch(() => undefined));
    return present && isSameAccess() ? find(present) : undefined;
  }

  async function readCopiesAgain(): Promise<void> {
    await latePage;
    (await bring()).rewarming.whenIdle();
  }

  const getSavedEntry: OfflineReads["getSavedEntry"] = async (input, ordinary) =>
    (await look(({ lookups }) => lookups.getSavedEntry(input, ordinary))) ?? null;
  const openSaved = async (cold: boolean) => (await look(({ viewing }) => viewing.openSaved(cold))) ?? false;
  const requests = createRequestPath(fence, getSavedEntry, async (...reply) => (await bring()).save(...reply));

  const engine: OfflineReads = {
    bind({ state, getEpoch }) {
      if (!state || typeof getEpoch !== "function") throw new TypeError("Нужен state и getEpoch");
      fence.bind(state, getEpoch);
      return engine;
    },
    accessGeneration: fence.generation,
    captureDenial: fence.captureDenial,
    forget: fence.forget,

    request: requests.request,
    whenReadSaved: requests.whenReadSaved,
    cachedReadGeneration: requests.cachedReadGeneration,

    getSavedEntry,
    getSaved: async (input) => (await getSavedEntry(input))?.data ?? null,
    savedEntries: async () => (await look(({ lookups }) => lookups.savedEntries())) ?? [],
    async getChatCatalog(profile) {
      await requests.whenCatalogueSaved();
      return (await look(({ lookups }) => lookups.getChatCatalog(profile))) ?? null;
    },

    ...createStartup(fence, () => warnOnFailure("[offline] the copies are not read again", readCopiesAgain)),

    openSaved: () => openSaved(false),
    coldOpen: () => openSaved(true),
    mountEntry: createEntryButton(fence, openSaved),
    close: () => copies?.viewing.close(),
  };
  return engine;
}
