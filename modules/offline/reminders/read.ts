import type { OfflineIdentity } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { RemindersReply } from "../../../contracts/reminders";
import { confirmedProfile } from "../../../lib/net/confirmed-profile";
import { peekText } from "../../../lib/net/reply-text";
import { asRecord, parseJson } from "../../../lib/parse";
import { actingRef } from "../outbox/fence";
import { distrustIdentity, rememberActor, snapshotRow } from "../outbox/identity-record";
import { canWriteReminders, reminderScope } from "../outbox/rights";
import { OFFLINE } from "../outbox/state";
import { isDenied } from "../outbox/verify";
import { ACCOUNT_CHANGED, type Acting, acting, REMINDERS_PATH } from "./acting";
import { isRemindersReply } from "./list";
import { finishRead, savedList, startRead } from "./snapshot";

/** Somebody else's reminders must neither be shown nor change hands. */
function distrust(reason: string): never {
  distrustIdentity();
  throw new Error(reason);
}

const replyOf = async (response: Response) => asRecord(parseJson(await peekText(response).catch(() => "")));

export function isPerson({ actorRef, personalScope }: Acting, user: SignedInProfile): boolean {
  return canWriteReminders(user) && actingRef(user) === actorRef && reminderScope(user) === personalScope;
}

/** Remembers whose reminders these are, which every later change without a network names. */
async function adopt(who: Acting, payload: RemindersReply, isCurrent: () => boolean): Promise<void> {
  const identity = await snapshotRow<OfflineIdentity>("identity").catch(() => undefined);
  if (!isCurrent()) throw new Error(ACCOUNT_CHANGED);
  const { personalScope, personalActorRef } = identity ?? {};
  if (personalScope === who.personalScope && personalActorRef && personalActorRef !== payload.actorRef)
    distrust("Владелец личных напоминаний изменился");
  OFFLINE.reminderAuthority = { scope: who.personalScope, actorRef: payload.actorRef, savedAt: Date.now() };
}

async function readThrough(who: Acting, isAccessOn: () => boolean, init: RequestInit): Promise<Response> {
  const isCurrent = () => who.holds() && !init.signal?.aborted;
  // A device that can store nothing still shows what the server says.
  const turn = navigator.onLine ? await startRead(who).catch(() => undefined) : undefined;
  let response: Response;
  let payload: Record<string, unknown>;
  try {
    if (!navigator.onLine) throw new TypeError("Нет связи");
    // The session cookie is shared by all tabs, so it may be somebody else's by now.
    const me = await fetch("/api/me", { cache: "no-store", signal: init.signal });
    if (isDenied(me) && who.holds()) distrustIdentity();
    if (!me.ok || me.redirected) return me;
    const user = await confirmedProfile(me);
    // What names nobody is no answer of the server, and ends no offline work.
    if (!user) throw new TypeError("Нет связи");
    // What was asked before a pause says nothing of whoever acts now.
    if (!isCurrent()) throw new Error(ACCOUNT_CHANGED);
    if (!isPerson(who, user)) distrust(ACCOUNT_CHANGED);
    response = await fetch(REMINDERS_PATH, { ...init, cache: "no-store" });
    payload = await replyOf(response);
    // The page's general copy is cut down to what can be shown; no change could stand on it.
    if (payload.offlineSavedAt) throw new TypeError("Нет связи");
  } catch (error) {
    const isLineDown = error instanceof TypeError && isCurrent() && isAccessOn();
    const copy = isLineDown && (await savedList(who));
    if (copy) return copy;
    throw error;
  }
  if (isDenied(response) && who.holds()) distrustIdentity();
  if (!response.ok || response.redirected || !isAccessOn()) return response;
  if (!isCurrent()) throw new Error(ACCOUNT_CHANGED);
  if (!isRemindersReply(payload)) return response;

  await adopt(who, payload, isCurrent);
  const isLatest = await rememberActor(() => isCurrent() && isAccessOn())
    .then(() => turn && finishRead(turn, payload))
    .catch((error) => void console.warn("[offline] the reminders were not kept", error));
  if (!isCurrent()) throw new Error(ACCOUNT_CHANGED);
  return (isLatest === false && (await savedList(who).catch(() => undefined))) || response;
}

/** As `fetch`, for the list of reminders. */
export async function readReminders(path = REMINDERS_PATH, init: RequestInit = {}): Promise<Response> {
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const who = acting();
  const isKept = path === REMINDERS_PATH && (init.method ?? "GET") === "GET" && isAccessOn() && who.holds();
  return isKept ? readThrough(who, isAccessOn, init) : fetch(path, init);
}
