import type { TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { type FollowedWrite, followWrite } from "../../../lib/screen/follow";
import { refusalIn } from "../../../lib/screen/theirs";
import type { Tasks } from ".";
import { type PinnedTask, renewPin } from "./writes";

export interface CaptionedWrite {
  key: string;
  task: PinnedTask;
}

interface Endings {
  /** The server has all of them. */
  confirmed?(): unknown;
  /** One was refused: its opened copy on the server's present state, if it is still there, so that the form can be sent again. */
  refused?(renewed: PinnedTask): unknown;
}

/** A colleague has ended it meanwhile: the server only says that it has changed. */
export const ENDED: Readonly<Partial<Record<TaskRecord["status"], string>>> = {
  done: "Задача уже принята",
  cancelled: "Задача уже отменена",
};

/**
 * The line in a dialog that stays open while its writes wait on the device:
 *
 *   const caption = createCaption(tasks, dialog);
 *   open(task) { caption.clear(); … }
 *   done(outcome) { if (outcome.kind === "queued") caption.follow([{ key: outcome.key, task: pinned }], { refused }) }
 */
export function createCaption({ host, list, find }: Tasks, dialog: HTMLDialogElement) {
  const line = Object.assign(document.createElement("div"), { className: "task-caption" });
  line.setAttribute("role", "status");
  let ended = new AbortController();

  function clear(): void {
    ended.abort();
    line.remove();
  }

  function show(writes: readonly CaptionedWrite[], standings: ReadonlyMap<string, FollowedWrite>): void {
    const refused = writes.flatMap(({ key, task: { id, title } }) => {
      const write = standings.get(key);
      const ended = ENDED[find(id)?.status ?? "new"];
      return write?.state === "refused" ? { key, title, message: ended ?? refusalIn(dialog, write) } : [];
    });
    const confirmed = [...standings.values()].filter(({ state }) => state === "confirmed").length;
    const isWaiting = writes.some(({ key }) => (standings.get(key)?.state ?? "waiting") === "waiting");
    if (!refused.length && !isWaiting && !confirmed) {
      clear();
      return;
    }
    const text = isWaiting
      ? "Сохранено на устройстве · ожидает подтверждения сервера. Ввод сохранён."
      : "Сервер подтвердил. Откройте задачу заново перед следующей правкой.";
    const refusals = refused.map(
      ({ key, title, message }) =>
        html`<p data-key="${key}">${writes.length > 1 && html`<b>${typed(title)}</b> · `}<span>${message}</span></p>`,
    );
    // Several at once are only ever handed over.
    const count =
      writes.length > 1 &&
      !isWaiting &&
      html`<p data-key="count">Передано ${confirmed} из ${writes.length}. Не передано:</p>`;
    line.classList.toggle("tone-bad", refused.length > 0);
    patch(line, refused.length ? html`${count}${refusals}` : html`<p data-key="all">${text}</p>`);
    if (!line.isConnected) dialog.querySelector(".actions")?.before(line);
  }

  function follow(writes: readonly CaptionedWrite[], { confirmed, refused }: Endings = {}): void {
    clear();
    ended = new AbortController();
    const { signal } = ended;
    const newest = new Map<string, FollowedWrite>();
    const standings = new Map<string, FollowedWrite>();
    host.signal.addEventListener("abort", () => ended.abort(), { signal });

    /** Said once the list shows it too: the form may be sent again at that moment, and has to stand on the present state. */
    async function hear(write: FollowedWrite, task: PinnedTask): Promise<void> {
      newest.set(write.key, write);
      if (write.state !== "waiting") await list.refresh();
      if (signal.aborted || newest.get(write.key) !== write) return;
      standings.set(write.key, write);
      const present = find(task.id);
      if (write.state === "refused") refused?.(present ? renewPin(task, present) : task);
      show(writes, standings);
      if (writes.every(({ key }) => standings.get(key)?.state === "confirmed")) confirmed?.();
    }

    show(writes, standings);
    for (const { key, task } of writes) followWrite(host, key, (write) => hear(write, task), signal);
  }

  return { clear, follow };
}
