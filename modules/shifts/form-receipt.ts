// A form that stays open until the server has answered its queued command, and those that have corrected it since.
import type { Host } from "../../contracts/host";
import type { OutboxEntry, WriteBody } from "../../contracts/outbox";
import { paintText } from "../../lib/dom/paint";
import { asRecord, asText } from "../../lib/parse";
import { type FollowedWrite, followWrites, standingOf, writeKeyOf } from "../../lib/screen/follow";
import { replaceRefused as replace } from "../../lib/screen/refused-writes";
import { type Change, changeIn, refusalIn } from "../../lib/screen/theirs";

type Confirmed = Extract<FollowedWrite, { state: "confirmed" }>;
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
  const keys = new Set<string>();

  function say(state: string, text = ""): void {
    caption.dataset.state = state;
    paintText(caption, text);
  }

  function reset(): void {
    following?.abort();
    refused = undefined;
    keys.clear();
    say("idle");
  }

  /** Not before the form shows what is there now: a save in between would stand on what nobody has seen. */
  async function endRefused(write: Refused): Promise<void> {
    await endings.refused(changeIn(asRecord(write.entry.conflict)));
    if (refused === write.entry) say("refused", refusalIn(caption.closest("dialog") ?? caption, write));
  }

  function hear(writes: readonly FollowedWrite[]): void {
    const write = standingOf(writes);
    if (write?.state === "refused") {
      if (refused?.id === write.entry.id) return;
      refused = write.entry;
      void endRefused(write);
    } else if (write?.state === "waiting") {
      refused = undefined;
      say("waiting", WAITING);
    } else reset();
    if (write?.state !== "confirmed") return;
    say("confirmed", CONFIRMED);
    endings.confirmed(write);
  }

  function follow(key: string): void {
    if (!isWaiting()) reset();
    following?.abort();
    following = new AbortController();
    keys.add(key);
    say("waiting", WAITING);
    const where = (body: WriteBody) => keys.has(asText(body.clientKey));
    followWrites(host, { where }, hear, AbortSignal.any([following.signal, host.signal]));
  }

  /** The next command takes the place of this form's refused one. */
  const replaceRefused = async () => refused && replace(({ body }) => keys.has(writeKeyOf(body)));

  const isWaiting = () => caption.dataset.state === "waiting";

  /** True when the person has been told that the last save still waits. What was changed since follows it. */
  function holdsSave(isChanged: boolean): boolean {
    const holds = isWaiting() && (!isChanged || refused !== undefined);
    if (holds) host.toast("Предложение уже сохранено в очереди.");
    return holds;
  }

  return { reset, follow, replaceRefused, holdsSave };
}
