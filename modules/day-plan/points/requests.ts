// The directory's read and its one command in flight, which outlives the dialog and a reload of the tab.
import type { Host } from "../../../contracts/host";
import type { PointDirectoryReply, ShootingPoint } from "../../../contracts/points";
import type { Reply } from "../../../contracts/reply";
import { accepted, readJson } from "../../../lib/net/api";
import { asRecord, asRecords, asText, asTexts, isRecord, parseJson } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { readSession, writeSession } from "../../../lib/storage";

export type Directory = Pick<PointDirectoryReply, "revision" | "initialized" | "items"> & { mayManage: boolean };

/** The exact body that was sent. Only the server reads what is in it. */
export type SentCommand = Readonly<Record<string, unknown>>;

const FAILURE = "Не удалось обновить точки";
/**
 * For a reply that is not this city's directory at all; the next text is for one that is, but does
 * not prove the command.
 */
const FOREIGN_REPLY = "Сервер не подтвердил справочник города";
const OTHER_CHANGE = "Сервер не подтвердил именно это изменение. Проверьте сохранение той же командой.";

/** For a tab whose session storage refuses it. */
const unstored = new Map<string, SentCommand>();

/**
 * The scope holds actor and city, so another account in the same tab does not pick up this
 * command.
 */
function storageKey(scope: string): string {
  return `tarkel:point-directory:pending:${scope}`;
}

/**
 * The map is asked first: an entry there means that the last write to storage failed, so storage
 * may hold something older. A value without a commandKey counts as no command.
 */
export function pendingCommand(scope: string): SentCommand | undefined {
  const stored = unstored.get(scope) ?? parseJson(readSession(storageKey(scope)));
  return isRecord(stored) && stored.commandKey ? stored : undefined;
}

/**
 * Undefined forgets the command. A successful write also removes the copy in the map, which would
 * otherwise hide the newer stored one.
 */
export function keepPending(scope: string, command: SentCommand | undefined): void {
  const isStored = writeSession(storageKey(scope), command ? JSON.stringify(command) : null);
  if (command && !isStored) unstored.set(scope, command);
  else unstored.delete(scope);
}

/**
 * Shared by the read and the command. The revision must be a real integer: "7" as a string is
 * refused, since later commands are built on it.
 */
function isDirectoryOf(city: unknown, reply: Reply): boolean {
  const { revision, items, points } = reply;
  return reply.city === city && Number.isSafeInteger(revision) && Array.isArray(items) && Array.isArray(points);
}

function parseCard({ id, name, aliases, archived, mergedInto }: Record<string, unknown>): ShootingPoint {
  return {
    id: asText(id),
    name: asText(name),
    aliases: asTexts(aliases),
    archived: archived === true,
    mergedInto: asText(mergedInto),
  };
}

/**
 * Archived points are always fetched, so the dialog's switch works without another request. Merged
 * ones are dropped here and reach neither the list nor the merge targets.
 */
export async function readDirectory({ transport }: Host, city: string): Promise<Directory> {
  const reply = accepted(await readJson(transport, "/api/points", { city, includeArchived: "1" }), FAILURE);
  if (!isDirectoryOf(city, reply)) throw new Error(FOREIGN_REPLY);
  return {
    revision: Number(reply.revision),
    initialized: reply.initialized === true,
    items: asRecords(reply.items)
      .map(parseCard)
      .filter((card) => !card.mergedInto),
    mayManage: asRecord(reply.capabilities).manage === true,
  };
}

export async function sendCommand(host: Host, body: SentCommand): Promise<Outcome> {
  // All five must hold before a reply counts as confirmation. A command sent with expectedRevision
  // 1 needs revision 2 back, together with its own commandKey.
  const proves = (reply: Reply) =>
    reply.ok === true &&
    isDirectoryOf(body.city, reply) &&
    reply.commandKey === body.commandKey &&
    typeof reply.idempotentReplay === "boolean" &&
    reply.revision === Number(body.expectedRevision) + 1;
  const command = createCommand(host, { failure: FAILURE, keyField: "commandKey" });
  const outcome = await command.send({ path: "/api/points", body, key: asText(body.commandKey), proves });
  // A failure whose reply still says ok is one that did not pass the proof, not a refusal by the
  // server, so it gets a message of its own.
  if (!isFailed(outcome) || outcome.reply.ok !== true) return outcome;
  return { ...outcome, message: isDirectoryOf(body.city, outcome.reply) ? OTHER_CHANGE : FOREIGN_REPLY };
}
