// Most reads of a live refresh bring what the last one brought. So the worker that takes them in is asked first whether there
// is anything new: if not, the sender gets the reply of last time, and no layer of the request chain has any work.
import { isAccountChanging } from "./account-change";
import { REPLIES_KEPT } from "./reply-text";
import { describeRequest } from "./request";
import { isDeviceOnly } from "./silent-line";

/** Whether the server still gives the `last` answer. Never rejects; undefined if there is no worker to ask. */
type Repeats = (address: string, last: Response, signal?: AbortSignal) => Promise<boolean> | undefined;

interface Known {
  response: Response;
  at: number;
  /** The `currentAccess` under which it was read. */
  whose: string;
}

/** After this time the read takes the whole way again, so that saved copies and leases are renewed. */
const RENEWED_AFTER_MS = 25_000;

const known = new Map<string, Known>();
let repeats: Repeats = () => undefined;

export function askForRepeats(ask: Repeats): void {
  repeats = ask;
}

/** Changes with the signed-in person and with their rights. */
export function currentAccess(): string {
  const { TarkelOfflineReads: reads, TarkelOfflineAccess: switched, TarkelPWA: outbox } = globalThis;
  const generations = [reads?.accessGeneration(), switched?.generation(), outbox?.offlineEpoch()];
  return [...generations, outbox?.actingRef?.(), isAccountChanging()].join(" ");
}

/** The next read of each address goes through the chain. */
export function forgetReplies(): void {
  known.clear();
}

/** The address of a read that says nothing else to the server. */
export function plainAddress(input: RequestInfo | URL, init: RequestInit | undefined): string | undefined {
  const isPlain = init?.cache === "no-store" && Object.keys(init).every((name) => /^(cache|signal)$/.test(name));
  return isPlain && !(input instanceof Request) ? describeRequest(input).ownUrl?.href : undefined;
}

/** For a read that is repeated every few seconds. `read` is the way through the chain. */
export async function readUnlessUnchanged(
  read: typeof fetch,
  input: RequestInfo | URL,
  init?: RequestInit,
): Promise<Response> {
  const address = isDeviceOnly(init?.signal) ? undefined : plainAddress(input, init);
  if (!address) return read(input, init);
  const last = known.get(address);
  const mayStand = () =>
    last !== undefined &&
    performance.now() - last.at < RENEWED_AFTER_MS &&
    last.whose === currentAccess() &&
    !last.response.bodyUsed;
  const asked = last && mayStand() ? repeats(address, last.response, init?.signal ?? undefined) : undefined;
  if (last && asked && (await asked) && mayStand()) return last.response;

  const response = await read(input, init);
  known.delete(address);
  if (response.ok) known.set(address, { response, at: performance.now(), whose: currentAccess() });
  const [oldest = ""] = known.keys();
  if (known.size > REPLIES_KEPT) known.delete(oldest);
  return response;
}
