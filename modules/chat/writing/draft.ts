import type {
  ChatAttachment,
  ChatCard,
  ChatDraftFields,
  ChatReader,
  ChatReply,
  ChatStoredDraft,
} from "../../../contracts/chat";

/** A room's composer, or that of a thread in it. */
export interface DraftPlace {
  roomId: string;
  threadRootId?: number;
}

export function isSamePlace(one: DraftPlace | undefined, other: DraftPlace | undefined): boolean {
  return one?.roomId === other?.roomId && one?.threadRootId === other?.threadRootId;
}

/**
 * What stands in a composer. A field that is added here needs its empty value below; to reach the person's other
 * devices it also has to stand in `travellingFields` and in the server's draft.
 */
export interface Draft {
  body: string;
  reply: ChatReply | null;
  /** Files that are on the server already. */
  uploads: readonly ChatAttachment[];
  /** The order in which the person has put the files, also of those that are still being uploaded. */
  uploadOrder: readonly string[];
  /** Several files as one message or each as its own. */
  sendMode: "album" | "separate";
  mentions: readonly ChatReader[];
  cards: readonly ChatCard[];
  requireAcknowledgement: boolean;
}

export const EMPTY_DRAFT: Draft = {
  body: "",
  reply: null,
  uploads: [],
  uploadOrder: [],
  sendMode: "album",
  mentions: [],
  cards: [],
  requireAcknowledgement: false,
};

export function travellingFields(draft: Draft): ChatDraftFields {
  return {
    body: draft.body,
    replyToId: draft.reply?.id ?? null,
    attachmentIds: draft.uploads.map(({ id }) => id),
    sendMode: draft.sendMode,
    mentionActorIds: draft.mentions.map(({ id }) => id),
    cardRefs: draft.cards.map(({ ref }) => ref),
    requireAcknowledgement: draft.requireAcknowledgement,
  };
}

/** Two drafts with the same signature are the same to the server. */
export function signatureOf(draft: Draft): string {
  return JSON.stringify(travellingFields(draft));
}

/** What the server leaves out is empty. */
export function draftFrom(stored: Partial<ChatStoredDraft>): Draft {
  const uploads = stored.attachments ?? [];
  return {
    body: stored.body ?? "",
    reply: stored.reply ?? null,
    uploads,
    uploadOrder: uploads.map(({ id }) => id),
    sendMode: stored.sendMode ?? "album",
    mentions: (stored.mentions ?? []).map(({ id, name }) => ({ id, name })),
    cards: stored.cards ?? [],
    requireAcknowledgement: stored.requireAcknowledgement ?? false,
  };
}

/** Whether it would make a message. Blanks alone do not. */
export function hasContent({ body, uploads, mentions, cards }: Draft): boolean {
  return body.trim() !== "" || uploads.length + mentions.length + cards.length > 0;
}
