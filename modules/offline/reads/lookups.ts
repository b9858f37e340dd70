// Reading saved copies. Nothing here fails: whatever is missing, stale, foreign or broken is simply not there.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { SignedInProfile } from "../../../contracts/profile";
import type { ColdChatCatalog, ListedRead, SavedEntry } from "../../../contracts/saved-reads";
import { asRecord, asRecords, parseJson } from "../../../lib/parse";
import { isUnderCatalogue, sessionPrincipalOf } from "./chat-catalogue";
import { ordinaryPayload } from "./complete-reply";
import type { Standing, Stores } from "./database";
import { captureOfflineAccess, type Fence, isCurrentRecord, isPreviewAddress } from "./fence";
import { profileScope, readScope } from "./owner";
import { family, mayKeep, policyFor } from "./policy";
import { sanitise } from "./projection";
import type { SavedRead, SavedReadLease } from "./records";
import { isDay, isText, isTexts } from "./shapes";
import type { Tabs } from "./tabs";
import { validTime } from "./time";

/**
 * What a search works with once the lease has passed its checks: the standing records, with the
 * lease now certain to exist.
 */
interface Leased extends Standing {
  lease: SavedReadLease;
  /** True while this lease may still be shown to whoever is at the page. */
  holds: StillCurrent;
}

export type Lookups = ReturnType<typeof createLookups>;

