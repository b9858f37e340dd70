// The one unconfirmed write of its kind that a person has on this device. It is stored before anything is sent.
import { readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asRecord, asText, parseJson } from "../../../lib/parse";
import { readStored, writeStored } from "../../../lib/storage";

interface SlotRules<Intent> {
  prefix: string;
  /** The intent's member that holds its key. */
  keyField: string;
  isValid(stored: unknown, actor: string): stored is Intent;
  /** What the person reads when the stored value is no intent, and when it cannot be stored. */
  invalid: string;
  unsaved: string;
}

export function createIntentSlot<Intent>({ prefix, keyField, isValid, invalid, unsaved }: SlotRules<Intent>) {
  const releases = new EventTarget();
  /** Holds the key of the intent of whose last attempt the person has heard. */
  const toldPlace = (actor: string) => `tarkel:told:${prefix}${actor}`;
  const wasTold = (actor: string, key: string) => readStored(toldPlace(actor)) === key;

  /** Only the intent with this key: another tab may have stored a newer one. */
  function clear(actor: string, key: string): boolean {
    if (asRecord(parseJson(readDurable(prefix + actor)))[keyField] !== key) return false;
    writeDurable(prefix + actor, null);
    writeStored(toldPlace(actor), null);
    return true;
  }

  function markTold(actor: string, key: string): void {
    writeStored(toldPlace(actor), key);
  }

  return {
    /** Brings back what a killed browser had not yet written to local storage. Await it before the first `read`. */
    restore: () => restoreDurable(prefix),

    /** Throws at a stored value that is no intent, and leaves it untouched. */
    read(actor: string): Intent | undefined {
      const text = readDurable(prefix + actor);
      if (text === null) return undefined;
      const stored = parseJson(text);
      if (!isValid(stored, actor)) throw new Error(invalid);
      return stored;
    },

    /**
     * What stands in its place and is none, such as an earlier release's, can never be sent and would hold up every later
     * write. Only the person may take it off the device.
     */
    async offerToDropInvalid(actor: string, ask: (stored: Record<string, unknown>) => Promise<boolean>): Promise<void> {
      const text = readDurable(prefix + actor);
      const stored = parseJson(text);
      if (text === null || isValid(stored, actor)) return;
      if ((await ask(asRecord(stored))) && readDurable(prefix + actor) === text) writeDurable(prefix + actor, null);
    },

    /** Throws unless the device holds exactly this intent. How it ended before says nothing about the coming attempt. */
    async keep(actor: string, intent: Intent): Promise<void> {
      const text = JSON.stringify(intent);
      const isNew = readDurable(prefix + actor) === null;
      writeStored(toldPlace(actor), null);
      const { stored, kept } = writeDurable(prefix + actor, text);
      const isHeld = (await kept) || stored;
      const readBack = readDurable(prefix + actor);
      if (isHeld && readBack === text) return;
      if (isNew && readBack === text) writeDurable(prefix + actor, null);
      else markTold(actor, asText(asRecord(parseJson(readBack))[keyField]));
      throw new Error(unsaved);
    },

    clear,

    /** The person has heard that the last attempt proved nothing. */
    markTold,
    wasTold,

    /** The intent whose page went in the middle of the attempt, so that nobody has heard how it ended. */
    interrupted(actor: string): Intent | undefined {
      const stored = asRecord(parseJson(readDurable(prefix + actor)));
      return !wasTold(actor, asText(stored[keyField])) && isValid(stored, actor) ? stored : undefined;
    },

    /** The server has the write. A form that shows it for a repeat must hear of that, or it would be entered twice. */
    confirm(actor: string, key: string): void {
      clear(actor, key);
      releases.dispatchEvent(new CustomEvent("confirmed", { detail: key }));
    },

    onConfirmed(signal: AbortSignal, listener: (key: string) => void): void {
      releases.addEventListener("confirmed", (event) => event instanceof CustomEvent && listener(event.detail), {
        signal,
      });
    },
  };
}
