import { paintText } from "../../../lib/dom/paint";
import { followWrite } from "../../../lib/screen/follow";
import type { Tasks } from ".";
import { type PinnedTask, pinTask, renewPin } from "./writes";

/**
 * The line in a dialog that stays open while its write waits on the device:
 *
 *   const caption = createCaption(tasks, dialog);
 *   open(task) { caption.clear(); … }
 *   done(outcome) { if (outcome.kind === "queued") caption.follow(outcome.key, pinned, (renewed) => { pinned = renewed; }) }
 */
export function createCaption({ host, list, find }: Tasks, dialog: HTMLDialogElement) {
  let ended = new AbortController();
  let line: HTMLElement | undefined;

  function clear(): void {
    ended.abort();
    line?.remove();
    line = undefined;
  }

  function say(key: string, text: string, isBad = false): void {
    line ??= Object.assign(document.createElement("p"), { className: "task-caption", role: "status" });
    const buttons = dialog.querySelector(".actions");
    if (!line.isConnected && buttons) buttons.before(line);
    else if (!line.isConnected) (dialog.querySelector("form") ?? dialog).append(line);
    line.dataset.taskPendingKey = key;
    line.classList.toggle("tone-bad", isBad);
    paintText(line, text);
  }

  /** After a refusal the form can be sent again: `renewed` gets the opened copy on the server's present state. */
  function follow(key: string, pinned?: PinnedTask, renewed?: (pinned: PinnedTask) => unknown): void {
    clear();
    ended = new AbortController();
    const { signal } = ended;
    host.signal.addEventListener("abort", () => ended.abort(), { signal });
    say(key, "Сохранено на устройстве · ожидает подтверждения сервера. Ввод сохранён.");
    followWrite(
      host,
      key,
      async (write) => {
        if (write.state === "confirmed") {
          say(key, "Сервер подтвердил. Откройте задачу заново перед следующей правкой.");
        } else if (write.state === "refused") {
          say(key, write.message, true);
          await list.readAgain();
          const present = pinned && find(pinned.id);
          if (present && !signal.aborted) renewed?.(renewPin(pinned, pinTask(present)));
        } else if (write.state === "removed") clear();
      },
      signal,
    );
  }

  return { clear, follow };
}
