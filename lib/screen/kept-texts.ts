import { asRecord, asText } from "../parse";
import { readStoredJson, writeStored } from "../storage";
import { isField } from "./form-fields";

type Texts = Record<string, string>;

const TEXT_FIELD = "textarea, input:not([type]), input[type=text], input[type=tel]";

/**
 * The texts that somebody has typed into a form and not saved, kept on the device: a phone may end the page in the
 * background. They come back when the same record is opened again. A field that holds another text by then stays as it
 * is, for a colleague may have changed it.
 */
export function keepTexts(form: HTMLFormElement, signal: AbortSignal) {
  let key = "";
  /** What the record itself holds. */
  let saved: Texts = {};

  const fields = () =>
    [...form.elements].filter(isField).filter((field) => field.name && !field.disabled && field.matches(TEXT_FIELD));
  const texts = (): Texts => Object.fromEntries(fields().map(({ name, value }) => [name, value]));

  function store(): void {
    if (!key) return;
    const typed = Object.entries(texts()).filter(([name, text]) => text !== saved[name]);
    const over = typed.map(([name]) => [name, saved[name]]);
    const kept = { typed: Object.fromEntries(typed), over: Object.fromEntries(over) };
    writeStored(key, typed.length > 0 ? JSON.stringify(kept) : null);
  }

  /** Nobody acts while a manager looks into somebody's cabinet, so nothing is kept there. */
  function keyOf(record: string | undefined): string {
    const actor = globalThis.TarkelPWA?.pwaActorRef();
    return record && actor ? `tarkel:kept-texts:${actor}:${record}` : "";
  }

  form.addEventListener("input", store, { signal });

  return {
    texts,

    /** The fields show the record; without one, nothing is kept. Answers whether a text was put back over it. */
    begin(record: string | undefined): boolean {
      key = keyOf(record);
      saved = texts();
      const kept = asRecord(readStoredJson(key));
      const [typed, over] = [asRecord(kept.typed), asRecord(kept.over)];
      const lost = fields().filter(({ name, value }) => name in typed && over[name] === value);
      for (const field of lost) {
        field.value = asText(typed[field.name]);
        // Counters and the like follow it.
        field.dispatchEvent(new Event("input", { bubbles: true }));
      }
      return lost.length > 0;
    },

    /** These texts were saved. What was typed since is kept on. */
    settle(sent: Texts): void {
      saved = sent;
      store();
    },

    /** The record got its id: what has been typed since it was saved is found under that. */
    rename(record: string | undefined): void {
      const next = keyOf(record);
      if (next === key) return;
      if (key) writeStored(key, null);
      key = next;
      store();
    },

    /** All was saved, or thrown away by the person, who has seen none of it where the record could not be read. */
    end(): void {
      const wasShown = Object.keys(saved).length > 0;
      if (key && wasShown) writeStored(key, null);
      key = "";
    },
  };
}
