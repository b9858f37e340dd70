// The outermost layer of the request chain. Changing one's own password replaces the session cookie, so a request
// that left with the old one can come back 401 although its sender is still signed in.
import { waitAtMost } from "../../lib/async";
import { isAccountChanging } from "../../lib/net/account-change";
import { describeRequest, isReadMethod, tellsLostRight } from "../../lib/net/request";
import { invalidateEmployeeRoster } from "../directory/roster";
import { leaving } from "../leaving";
import { state } from "../state";
import type { CompleteWrite, CredentialChannel } from "./credential-channel";

const CREDENTIAL_PATHS = ["/api/me/password", "/api/me/login", "/api/my/password"];
const BOOTSTRAP_PROBES = ["/api/me", "/api/my/accounts"];
const CREDENTIAL_WAIT_MS = 15_000;

/** Sent after a 403. The device's saved access is deleted, so the app starts without a network only once it was confirmed again. */
export const SAVED_ACCESS_FORGOTTEN = "tarkel:saved-access-forgotten";

/** For whom a request is made. The actor is empty while the page starts. `era` changes with every pause or change of account. */
interface Identity {
  actor: string;
  era: string;
}

interface CredentialWrite {
  identity: Identity;
  accepted: Promise<boolean>;
}

interface Flight {
  identity: Identity | undefined;
  overlaps: CredentialWrite[];
}

function isSamePerson(one: Identity | undefined, other: Identity | undefined): boolean {
  return Boolean(one?.actor) && one?.actor === other?.actor && one?.era === other?.era;
}

/** Deletes the saved reads and who has read them. Writes in the outbox stay. */
export async function forgetSavedAccess(): Promise<void> {
  await Promise.allSettled([globalThis.TarkelPWA?.forgetActor?.(), globalThis.TarkelOfflineReads?.forget()]);
}

function unlessAborted<Value>(promise: Promise<Value>, signal: AbortSignal | undefined): Promise<Value> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const abort = () => reject(signal?.reason);
    signal?.addEventListener("abort", abort);
    promise.then(resolve, reject).finally(() => signal?.removeEventListener("abort", abort));
  });
}

export function createSessionGuard(lowerFetch: typeof fetch, otherTabs?: CredentialChannel): typeof fetch {
  const flights = new Set<Flight>();
  const credentialWrites = new Set<CredentialWrite>();
  let generation = 0;
  for (const event of ["tarkel:account-changing", "tarkel:offline-access-paused"]) {
    addEventListener(event, () => generation++);
  }

  /** The offline layer knows the actor where it is loaded; without it the signed-in profile does. */
  function currentIdentity(): Identity | undefined {
    const offline = globalThis.TarkelPWA;
    try {
      if (offline?.OFFLINE?.paused) return undefined;
      const actor = offline?.actingRef?.() ?? state.profile?.accountId ?? state.profile?.id ?? "";
      return { actor: String(actor), era: `${offline?.offlineEpoch?.() ?? 0}:${generation}` };
    } catch {
      return undefined;
    }
  }

  /** Answers whether the same person still has the same access as when the request left. Only then a refusal counts. */
  function captureAuthority(input: RequestInfo | URL): () => boolean {
    const describe = () => JSON.stringify([generation, currentIdentity()]);
    const { profile } = state;
    const authority = describe();
    const savedReadsAgree = globalThis.TarkelOfflineReads?.captureDenial(input);
    return () =>
      !isAccountChanging() && state.profile === profile && describe() === authority && (savedReadsAgree?.() ?? true);
  }

  function beginCredentialWrite(identity: Identity): CompleteWrite {
    let complete: CompleteWrite;
    const write = {
      identity,
      accepted: new Promise<boolean>((resolve) => {
        complete = resolve;
      }),
    };
    for (const flight of flights) {
      if (flight.identity?.actor === "" && flight.identity.era === identity.era) flight.identity = identity;
      if (isSamePerson(flight.identity, identity)) flight.overlaps.push(write);
    }
    credentialWrites.add(write);
    return (accepted) => {
      complete(accepted);
      credentialWrites.delete(write);
    };
  }

  function beginOwnCredentialWrite(identity: Identity): CompleteWrite {
    const [here, elsewhere] = [beginCredentialWrite(identity), otherTabs?.announce(identity.actor)];
    return (accepted) => {
      here(accepted);
      elsewhere?.(accepted);
    };
  }

  otherTabs?.listen((actor) => {
    const identity = currentIdentity();
    return identity?.actor === actor ? beginCredentialWrite(identity) : undefined;
  });

  async function metOwnCredentialChange(flight: Flight, signal: AbortSignal | undefined): Promise<boolean> {
    const isStillSender = () => isSamePerson(flight.identity, currentIdentity());
    if (!flight.overlaps.length || !isStillSender()) return false;
    const outcomes = Promise.all(flight.overlaps.map((write) => write.accepted));
    const accepted = await unlessAborted(waitAtMost(outcomes, CREDENTIAL_WAIT_MS), signal);
    return Boolean(accepted?.includes(true)) && isStillSender();
  }

  function handleDenial(status: number, path: string): void {
    if (tellsLostRight(status, path) && path.startsWith("/api/"))
      void forgetSavedAccess().then(() => dispatchEvent(new Event(SAVED_ACCESS_FORGOTTEN)));
    if (status !== 401 || location.pathname.startsWith("/login")) return;
    state.bootHalted = true;
    forgetSavedAccess();
    invalidateEmployeeRoster({ clear: true });
    leaving.forLogin();
  }

  /** Only here is a type error known to be the network's and not a programming error. */
  async function send(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    try {
      return await lowerFetch(input, init);
    } catch (error) {
      if (error instanceof TypeError) {
        Reflect.set(error, "message", "Нет сети — проверь подключение и повтори");
        Reflect.set(error, "_net", true);
      }
      throw error;
    }
  }

  return async (input, init) => {
    const { method, ownUrl, signal } = describeRequest(input, init);
    const path = ownUrl?.pathname ?? "";
    const identity = currentIdentity();
    const isProbe = method === "GET" && BOOTSTRAP_PROBES.includes(path + ownUrl?.search);
    const flight: Flight = {
      identity: path.startsWith("/api/") && (identity?.actor || isProbe) ? identity : undefined,
      overlaps: [],
    };
    flight.overlaps.push(...[...credentialWrites].filter((write) => isSamePerson(write.identity, flight.identity)));
    const changesCredentials = method === "POST" && CREDENTIAL_PATHS.includes(path);
    const completeWrite = changesCredentials && identity?.actor ? beginOwnCredentialWrite(identity) : undefined;
    flights.add(flight);
    let isAuthorityCurrent = captureAuthority(input);

    const network: typeof fetch = async (networkInput, networkInit) => {
      if (changesCredentials) leaving.isSignInUnsure = true;
      let response = await send(networkInput, networkInit);
      if (changesCredentials) leaving.isSignInUnsure = false;
      completeWrite?.(response.ok);
      if (response.status === 401 && (await metOwnCredentialChange(flight, signal))) {
        // A write is never repeated for its caller, but its 401 must not sign the person out either.
        if (!isReadMethod(method)) return response;
        isAuthorityCurrent = captureAuthority(input);
        response = await send(networkInput, networkInit);
      }
      if (ownUrl && !response.ok && isAuthorityCurrent()) handleDenial(response.status, path);
      return response;
    };

    try {
      return await (globalThis.TarkelOfflineReads?.request(input, init, network) ?? network(input, init));
    } finally {
      flights.delete(flight);
      completeWrite?.(false);
    }
  };
}