export function createLookups(fence: Fence, tabs: Tabs, savesOf: (input: RequestInfo | URL) => Promise<unknown>) {
  /** Without an owner, the last lease answers, but only until somebody signs in. */
  async function underLease<Found>(
    allowed: StillCurrent,
    find: (stores: Stores, leased: Leased) => Promise<Found> | Found,
    saves?: Promise<unknown>,
  ): Promise<{ found: Found; leased: Leased } | null> {
    // Capture comes first because it may notice a changed owner and forget, which raises the
    // generation. The access snapshot on the next line then starts from the new generation instead
    // of failing at once.
    const guard = fence.capture();
    // With no guard, the last check demands that nobody is signed in, so a signed-in page that has
    // no owner, such as a halted one, gets nothing.
    const checks = [allowed, fence.captureAccess(), fence.captureScreen(), guard?.valid ?? (() => !fence.isSignedIn())];
    const mayShow = () => !fence.isPreview() && checks.every((check) => check());
    if (!mayShow()) return null;
    // Saves of the same address under way finish first, so the transaction below can see what they
    // wrote.
    await saves;
    const result = await fence.transact("readonly", async (stores) => {
      const { lease, ...rest } = await stores.standing();
      // A lease from before the last forgetting has another revision or stamp and is refused. A
      // present owner must also match its scope exactly.
      if (!isCurrentRecord(lease, rest.revision) || (guard && guard.owner.scope !== lease.scope)) return null;
      const leased = { ...rest, lease, holds: () => mayShow() && !fence.storage.revoked && validTime(lease.savedAt) };
      return { found: await find(stores, leased), leased };
    });
    // The person, screen or storage may have changed during the awaits, so a finished search is
    // dropped unless the lease still holds.
    return result?.leased.holds() ? result : null;
  }

  // The row must come from the lease's actor, and chat rows also vanish while the tabs report chat
  // as blocked.
  function isShown(row: SavedRead | undefined, { lease, catalogue }: Leased): row is SavedRead {
    if (row?.schema !== 1 || row.actor !== lease.actor || !validTime(row.savedAt)) return false;
    return !(tabs.isChatBlocked() && family(row.path) === "chat") && isUnderCatalogue(row, catalogue, lease.scope);
  }

  async function findEntry(input: RequestInfo | URL, ordinary: boolean): Promise<SavedEntry | null> {
    const policy = policyFor(input, { method: "GET" });
    if (!policy) return null;
    const find = (stores: Stores, { lease }: Leased) => stores.row(`${lease.scope}|${policy.url}`);
    const result = await underLease(captureOfflineAccess(), find, savesOf(policy.url));
    if (!result) return null;
    const { found: row, leased } = result;
    // The right to a city or a personal section is judged by the current lease, not by the fact
    // that the row was once saved.
    if (!mayKeep(policy, leased.lease) || !isShown(row, leased)) return null;
    // An ordinary screen gets the runtime reply if it is accepted as complete; the viewer gets the
    // reduced copy, reduced again here.
    const data = ordinary
      ? ordinaryPayload(policy, row.runtimeData, { ...leased.lease, catalogue: fence.state()?.cities ?? [] })
      : sanitise(row.data ?? row.runtimeData, policy);
    // Only the ordinary path treats missing data as no entry; otherwise the entry comes back with
    // its time and title even when the projection is null.
    return ordinary && !data ? null : { data, savedAt: row.savedAt, title: row.title };
  }

  /** A folder is asked for by its id and a plan by "today", which tells nobody anything later; the reply names them. */
  function contextOf({ context, data, runtimeData }: SavedRead): string {
    const reply = asRecord(runtimeData ?? data);
    const { name } = asRecord(reply.folder);
    // The label goes into the replacement through a function, so a dollar sign in a folder's name
    // stays literal.
    const label = isText(name) ? `Папка: ${name}` : "Папка";
    // The date comes from the plan, else the first city, else the reply itself: "Дата: today" with
    // businessDate 2025-01-02 reads "Дата: 2025-01-02". Without a proper day the word stays.
    const { businessDate } = asRecord(reply.plan ?? asRecords(reply.cities)[0] ?? reply);
    return context
      .replace(/Папка: [^·]+(?= · |$)/, () => label)
      .replace(/(Дата: )(today|tomorrow)\b/, (asked, date: string) =>
        isDay(businessDate) ? date + businessDate : asked,
      );
  }

  function listed(row: SavedRead, leased: Leased): ListedRead[] {
    // A row's id is the scope, a bar and the address, so cutting the scope's length plus one
    // leaves the address, which must still be a listed read.
    const policy = policyFor(row.id.slice(leased.lease.scope.length + 1));
    if (!policy || !mayKeep(policy, leased.lease) || !isShown(row, leased)) return [];
    const data = sanitise(row.data ?? row.runtimeData, policy);
    return data ? [{ path: policy.url, title: row.title, savedAt: row.savedAt, context: contextOf(row), data }] : [];
  }

  /** Newest first. This one does fail with the storage, for the viewer has to say so. */
  async function listSaved() {
    const result = await underLease(captureOfflineAccess(), (stores, { lease }) => stores.rowsUnder(`${lease.scope}|`));
    if (!result) return null;
    const entries = result.found.flatMap((row) => listed(row, result.leased));
    return { ...result.leased, entries: entries.sort((one, other) => other.savedAt - one.savedAt) };
  }

  /** The queued chat messages need it whatever the device's switch says. */
  async function findChatCatalog(profile: SignedInProfile): Promise<ColdChatCatalog | null> {
    // Recomputed at each check and compared as text, so a profile object altered during the lookup
    // no longer matches.
    const scopeOfProfile = () => JSON.stringify(profileScope(profile));
    const [asker, askedAs] = [profileScope(profile), scopeOfProfile()];
    const mayAsk = () => !tabs.isChatBlocked() && !isPreviewAddress() && scopeOfProfile() === askedAs;
    const { lease, catalogue, holds } = (await underLease(mayAsk, () => null))?.leased ?? {};
    if (!asker || !lease || !holds || catalogue?.scope !== lease.scope) return null;

    const scopeParts = parseJson(lease.scope);
    const [, , , cityCodes, portalMode] = Array.isArray(scopeParts) ? scopeParts : [];
    // The lease's city codes and mode are put together with the asker's own principal, grants and
    // cities. Only an identical scope passes, so a changed right or city refuses the catalogue.
    if (!isTexts(cityCodes) || readScope(asker, cityCodes, portalMode === true) !== lease.scope) return null;
    const { actorId, scope, savedAt, sessionPrincipal, coldRooms, roomIds, coldTextProtocol } = catalogue;
    if (!actorId || coldTextProtocol !== 1 || sessionPrincipal !== sessionPrincipalOf(asker.principal)) return null;
    const valid = () => holds() && validTime(savedAt);
    // Unequal counts mean that some room has no cold description, and a partial catalogue is not
    // handed out. The returned valid lets the caller ask again just before using it.
    if (coldRooms.length !== roomIds.length || !valid()) return null;
    return { actorId, scope, savedAt, sessionPrincipal, rooms: coldRooms, valid };
  }

  const getSavedEntry = (input: RequestInfo | URL, ordinary = false) => findEntry(input, ordinary).catch(() => null);
  return {
    listSaved,
    getSavedEntry,
    savedEntries: async () => (await listSaved().catch(() => null))?.entries ?? [],
    getChatCatalog: (profile: SignedInProfile) => findChatCatalog(profile).catch(() => null),
  };
}
