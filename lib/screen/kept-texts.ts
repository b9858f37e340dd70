import { durableKeys, readDurable, restoreDurable, wasRestored, writeDurable } from "../durable-storage";
import { markPage } from "../living-page";
import { asRecord, asText, parseJson } from "../parse";
import { isField } from "./form-fields";

export type Texts = Record<string, string>;

const TEXT_FIELD = "textarea, input:not([type]), input[type=text], input[type=tel]";
export const KEPT = "tarkel:kept-texts:";

/**
 * The texts that somebody has typed into a form and not saved, kept on the device: a phone may end the page in the
 * background. They come back when the same record is opened again, unless another tab still has them in its form. A field
 * that holds another text by then stays as it is, for a colleague may have changed it.
 */
export function keepTexts(form: HTMLFormElement, signal: AbortSignal) {
  const page = markPage(signal);
  /** The person and the record; nothing where no text is kept. */
  let place = "";
  /** What the record itself holds. */
  let saved: Texts = {};

  const fields = () =>
    [...form.elements].filter(isField).filter((field) => field.name && !field.disabled && field.matches(TEXT_FIELD));
  const texts = (): Texts => Object.fromEntries(fields().map(({ name, value }) => [name, value]));
  const keyOf = (name: string, of = place) => `${KEPT}${name}:${of}`;

  function store(): void {
    if (!place) return;
    const typed = Object.entries(texts()).filter(([name, text]) => text !== saved[name]);
    const over = typed.map(([name]) => [name, saved[name]]);
    const kept = { typed: Object.fromEntries(typed), over: Object.fromEntries(over) };
    if (typed.length > 0) page.hold();
    if (typed.length > 0) writeDurable(keyOf(page.name), JSON.stringify(kept));
    else forget();
  }

  /** Most forms close without a word, and would each leave a removal to remember. */
  function forget(): void {
    if (readDurable(keyOf(page.name)) !== null) writeDurable(keyOf(page.name), null);
  }

  /** Nobody acts while a manager looks into somebody's cabinet, so nothing is kept there. */
  function placeOf(record: string | undefined): string {
    const actor = globalThis.TarkelPWA?.actingRef();
    return record && actor ? `${actor}:${record}` : "";
  }

  /** Where a page that is gone has left texts of that place. */
  async function findLeft(of: string): Promise<string | undefined> {
    // After a power cut local storage lacks the last minute.
    if (!wasRestored(KEPT)) await restoreDurable(KEPT);
    const isLiving = await page.whoLives();
    return durableKeys(KEPT).find((key) => {
      const [name = ""] = key.slice(KEPT.length).split(":", 1);
      return key === keyOf(name, of) && !isLiving(name);
    });
  }

  /** They become this page's. Of two such texts the other waits for the next form. */
  function takeOver(left: string | undefined): void {
    if (!left || readDurable(keyOf(page.name))) return;
    page.hold();
    if (writeDurable(keyOf(page.name), readDurable(left)).stored) writeDurable(left, null);
  }

  form.addEventListener("input", store, { signal });

  return {
    texts,

    /** The fields show the record; without one, nothing is kept. Answers whether a text was put back over it. */
    async begin(record: string | undefined): Promise<boolean> {
      const asked = placeOf(record);
      place = asked;
      saved = texts();
      if (!place) return false;
      const left = await findLeft(asked);
      if (place !== asked) return false;
      takeOver(left);
      const kept = asRecord(parseJson(readDurable(keyOf(page.name))));
      const [typed, over] = [asRecord(kept.typed), asRecord(kept.over)];
      const lost = fields().filter(({ name, value }) => name in typed && over[name] === value);
      for (const field of lost) {
        field.value = asText(typed[field.name]);
        // Counters and the like follow it.
        field.dispatchEvent(new Event("input", { bubbles: true }));
      }
      return lost.length > 0;
    },

    /** Whether `begin` would put something back that a page that is gone has left. */
    async hasLeft(record: string): Promise<boolean> {
      const of = placeOf(record);
      return of !== "" && (await findLeft(of)) !== undefined;
    },

    /** These texts were saved. What was typed since is kept on. */
    settle(sent: Texts): void {
      saved = sent;
      store();
    },

    /** The record got its id: what has been typed since it was saved is found under that. */
    rename(record: string | undefined): void {
      const next = placeOf(record);
      if (next === place) return;
      if (place) forget();
      place = next;
      store();
    },

    /** All was saved, or thrown away by the person, who has seen none of it where the record could not be read. */
    end(): void {
      const wasShown = Object.keys(saved).length > 0;
      if (place && wasShown) forget();
      place = "";
    },
  };
}
