import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { flawOfFile, prepare } from "../core/files";

/** Attachments of a task that does not exist yet: they stay on the device with its draft, and travel with it. */

/** Throws when one could not be sent. Answers what is to be done with the list, as that may change meanwhile. */
export async function withNewFiles(chosen: readonly File[]) {
  const flaw = chosen.map(flawOfFile).find(Boolean);
  if (flaw) throw new Error(flaw);
  // Three photos as the camera made them would already be too much for one task.
  const ready = await Promise.all(chosen.map(prepare));
  return (held: readonly File[]): readonly File[] => [...new Set([...held, ...ready])];
}

export function attachmentsHtml(files: readonly File[]): Html {
  const remove = (place: number) =>
    iconButtonHtml({
      label: "Убрать ожидающий файл",
      icon: "x",
      kind: "quiet",
      isSmall: true,
      marks: { "data-tsk-pending-att-del": place },
    });
  return html`<ul>${files.map(
    ({ name }, place) =>
      html`<li>${icon("paperclip")}<span>${typed(name)} · сохранено на телефоне</span>${remove(place)}</li>`,
  )}</ul>`;
}
