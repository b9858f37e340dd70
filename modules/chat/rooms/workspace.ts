import type { ChatWorkspace, ChatWorkspaceReply } from "../../../contracts/chat";
import { newClientKey } from "../../../lib/net/client-key";
import { serverNow } from "../../../lib/net/server-clock";
import { asRecord } from "../../../lib/parse";
import type { ChatParts } from "../service/chat";
import { ChatFailure, isLacking } from "../service/requests";

const ATTEMPTS = 4;
const FRESH_MS = 15_000;

type OwnWorkspace = ChatWorkspaceReply["workspace"];
export type OwnReminder = OwnWorkspace["reminders"][number];

const EMPTY: OwnWorkspace = {
  folders: [],
  archivedRoomIds: [],
  saved: [],
  notes: [],
  templates: [],
  reminders: [],
  settings: { density: "comfortable", fontSize: 16 },
};

interface Workspace {
  /** Empty before the first read. */
  readonly data: OwnWorkspace;
  /** Reads it again when it is old, or at once. Rejects with the reason. */
  load(isForced?: boolean): Promise<void>;
  /**
   * Applies the change to the server's present document and answers once it is saved; rejects with the reason. The
   * change may be applied again to a newer document, so it names records by their ids.
   */
  change(edit: (workspace: ChatWorkspace) => ChatWorkspace): Promise<void>;
  /** The reminders whose time has come. */
  due(): readonly OwnReminder[];
}

/** What is sent: the server adds the messages itself. */
function documentOf(workspace: OwnWorkspace): ChatWorkspace {
  return {
    ...workspace,
    saved: workspace.saved.map(({ message: _, ...saved }) => saved),
    reminders: workspace.reminders.map(({ id, roomId, messageId, dueAt, status }) => ({
      id,
      roomId,
      messageId,
      dueAt,
      status,
    })),
  };
}

/** Folders, archive, templates and reminders: one document of the person, the same on all their devices. */
export function createWorkspace(chat: ChatParts): Workspace {
  const { request, news, signal } = chat;
  let data = EMPTY;
  let revision = 0;
  let askedAt = 0;
  let line: Promise<unknown> = Promise.resolve();

  function take(reply: ChatWorkspaceReply): void {
    if (signal.aborted) return;
    askedAt = Date.now();
    // A read that was overtaken by a write brings the older document.
    if (reply.revision < revision) return;
    revision = reply.revision;
    const told = Object.entries(asRecord(reply.workspace)).filter(([, part]) => part !== null);
    data = { ...EMPTY, ...Object.fromEntries(told) };
    news.tell("personal");
  }

  const read = async () => take(await request<ChatWorkspaceReply>("/workspace"));

  async function write(edit: (workspace: ChatWorkspace) => ChatWorkspace): Promise<void> {
    if (data === EMPTY) await read();
    let clientKey = newClientKey();
    let workspace = edit(documentOf(data));
    for (let attempt = 1; ; attempt++) {
      try {
        return take(
          await request<ChatWorkspaceReply>("/workspace", { workspace, expectedRevision: revision, clientKey }),
        );
      } catch (error) {
        const isConflict = error instanceof ChatFailure && error.code === "state_conflict";
        // An answer that was lost is asked for again under the same key.
        const isLost = error instanceof ChatFailure && error.isTemporary && attempt === 1;
        if (signal.aborted || attempt === ATTEMPTS || !(isConflict || isLost)) throw error;
        if (!isConflict) continue;
        await read();
        [clientKey, workspace] = [newClientKey(), edit(documentOf(data))];
      }
    }
  }

  async function load(isForced = false): Promise<void> {
    if (!isForced && Date.now() - askedAt <= FRESH_MS) return;
    askedAt = Date.now();
    try {
      await read();
    } catch (error) {
      if (isLacking(error)) askedAt = Number.POSITIVE_INFINITY;
      throw error;
    }
  }

  return {
    get data() {
      return data;
    },
    load,
    change(edit) {
      const written = line.then(() => write(edit));
      line = written.catch(() => undefined);
      return written;
    },
    due: () => data.reminders.filter(({ status, dueAt }) => status === "pending" && Date.parse(dueAt) <= serverNow()),
  };
}
