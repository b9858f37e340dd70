import type { BroadcastTargetsReply } from "../../contracts/broadcasts";
import { sha256Hex } from "../../lib/canonical-json";
import { creationKeyOf } from "../../lib/domain/draft-key";
import type { Command } from "../../lib/screen/command";
import type { Outcome } from "../../lib/screen/outcome";
import { type BroadcastDraft, requestOf } from "./draft";

const PATH = "/api/broadcasts";
export const TARGETS = "/api/broadcasts/targets";

/** What the server calls a picture. Uploaded anew, it would make the repeat of a lost answer another broadcast. */
const arrived = new WeakMap<File, unknown>();

/** Each says its own failure: without its picture a broadcast has not even begun to leave. */
interface DeliveryCommands {
  broadcast: Command;
  picture: Command;
}

async function upload(picture: File, command: Command): Promise<Outcome | undefined> {
  if (arrived.has(picture)) return undefined;
  const form = new FormData();
  form.set("image", picture, picture.name);
  const outcome = await command.send({ path: "/api/broadcasts/media", form, fileBytes: picture.size });
  if (outcome.kind !== "accepted") return outcome;
  arrived.set(picture, outcome.reply.id);
  return undefined;
}

async function proofOf(picture: File) {
  return { sha256: await sha256Hex(await picture.arrayBuffer()), bytes: picture.size, mime: picture.type };
}

/**
 * It goes under the key of its draft: a page that was killed right then shows the text again. Queued, it brings its picture
 * along. Otherwise the picture goes first, and without it nothing is sent.
 */
export async function deliver(
  message: BroadcastDraft,
  commands: DeliveryCommands,
  targets: BroadcastTargetsReply | undefined,
  draftKey: string,
): Promise<Outcome> {
  const body = requestOf(message);
  const picture = message.mode === "workchats" ? message.media : undefined;
  const { offlineOperations, offlineCurrent } = targets ?? {};
  if (offlineOperations && globalThis.TarkelOfflineOperations) {
    const file = picture && { data: picture, name: picture.name, mime: picture.type };
    const offline = {
      domain: "broadcasts",
      operation: "broadcast.create",
      city: "personal",
      current: offlineCurrent,
      entityKey: "broadcast:create",
      readPath: TARGETS,
      title: body.text.slice(0, 80),
    };
    const content = { ...body, ...file };
    const sent = await globalThis.TarkelPWA?.actionsSnapshot();
    // The queue keeps the picture beside the message, with its digest: one that is chosen anew is the same picture.
    const said = file ? { ...body, name: file.name, mime: file.mime, fileProof: await proofOf(file.data) } : body;
    const key = sent && creationKeyOf(sent, draftKey, PATH, said);
    return commands.broadcast.send({ path: PATH, body: content, key, offline });
  }
  if (!navigator.onLine) {
    throw new Error("Сначала сохраните список получателей с интернетом. Текст и файл остаются в форме.");
  }
  const failure = picture && (await upload(picture, commands.picture));
  const mediaId = (picture && arrived.get(picture)) ?? null;
  return failure ?? commands.broadcast.send({ path: PATH, body: { ...body, mediaId }, key: draftKey });
}
