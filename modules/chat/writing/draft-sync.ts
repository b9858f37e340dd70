import type { ChatDraftFields, ChatDraftReply, ChatMessage, ChatStoredDraft } from "../../../contracts/chat";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import type { ChatParts } from "../service/chat";
import { ChatFailure } from "../service/requests";
import { type Draft, type DraftPlace, draftFrom, signatureOf, travellingFields } from "./draft";
import { createDraftStore } from "./drafts";

const PUSH_AFTER_MS = 650;
const CHECK_EVERY_MS = 12_000;

interface Write {
  fields: ChatDraftFields;
  clientKey: string;
  expectedRevision: number;
  signature: string;
}

interface Standing {
  timer?: ReturnType<typeof setTimeout>;
  isBusy: boolean;
  /** The server's draft was read at least once: before that nothing is written over it. */
  isLoaded: boolean;
  checkedAt: number;
  /** Under way or to be repeated, with its key. */
  write?: Write;
  /** The server's draft, which was changed elsewhere while this one was changed here. The person chooses. */
  remote?: { draft: Draft; revision: number };
  error: string;
}

export interface Drafts {
  of(place: DraftPlace): Draft;
  /** Keeps the change on the device at once and on the server soon. False when the device refused it. */
  change(place: DraftPlace, fields: Partial<Draft>): boolean;
  /** The other device's version, where both were changed. */
  conflictOf(place: DraftPlace): Draft | undefined;
  /** Settles such a conflict: the version of this device stays, or the other one takes its place. */
  choose(place: DraftPlace, version: "own" | "other"): void;
  /** Why the draft is on this device only; empty when it is not. */
  errorOf(place: DraftPlace): string;
  /** Looks for a change from another device, at most every 12 seconds. For every place that is open. */
  check(place: DraftPlace): Promise<void>;
}

