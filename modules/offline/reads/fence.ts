// Everything that decides whether a save or a lookup is still for the person who is here now, and forgetting.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { AppState } from "../../../contracts/state";
import { globals } from "../../../lib/globals";
import { isAccountChanging } from "../../../lib/net/account-change";
import { newClientKey } from "../../../lib/net/client-key";
import { describeRequest } from "../../../lib/net/request";
import { renewRevokeStamp, revokeStamp } from "../../../lib/saved-reads-revoke";
import { createDatabase, type Stores } from "./database";
import { type Owner, ownerOf, profileScope } from "./owner";
import type { Stamped } from "./records";
import { readTime, validTime } from "./time";

export interface Guard {
  owner: Owner;
  valid: StillCurrent;
}

interface FenceHooks {
  onInvalidated(): void;
  onForget(): void;
}

export type Fence = ReturnType<typeof createFence>;

export function captureOfflineAccess(): StillCurrent {
  return globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
}

export function isCurrentRecord<Kept extends Stamped>(record: Kept | undefined, revision: string): record is Kept {
  if (record?.schema !== 1) return false;
  return validTime(record.savedAt) && record.revision === revision && record.revokeStamp === revokeStamp();
}

function outboxAuthority(): unknown[] {
  const outbox = globalThis.TarkelPWA;
  const readings = [() => outbox?.actingRef?.(), () => outbox?.offlineEpoch?.(), () => outbox?.OFFLINE?.paused];
  const outcome = (read: () => unknown) => {
    try {
      return read();
    } catch {
      return Error;
    }
  };
  return [outbox, ...readings.map(outcome)];
}

function whileUnchanged(describe: () => unknown[]): StillCurrent {
  const before = describe();
  return () => describe().every((fact, index) => Object.is(fact, before[index]));
}

export function createFence(hooks: FenceHooks) {
  let state: AppState | undefined;
  let getEpoch: () => unknown = () => 0;
  let generation = 0;
  let lastScope = "";
  let forgetBarrier: Promise<void> = Promise.resolve();
  /** `revoked`: this tab has forgotten and has saved nothing since. `message`: the last notice about the storage. */
  const storage = { revoked: false, message: "" };
  const transactNow = createDatabase(() => {
    storage.message = "Хранилище занято другим окном. Закройте старую вкладку.";
  });

  function identity(): Owner | null {
    return state && !state.bootHalted && !state.portalAs && !isAccountChanging() ? ownerOf(state) : null;
  }

  function invalidateLocal(): void {
    generation++;
    hooks.onInvalidated();
    dispatchEvent(new Event("tarkel:offline-reads-invalidated"));
  }

  function forget(): Promise<void> {
    const revokedAt = readTime();
    storage.revoked = true;
    lastScope = "";
    renewRevokeStamp();
    const wipe = (stores: Stores) => {
      stores.clear();
      stores.putRecord({ id: "revision", value: newClientKey(), revokedAt });
    };
    forgetBarrier = forgetBarrier
      .then(() => transactNow("readwrite", wipe))
      .catch(() => {
        storage.message = "Не удалось очистить хранилище. Сохранённый просмотр отключён.";
      });
    hooks.onForget();
    // Last, since its listeners may read again at once: they must find the wipe already in line.
    invalidateLocal();
    return forgetBarrier;
  }

  /** A preview, a halted page and one whose account is changing have no owner; that neither forgets nor moves the remembered scope. */
  function observe(): Owner | null {
    const owner = identity();
    if (owner && lastScope && lastScope !== owner.scope) void forget();
    if (owner) lastScope = owner.scope;
    return owner;
  }

  function captureAccess(): StillCurrent {
    return whileUnchanged(() => [generation, revokeStamp()]);
  }

  function capture(): Guard | null {
    const owner = observe();
    if (!owner) return null;
    const isSameProfile = whileUnchanged(() => [generation, revokeStamp(), state?.profile]);
    return { owner, valid: () => isSameProfile() && identity()?.scope === owner.scope };
  }

  /** A denial belongs to the authority, not to the screen: a late one for an earlier authority erases nothing. */
  function captureDenial(input: RequestInfo | URL): StillCurrent {
    if (!describeRequest(input).ownUrl) return () => false;
    const describeNobody = () => {
      const { profile, bootHalted, portalAs, portalMode } = state ?? {};
      const scope = JSON.stringify(profileScope(profile));
      return [generation, revokeStamp(), state, profile, scope, bootHalted, portalAs, portalMode];
    };
    const isSamePerson = capture()?.valid ?? whileUnchanged(describeNobody);
    const isSameOutbox = whileUnchanged(outboxAuthority);
    return () => isSameOutbox() && isSamePerson() && !isAccountChanging();
  }

  return {
    storage,
    observe,
    forget,
    invalidateLocal,
    capture,
    captureAccess,
    captureDenial,
    captureScreen: () => whileUnchanged(() => [getEpoch(), state?.bootHalted]),
    state: () => state,
    generation: () => generation,
    /** Between the profile load and the binding, only the page's own record of the profile knows. */
    isSignedIn: () => Boolean((state ? state.profile : globals.__tarkelMe)?.role),
    isPreview: () => Boolean(state?.portalAs),
    bind(boundState: AppState, boundEpoch: () => unknown): void {
      state = boundState;
      getEpoch = boundEpoch;
      observe();
    },
    async transact<Result>(mode: IDBTransactionMode, work: (stores: Stores) => Result | Promise<Result>) {
      await forgetBarrier;
      return transactNow(mode, work);
    },
  };
}

export function isPreviewAddress(): boolean {
  return new URLSearchParams(location.search).has("as");
}
