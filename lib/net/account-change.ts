// The tabs of one device share the sign-in. From the moment it is about to change hands until its next load, a page
// may write for nobody: the server would take the old person's edit for the new one's.
import { readStored, writeStored } from "../storage";
import { newClientKey } from "./client-key";
import { withinLimit } from "./request";

export const ACCOUNT_CHANGING = "tarkel:account-changing";
/** In the address: a link from elsewhere would sign the person out, and the page asks them first. */
export const ASK_TO_LEAVE = "leave";
/** In the sign-in page's address: the own login or password may have changed without an answer. */
export const SIGN_IN_UNSURE = "unsure";
/** The same: whoever was just at work is to read why they stand there. */
export const SIGN_IN_ENDED = "ended";

/** The first script that asks notes it before the page's first request. */
globalThis.TarkelAccountStamp ??= readStored(ACCOUNT_CHANGING) ?? "";

/** For a page that is only about to ask who is signed in: that person's it will be. */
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

/** Also for a tab that has started since the last call, and may still know the old account. */
export function stopOtherTabs(): void {
  writeStored(ACCOUNT_CHANGING, newClientKey());
}

/** Held by every page that may still write. */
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
 * To be awaited between the signal and the change itself. A busy tab sees what another has stored only when it comes to
 * rest, and until then its writes would go out under the next account.
 */
export async function othersHaveStopped(): Promise<void> {
  const untilFree = async (signal: AbortSignal) => navigator.locks?.request(WRITERS, { signal }, () => undefined);
  await withinLimit(PATIENCE_MS, undefined, untilFree).catch(() => undefined);
}

/** There is no way back but a new page, whatever becomes of the change. */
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
