// The tabs of one device share the sign-in cookie. Anna signs out in one tab, and Boris signs in. What another tab still sends of
// Anna's edits would count as Boris's. So before the change every tab stops writing, until it is loaded again.
import { readStored, writeStored } from "../storage";
import { newClientKey } from "./client-key";
import { withinLimit } from "./request";

export const ACCOUNT_CHANGING = "tarkel:account-changing";
/** In the page's address: somebody else's link to `/logout` has led here, and the page asks before it signs out. */
export const ASK_TO_LEAVE = "leave";
/** In the sign-in page's address: no answer has told whether the person's new login or password was taken. */
export const SIGN_IN_UNSURE = "unsure";
/** In the sign-in page's address: the sign-in has ended during work, and the page says so. */
export const SIGN_IN_ENDED = "ended";

/** The stamp with which this page has begun. Once another one is stored, the account is changing. */
globalThis.TarkelAccountStamp ??= readStored(ACCOUNT_CHANGING) ?? "";

/** For a page that has not asked yet who is signed in: an earlier change does not concern it. */
export function noteAccountAnew(): void {
  globalThis.TarkelAccountStamp = readStored(ACCOUNT_CHANGING) ?? "";
}

/** Asked at the moment of a write: the storage event of another tab may still be on its way. */
export function isAccountChanging(): boolean {
  const stamp = readStored(ACCOUNT_CHANGING);
  return globalThis.TarkelAccountChanging === true || Boolean(stamp && stamp !== globalThis.TarkelAccountStamp);
}

/** The sign-in page was opened to add somebody to the device, not to begin anew. */
export function addsAccount(): boolean {
  return new URLSearchParams(location.search).get("add") === "1";
}

/** May be called again, for tabs that have started in between. */
export function stopOtherTabs(): void {
  writeStored(ACCOUNT_CHANGING, newClientKey());
}

/** The name of a browser lock that every page shares as long as it may write. */
const WRITERS = "tarkel:writers";
/** A page that the browser has put to sleep does not answer, and does not write either. */
const PATIENCE_MS = 1500;

/** Called once by a page that writes. */
export function holdWhileWriting(): void {
  const stopped = new Promise<void>((resolve) => {
    addEventListener("storage", ({ key }) => key === ACCOUNT_CHANGING && resolve());
    addEventListener(ACCOUNT_CHANGING, () => resolve());
  });
  navigator.locks?.request(WRITERS, { mode: "shared" }, () => stopped).catch(() => undefined);
}

/**
 * To be awaited between `stopOtherTabs` and the change of the account: a busy tab notices the new stamp only a moment later, and
 * may still write until then.
 */
export async function othersHaveStopped(): Promise<void> {
  const untilFree = async (signal: AbortSignal) => navigator.locks?.request(WRITERS, { signal }, () => undefined);
  await withinLimit(PATIENCE_MS, undefined, untilFree).catch(() => undefined);
}

/** For good: even if the account does not change after all, only a new page writes again. */
export function stopWriting(): void {
  globalThis.TarkelAccountChanging = true;
  dispatchEvent(new Event(ACCOUNT_CHANGING));
  globalThis.TarkelPWA?.pauseAccess();
  stopOtherTabs();
}

declare global {
  var TarkelAccountStamp: string | undefined;
  var TarkelAccountChanging: boolean | undefined;
}
