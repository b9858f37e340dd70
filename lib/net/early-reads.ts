// The start-up's reads leave with the page's first script. Their answers wait at the very bottom of the request chain,
// so every guard above sees them as it sees any other.
import { isAccountChanging, noteAccountAnew } from "./account-change";
import { peekText } from "./reply-text";
import { describeRequest } from "./request";

export const PROFILE_PATH = "/api/me";
export const PREFS_PATH = "/api/user-prefs";
export const CITIES_PATH = "/api/cities";

const WORKDAY_READ = "/api/work-day?";

export function workdayPath(city: string, date: string): string {
  return `${WORKDAY_READ}city=${encodeURIComponent(city)}&date=${date}`;
}

/** The first day was asked for so early that its answer is here, or nearly so, when the scripts have run. */
export function isDayOnItsWay(): boolean {
  return [...(globalThis.TarkelEarlyReads?.keys() ?? [])].some((path) => path.startsWith(WORKDAY_READ));
}

interface EarlyReads extends Map<string, Promise<Response>> {
  /** By the device's clock: the page's own stands still while a phone sleeps. */
  leftAt: number;
}

export function noEarlyReads(): EarlyReads {
  return Object.assign(new Map<string, Promise<Response>>(), { leftAt: Date.now() });
}

/** When the scripts were longer in coming, somebody else may have signed in since. */
const TRUSTED_MS = 10_000;
const areTrusted = ({ leftAt }: EarlyReads) => Date.now() - leftAt < TRUSTED_MS;

/** Called before the page's own first request. Without an early profile to trust, it starts for whoever is signed in now. */
export function followNewAccount(): void {
  const reads = globalThis.TarkelEarlyReads;
  const hasProfile = reads?.has(PROFILE_PATH) && areTrusted(reads);
  if (hasProfile || !isAccountChanging()) return;
  reads?.clear();
  noteAccountAnew();
}

/** For a screen whose files are still on their way: it asks for these as soon as they have come. */
export function readAhead(paths: readonly string[], platformFetch: typeof fetch): void {
  // What the last screen has not taken, nobody will.
  const reads = noEarlyReads();
  globalThis.TarkelEarlyReads = reads;
  for (const path of paths) {
    const answer = platformFetch(path, { cache: "no-store" });
    reads.set(path, answer);
    answer.catch(() => reads.delete(path));
  }
}

/** Something has changed on the server since they left, and whoever takes them would think that they left later. */
export function forgetEarlyReads(): void {
  globalThis.TarkelEarlyReads?.clear();
}

export function takeEarlyRead(input: RequestInfo | URL, init?: RequestInit): Promise<Response> | undefined {
  const reads = globalThis.TarkelEarlyReads;
  if (!reads?.size) return undefined;
  if (!areTrusted(reads)) reads.clear();
  // Decoded before they are asked for, the answers are shown without an empty frame first.
  for (const waiting of reads.values()) waiting.then(peekText).catch(() => undefined);
  const { method, ownUrl, signal } = describeRequest(input, init);
  const path = method === "GET" && ownUrl ? ownUrl.pathname + ownUrl.search : "";
  const answer = reads.get(path);
  reads.delete(path);
  return (
    answer &&
    new Promise((resolve, reject) => {
      signal?.throwIfAborted();
      signal?.addEventListener("abort", () => reject(signal.reason), { once: true });
      answer.then(resolve, reject);
    })
  );
}

declare global {
  var TarkelEarlyReads: EarlyReads | undefined;
}
