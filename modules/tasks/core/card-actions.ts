import { globals } from "../../../lib/globals";
import { type Actions, bindActions } from "../../../lib/screen/actions";
import type { Tasks } from ".";

/** What the marks of cards, the inspector and rows do, by the names that `bindActions` takes. */
export function cardActions(tasks: Tasks) {
  return {
    click: {
      "tsk-act": (action, button) => tasks.press(button.dataset.tskActId ?? "", action),
      "tsk-photo"(place, button) {
        const file = tasks.find(button.dataset.tskPhotoTask ?? "")?.photos[Number(place)];
        if (file) globals.openMediaLightbox(file.url, file.name);
      },
    },
    change: {
      "tsk-check": (id, box) => tasks.toggleCheck(id, Number(box.dataset.tskCheckIdx)),
    },
  } as const satisfies Actions;
}

export function bindCardActions(tasks: Tasks, root: HTMLElement): void {
  bindActions(tasks.host, root, cardActions(tasks));
}
