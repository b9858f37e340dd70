// The selected files are deleted: each by a command of its own or, where the server takes none, in one request.
import { asNumber } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import type { FollowedWrite } from "../../../lib/screen/follow";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { pluralize } from "../../../lib/text";
import { deletionOf } from "../commands/removal";
import type { Road } from "../commands/road";
import type { Drive, OfflineRecord, Part } from "../context";
import type { Step, Works } from "./works";

/**
 * An upper bound for one request of deleteDirectly: 1200 ids leave as 500, 500 and 200.
 */
const MOST_AT_ONCE = 500;

export function createBulkRemoval(drive: Drive, works: Works, road: Road): Part {
  const { host, picked } = drive;
  const bulk = createCommand(host, { failure: "Не удалось удалить" });

  /** Another tab may have delivered the first deletions already, and the reads that this one stands on went with them. */
  async function queueOne(document: OfflineRecord): Promise<Outcome> {
    // A deletion that already waits for this document is reused through its key, so a repeated
    // removal adds no second command, yet still counts as queued and is followed to its end.
    const [deletion] = road.waiting(`document:${document.id}`, "document.delete");
    if (deletion) return { kind: "queued", key: deletion.key };
    // The command is built inside the function, so the second attempt takes what deletionOf gives
    // after the reload, not what the first one carried.
    const send = () => road.send(deletionOf(drive, document, "Удаление документа"));
    const outcome = await send();
    // There is one more attempt at most, and only when the first failed, the network is there and
    // the reload succeeded. Otherwise the first outcome stands.
    return isFailed(outcome) && navigator.onLine && (await drive.reload()) ? send() : outcome;
  }

  /** Tells the end of all of them at once. */
  function follow(keys: readonly string[], total: number): void {
    // With no keys nothing is followed and no toast comes.
    const ended: FollowedWrite[] = [];
    for (const key of keys) {
      road.follow(key, (write) => {
        ended.push(write);
        if (ended.length < keys.length) return;
        // The set folds equal refusals into one. Of three writes, two confirmed and one refused
        // with "X" give "Удалено: 2 из 3 · X" as an error.
        const refusals = new Set(ended.flatMap((each) => (each.state === "refused" ? each.message : [])));
        const done = ended.filter(({ state }) => state === "confirmed").length;
        const text = [`Удалено: ${done} из ${total}`, ...refusals].join(" · ");
        host.toast(text, refusals.size ? "error" : "success");
      });
    }
  }

  // Documents go one after another and the first failure stops the rest. What was queued before it
  // stays queued.
  async function queueAll(documents: readonly OfflineRecord[], step: Step): Promise<void> {
    const keys: string[] = [];
    let problem = "";
    for (const [done, document] of documents.entries()) {
      step({ done, total: documents.length });
      const outcome = await queueOne(document);
      if (outcome.kind === "queued") keys.push(outcome.key);
      if (isFailed(outcome)) problem = outcome.message;
      if (problem) break;
    }
    // The total is the whole selection, not what was queued. If the third of five fails, the toast
    // says that 2 of 5 wait.
    const total = documents.length;
    const waits = `Подтверждено удалений: 0; ожидают сервера: ${keys.length} из ${total}`;
    if (problem)
      host.toast(`${problem} · подтверждено 0, ожидают ${keys.length} из ${total}. Выбор сохранён.`, "error");
    else void tellEnding(host, keys.at(-1) ?? "", { waits });
    // Following starts after the loop, because the summary is due when as many writes have ended
    // as there are keys, and that number must be final.
    follow(keys, total);
  }

  async function deleteDirectly(ids: readonly string[], step: Step): Promise<void> {
    if (!navigator.onLine) throw new Error("Удаление файлов требует подключения. Выбор сохранён.");
    let done = 0;
    for (let start = 0; start < ids.length; start += MOST_AT_ONCE) {
      step({ done: start, total: ids.length });
      const chunk = ids.slice(start, start + MOST_AT_ONCE);
      const body = { action: "delete", ids: chunk, folderId: "" };
      const outcome = await bulk.send({ path: "/api/documents/bulk", body });
      // Any outcome but an accepted one ends the loop. Earlier chunks are deleted by then, and
      // later ones are not sent.
      if (outcome.kind !== "accepted") throw new Error(isFailed(outcome) ? outcome.message : "");
      done += asNumber(outcome.reply.done);
      // Each accepted chunk leaves the selection at once, so after a failure in a later chunk only
      // the files not yet confirmed as deleted stay selected.
      picked.drop(chunk);
    }
    host.toast(`Удалено: ${done} из ${ids.length}`, "success");
  }

  async function removePicked(): Promise<void> {
    const documents = picked.records();
    const count = documents.length;
    // Taken before the question, since the user may move on while the dialog is open. A late "yes"
    // then deletes nothing.
    const isCurrent = host.capture();
    const question = `Удалить ${count} ${pluralize(count, "документ", "документа", "документов")}? Файлы будут удалены безвозвратно.`;
    if (!count || !(await host.confirm(question, { okLabel: "Удалить", danger: true })) || !isCurrent()) return;
    const outbox = globalThis.TarkelPWA;
    await works.run("remove", "Удаляем файлы…", async (step) => {
      // Commands are queued only if the listing is leased and the outbox exists. In any other case
      // the files go directly, and the listing is reloaded after success and failure alike, as
      // some chunks may be gone.
      if (drive.listing()?.isLeased && outbox) return outbox.holdQueue(() => queueAll(documents, step));
      await deleteDirectly(
        documents.map(({ id }) => id),
        step,
      ).finally(drive.reload);
    });
  }

  return { onDrive: { removePicked } };
}
