/*
 * Connects the marks in card markup to the task operations behind them. A press or input inside
 * the bound root is looked up by its mark's name, and the handler gets the mark's value, usually a
 * task id, and the element. Comments take a longer path: typing keeps a draft in tasks.comments,
 * and the send button and Enter both end in sendComment, which clears the draft only after the
 * write has been accepted.
 */
import type { Host } from "../../../contracts/host";
import { globals } from "../../../lib/globals";
import { type Actions, bindActions } from "../../../lib/screen/actions";
import type { Tasks } from ".";

/** What the marks of cards, the inspector and rows do, by the names that `bindActions` takes. */
export function cardActions(tasks: Tasks) {
  return {
    click: {
      "tsk-act": (action, { dataset }, event) => tasks.press(dataset.tskActId ?? "", action, event),
      "tsk-attach": (id, button) => tasks.files.tskPickAndAttach(id, button.closest("dialog") ?? undefined),
      "tsk-photo"(place, button) {
        // The mark holds a place in the task's photos, not an id; a task or photo that is gone
        // gives undefined and the press does nothing.
        const file = tasks.find(button.dataset.tskPhotoTask ?? "")?.photos[Number(place)];
        if (file) globals.openMediaLightbox(file.url, file.name);
      },
    },
    change: {
      "tsk-check": (id, box) => tasks.toggleCheck(id, Number(box.dataset.tskCheckIdx)),
    },
    input: {
      "tsk-cbox": (id, { value }) => tasks.comments.keep(id, value),
    },
  } as const satisfies Actions;
}

/** The text stays in the field until it is safe, and so does whatever was typed after it. */
export async function sendComment(tasks: Tasks, id: string, field: HTMLInputElement | HTMLTextAreaElement) {
  const comment = field.value.trim();
  const task = tasks.find(id);
  if (!comment) return field.focus();
  if (!task) return undefined;
  // The raw text is remembered, not the trimmed comment, because the draft and the field hold it
  // untrimmed and are compared with it after the wait.
  const sent = field.value;
  const outcome = await tasks.writes.act(task, "comment", { comment });
  if (outcome.kind === "queued" && !navigator.onLine)
    tasks.host.toast("Комментарий сохранён — отправится при появлении сети", "success");
  else if (!tasks.writes.tell(outcome, "Комментарий отправлен")) return undefined;
  // Draft and field are checked apart: if "ok" was sent and the field now reads "ok, and", neither
  // equals "ok" and both stay.
  if (tasks.comments.of(id) === sent) tasks.comments.keep(id, "");
  if (field.value === sent) field.value = "";
  return undefined;
}

/** Everything that a card offers, with the composer's Enter. */
export function bindCards(tasks: Tasks, root: HTMLElement, more: Actions = {}): void {
  const { host } = tasks;
  const { click, change, input } = cardActions(tasks);
  const send = (id: string) => {
    const field = root.querySelector<HTMLInputElement>(`[data-tsk-cbox="${CSS.escape(id)}"]`);
    return field && sendComment(tasks, id, field);
  };
  // Handlers in more come last within click and change, so a screen can replace a card's own by
  // using the same name.
  bindActions(host, root, {
    ...more,
    click: { ...click, "tsk-comment-send": send, ...more.click },
    change: { ...change, ...more.change },
    input,
  });
  sendOnEnter(host, root, send);
}

function sendOnEnter({ signal }: Host, root: HTMLElement, send: (id: string) => unknown): void {
  root.addEventListener(
    "keydown",
    (event) => {
      const { target, key, isComposing, repeat } = event;
      if (key !== "Enter" || isComposing || !(target instanceof HTMLInputElement) || !target.dataset.tskCbox) return;
      // Stopped before the repeat check, so a held Enter neither submits a surrounding form nor
      // sends the comment twice.
      event.preventDefault();
      if (!repeat) void send(target.dataset.tskCbox);
    },
    { signal },
  );
}
