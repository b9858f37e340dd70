// A form that stays open until the server has answered its queued command.
import type { Host } from "../../contracts/host";
import type { OutboxEntry } from "../../contracts/outbox";
import { paintText } from "../../lib/dom/paint";
import { asRecord } from "../../lib/parse";
import { type FollowedWrite, followWrite } from "../../lib/screen/follow";
import { type Change, changeIn, refusalIn } from "../../lib/screen/theirs";

export type Confirmed = Extract<FollowedWrite, { state: "confirmed" }>;
type Refused = Extract<FollowedWrite, { state: "refused" }>;

interface Endings {
  confirmed(write: Confirmed): unknown;
  /** What was typed stays. The record is read again, so that the next save stands on what is there now. */
  refused(by: Change): unknown;
}

const WAITING = "Сохранено на устройстве — ждёт подтверждения сервера. Предложение сохранено в очереди.";
const CONFIRMED = "Изменение подтверждено сервером. Можно обновить список или продолжить редактирование.";

export function createFormReceipt(host: Host, caption: HTMLElement, endings: Endings) {
  let following: AbortController | undefined;
  let refused: OutboxEntry | undefined;

  function say(state: string, text = ""): void {
    caption.dataset.state = state;
    paintText(caption, text);
  }

  function reset(): void {
    following?.abort();
    refused = undefined;
    say("idle");
  }

  /** Not before the form shows what is there now: a save in between would stand on what nobody has seen. */
  async function endRefused(write: Refused): Promise<void> {
    await endings.refused(changeIn(asRecord(write.entry.conflict)));
    if (refused === write.entry) say("refused", refusalIn(caption.closest("dialog") ?? caption, write));
  }

  function hear(write: FollowedWrite): void {
    refused = write.state === "refused" ? write.entry : undefined;
    if (write.state === "waiting") say("waiting", WAITING);
    else if (write.state === "removed") say("idle");
    else if (write.state === "refused") void endRefused(write);
    else {
      say("confirmed", CONFIRMED);
      endings.confirmed(write);
    }
  }

  function follow(key: string): void {
    reset();
    following = new AbortController();
    say("waiting", WAITING);
    followWrite(host, key, hear, AbortSignal.any([following.signal, host.signal]));
  }

  /** The next command takes the place of this form's refused one, unless other commands would go with that. */
  async function dropRefused(): Promise<void> {
    const [entry, outbox] = [refused, globalThis.TarkelPWA];
    if (!entry || !outbox || outbox.chainedTo(entry, await outbox.queuedEntries()).length) return;
    await outbox.discardRejected(entry);
  }

  /** True when the person has been told that the last save still waits. */
  function holdsSave(): boolean {
    const isWaiting = caption.dataset.state === "waiting";
    if (isWaiting) host.toast("Предложение уже сохранено в очереди.");
    return isWaiting;
  }

  return { reset, follow, dropRefused, holdsSave };
}
