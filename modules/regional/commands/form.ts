import { closest } from "../../../lib/dom/dom";
import { errorMessage } from "../../../lib/parse";
import { demandFinished } from "../../../lib/screen/form-fields";
import type { Region } from "../context";

/** Runs one save of a form at a time. What it throws is for the person, and `tell` may say it beside the form as well. */
export function onSubmit(
  { host, root }: Pick<Region, "host" | "root">,
  selector: string,
  save: (form: HTMLFormElement) => Promise<unknown>,
  tell: (form: HTMLFormElement, message: string) => void = () => {},
): void {
  async function submit(event: Event): Promise<void> {
    const form = closest<HTMLFormElement>(event, selector);
    if (!form) return;
    event.preventDefault();
    if (form.ariaBusy === "true") return;
    form.ariaBusy = "true";
    try {
      demandFinished(form);
      tell(form, "Сохраняю…");
      await save(form);
      tell(form, "");
    } catch (error) {
      const message = errorMessage(error, "Не сохранено");
      tell(form, message);
      host.toast(message, "error");
    }
    form.ariaBusy = null;
  }
  root.addEventListener("submit", submit, { signal: host.signal });
}
