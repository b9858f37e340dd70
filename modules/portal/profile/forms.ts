import type { Host } from "../../../contracts/host";
import { portalProfileReadOnly } from "../cabinet";

export function onSubmit({ signal }: Host, form: HTMLFormElement, save: () => Promise<unknown>): void {
  function submit(event: Event): void {
    event.preventDefault();
    void save();
  }
  form.addEventListener("submit", submit, { signal });
}

export function lockInPreview(controls: Iterable<Element>): void {
  for (const control of controls) control.toggleAttribute("disabled", portalProfileReadOnly());
}