/** A draft follows its person to other devices. What was typed here is never overwritten from there. */
export function createDrafts(chat: ChatParts): Drafts {
  const { actor, request, rooms, news, signal, isReadOnly } = chat;
  const store = createDraftStore(chat);
  const standings = new Map<string, Standing & { place: DraftPlace }>();

  function standingOf(place: DraftPlace): Standing {
    const key = `${place.roomId} ${place.threadRootId ?? ""}`;
    const known = standings.get(key) ?? { place, isBusy: false, isLoaded: false, checkedAt: 0, error: "" };
    standings.set(key, known);
    return known;
  }

  const mayTravel = ({ roomId }: DraftPlace) => !signal.aborted && !isReadOnly() && rooms.of(roomId) !== undefined;
  const isChanged = (place: DraftPlace) => signatureOf(store.of(place)) !== store.agreementOf(place).base;

  function pathOf({ roomId, threadRootId }: DraftPlace): string {
    return `/rooms/${encodeURIComponent(roomId)}/draft${threadRootId ? `?threadRootId=${threadRootId}` : ""}`;
  }

  function schedule(place: DraftPlace): void {
    const standing = standingOf(place);
    clearTimeout(standing.timer);
    if (!mayTravel(place) || standing.remote || standing.isBusy || !standing.isLoaded) return;
    if (standing.write || isChanged(place)) standing.timer = setTimeout(() => void push(place), PUSH_AFTER_MS);
  }

  /** Decides which draft stands once the server's is known. */
  function take(place: DraftPlace, reply: ChatDraftReply): void {
    const standing = standingOf(place);
    const stored: Partial<ChatStoredDraft> = reply.draft ?? {};
    const { revision = 0 } = stored;
    const remote = draftFrom(stored);
    const signature = signatureOf(remote);
    const own = store.of(place);
    const agreed = store.agreementOf(place);
    const isOwnChanged = signatureOf(own) !== agreed.base;
    const differs = signatureOf(own) !== signature;
    // Not by its revision alone: a new device knows none, and the server's empty draft has had many.
    const isRemoteChanged = revision !== agreed.revision && signature !== agreed.base;
    const { write } = standing;
    const isOwnWrite = [write?.signature, agreed.underWay].includes(signature);
    if (isOwnWrite || write?.expectedRevision !== revision) standing.write = undefined;

    if (isOwnWrite) {
      store.agree(place, { revision, base: signature });
    } else if (isOwnChanged && differs && isRemoteChanged) {
      standing.remote = { draft: remote, revision };
    } else if (!standing.write) {
      standing.remote = undefined;
      store.agree(place, { revision, base: signature });
      if (differs && !isOwnChanged) store.put(place, { ...remote, uploadOrder: own.uploadOrder });
    }
  }

  async function check(place: DraftPlace, isForced = false): Promise<void> {
    const standing = standingOf(place);
    const isFresh = !isForced && Date.now() - standing.checkedAt < CHECK_EVERY_MS;
    if (!mayTravel(place) || standing.isBusy || isFresh) return;
    standing.isBusy = true;
    const { revision } = store.agreementOf(place);
    try {
      const [reply] = await Promise.all([request<ChatDraftReply>(pathOf(place)), store.restored]);
      if (reply.actorId !== actor.id || reply.roomId !== place.roomId) return;
      // Another tab has saved the draft meanwhile: this answer may be older than what is typed.
      if (store.agreementOf(place).revision !== revision) return;
      Object.assign(standing, { isLoaded: true, checkedAt: Date.now(), error: "" });
      take(place, reply);
    } catch (error) {
      standing.error = errorMessage(error);
    } finally {
      standing.isBusy = false;
      if (!signal.aborted) news.tell("draft", place);
      schedule(place);
    }
  }

  function writeOf(place: DraftPlace): Write {
    const draft = store.of(place);
    return {
      fields: travellingFields(draft),
      clientKey: newClientKey(),
      expectedRevision: store.agreementOf(place).revision,
      signature: signatureOf(draft),
    };
  }

  async function push(place: DraftPlace): Promise<void> {
    const standing = standingOf(place);
    if (!mayTravel(place) || standing.isBusy || standing.remote || !standing.isLoaded) return;
    if (!standing.write && !isChanged(place)) return;
    standing.write ??= writeOf(place);
    const { fields, clientKey, expectedRevision, signature } = standing.write;
    const { threadRootId } = place;
    standing.isBusy = true;
    // The page may be gone before the answer comes, and the next one has to know its own text again.
    store.agree(place, { ...store.agreementOf(place), underWay: signature });
    let failure: ChatFailure | undefined;
    try {
      const body = { ...fields, clientKey, expectedRevision, ...(threadRootId && { threadRootId }) };
      const reply = await request<ChatDraftReply>(pathOf({ roomId: place.roomId }), body);
      if (reply.actorId !== actor.id || reply.roomId !== place.roomId) return;
      Object.assign(standing, { write: undefined, checkedAt: Date.now(), error: "" });
      store.agree(place, { revision: reply.draft.revision, base: signature });
    } catch (error) {
      failure = error instanceof ChatFailure ? error : new ChatFailure(errorMessage(error), 0);
      standing.error = failure.message;
      if (!failure.isTemporary) standing.write = undefined;
    } finally {
      standing.isBusy = false;
    }
    if (signal.aborted) return;
    if (failure?.code === "state_conflict") return check(place, true);
    news.tell("draft", place);
    if (!failure) schedule(place);
  }

  /** Drafts that did not get through are tried again, whichever room is open. */
  function retryFailed(): void {
    for (const { place, error, remote } of standings.values()) if (error && !remote) void check(place);
  }

  /** Nobody can answer what is gone. */
  function onMessages(messages: readonly ChatMessage[]): void {
    const gone = messages.filter(({ deletedAt }) => deletedAt).map(({ id }) => id);
    if (!gone.length) return;
    for (const { place } of standings.values())
      if (gone.includes(store.of(place).reply?.id ?? 0)) change(place, { reply: null });
  }

  news.on("synced", retryFailed);
  news.on("messages", onMessages);

  function change(place: DraftPlace, fields: Partial<Draft>): boolean {
    const isStored = store.put(place, { ...store.of(place), ...fields });
    schedule(place);
    return isStored;
  }

  return {
    of: store.of,
    change,
    conflictOf: (place) => standingOf(place).remote?.draft,
    choose(place, version) {
      const standing = standingOf(place);
      const { remote } = standing;
      if (!remote) return;
      standing.remote = undefined;
      store.agree(place, { revision: remote.revision, base: signatureOf(remote.draft) });
      const own = store.of(place);
      store.put(place, version === "own" ? own : { ...remote.draft, uploadOrder: own.uploadOrder });
      schedule(place);
    },
    errorOf: (place) => standingOf(place).error,
    check,
  };
}
